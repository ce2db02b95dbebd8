/*
 * Builds the shared vocoder kernel for AVX2, where the build enables it.
 */
#if defined(__AVX2__)
#include "instrument/synth/voice/vocoder_kernel.inc"

const VocoderKernel kVocoderAvx2 = {AnalyseAll, PlayAll};
#endif
