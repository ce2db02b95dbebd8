#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "app/devices/audio_driver.h"
#include "support/dsp/sinc_table.h"

// Brings the sound of an input device to a stream that plays on another one. Their clocks never agree, so the
// reading side follows the writing one: it keeps about two buffers waiting and reads a trace faster or
// slower, so little and so slowly that no pitch is heard to move. Neither side waits for the other.
class SeparateInput final : public StreamCallback {
 public:
  // Rates in Hz; `channels` are the reader's. A device with fewer gives its first one to the rest.
  SeparateInput(int deviceChannels, int inputRate, int outputRate, int channels);

  // The largest buffers of the two sides, in frames of their own rates. Before the first Read.
  void SetBufferSizes(int inputFrames, int outputFrames);

  // [the input's thread]
  void OnAudio(const float* const* inputs, float* const* outputs, int frames) override;
  void OnLatency(double seconds) override { mLatency.store(seconds, std::memory_order_relaxed); }
  int64_t FramesWritten() const { return mWritten.load(std::memory_order_acquire); }

  // [the output's thread] Fills all channels; with silence while too little has come. What is played with it
  // is heard after so many seconds.
  void Read(double* const* outputs, int frames, double untilHeard = 0);
  // [the output's thread] Before a Read. What a break has left to be caught up with is caught up with at
  // once, or a voice that is recorded from now on would wander.
  void Settle() { mSettles = true; }

  // Another device brings its sound from now on. [while nobody reads]
  void Renew();

  int Rate() const { return static_cast<int>(mInputRate); }
  // [any thread] The seconds from what is played until the instrument gets what is sung to it; 0 before sound
  // came. Threads that come late don't change it.
  double Delay() const { return mDelay.load(std::memory_order_relaxed); }
  int Holes() const { return mHoles.load(std::memory_order_relaxed); }

 private:
  double Waiting(int64_t written) const;
  void MeasureDelay(int frames, double untilHeard);
  int Readable(int64_t written, double step) const;
  bool HasLost(int64_t written);
  void Advance(double frames);
  double Jump(double* const* outputs, int frames, double waiting, double step);
  double Follow(double waiting, int frames);
  void Play(double* const* outputs, int frames, int readable, bool late, double step);
  void Interpolate(double* const* outputs, int frame, double gain) const;

  const int mDeviceChannels, mChannels;
  const double mInputRate, mOutputRate;
  using Sinc = SincTable<32>;
  const Sinc mSinc;
  const int64_t mCapacity;                 // a power of two
  std::vector<std::vector<float>> mRings;  // one a channel; the start is there again behind the end

  alignas(64) std::atomic<int64_t> mWritten{0};  // frames in all
  std::atomic<int64_t> mWriteTime{0};            // when the last of them came
  std::atomic<int64_t> mFirstSung{0};            // when the first one was at the microphone
  std::atomic<double> mLatency{0};

  alignas(64) std::atomic<int64_t> mOldestNeeded{0};
  int64_t mPosition = 0;  // what is read next, and its fraction
  double mFraction = 0;
  bool mPlaying = false;
  bool mIsNewWay = true;  // it began anew, so the delay is another one
  int mFadeIn = 0;        // frames that still rise from silence
  double mTarget = 0;     // frames that should wait
  double mLeastTarget = 0;
  struct Hole {         // the last one
    double target = 0;  // until then
    int64_t written = 0, firstSung = 0;
    int buffers = 0;           // that have come since
    int64_t lost = INT64_MAX;  // nanoseconds, as far as is known
  } mHole;
  bool mSettles = false;
  double mError = 0;  // seconds too many, smoothed
  double mDrift = 0;  // the part of the speed that the clocks' difference needs
  std::atomic<double> mDelay{0};
  std::atomic<int> mHoles{0};
};
