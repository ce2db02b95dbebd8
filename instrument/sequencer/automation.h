#pragma once

#include <optional>

#include "instrument/sequencer/project.h"

// Editing of automation lanes.
namespace velmora_seq {

// Where a wheel stands that nobody touches. Knobs have no such place.
std::optional<float> RestOfWheel(int32_t target);

// Thins a recorded lane: straight runs keep only the points that matter by more than the tolerance, a flat
// lane keeps one. Both ends of bent and stepped segments stay.
void SimplifyAutomation(AutomationEnvelope& envelope, float tolerance);

// The curve from a beat on for so many beats, moved to beat 0. Bent segments that are cut become straight
// pieces.
AutomationEnvelope SliceAutomation(const AutomationEnvelope& envelope, float from, float length);

// Such a slice from its end to its beginning.
AutomationEnvelope MirrorAutomation(const AutomationEnvelope& slice, float length);

// Puts a slice into the lane in place of what lies there. Nothing is pasted beyond the limit, the song's
// length.
void PasteAutomation(AutomationEnvelope& envelope, const AutomationEnvelope& clip, float at, float clipLength,
                     float limit);

}  // namespace velmora_seq
