#include "instrument/core/display_previews.h"

#include <utility>

#include "support/steady_clock.h"

namespace {
constexpr double kShownSeconds = 1.2, kShownAfterwards = 1;
}

void DisplayPreview::Show(int newKind, int newParam, bool gesture) {
  kind = newKind;
  param = newParam;
  moves |= gesture;
  until = SteadySeconds() + kShownSeconds;
}

bool DisplayPreview::EndGesture(int endedParam) {
  if (endedParam >= 0 && endedParam != param) return false;
  moves = false;
  until = SteadySeconds() + kShownAfterwards;
  return true;
}

bool DisplayPreview::Cancel() {
  return std::exchange(*this, {}).kind != 0;
}

bool DisplayPreview::Expire() {
  return !moves && SteadySeconds() >= until && Cancel();
}
