#include "instrument/effects/registry.h"

#include "instrument/effects/units/rows.h"

const std::array<FXKind, kFXKinds>& FXRegistry() {
  static const std::array<FXKind, kFXKinds> kinds{{
      {"EQ", kEqParams},
      {"DIST", kDistortionParams},
      {"BITCRUSH", kBitcrusherParams},
      {"COMP", kCompressorParams},
      {"PHASER", kPhaserParams},
      {"FLANGER", kFlangerParams},
      {"CHORUS", kChorusParams},
      {"FILTER", kFilterParams},
      {"DELAY", kDelayParams},
      {"REVERB", kReverbParams},
  }};
  return kinds;
}
