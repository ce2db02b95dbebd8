#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "app/devices/audio_driver.h"
#include "app/devices/limiter.h"

namespace iplug {
class Plugin;
}
class SeparateInput;

// Takes each buffer of the playing stream to the instrument and back. A stream runs in silence until the
// instrument is connected; its first buffer then rises from exactly 0 and its last one falls to exactly 0. No
// frame leaves full scale.
class PlayedStream final : public StreamCallback {
 public:
  PlayedStream(int inputChannels, int outputChannels);

  // [UI thread] `frames`: the largest buffer that the instrument gets; larger ones come in pieces.
  void Connect(iplug::Plugin& plug, int frames);
  // When this returns, the instrument isn't being called and won't be, whatever the driver does.
  void Disconnect();
  // What the instrument hears in place of the stream's own input, or null.
  void SetSeparateInput(std::shared_ptr<SeparateInput> input);

  // [any thread]
  void FadeOut() { mFadeOut = true; }
  int64_t SilentFrames() const { return mSilentFrames; }  // played since the fade-out ended
  bool IsConnected() const { return !mClosed; }
  int64_t FramesPlayed() const { return mFramesPlayed; }
  int64_t QuietFrames() const { return mFramesPlayed - mLastHeard; }  // since something could be heard

  // [audio thread]
  void OnAudio(const float* const* inputs, float* const* outputs, int frames) override;
  void OnLatency(double seconds) override { mLatency.store(seconds, std::memory_order_relaxed); }

 private:
  void Play(const float* const* inputs, float* const* outputs, int start, int frames, int bufferFrames,
            bool fadeOut);
  void WaitUntilOutside() const;

  const int mInputChannels, mOutputChannels;
  iplug::Plugin* mPlug = nullptr;
  int mFrames = 0;
  std::vector<std::vector<double>> mIn, mOut;
  std::vector<double*> mInPointers, mOutPointers;
  std::vector<double*> mNoInput;  // null channels
  std::atomic<double> mLatency{0};
  Limiter mLimiter;
  bool mFadeIn = false;

  std::atomic<bool> mClosed{true}, mInside{false}, mFadeOut{false};
  std::atomic<int64_t> mFramesPlayed{0}, mSilentFrames{0}, mLastHeard{0};
  bool mSilent = false;
  std::atomic<SeparateInput*> mInputInUse{nullptr};
  std::shared_ptr<SeparateInput> mInput;
};
