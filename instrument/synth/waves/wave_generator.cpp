/*
 * Fills one or two channels with the sum of a voice's parts. Noise is made right here; the other
 * waves come from a kernel chosen by processor, wave, pulse width and filter, which runs over
 * pieces of at most kMostWaveFrames. The parts carry phases and gains from piece to piece, so the
 * pieces have to follow each other in time. A sine with the steep filter takes a way of its own
 * through SteepSine.
 */
#include "instrument/synth/waves/wave_generator.h"

#include <algorithm>
#include <cmath>

#include "instrument/synth/mod_value.h"
#include "instrument/synth/waves/wave_kernels.h"
#include "support/dsp/cpu.h"

namespace {

constexpr float kSineGainSeconds = 0.012f;

void Noise(const WaveRequest& request, WavePart* parts, int count, float* left, float* right, int frames) {
  uint32_t state = *request.noise;
  for (int i = 0; i < frames; ++i) {
    float l = 0, r = 0;
    for (int k = 0; k < count; ++k) {
      // Xorshift: a state of zero would stay zero and be silent, so the seed must be another
      // number. Each part draws its own value for each frame, which keeps the parts from being
      // copies of each other.
      state ^= state << 13;
      state ^= state >> 17;
      state ^= state << 5;
      const float value = static_cast<float>(static_cast<int32_t>(state)) * 0x1p-31f;
      l += value * parts[k].left;
      r += value * parts[k].right;
      parts[k].MoveGains(1);
    }
    left[i] = l;
    if (right) right[i] = r;
  }
  *request.noise = state;
}

// What the steep filter leaves of a sine at `frequency`. All in cycles per frame.
float SineGain(const WaveFilter& filter, int frame, float frequency) {
  const float hertz = 1 / filter.sampleRate, cutoff = std::max(filter.cutoff[frame], 1.f) * hertz;
  const float resonance = std::clamp(filter.resonance[frame], 0.f, 0.99f);
  // Kept below half a cycle per frame, where the tangent has its pole, and above zero, because the
  // results are divided by each other.
  const auto warp = [](float f) { return std::tan(3.14159265f * std::clamp(f, 1e-9f, 0.49f)); };
  // Half the power is left at the edge itself, 0.707; a ratio of 1.1 leaves about 0.002. Where the
  // power overflows to infinity the gain is 0.
  const auto fallOff = [](float ratio) { return 1 / std::sqrt(1 + std::pow(ratio, 128.f)); };
  const float at = warp(frequency);
  if (filter.type == FilterType::kBandPass) {
    // The band reaches by this factor to both sides of the cutoff: 1.09 at resonance 0, about 4.2
    // at 0.5. It is then held between 1 and 20000 Hz.
    const float width = std::exp2(3.875f * resonance + 0.125f);
    const float low = std::max(cutoff / width, hertz), high = std::min(cutoff * width, 20000 * hertz);
    return 0.5625f * fallOff(warp(low) / at) * fallOff(at / warp(high));
  }
  // Counted in hundredths of the cutoff, but at least 2 Hz. With resonance 0.5 a sine right at the
  // cutoff gets 0.75 * 0.707 * 7, about 3.7.
  const float distance = (frequency - cutoff) / std::max(0.01f * cutoff, 2 * hertz);
  const float peak = 1 + 12 * resonance * std::exp(-0.5f * distance * distance);
  const float edge = warp(cutoff);
  return 0.75f * fallOff(filter.type == FilterType::kHighPass ? edge / at : at / edge) * peak;
}

// A sine has but one harmonic, so the steep filter is a gain. Where the cutoff leaps over it, this gain takes
// its time.
void SteepSine(const WaveTablesView& tables, const WaveRequest& request, WaveKernel* sine, WavePart* parts,
               int count, float* left, float* right, int n) {
  const float way = 1 - std::exp(-static_cast<float>(n) / (kSineGainSeconds * request.filter.sampleRate));
  WavePart before[kMostWaveParts];
  // The kernel gets gains with the filter worked into them. The plain ones are kept here, or the
  // next piece would filter them again.
  std::copy_n(parts, count, before);
  for (int k = 0; k < count; ++k) {
    WavePart& part = parts[k];
    const float gain = SineGain(request.filter, n - 1, request.step[n - 1] * part.ratio);
    // Negative means that there is no gain yet: the part starts at its target instead of gliding
    // there.
    if (part.filter < 0) part.filter = gain;
    part.filterStep = SoftStep(part.filter, part.filterStep, gain, way, n);
    const float to = part.filter + static_cast<float>(n) * part.filterStep;
    // The product of two ramps is a curve; the kernel gets the straight line between its ends. A
    // gain from 1 to 0.5 under a filter from 0.2 to 0.4 stays at 0.2.
    const auto filter = [=](float& value, float& step) {
      const float end = (value + static_cast<float>(n) * step) * to;
      value *= part.filter;
      step = (end - value) / static_cast<float>(n);
    };
    filter(part.left, part.leftStep);
    filter(part.right, part.rightStep);
    before[k].filter = to;
    before[k].filterStep = part.filterStep;
  }
  sine(tables, request, parts, count, left, right, n);
  // Only the phase is taken from what the kernel has left; the plain gains move on by themselves.
  for (int k = 0; k < count; ++k) {
    before[k].phase = parts[k].phase;
    before[k].MoveGains(n);
    parts[k] = before[k];
  }
}

}  // namespace

WaveBankView ViewOf(const WaveBank& bank) {
  return {bank.Entries(), bank.Lowest(), bank.RowsPerOctave(), static_cast<float>(bank.Rows())};
}

void GenerateWave(const WaveRequest& request, WavePart* parts, int count, float* left, float* right,
                  int frames) {
  if (request.wave == Wave::kNoise) return Noise(request, parts, count, left, right, frames);
#if defined(__x86_64__)
  // The processor is asked once, at the first call.
  static const auto find = HasAvx2() ? FindWaveAvx2 : FindWaveBaseline;
#else
  constexpr auto find = FindWaveBaseline;
#endif
  WaveKernel* const kernel =
      find(request.wave, request.pulseWidth != nullptr, request.filter.type != FilterType::kOff);
  // Silence still has to be written, but the parts stay as they are.
  if (!kernel || count <= 0 || (request.wave == Wave::kCustom && !request.drawn)) {
    std::fill_n(left, frames, 0.f);
    if (right) std::fill_n(right, frames, 0.f);
    return;
  }

  const FastAWTables& shared = GetAWTables();
  WaveTablesView tables{ViewOf(shared.Saw()), ViewOf(shared.Parabola()), {}, shared.Harmonics(0)};
  if (request.drawn) tables.drawn = ViewOf(*request.drawn);
  // A copy, as Advance moves it on with each piece while the caller's request is const.
  WaveRequest piece = request;
  while (frames > 0) {
    const int n = std::min(frames, kMostWaveFrames);
    if (request.wave == Wave::kSine && request.filter.type != FilterType::kOff) {
      SteepSine(tables, piece, kernel, parts, count, left, right, n);
    } else {
      kernel(tables, piece, parts, count, left, right, n);
    }
    piece.Advance(n);
    left += n;
    if (right) right += n;
    frames -= n;
  }
}

void ShapePhases(Wave wave, float* row, int frames) {
#if defined(__x86_64__)
  static const auto find = HasAvx2() ? FindPlainWaveAvx2 : FindPlainWaveBaseline;
#else
  constexpr auto find = FindPlainWaveBaseline;
#endif
  find(wave)(row, frames);
}
