#pragma once

#include <vector>

#include "instrument/sequencer/clips.h"

// Automation that lies below clips.
namespace velmora_seq {

// All of a row that has points, from the clip's beginning on.
std::vector<AutomationEnvelope> LanesBelow(const Project& song, int row, const Item& clip);
// Puts one below a clip of this row. One that is new there rests before and behind it.
void PasteLane(Project& song, int row, const AutomationEnvelope& lane, const Item& clip, float rest);

// What a hand did with the wheels while it played belongs to the clip that it played. So these lines go with
// it, but stay where another clip lies.
struct WheelLine {
  uint32_t clip = 0;
  AutomationEnvelope line;  // from the clip's beginning on
};
std::vector<WheelLine> TakeWheelLines(Project& song, const ClipSet& clips);
void PutWheelLines(Project& song, const std::vector<WheelLine>& lines);  // wherever their clips lie now
// The same for one wheel's lane before clips of its row are moved or stretched. These say where they will
// lie.
void FitWheelLine(AutomationEnvelope& lane, const std::vector<Item>& items, const std::vector<Item>& changed,
                  float songLength);

}  // namespace velmora_seq
