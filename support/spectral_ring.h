#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>

// What the spectrum is drawn from: the last 32,768 frames of the output as their mean and their peak. The
// audio thread writes, one reader looks whenever it likes; nobody waits. Costs nothing while disabled.
class SpectralAudioRingBuffer {
 public:
  static constexpr int64_t kSize = 32768;

  SpectralAudioRingBuffer();

  // [audio thread] Missing channels are silent, a missing right one is the left one.
  void Write(double** channels, int channelCount, int frames);

  // [reader] Enabling starts afresh: nothing from before is seen.
  void Enable();
  void Disable();
  bool IsEnabled() const { return mEnabled.load(std::memory_order_acquire); }
  // Frames written since construction; positions below count the same.
  int64_t WritePosition() const { return mWritten.load(std::memory_order_acquire); }
  // The `count` mean values before the position `end`. Those that aren't there (too old, not yet written, or
  // from before enabling) are 0, and all are when the ring was disabled meanwhile.
  void CopyMono(int64_t end, float* target, int count) const;
  // The largest peak from `start` to before `end`, as far as the ring has them; else 0.
  float Peak(int64_t start, int64_t end) const;

 private:
  using Values = std::array<std::atomic<float>, kSize>;
  struct Stretch {
    int64_t start;
    int64_t end;
  };
  Stretch Available(int64_t start, int64_t end) const;

  std::unique_ptr<Values> mMono;
  std::unique_ptr<Values> mPeak;
  std::atomic<int64_t> mWritten{0};
  std::atomic<int64_t> mValidFrom{0};
  std::atomic<int64_t> mGeneration{0};  // changes whenever the reader enables or disables
  std::atomic<bool> mEnabled{false};
};
