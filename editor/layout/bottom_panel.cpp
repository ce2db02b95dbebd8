#include <array>
#include <cmath>

#include "editor/keys/bottom_keyboard.h"
#include "editor/keys/export_button.h"
#include "editor/keys/hold_control.h"
#include "editor/keys/octave_button.h"
#include "editor/keys/wheels.h"
#include "editor/layout/tables.h"
#include "editor/services/services.h"

namespace editor {
namespace {

Row Keyboard() {
  const Row row{[](const Making& m) -> IControl* {
                  return new BottomKeyboard(m.services.host, m.services.keys, m.box);
                },
                {0, 0, 100, 100}};
  return row.Tagged(BottomKeyboard::kTag);
}

enum Rows {
  kGround,
  kSwing,  // the strip's pills, from the left
  kHold,
  kTune,
  kPolyphony,
  kRecord,
  kPitchWheel,
  kModWheel,
  kPitchText,
  kModText,
  kPitchKnob,
  kModKnob,
  kOctaveDown,
  kOctaveUp,
  kFewerOctaves,
  kMoreOctaves,
  kKeyboard,
  kCount
};

std::span<const Row> BottomRows() {
  using Octave = BottomKeyboardOctaveButton;
  static const std::array<Row, kCount> kRows = {
      Panel({0, 0, 0, 130}, look::kPanel).Tagged(9981),
      SwingPill(),
      HoldPill(),
      TunePill(),
      PolyphonyPill(),
      RecordPill(),
      PitchWheel(),
      ModWheel(),
      PitchRangeText(),
      ModRatioText(),
      PitchRangeKnob(),
      ModRatioKnob(),
      OctaveButton(Octave::kShift, -1, 9975),
      OctaveButton(Octave::kShift, 1, 9974),
      OctaveButton(Octave::kCount, -1, 9970),
      OctaveButton(Octave::kCount, 1, 9969),
      Keyboard(),
  };
  return kRows;
}

constexpr float kEdge = 5;
constexpr float kWheelsWidth = 75;
constexpr int kWhiteKeys = 75;  // of a piano with all 128 notes

// Pills at the right end of the strip. Below 680 units they have its lower row for themselves.
void PlacePills(const IRECT& strip, bool isNarrow, float middle, std::span<Place> places) {
  const float gap = isNarrow ? 6 : 8;
  const float width = std::clamp((strip.W() - (isNarrow ? 44 : 140)) / 5, isNarrow ? 50.f : 55.f, 90.f);
  float right = strip.R - 10;
  for (int row = kRecord; row >= kSwing; --row) {
    places[static_cast<size_t>(row)].box = {right - width, middle - 12, right, middle + 12};
    right -= width + gap;
  }
}

void PlaceWheels(float top, float bottom, std::span<Place> places) {
  const float wheelEnd = bottom - 49, knob = bottom - 32.5f;
  places[kPitchWheel].box = {7, top + 2, 38, wheelEnd};
  places[kModWheel].box = {42, top + 2, 73, wheelEnd};
  places[kPitchText].box = {5, wheelEnd + 2, 40, knob - 1};
  places[kModText].box = {40, wheelEnd + 2, 75, knob - 1};
  places[kPitchKnob].box = IRECT::Sized(7.5f, knob, 30, 30);
  places[kModKnob].box = IRECT::Sized(42.5f, knob, 30, 30);
}

void PlaceKeys(const IRECT& keys, std::span<Place> places) {
  const float key = keys.W() / (kWhiteKeys + 2), middle = std::floor(keys.MidY());
  const IRECT left = keys.FromLeft(key), right = keys.FromRight(key);
  places[kOctaveDown].box = {left.L, left.T, left.R, middle};
  places[kFewerOctaves].box = {left.L, middle, left.R, left.B};
  places[kOctaveUp].box = {right.L, right.T, right.R, middle};
  places[kMoreOctaves].box = {right.L, middle, right.R, right.B};
  places[kKeyboard].box = {left.R, keys.T, right.L, keys.B};
}

void Arrange(const WindowState& window, std::span<const Row>, std::span<Place> places) {
  const IRECT area = window.Bounds().FromBottom(window.BottomHeight());
  const bool isNarrow = window.IsNarrow();
  places[kGround].box = area;
  for (size_t i = kPitchWheel; i < kCount; ++i) places[i].shown = !window.bottomCollapsed;
  if (window.bottomCollapsed) {
    const IRECT strip = area.Inset(3);
    return PlacePills(strip, isNarrow, isNarrow ? strip.B - 12.5f : strip.MidY(), places);
  }
  const IRECT inner{kWheelsWidth, area.T + kEdge, area.R - kEdge, area.B - kEdge};
  const IRECT strip = inner.FromTop(isNarrow ? 50 : 25);
  PlacePills(strip, isNarrow, isNarrow ? strip.B - 14.5f : strip.MidY() - 2, places);
  PlaceWheels(inner.T, inner.B, places);
  PlaceKeys({inner.L, strip.B, inner.R, inner.B}, places);
}

}  // namespace

PanelTable BottomPanelTable() {
  return {BottomRows(), Arrange};
}

}  // namespace editor
