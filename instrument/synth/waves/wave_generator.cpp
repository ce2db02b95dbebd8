#include "instrument/synth/waves/wave_generator.h"

#include <algorithm>

#include "instrument/synth/waves/wave_kernels.h"
#include "support/dsp/cpu.h"

namespace {

void Noise(const WaveRequest& request, const WavePart* parts, int count, float* left, float* right,
           int frames) {
  uint32_t state = *request.noise;
  for (int i = 0; i < frames; ++i) {
    float l = 0, r = 0;
    for (int k = 0; k < count; ++k) {
      state ^= state << 13;
      state ^= state >> 17;
      state ^= state << 5;
      const float value = static_cast<float>(static_cast<int32_t>(state)) * 0x1p-31f;
      l += value * parts[k].left;
      r += value * parts[k].right;
    }
    left[i] = l;
    if (right) right[i] = r;
  }
  *request.noise = state;
}

}  // namespace

WaveBankView ViewOf(const WaveBank& bank) {
  return {bank.Entries(), bank.Lowest(), bank.RowsPerOctave(), static_cast<float>(bank.Rows())};
}

void GenerateWave(const WaveRequest& request, WavePart* parts, int count, float* left, float* right,
                  int frames) {
  if (request.wave == Wave::kNoise) return Noise(request, parts, count, left, right, frames);
#if defined(__x86_64__)
  static const auto find = HasAvx2() ? FindWaveAvx2 : FindWaveBaseline;
#else
  constexpr auto find = FindWaveBaseline;
#endif
  WaveKernel* const kernel =
      find(request.wave, request.pulseWidth != nullptr, request.filter.type != FilterType::kOff);
  if (!kernel || count <= 0 || (request.wave == Wave::kCustom && !request.drawn)) {
    std::fill_n(left, frames, 0.f);
    if (right) std::fill_n(right, frames, 0.f);
    return;
  }

  const FastAWTables& shared = GetAWTables();
  WaveTablesView tables{ViewOf(shared.Saw()), ViewOf(shared.Parabola()), {}, shared.Harmonics(0)};
  if (request.drawn) tables.drawn = ViewOf(*request.drawn);
  WaveRequest piece = request;
  while (frames > 0) {
    const int n = std::min(frames, kMostWaveFrames);
    kernel(tables, piece, parts, count, left, right, n);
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
