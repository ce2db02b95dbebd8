#include "instrument/synth/vocoder_kernel.inc"

const VocoderKernel kVocoderBaseline = {AnalyseAll, PlayAll};
