/*
 * Hands the mono mix and the peaks of an audio stream to readers without a lock. Write fills both
 * rings and then publishes the new position; CopyMono and Peak read what Available says is still
 * held. The generation changes at each switch on or off, so that either side can drop work which a
 * switch has overtaken.
 */
#include "support/spectral_ring.h"

#include <algorithm>
#include <cmath>

namespace {

// Works as a remainder just while kSize is a power of two.
constexpr int64_t kMask = SpectralAudioRingBuffer::kSize - 1;
constexpr auto kRelaxed = std::memory_order_relaxed;

float Clean(float value) {
  return std::isfinite(value) ? value : 0;
}

}  // namespace

SpectralAudioRingBuffer::SpectralAudioRingBuffer()
    : mMono(std::make_unique<Values>()), mPeak(std::make_unique<Values>()) {}

// For one writer at a time: the position is read at the start and moved at the end. Missing
// channels are written as silence, so that the position still advances.
void SpectralAudioRingBuffer::Write(double** channels, int channelCount, int frames) {
  if (frames <= 0 || !IsEnabled()) return;
  const int64_t generation = mGeneration.load(std::memory_order_acquire);
  const int64_t start = mWritten.load(kRelaxed);
  const double* left = channels && channelCount >= 1 ? channels[0] : nullptr;
  const double* right = channels && channelCount >= 2 && channels[1] ? channels[1] : left;
  for (int i = 0; i < frames; ++i) {
    const float l = left ? static_cast<float>(left[i]) : 0;
    const float r = right ? static_cast<float>(right[i]) : 0;
    const size_t place = (start + i) & kMask;
    (*mMono)[place].store(Clean((l + r) * 0.5f), kRelaxed);
    (*mPeak)[place].store(Clean(std::max(std::fabs(l), std::fabs(r))), kRelaxed);
  }
  // A reader that started afresh meanwhile keeps its position.
  if (IsEnabled() && mGeneration.load(std::memory_order_acquire) == generation) {
    // Release order: whoever acquires this position also sees the frames stored above.
    mWritten.store(start + frames, std::memory_order_release);
  }
}

void SpectralAudioRingBuffer::Enable() {
  if (IsEnabled()) return;
  ++mGeneration;
  // Set before mEnabled, so that frames from before the pause are already out of reach when
  // reading begins. Positions go on counting and don't return to 0.
  mValidFrom = mWritten.load();
  mEnabled = true;
}

void SpectralAudioRingBuffer::Disable() {
  if (!IsEnabled()) return;
  mEnabled = false;
  ++mGeneration;
}

// Cuts a wish down to frames that are written, not yet overwritten and not from before the last
// Enable. The outer min keeps the start from passing the end: 10 to 20 with 5 written gives the
// empty stretch 5 to 5.
SpectralAudioRingBuffer::Stretch SpectralAudioRingBuffer::Available(int64_t start, int64_t end) const {
  const int64_t written = WritePosition();
  const int64_t newest = std::min(end, written);
  return {std::min(newest, std::max({start, written - kSize, mValidFrom.load(), int64_t{0}})), newest};
}

void SpectralAudioRingBuffer::CopyMono(int64_t end, float* target, int count) const {
  const int64_t generation = mGeneration;
  // Zeros first, since frames that aren't available are skipped below and keep their place as
  // silence.
  std::fill_n(target, count, 0.0f);
  if (!IsEnabled()) return;
  const Stretch stretch = Available(end - count, end);
  for (int64_t i = stretch.start; i < stretch.end; ++i) {
    // With `end` 1000 and `count` 100, frame 950 lands at 50.
    target[i - (end - count)] = (*mMono)[i & kMask].load(kRelaxed);
  }
  // After a switch during the copy, silence is better than a mix of two recordings.
  if (!IsEnabled() || mGeneration != generation) std::fill_n(target, count, 0.0f);
}

float SpectralAudioRingBuffer::Peak(int64_t start, int64_t end) const {
  const int64_t generation = mGeneration;
  if (!IsEnabled()) return 0;
  const Stretch stretch = Available(start, end);
  float peak = 0;
  for (int64_t i = stretch.start; i < stretch.end; ++i)
    peak = std::max(peak, (*mPeak)[i & kMask].load(kRelaxed));
  return IsEnabled() && mGeneration == generation ? peak : 0;
}
