#pragma once

#include "instrument/synth/block_params.h"

// The instrument's parameter list. Its order is part of every saved sound.
inline constexpr int kNumBlocks = 8;
inline constexpr int kNumParams = 3503;

constexpr int BlockParamIndex(int block, int param) {
  return block * BlockParam::kCount + param;
}

struct GlobalParam {
  enum Id : int {
    kMasterVolume = 2200,
    kMasterCutoff = 2201,
    kMasterResonance = 2202,
    kMacro = 2203,  // and the next 7
    kPitchBendRange = 2211,
    kModWheelRatio = 2212,
    kPolyphony = 2213,
    kEffects = 2214,      // the ten units of the first effect chain
    kEffectSends = 2270,  // of those units, eight each
    kTune = 2351,
    kArpRandom = 2352,      // four for each block: speed, note, length, velocity
    kSpectralBlend = 2384,  // one for each block
    kMasterSwing = 2392,
    kSampleResample = 2393,   // one for each block
    kVolumeSends = 2401,      // of the eight volume units, eight each
    kVolumeSums = 2465,       // one for each volume unit
    kMoreEffects = 2473,      // the units of chains 2 to 8
    kMoreEffectSends = 2865,  // of those units, eight each
    kMoreEffectSums = 3425,   // one for each of those units
    kStepTrigger = 3495,      // one for each block
  };
};
