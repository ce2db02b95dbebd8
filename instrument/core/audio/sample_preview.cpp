#include "instrument/core/audio/sample_preview.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "support/dsp/sinc_table.h"

namespace {
constexpr double kGlideSeconds = 0.001;
constexpr double kSilence = 1e-6;
}  // namespace

void SamplePreview::Swap(std::unique_ptr<const PreviewSound>& sound) {
  std::swap(mSound, sound);
  mPosition = mSound->start;
  mTurns = true;
  Show();
}

void SamplePreview::Stop() {
  if (mSound) mPosition = mSound->end;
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
      mPosition += mSound->sampleRate / sampleRate;
    }
    for (int c = 0; c < 2; ++c) {
      mJump[c] = mTurns ? mLast[c] - now[c] : mJump[c] * keep;
      mLast[c] = now[c] + mJump[c];
    }
    mTurns = plays && !Plays();
    left[i] += mLast[0];
    right[i] += mLast[1];
  }
  Show();
}

// One channel is heard on both sides, of more than two the first two.
void SamplePreview::Read(double* frame) const {
  const int whole = static_cast<int>(mPosition), last = mSound->end - 1;
  float weights[SampleSinc::kTaps];
  GetSampleSinc().Weights(mPosition - whole, weights);
  for (int c = 0; c < 2; ++c) {
    const int channel = std::min(c, mSound->channels - 1);
    float sum = 0;
    for (int i = 0; i < SampleSinc::kTaps; ++i) {
      const int at = std::clamp(whole - SampleSinc::kReach + 1 + i, 0, last);
      sum += weights[i] * mSound->samples[static_cast<size_t>(at) * mSound->channels + channel];
    }
    frame[c] = kGain * sum;
  }
}
