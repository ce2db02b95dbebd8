#pragma once

#include "instrument/numbers/block_params.h"
#include "instrument/synth/block_settings.h"
#include "instrument/synth/tails.h"

// The ways in which a block modulates others, each with a gain of its own.
struct SendKind {
  VoiceSignal signal;
  int gain;  // the parameter
  double BlockSettings::*setting;
  float factor;
  bool turns;  // with the panning
};
inline constexpr SendKind kSendKinds[] = {
    {kSendDFM, BlockParam::kDFMGain, &BlockSettings::dfmGain, 1, false},
    {kSendAFM, BlockParam::kAFMGain, &BlockSettings::afmGain, 2, true},
    {kSendAM, BlockParam::kAMGain, &BlockSettings::amGain, 2, true},
    {kSendBlend, BlockParam::kBlendGain, &BlockSettings::blendGain, 1, true}};
