/*
 * Measures how loud a modulator is in each band and gives a voice's bands the same levels. The
 * bands must be set first; then the modulator fills the levels for a piece, and each carrier reads
 * its own stretch of them with filters of its own. Hiss goes around the bands and is added at the
 * end.
 */
#include "instrument/synth/voice/vocoder.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "instrument/synth/row_math.h"
#include "instrument/synth/voice/vocoder_kernels.h"
#include "support/dsp/cpu.h"

namespace {

const VocoderKernel& Kernel() {
#if defined(__x86_64__)
  // Chosen at the first call and kept, so the processor is asked only once.
  static const VocoderKernel& kernel = HasAvx2() ? kVocoderAvx2 : kVocoderBaseline;
  return kernel;
#else
  return kVocoderBaseline;
#endif
}

// One value that isn't finite would stay in a filter for ever.
bool IsSound(const VocoderFilters& filters) {
  float sum = 0;
  // 0 times a finite number is 0, but infinity or NaN gives NaN, which makes the sum unequal to 0.
  for (int i = 0; i < kVocoderRow; ++i) sum += 0 * (filters.s1[i] + filters.s2[i]);
  return sum == 0;
}

}  // namespace

void VocoderBands::Set(int bands, double rate) {
  bands = std::clamp(bands, 4, kMostVocoderBands);
  if (bands == count && std::abs(rate - sampleRate) <= 1) return;
  count = bands;
  sampleRate = static_cast<float>(rate);
  // Bands lie at equal ratios. At 48 kHz top is 120, so 4 bands have a ratio of 4.93 and lie at
  // 100, 493, 2433 and 12000 Hz.
  const double top = std::min(0.45 * rate, 12000.0) / 100, ratio = std::pow(top, 1.0 / (bands - 1));
  // Makes each band reach halfway, by ratio, to its neighbours; for a ratio of 4.93 this is 1.77.
  damping = static_cast<float>((ratio - 1) / std::sqrt(ratio));
  for (int i = 0; i < kVocoderRow; ++i) {
    centers[i] = static_cast<float>(100 * std::pow(ratio, std::min(i, bands - 1)));
  }
}

void VocoderModulator::Process(const VocoderBands& bands, const VocoderSettings& settings, const float* left,
                               const float* right, int n, VocoderLevels& levels) {
  const auto loudness = [n](const float* signal) { return signal ? Rows().Peak(signal, n) : 0; };
  const float leftPeak = loudness(left), rightPeak = loudness(right);
  // Taking over the pointer also makes the levels mono below, so that only one channel is
  // analysed.
  if (rightPeak <= 1e-9f && leftPeak > 1e-6f) right = left;
  if (leftPeak <= 1e-9f && rightPeak > 1e-6f) left = right;
  levels.bands = bands.count;
  levels.stereo = left && right && left != right;
  // While mono, channel 1 takes over channel 0's state, so that a change to stereo doesn't start
  // from a long past sound.
  if (!levels.stereo) mChannels[1] = mChannels[0];

  const auto remains = [](double usual, double change) {
    // Stays below 1, or a level would never move again: an attack of 0.1 makes 1.05, which becomes
    // 0.9999.
    return static_cast<float>(std::clamp(usual + change, 0.001, 0.9999));
  };
  const auto hissCoefficient =
      static_cast<float>(2 * std::sin(2 * std::numbers::pi * std::min(3000 / bands.sampleRate, 0.16f)));
  const auto hiss = static_cast<float>(settings.sibilance > 0.001 ? 8 * settings.sibilance : 0);
  Row silence;
  if (!left) Rows().Fill(silence, 0, n);
  for (int c = 0; c < (levels.stereo ? 2 : 1); ++c) {
    Channel& channel = mChannels[c];
    const float* signal = c ? right : left ? left : silence.v;
    const VocoderFollower follower{remains(0.95, settings.attack), remains(0.999, settings.release),
                                   static_cast<float>(settings.smooth), channel.followed, channel.smoothed};
    Kernel().Analyse(bands, static_cast<float>(settings.tune), channel.filters, follower, signal,
                     levels.levels[c], n);
    for (int i = 0; i < n; ++i) {
      // The order matters, as each line uses what the one before has just changed. What low and
      // band leave of the signal is the hiss.
      channel.low += hissCoefficient * (signal[i] - channel.low);
      channel.band += hissCoefficient * (signal[i] - channel.low - channel.band);
      levels.sibilance[c][i] = hiss * (signal[i] - channel.low - channel.band);
    }
    if (!IsSound(channel.filters)) {
      // The bad value may have reached the followers and the levels too, so all state is cleared
      // and this channel's piece is silent.
      channel = {};
      for (int i = 0; i < n; ++i) std::fill_n(levels.levels[c][i], kVocoderRow, 0.f);
      Rows().Fill(levels.sibilance[c], 0, n);
    }
  }
}

void VocoderCarrier::Process(const VocoderBands& bands, double tune, const VocoderLevels& levels, int first,
                             float* left, float* right, int n) {
  for (int c = 0; c < (right ? 2 : 1); ++c) {
    float* signal = c ? right : left;
    // Mono levels serve both sides, but each side keeps its own filters.
    const int source = levels.stereo ? c : 0;
    Kernel().Play(bands, static_cast<float>(tune), mFilters[c], levels.levels[source] + first, signal, n);
    // Only after Play, which replaces the signal and would otherwise filter the hiss as well.
    Rows().Add(signal, levels.sibilance[source] + first, n);
    if (!IsSound(mFilters[c])) mFilters[c] = {};
  }
}
