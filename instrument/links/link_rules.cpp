/*
 * Decides whether a block's parameter follows links: those of the LFOs by their place within one
 * LFO, the others by a list of ranges.
 */
#include "instrument/links/link_rules.h"

#include <algorithm>

namespace {

using P = BlockParam;

// Both ends belong to a range, so a parameter put between them in BlockParam follows links as
// well. What no range has follows none.
constexpr ParamRange kFollowers[] = {
    {P::kVolume, P::kVolume},
    {P::kTune, P::kPulseWidth},
    {P::kUnison, P::kGlissando},
    {P::kPan, P::kPhase},
    {P::kVelSens, P::kVelSens},
    {P::kBlend, P::kBlend},
    {P::kCutoff, P::kFilterKeyTrack},
    {P::kFilterAttack, P::kFilterRelease},
    {P::kArpRate, P::kArpRate},
    {P::kArpSteps, P::kArpType},
    {P::kFXDrive, P::kFXBias},
    {P::kFXTone, P::kCrushMix},
    {P::kLfoStartPhase, P::kLfoStartPhase + 3},
    {P::kSampleLoopStart, P::kSampleLoopEnd},
    {P::kSampleLoopShift, P::kSampleLoopShift},
    {P::kBlendGain, P::kAMGain},
    {P::kArpRandom, P::kArpRandom + 3},
    {P::kStepTrigger, P::kStepTrigger},
};

}  // namespace

bool FollowsLinks(int blockParam) {
  if (blockParam >= P::kLfoFirst && blockParam < P::kLfoFirst + 4 * P::kLfoParams) {
    // The same rule serves all four LFOs, since the remainder drops which one it is.
    const int param = (blockParam - P::kLfoFirst) % P::kLfoParams;
    return param <= P::kLfoGain || param >= P::kLfoEnvAmount;  // the others are switches and lists
  }
  return std::any_of(std::begin(kFollowers), std::end(kFollowers),
                     [=](const ParamRange& range) { return range.Has(blockParam); });
}
