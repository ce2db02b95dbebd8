#pragma once

#include <array>

#include "instrument/synth/lfo.h"

// Takes the plain value of a block's parameter (BlockParam). False when it belongs to none of the four LFOs.
bool SetLfoParam(std::array<LfoSettings, 4>& lfos, int param, double value);
