#if defined(__AVX2__)
#include "instrument/synth/vocoder_kernel.inc"

const VocoderKernel kVocoderAvx2 = {AnalyseAll, PlayAll};
#endif
