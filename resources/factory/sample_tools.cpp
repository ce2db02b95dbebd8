/*
 * Works out the raw material of the factory samples: sounds from a function of time, from a
 * spectrum, or from a list of decaying tones, all at the factory rate. Make and Ring leave the
 * level as it comes, and Finished then sets the peak and fades the ends; Loop sets its own peak
 * and has no fades, as they would break its seam.
 */
#include "sample_tools.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "support/dsp/fft.h"

static constexpr double kRate = kFactorySampleRate;

Samples Make(double seconds, const std::function<double(double t)>& sample) {
  Samples out(static_cast<size_t>(seconds * kRate));
  for (size_t i = 0; i < out.size(); ++i) out[i] = static_cast<float>(sample(static_cast<double>(i) / kRate));
  return out;
}

Samples Finished(Samples samples, double peak, double fadeIn) {
  float loudest = 0;
  for (const float x : samples) loudest = std::max(loudest, std::fabs(x));
  const auto rise = static_cast<size_t>(fadeIn * kRate), fall = static_cast<size_t>(0.01 * kRate);
  for (size_t i = 0; i < samples.size(); ++i) {
    double gain = peak / loudest;
    if (i < rise) gain *= static_cast<double>(i) / static_cast<double>(rise);
    // The fall takes the last 441 frames, and the very last one is multiplied by 0, so the file
    // ends in silence.
    if (const size_t left = samples.size() - 1 - i; left < fall)
      gain *= static_cast<double>(left) / static_cast<double>(fall);
    samples[i] = static_cast<float>(samples[i] * gain);
  }
  return samples;
}

// Divides everything by a0 once, so that the filter needs no division for each sample. The gain at
// `hz` itself is 1, whatever q is; a higher q only narrows the band.
Band::Band(double hz, double q) {
  const double w = kTurn * hz / kRate, alpha = std::sin(w) / (2 * q), a0 = 1 + alpha;
  mGain = alpha / a0;
  mA1 = -2 * std::cos(w) / a0;
  mA2 = (1 - alpha) / a0;
}

Samples Loop(int size, const std::function<std::complex<double>(int bin)>& level) {
  const RealFft<double> fft(size);
  std::vector<double> re(fft.Bins()), im(fft.Bins()), signal(size);
  // The first and the last bin stay at 0: a constant offset has no sound, and the one at half the
  // rate has no phase of its own.
  for (int k = 1; k < fft.Bins() - 1; ++k) {
    const std::complex<double> bin = level(k);
    re[k] = bin.real();
    im[k] = bin.imag();
  }
  fft.Inverse(re.data(), im.data(), signal.data());
  const double peak = std::fabs(*std::max_element(
      signal.begin(), signal.end(), [](double a, double b) { return std::fabs(a) < std::fabs(b); }));
  Samples samples;
  for (const double x : signal) samples.push_back(static_cast<float>(0.8 * x / peak));
  return samples;
}

// Each tone is a pointer that turns and shrinks. Four at a time: one alone would wait for itself.
Samples Ring(double seconds, const std::vector<Tone>& tones) {
  constexpr size_t kTogether = 4;
  constexpr double kSilent = 13;  // e-folds
  const auto frames = static_cast<size_t>(seconds * kRate);
  std::vector<double> sum(frames);
  for (size_t first = 0; first < tones.size(); first += kTogether) {
    std::array<double, kTogether> re{}, im{}, turnRe{}, turnIm{};
    double slowest = 1e9;
    for (size_t j = 0; j < std::min(kTogether, tones.size() - first); ++j) {
      const Tone& tone = tones[first + j];
      const double shrink = std::exp(-tone.speed / kRate), angle = kTurn * tone.hz / kRate;
      re[j] = tone.level * std::cos(kTurn * tone.turn);
      im[j] = tone.level * std::sin(kTurn * tone.turn);
      turnRe[j] = shrink * std::cos(angle);
      turnIm[j] = shrink * std::sin(angle);
      slowest = std::min(slowest, tone.speed);
    }
    // After 13 e-folds about two millionths of a tone are left. The slowest of the four decides:
    // at a speed of 2 they run for 6.5 seconds. Tones of similar speed side by side save the most.
    const size_t end = std::min(frames, static_cast<size_t>(kSilent / slowest * kRate));
    for (size_t i = 0; i < end; ++i) {
      sum[i] += (im[0] + im[1]) + (im[2] + im[3]);
      for (size_t j = 0; j < kTogether; ++j) {
        const double next = re[j] * turnRe[j] - im[j] * turnIm[j];
        im[j] = re[j] * turnIm[j] + im[j] * turnRe[j];
        re[j] = next;
      }
    }
  }
  Samples samples(frames);
  for (size_t i = 0; i < frames; ++i) {
    const double way = static_cast<double>(i) / static_cast<double>(frames);
    // The fade hardly touches the beginning: halfway it still lets 0.875 through.
    samples[i] = static_cast<float>(sum[i] * (1 - way * way * way));
  }
  return samples;
}
