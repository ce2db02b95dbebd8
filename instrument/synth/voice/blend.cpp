#include "instrument/synth/voice/blend.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "instrument/synth/voice/blend_kernels.h"
#include "support/dsp/cpu.h"
#include "support/dsp/fft.h"

void BlendRows(float* signal, const float* with, const ModValue& mode, int n) {
#if defined(__x86_64__)
  static BlendKernel* const kernel = HasAvx2() ? BlendAvx2 : BlendBaseline;
#else
  constexpr BlendKernel* kernel = BlendBaseline;
#endif
  if (!mode.row && mode.value <= 0) return;
  kernel(signal, with, mode.row, mode.value, n);
}

namespace {

constexpr int kSize = 512, kHop = kSize / 4, kBins = kSize / 2 + 1;
constexpr int kAligned = kSize + kHop;  // frames until the memory is full and has been faded in
constexpr float kChange = 1 / 256.f;    // per frame, between plain and spectral
constexpr float kPlainEnd = BlendMode::kFold;

struct Tables {
  Tables() {
    double sum = 0;
    for (int i = 0; i < kSize; ++i) {
      sum += window[i] = static_cast<float>(std::sin(std::numbers::pi * (i + 0.5) / kSize));
    }
    unit = static_cast<float>(2 / sum);
  }
  RealFft<float> transform{kSize};
  float window[kSize];
  float unit;  // makes a bin's magnitude that of the tone in it; half of it for the first and last bin
};
const Tables& Shared() {
  static const Tables tables;
  return tables;
}

float Fold(float x) {
  x = 0.25f * (x + 1);
  return 1 - std::abs(4 * (x - std::floor(x)) - 2);
}

// Loudness of a tone that is a and b loud in the two signals, both from 0 to 1.
float MixTones(int type, float a, float b) {
  switch (type) {
    case SpectralBlend::kMultiply:
      return a * b;
    case SpectralBlend::kDarken:
      return std::min(a, b);
    case SpectralBlend::kAdd:
      return std::min(a + b, 1.f);
    case SpectralBlend::kScreen:
      return 1 - (1 - a) * (1 - b);
    case SpectralBlend::kLighten:
      return std::max(a, b);
    case SpectralBlend::kOverlay:
      return a <= 0.5f ? 2 * a * b : 1 - 2 * (1 - a) * (1 - b);
    case SpectralBlend::kHardLight:
      return b <= 0.5f ? 2 * a * b : 1 - 2 * (1 - a) * (1 - b);
    default:
      return std::abs(a - b);
  }
}

}  // namespace

struct SpectralBlend::Channel {
  float a[kSize] = {}, b[kSize] = {};  // the last frames of both signals
  float out[kSize] = {};               // what is still to be played
};

SpectralBlend::SpectralBlend() : mChannels(new Channel[2]) {
  Shared();
}
SpectralBlend::~SpectralBlend() = default;

void SpectralBlend::Reset() {
  if (mWritten > 0) mChannels[0] = mChannels[1] = {};
  mWritten = mHop = mPlace = 0;
  mMix = 0;
  mBegins = true;
  mStereo = false;
}

void SpectralBlend::ProcessHop(Channel& channel, int type) const {
  const Tables& tables = Shared();
  float frame[kSize], aRe[kBins], aIm[kBins], bRe[kBins], bIm[kBins];
  const auto transform = [&](const float* ring, float* re, float* im) {
    for (int i = 0; i < kSize; ++i) frame[i] = ring[(mPlace + i) % kSize] * tables.window[i];
    tables.transform.Forward(frame, re, im);
  };
  transform(channel.a, aRe, aIm);
  transform(channel.b, bRe, bIm);

  double before = 0, after = 0;
  for (int k = 0; k < kBins; ++k) {
    const bool edge = k == 0 || k == kBins - 1;
    const float a = std::hypot(aRe[k], aIm[k]), b = std::hypot(bRe[k], bIm[k]);
    const float unit = edge ? tables.unit / 2 : tables.unit;
    float target;
    if (type <= kSubtract) {
      target = 0.5f * (a - b + std::sqrt((a - b) * (a - b) + 1e-6f));
    } else {
      target = MixTones(type, std::min(unit * a, 1.f), std::min(unit * b, 1.f)) / unit;
    }
    // The first signal says how the tone runs; where it has none, the second one.
    const bool borrows = a <= 1e-9f;
    const float gain = !borrows ? target / a : type > kSubtract && b > 1e-9f ? target / b : 0;
    aRe[k] = gain * (borrows ? bRe[k] : aRe[k]);
    aIm[k] = gain * (borrows ? bIm[k] : aIm[k]);
    before += (edge ? 1 : 2) * a * a;
    if (gain != 0) after += (edge ? 1 : 2) * target * target;
  }
  // A blend that takes much away is raised towards the loudness of the first signal.
  float scale = 1.f / (2 * kSize);
  if (after > 1e-12 && before > after) scale *= static_cast<float>(std::min(std::sqrt(before / after), 4.0));
  tables.transform.Inverse(aRe, aIm, frame);
  for (int i = 0; i < kSize; ++i) channel.out[(mPlace + i) % kSize] += frame[i] * tables.window[i] * scale;
}

void SpectralBlend::Process(float* left, float* right, const float* withLeft, const float* withRight,
                            const ModValue& mode, int type, int n) {
  bool spectral = false;
  for (int i = 0; i < (mode.row ? n : 1); ++i) spectral |= mode.At(i) > kPlainEnd;
  if (!spectral && mMix == 0) {
    BlendRows(left, withLeft, mode, n);
    if (right) BlendRows(right, withRight, mode, n);
    if (mWritten > 0) Reset();
    mBegins = false;
    return;
  }
  if (mBegins) mMix = 1;
  mBegins = false;
  if (right && !mStereo) mChannels[1] = mChannels[0];
  mStereo = right != nullptr;

  const int written = mWritten, hop = mHop, place = mPlace;
  const float mix = mMix;
  for (int c = 0; c < (right ? 2 : 1); ++c) {
    Channel& channel = mChannels[c];
    float* signal = c ? right : left;
    const float* with = c ? withRight : withLeft;
    Row plain;
    const bool changes = mix < 1 || !spectral;
    if (changes) {
      std::copy_n(signal, n, plain.v);
      BlendRows(plain, with, mode, n);
    }
    mWritten = written, mHop = hop, mPlace = place, mMix = mix;
    for (int i = 0; i < n; ++i) {
      const float a = signal[i], b = with[i];
      const float now = Fold(a + b), late = Fold(channel.a[mPlace] + channel.b[mPlace]);
      const float aligned = std::clamp((mWritten - kSize) / static_cast<float>(kHop), 0.f, 1.f);
      const float folded = now + (late - now) * aligned;
      channel.a[mPlace] = a;
      channel.b[mPlace] = b;
      const float u = std::clamp(mode.At(i) - kPlainEnd, 0.f, 1.f);
      const float result = folded + (channel.out[mPlace] - folded) * u * u * (3 - 2 * u);
      channel.out[mPlace] = 0;
      signal[i] = changes ? plain[i] + (result - plain[i]) * mMix : result;

      mPlace = (mPlace + 1) % kSize;
      mWritten = std::min(mWritten + 1, kAligned);
      if (++mHop == kHop) {
        mHop = 0;
        ProcessHop(channel, type);
      }
      if (!spectral) {
        mMix = std::max(mMix - kChange, 0.f);
      } else if (mWritten == kAligned) {
        mMix = std::min(mMix + kChange, 1.f);
      }
    }
  }
}
