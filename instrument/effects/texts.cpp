/*
 * Turns effect values into text: slopes by name or as a percentage, delay times in milliseconds or
 * as the label of a synced step.
 */
#include "instrument/effects/texts.h"

#include <charconv>

#include "instrument/effects/delay_time.h"

namespace {

// With a dot, whatever the user's language.
std::string Fixed(double value, int decimals, const char* unit) {
  char text[32];
  const auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, decimals);
  // A number too long for the buffer gives an empty text, without the unit.
  return end.ec == std::errc() ? std::string(text, end.ptr) + unit : std::string();
}

}  // namespace

std::string FXSlopeText(double value) {
  if (value < 0.01) return "12dB";
  if (value > 0.99) return "24dB";
  return Fixed(value * 100, 0, "%");
}

std::string FXDelayTimeText(double value, bool synced) {
  return synced ? DelaySyncStep(value).label : Fixed(value, 1, " ms");
}
