#pragma once

#include <utility>
#include <vector>

#include "instrument/sequencer/project.h"

namespace velmora_seq {

using Stretches = std::vector<std::pair<float, float>>;  // from beat to beat, in order and apart

// The curve with this piece in place of what lies there. The piece begins and ends with a point; where the
// old line meets it elsewhere, it jumps.
std::vector<AutomationPoint> PutPiece(const AutomationEnvelope& lane,
                                      const std::vector<AutomationPoint>& piece, float songLength);

// The curve when some stretches of it move by so many beats, and the song ends there. It is cut at their
// ends, so that everything beside them sounds as before; they take the place of what they come to lie on.
// Cuts that nobody needs any more heal, so the way back leaves the curve that there was.
std::vector<AutomationPoint> MoveStretches(const AutomationEnvelope& lane, const Stretches& moved,
                                           float beats, float songLength);

}  // namespace velmora_seq
