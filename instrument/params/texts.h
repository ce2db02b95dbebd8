#pragma once

#include <string>

#include "instrument/numbers/blend_names.h"

// How values read that aren't a number with a label.
std::string LfoRateText(double hz);
std::string ArpRateText(double hz);
std::string CentsText(double semitones);
std::string DegreesText(double degrees);
std::string PlaceText(double place);  // in a sample, 0 to 1

// Modes lie along one way; between two of them both are heard: "Mult 40% Darkn".
std::string BlendText(double blend);
