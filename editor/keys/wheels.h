#pragma once

#include "blocks/layout/row.h"

// The pitch and the modulation wheel, and how far each of them reaches.
namespace editor {

using namespace blocks;

Row PitchWheel();
Row ModWheel();
Row PitchRangeText();  // "2 st"
Row ModRatioText();    // "x1.00"
Row PitchRangeKnob();
Row ModRatioKnob();

}  // namespace editor
