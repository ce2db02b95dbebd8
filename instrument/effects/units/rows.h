#pragma once

#include "instrument/effects/param_row.h"

// The parameters of each kind, in the order of SetParam's indices.
extern const std::span<const FXParamRow> kEqParams, kDistortionParams, kBitcrusherParams, kCompressorParams,
    kPhaserParams, kFlangerParams, kChorusParams, kFilterParams, kDelayParams, kReverbParams;
