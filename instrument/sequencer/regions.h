#pragma once

#include <string_view>

#include "instrument/sequencer/project.h"

// Named parts of the song, in order of time.
namespace velmora_seq {

// Gets the first free name of "R1", "R2" and so on. The index, or -1 when nothing lies between the beats or
// the song holds no more regions.
int AddRegion(Project& song, float start, float end);
// Blanks around a name don't count. False, and the region keeps its name, when nothing else is left.
bool NameRegion(Project& song, int region, std::string_view name);
void RemoveRegion(Project& song, int region);

// A whole number of bars for the song, as the user types it; 0 for anything else and beyond 1 to 128.
int BarsFromText(std::string_view text);
// The length that so many bars have, cut to whole bars where the song can't be longer.
float LengthOfBars(const Project& song, int bars);

}  // namespace velmora_seq
