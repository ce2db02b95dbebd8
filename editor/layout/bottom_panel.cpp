#include <array>
#include <cmath>

#include "editor/keys/bottom_keyboard.h"
#include "editor/keys/export_button.h"
#include "editor/keys/hold_control.h"
#include "editor/keys/octave_button.h"
#include "editor/keys/source_pills.h"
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
  kSources,
  kMoreLinks = kSources + kSourcePills.size(),
  kLinkMatrix,
  kSwing,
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
      Source(kSourcePills[0]),
      Source(kSourcePills[1]),
      Source(kSourcePills[2]),
      Source(kSourcePills[3]),
      Source(kSourcePills[4]),
      Source(kSourcePills[5]),
      Source(kSourcePills[6]),
      Source(kSourcePills[7]),
      Waiting("MORE LINKS", {0, 0, 75, 19}).Tagged(9972),
      Waiting("LINK MATRIX", {0, 0, 86, 19}).Tagged(9966),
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
constexpr float kLeastColumn = 20;  // of the octave buttons, so that a finger hits them
constexpr float kCorner = 26;       // where the window is resized
constexpr int kWhiteKeys = 75;      // of a piano with all 128 notes

// The strip's two ends: where sources of modulation stand, and what else a player sets. In a narrow window
// each has a row for itself.
struct StripRows {
  float sources;  // their top
  float buttons;  // their middle
};

StripRows RowsOf(const IRECT& strip, const WindowState& window) {
  const float lift = window.bottomCollapsed ? 0 : 2;
  if (window.IsNarrow()) return {strip.T + (window.bottomCollapsed ? 3 : 1), strip.B - 12.5f - lift};
  return {strip.MidY() - lift - 9.5f, strip.MidY() - lift};
}

void PlaceStrip(const IRECT& strip, const WindowState& window, std::span<Place> places) {
  const bool isNarrow = window.IsNarrow();
  const auto [top, middle] = RowsOf(strip, window);
  const float gap = isNarrow ? 6 : 8, end = strip.R - 10;
  const float width = std::clamp((strip.W() - (isNarrow ? 44 : 140)) / 5, isNarrow ? 50.f : 55.f, 90.f);
  float right = end;
  for (size_t row = kRecord; row >= kSwing; --row) {
    places[row].box = {right - width, middle - 12, right, middle + 12};
    right -= width + gap;
  }
  // As many sources as there is room for, and a button that leads to the others.
  const float limit = isNarrow ? end : right + gap - 8;
  float left = strip.L + 10;
  const auto put = [&](size_t row) {
    places[row].box = IRECT::Sized(left, top, places[row].box.W(), 19);
    left = places[row].box.R + 8;
  };
  float all = places[kLinkMatrix].box.W();
  for (const SourcePill& pill : kSourcePills) all += pill.width + 8;
  const bool fitsAll = left + all <= limit;
  size_t next = kSources;
  const float reserved = fitsAll ? 0 : places[kMoreLinks].box.W() + 8;
  while (next < kMoreLinks && left + places[next].box.W() <= limit - reserved) put(next++);
  for (; next < kMoreLinks; ++next) places[next].shown = false;
  places[kMoreLinks].shown = !fitsAll;
  places[kLinkMatrix].shown = fitsAll;
  put(fitsAll ? kLinkMatrix : kMoreLinks);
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
  const float column = std::max(keys.W() / (kWhiteKeys + 2), kLeastColumn), middle = std::floor(keys.MidY());
  const IRECT left = keys.FromLeft(column);
  IRECT right = keys.FromRight(column);
  places[kOctaveDown].box = {left.L, left.T, left.R, middle};
  places[kFewerOctaves].box = {left.L, middle, left.R, left.B};
  places[kKeyboard].box = {left.R, keys.T, right.L, keys.B};
  right.B -= kCorner;
  const float upper = std::floor(right.T + 0.42f * right.H());
  places[kOctaveUp].box = {right.L, right.T, right.R, upper};
  places[kMoreOctaves].box = {right.L, upper, right.R, right.B};
}

void Arrange(const WindowState& window, std::span<const Row>, std::span<Place> places) {
  const IRECT area = window.Bounds().FromBottom(window.BottomHeight());
  places[kGround].box = area;
  for (size_t i = kPitchWheel; i < kCount; ++i) places[i].shown = !window.bottomCollapsed;
  if (window.bottomCollapsed) {
    const IRECT strip{area.L + 3, area.T + 3, area.R + 4 - kCorner, area.B - 3};
    return PlaceStrip(strip, window, places);
  }
  const IRECT inner{kWheelsWidth, area.T + kEdge, area.R - kEdge, area.B - kEdge};
  const IRECT strip = inner.FromTop(window.IsNarrow() ? 50 : 25);
  PlaceStrip(strip, window, places);
  PlaceWheels(inner.T, inner.B, places);
  PlaceKeys({inner.L, strip.B, inner.R, inner.B}, places);
}

}  // namespace

PanelTable BottomPanelTable() {
  return {BottomRows(), Arrange};
}

}  // namespace editor
