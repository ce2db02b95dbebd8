#pragma once

#include "instrument/synth/voice/blend.h"

// One mode for all frames, or one for each.
using BlendKernel = void(float* signal, const float* with, const float* modes, float mode, int n);
BlendKernel BlendBaseline, BlendAvx2;
