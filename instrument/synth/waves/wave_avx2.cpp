/*
 * Hands out the shared wave kernels as built for AVX2, and otherwise compiles to nothing.
 */
#if defined(__AVX2__)
#include "instrument/synth/waves/wave_kernel.inc"

WaveKernel* FindWaveAvx2(Wave wave, bool bent, bool steep) {
  return bent ? FindWave<true>(wave, steep) : FindWave<false>(wave, steep);
}

PlainWaveKernel* FindPlainWaveAvx2(Wave wave) {
  return FindPlain(wave);
}
#endif
