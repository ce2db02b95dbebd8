/*
 * Turns parameter values into the text shown for them, with one plain function for each way of
 * reading.
 */
#include "instrument/params/texts.h"

#include <algorithm>

#include "framework/plugin/param.h"

using iplug::FormatFixed;

std::string LfoRateText(double hz) {
  return FormatFixed(hz, 2) + " Hz";
}

std::string ArpRateText(double hz) {
  return hz >= 1000 ? FormatFixed(hz / 1000, 1) + " kHz" : FormatFixed(hz, 2) + " Hz";
}

std::string CentsText(double semitones) {
  return FormatFixed(semitones * 100, 1);
}

std::string DegreesText(double degrees) {
  return FormatFixed(degrees, 0);
}

std::string PlaceText(double place) {
  return FormatFixed(place, 4);
}

std::string BlendText(double blend) {
  // The clamp keeps both names within the table: at 23 the part is 0, so mode + 1 is never read.
  // 3.4 gives mode 3 and part 0.4, hence 40% between two short names.
  blend = std::clamp(blend, 0.0, 23.0);
  const int mode = static_cast<int>(blend);
  const double part = blend - mode;
  if (part < 0.01) return kBlendModeNames[mode];
  if (part > 0.99) return kBlendModeNames[mode + 1];
  return std::string(kBlendModeShortNames[mode]) + " " + FormatFixed(part * 100, 0) + "% " +
         kBlendModeShortNames[mode + 1];
}
