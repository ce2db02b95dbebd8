/*
 * Builds the same vocoder kernel with this file's default instruction set.
 */
#include "instrument/synth/voice/vocoder_kernel.inc"

const VocoderKernel kVocoderBaseline = {AnalyseAll, PlayAll};
