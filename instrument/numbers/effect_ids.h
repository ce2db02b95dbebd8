#pragma once

#include "instrument/numbers/param_ids.h"

// The effect plug-in's list: shorter blocks, and behind them the instrument's numbers, up to the last of the
// ten effects.
inline constexpr int kNumEffectParams = 2350;
inline constexpr ParamMap kVelmoraFXParams(201);
