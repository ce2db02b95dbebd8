/*
 * Keeps a curve on display for 1.2 seconds after each Show, or as long as a gesture goes on and
 * one second more; Expire has to be called regularly to clear it.
 */
#include "instrument/core/display_previews.h"

#include "support/steady_clock.h"

namespace {
constexpr double kShownSeconds = 1.2, kShownAfterwards = 1;
}

void DisplayPreview::Show(int newKind, int newParam, bool gesture) {
  kind = newKind;
  param = newParam;
  // A Show without a gesture doesn't end one that is going on; EndGesture does.
  moves |= gesture;
  until = SteadySeconds() + kShownSeconds;
}

void DisplayPreview::EndGesture(int endedParam) {
  if (endedParam >= 0 && endedParam != param) return;
  moves = false;
  until = SteadySeconds() + kShownAfterwards;
}

void DisplayPreview::Expire() {
  if (!moves && kind != 0 && SteadySeconds() >= until) *this = {};
}
