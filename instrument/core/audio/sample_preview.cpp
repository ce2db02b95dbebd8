/*
 * Plays a stretch of a sample on top of the mix, at the device's rate, and hides the jumps at its
 * edges. Swap, Move and Stop set the range and position, Mix reads on from there, and each ends by
 * publishing the place for other threads.
 */
#include "instrument/core/audio/sample_preview.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "support/dsp/sinc_table.h"

namespace {
constexpr double kGlideSeconds = 0.001;
constexpr double kSilence = 1e-6;
}  // namespace

// Fractions that aren't finite count as 0. For 1,000 frames, 0.75 and 0.25 give 250 to 750, while
// 1 and 1 give 999 to 1,000.
PreviewRange::PreviewRange(const SampleBuffer& sound, double from, double to) {
  const auto place = [](double x) { return std::isfinite(x) ? std::clamp(x, 0.0, 1.0) : 0; };
  const auto [low, high] = std::minmax({place(from), place(to)});
  start = std::min(static_cast<int>(low * sound.frameCount), sound.frameCount - 1);
  end = std::max(static_cast<int>(high * sound.frameCount), start + 1);
}

void SamplePreview::Swap(std::unique_ptr<const PreviewSound>& sound) {
  std::swap(mSound, sound);
  mRange = mSound->range;
  mPosition = mRange.start;
  mTurns = true;
  Show();
}

void SamplePreview::Move(int id, const PreviewRange& range) {
  if (!Plays() || mSound->id != id) return;
  mRange = range;
  mTurns = mPosition < range.start || !Plays();
  mPosition = std::max(mPosition, static_cast<double>(range.start));
  Show();
}

// Clearing the last output as well leaves Mix nothing to glide from.
void SamplePreview::Stop() {
  mPosition = mRange.end;
  for (int c = 0; c < 2; ++c) mLast[c] = mJump[c] = 0;
  Show();
}

void SamplePreview::Show() {
  if (mSound) mNow = {mSound->id, Plays() ? static_cast<int>(mPosition) : -1};
}

void SamplePreview::Mix(double* left, double* right, int frames, double sampleRate) {
  if (!Plays() && std::fabs(mLast[0]) + std::fabs(mLast[1]) < kSilence) return;

  const double keep = std::exp(-1 / (kGlideSeconds * sampleRate));
  for (int i = 0; i < frames; ++i) {
    double now[2] = {};
    const bool plays = Plays();
    if (plays) {
      Read(now);
      mPosition += mSound->sound->sampleRate / sampleRate;
    }
    for (int c = 0; c < 2; ++c) {
      // At a turn the difference to the last output is added, so the sound goes on from where it
      // was: from 0.5 to silence it begins at 0.5, then shrinks to about 37% within a millisecond.
      mJump[c] = mTurns ? mLast[c] - now[c] : mJump[c] * keep;
      mLast[c] = now[c] + mJump[c];
    }
    mTurns = plays && !Plays();
    left[i] += mLast[0];
    right[i] += mLast[1];
  }
  Show();
}

// One channel is heard on both sides.
void SamplePreview::Read(double* frame) const {
  const SampleBuffer& sound = *mSound->sound;
  const int whole = static_cast<int>(mPosition), last = mRange.end - 1;
  float weights[SampleSinc::kTaps];
  GetSampleSinc().Weights(mPosition - whole, weights);
  for (int c = 0; c < 2; ++c) {
    const std::vector<float>& side = c == 0 || sound.right.empty() ? sound.left : sound.right;
    float sum = 0;
    for (int i = 0; i < SampleSinc::kTaps; ++i) {
      // Past the edges the outermost frame is repeated. The lower limit is the sound's first
      // frame, not the range's.
      const int at = std::clamp(whole - SampleSinc::kReach + 1 + i, 0, last);
      sum += weights[i] * side[static_cast<size_t>(at)];
    }
    frame[c] = kGain * sum;
  }
}
