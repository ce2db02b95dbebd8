#pragma once

#include <array>
#include <vector>

#include "instrument/synth/piece.h"

// Whose arpeggiator each block follows: another block, or -1 for nobody.
using ArpFollowing = std::array<int, kNumSynthBlocks>;

// The block at the far end, whose pattern this one plays; itself when it follows nobody. In a circle it is
// the lowest block of the circle.
int ArpLeaderOf(const ArpFollowing& following, int block);

// One of the signals that move an arpeggiator's steps in place of its clock.
struct StepTriggerLink {
  int source = 0;    // ModSource
  int block = 0;     // whose LFO or arpeggiator it is
  float amount = 0;  // -1 to 1
};
using StepTriggerLinks = std::array<std::vector<StepTriggerLink>, kNumSynthBlocks>;
