#pragma once

#include <string>

// How effect values read that aren't a number with a label.
std::string FXSlopeText(double value);
std::string FXDelayTimeText(double value, bool synced);
