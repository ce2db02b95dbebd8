/*
 * Hands out the wave kernels for use where the processor has no AVX2.
 */
#include "instrument/synth/waves/wave_kernel.inc"

WaveKernel* FindWaveBaseline(Wave wave, bool bent, bool steep) {
  return bent ? FindWave<true>(wave, steep) : FindWave<false>(wave, steep);
}

PlainWaveKernel* FindPlainWaveBaseline(Wave wave) {
  return FindPlain(wave);
}
