#include "instrument/synth/voice/blend.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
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

constexpr int kOverlap = 4;          // transforms that look at each frame
constexpr int kMaxTransform = 2048;  // enough for 192 kHz
constexpr float kPlainEnd = BlendMode::kFold;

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

// Ways that bring tones of the second signal which the first one lacks.
bool BringsTones(int type) {
  return type == SpectralBlend::kAdd || type == SpectralBlend::kScreen || type == SpectralBlend::kLighten ||
         type == SpectralBlend::kDifference;
}

}  // namespace

struct SpectralBlend::Tables {
  explicit Tables(int frames) : transform(frames) {
    double sum = 0;
    for (int i = 0; i < frames; ++i) {
      sum += window.emplace_back(static_cast<float>(std::sin(std::numbers::pi * (i + 0.5) / frames)));
    }
    unit = static_cast<float>(2 / sum);
  }
  RealFft<float> transform;  // what is missing to its size is silence
  std::vector<float> window;
  float unit;  // makes a bin's magnitude that of the tone in it; half of it for the first and last bin
};

int SpectralBlend::FramesAt(double sampleRate) {
  const auto hop = static_cast<int>(std::lround(128 * sampleRate / 48000));
  return kOverlap * std::clamp(hop, 8, kMaxTransform / kOverlap);
}

const SpectralBlend::Tables& SpectralBlend::TablesFor(int frames) {
  static std::mutex mutex;
  static std::map<int, Tables> all;
  const std::lock_guard lock(mutex);
  return all.try_emplace(frames, frames).first->second;
}

SpectralBlend::SpectralBlend(double sampleRate)
    : mTables(&TablesFor(FramesAt(sampleRate))), mSize(FramesAt(sampleRate)) {
  for (Channel& channel : mChannels) {
    for (auto* frames : {&channel.a, &channel.b, &channel.out}) frames->resize(mSize);
    for (Look& look : channel.looks) {
      for (auto* powers : {&look.a, &look.b}) powers->resize(mTables->transform.Bins());
    }
  }
}

void SpectralBlend::Reset() {
  for (Channel& channel : mChannels) {
    for (auto* frames : {&channel.a, &channel.b, &channel.out})
      if (mWritten > 0) std::fill(frames->begin(), frames->end(), 0.f);
  }
  mWritten = mHop = mPlace = 0;
  mMix = 0;
  mBegins = true;
  mStereo = false;
}

void SpectralBlend::ProcessHop(Channel& channel, int type) const {
  constexpr int kMaxBins = kMaxTransform / 2 + 1;
  const Tables& tables = *mTables;
  const int points = tables.transform.Size(), bins = tables.transform.Bins();
  float frame[kMaxTransform], aRe[kMaxBins], aIm[kMaxBins], bRe[kMaxBins], bIm[kMaxBins];
  const auto transform = [&](const std::vector<float>& ring, float* re, float* im) {
    std::copy(ring.begin(), ring.begin() + mPlace, std::copy(ring.begin() + mPlace, ring.end(), frame));
    for (int i = 0; i < mSize; ++i) frame[i] *= tables.window[i];
    std::fill(frame + mSize, frame + points, 0.f);
    tables.transform.Forward(frame, re, im);
  };
  transform(channel.a, aRe, aIm);
  transform(channel.b, bRe, bIm);

  // Tones that lie one point of the transform apart throb in what a look sees, and would shake whatever they
  // are blended with. The look before the last one saw them half a throb earlier: both together stand still.
  Look& earlier = channel.looks[mPlace / (mSize / kOverlap) % 2];
  const bool isFilled = mWritten > mSize;
  const auto loudness = [isFilled](float power, float& earlierPower) {
    const float steady = isFilled ? (power + earlierPower) / 2 : power;
    earlierPower = power;
    return std::sqrt(steady);
  };
  const bool bringsTones = BringsTones(type);
  double before = 0, after = 0;
  for (int k = 0; k < bins; ++k) {
    const bool edge = k == 0 || k == bins - 1;
    const float aPower = aRe[k] * aRe[k] + aIm[k] * aIm[k], bPower = bRe[k] * bRe[k] + bIm[k] * bIm[k];
    const float a = loudness(aPower, earlier.a[k]), b = loudness(bPower, earlier.b[k]);
    const float unit = edge ? tables.unit / 2 : tables.unit;
    float target;
    if (type <= kSubtract) {
      target = 0.5f * (a - b + std::sqrt((a - b) * (a - b) + 1e-6f));
    } else {
      target = MixTones(type, std::min(unit * a, 1.f), std::min(unit * b, 1.f)) / unit;
    }
    // The first signal says how the tone runs; where it has none, the second one. Of both, it is the louder.
    const bool borrows = a <= (bringsTones ? b : 1e-9f);
    const float gain = !borrows ? target / a : type > kSubtract && b > 1e-9f ? target / b : 0;
    aRe[k] = gain * (borrows ? bRe[k] : aRe[k]);
    aIm[k] = gain * (borrows ? bIm[k] : aIm[k]);
    before += (edge ? 1 : 2) * aPower;
    after += (edge ? 1 : 2) * gain * gain * (borrows ? bPower : aPower);
  }
  // A blend that takes much away is raised towards the loudness of the first signal.
  float scale = 2.f / static_cast<float>(kOverlap * points);
  if (after > 1e-12 && before > after) scale *= static_cast<float>(std::min(std::sqrt(before / after), 4.0));
  tables.transform.Inverse(aRe, aIm, frame);
  const int atEnd = mSize - mPlace;
  for (int i = 0; i < atEnd; ++i) channel.out[mPlace + i] += frame[i] * tables.window[i] * scale;
  for (int i = atEnd; i < mSize; ++i) channel.out[i - atEnd] += frame[i] * tables.window[i] * scale;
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

  const int hopFrames = mSize / kOverlap;
  const int full = mSize + hopFrames;  // frames until the memory is full and has been faded in
  const float change = 2 / static_cast<float>(mSize);  // per frame, between plain and spectral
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
      const float aligned =
          std::clamp(static_cast<float>(mWritten - mSize) / static_cast<float>(hopFrames), 0.f, 1.f);
      const float folded = now + (late - now) * aligned;
      channel.a[mPlace] = a;
      channel.b[mPlace] = b;
      const float u = std::clamp(mode.At(i) - kPlainEnd, 0.f, 1.f);
      const float result = folded + (channel.out[mPlace] - folded) * u * u * (3 - 2 * u);
      channel.out[mPlace] = 0;
      signal[i] = changes ? plain[i] + (result - plain[i]) * mMix : result;

      if (++mPlace == mSize) mPlace = 0;
      mWritten = std::min(mWritten + 1, full);
      if (++mHop == hopFrames) {
        mHop = 0;
        ProcessHop(channel, type);
      }
      if (!spectral) {
        mMix = std::max(mMix - change, 0.f);
      } else if (mWritten == full) {
        mMix = std::min(mMix + change, 1.f);
      }
    }
  }
}
