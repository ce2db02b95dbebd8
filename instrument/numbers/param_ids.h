#pragma once

#include "instrument/numbers/block_params.h"
#include "instrument/numbers/param_map.h"

// The instrument's parameter list. Its order is part of every saved sound.
inline constexpr int kNumParams = 3503;

// Those of the effects are listed in instrument/effects/slots.h.
struct GlobalParam {
  enum Id : int {
    kMasterVolume = 2200,
    kMasterCutoff = 2201,
    kMasterResonance = 2202,
    kMacro = 2203,  // and the next 7
    kPitchBendRange = 2211,
    kModWheelRatio = 2212,
    kPolyphony = 2213,
    kTune = 2351,
    kArpRandom = 2352,      // four for each block: speed, note, length, velocity
    kSpectralBlend = 2384,  // one for each block
    kMasterSwing = 2392,
    kSampleResample = 2393,  // one for each block
    kStepTrigger = 3495,     // one for each block
  };
};

inline constexpr ParamMap kVelmoraParams(BlockParam::kCount,
                                         {{{BlockParam::kArpRandom, 4, GlobalParam::kArpRandom},
                                           {BlockParam::kSpectralBlend, 1, GlobalParam::kSpectralBlend},
                                           {BlockParam::kSampleResample, 1, GlobalParam::kSampleResample},
                                           {BlockParam::kStepTrigger, 1, GlobalParam::kStepTrigger}}});

constexpr int BlockParamIndex(int block, int param) {
  return kVelmoraParams.NumberOf(block, param);
}
