/*
 * Builds the same blend kernel with this file's default instruction set.
 */
#include "instrument/synth/voice/blend_kernel.inc"

void BlendBaseline(float* signal, const float* with, const float* modes, float mode, int n) {
  BlendAll(signal, with, modes, mode, n);
}
