/*
 * Builds the shared blend kernel for AVX2, where the build enables it.
 */
#if defined(__AVX2__)
#include "instrument/synth/voice/blend_kernel.inc"

void BlendAvx2(float* signal, const float* with, const float* modes, float mode, int n) {
  BlendAll(signal, with, modes, mode, n);
}
#endif
