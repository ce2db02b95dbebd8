/*
 * Lays out the panel at the window's bottom: modulation sources and play buttons in a strip, with
 * the wheels and the keyboard below. BottomRows lists the controls in the order of the enum, and
 * Arrange writes their places at the same indexes, so both must change together. MissingSources
 * runs the same layout only to learn which sources found no room.
 */
#include <array>
#include <cmath>

#include "editor/keys/bottom_keyboard.h"
#include "editor/keys/export_button.h"
#include "editor/keys/hold_control.h"
#include "editor/keys/octave_button.h"
#include "editor/keys/source_pills.h"
#include "editor/keys/wheels.h"
#include "editor/layout/window_places.h"
#include "editor/services.h"
#include "editor/services/tags.h"

namespace editor {
namespace {

Row Keyboard() {
  const Row row{
      [](const Making& m) -> IControl* { return new BottomKeyboard(m.services.host, All(m).keys, m.box); },
      {0, 0, 100, 100}};
  return row.Tagged(BottomKeyboard::kTag);
}

// Indexes into both the table and the places. With eight pills the sources take 1 to 8, and
// kMoreLinks is 9. Loops rely on the order too: kSwing to kRecord are the buttons from left to
// right, and a collapsed panel hides what starts at kPitchWheel.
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
  // The sources are written out one by one, so another pill needs a row here too, or the rows
  // behind it no longer match their indexes.
  static const std::array<Row, kCount> kRows = {
      Panel({0, 0, 0, 130}, look::kPanel).Tagged(Tag::kBottomPanel),
      Source(kSourcePills[0]),
      Source(kSourcePills[1]),
      Source(kSourcePills[2]),
      Source(kSourcePills[3]),
      Source(kSourcePills[4]),
      Source(kSourcePills[5]),
      Source(kSourcePills[6]),
      Source(kSourcePills[7]),
      Opens(CardId::kPerformance, "MORE LINKS", {0, 0, 75, 19}).Tagged(Tag::kMoreLinks),
      Opens(CardId::kLinks, "LINK MATRIX", {0, 0, 86, 19}).Tagged(Tag::kLinkMatrix),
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
      OctaveButton(Octave::kShift, -1, Tag::kOctaveDown),
      OctaveButton(Octave::kShift, 1, Tag::kOctaveUp),
      OctaveButton(Octave::kCount, -1, Tag::kFewerOctaves),
      OctaveButton(Octave::kCount, 1, Tag::kMoreOctaves),
      Keyboard(),
  };
  return kRows;
}

constexpr float kEdge = 5;
constexpr float kWheelsWidth = 75;
constexpr float kStripMargin = 10, kSourceGap = 8;
constexpr float kLeastColumn = 20;  // of the octave buttons, so that a finger hits them
constexpr float kCorner = 26;       // where the window is resized
constexpr int kWhiteKeys = 75;      // of a piano with all 128 notes

// What a player sets, at the strip's right end. Gives the left edge of the first.
float PlaceButtons(const IRECT& strip, bool isNarrow, float middle, std::span<Place> places) {
  const float gap = isNarrow ? 6 : 8;
  // In a narrow window 44 is four gaps of 6 and two margins of 10, so the five buttons can fill
  // the strip: 344 leaves 300, or 60 for each.
  const float width = std::clamp((strip.W() - (isNarrow ? 44 : 140)) / 5, isNarrow ? 50.f : 55.f, 90.f);
  // One gap too far right, as the loop takes off a gap before each button, the first included.
  float left = strip.R - kStripMargin + gap;
  for (size_t row = kRecord; row >= kSwing; --row) {
    left -= width + gap;
    places[row].box = {left, middle - 12, left + width, middle + 12};
  }
  return left;
}

// As many sources of modulation as there is room for, and the button that leads to all links, or to the
// other sources.
void PlaceSources(float left, float limit, float top, std::span<Place> places) {
  // Moves a box but keeps its width, which PlaceRows has copied from the table.
  const auto put = [&](size_t row) {
    places[row].box = IRECT::Sized(left, top, places[row].box.W(), 19);
    left = places[row].box.R + kSourceGap;
  };
  float all = left + places[kLinkMatrix].box.W();
  for (const SourcePill& pill : kSourcePills) all += pill.width + kSourceGap;
  const bool fitsAll = all <= limit;
  places[kMoreLinks].shown = !fitsAll;
  places[kLinkMatrix].shown = fitsAll;
  // Room for the button to the other links is set aside before the sources are placed: 75 and a
  // gap of 8 lower the limit by 83.
  if (!fitsAll) limit -= places[kMoreLinks].box.W() + kSourceGap;
  size_t next = kSources;
  while (next < kMoreLinks && left + places[next].box.W() <= limit) put(next++);
  put(fitsAll ? kLinkMatrix : kMoreLinks);
  for (; next < kMoreLinks; ++next) places[next].shown = false;
}

// In a narrow window both have a row for themselves.
void PlaceStrip(const IRECT& strip, const WindowState& window, std::span<Place> places) {
  const float left = strip.L + kStripMargin, lift = window.bottomCollapsed ? 0 : 2;
  if (window.IsNarrow()) {
    PlaceButtons(strip, true, strip.B - 12.5f - lift, places);
    PlaceSources(left, strip.R - kStripMargin, strip.T + 3 - lift, places);
  } else {
    const float middle = strip.MidY() - lift;
    // The buttons come first, since their left edge is where the sources have to end.
    const float buttons = PlaceButtons(strip, false, middle, places);
    PlaceSources(left, buttons - kSourceGap, middle - 9.5f, places);
  }
}

void PlaceWheels(float top, float bottom, std::span<Place> places) {
  // Counted up from the bottom: the knob, its text above it, and the wheel takes the height that
  // is left.
  const float wheelEnd = bottom - 49, knob = bottom - 32.5f;
  places[kPitchWheel].box = {7, top + 2, 38, wheelEnd};
  places[kModWheel].box = {42, top + 2, 73, wheelEnd};
  places[kPitchText].box = {5, wheelEnd + 2, 40, knob - 1};
  places[kModText].box = {40, wheelEnd + 2, 75, knob - 1};
  places[kPitchKnob].box = IRECT::Sized(7.5f, knob, 30, 30);
  places[kModKnob].box = IRECT::Sized(42.5f, knob, 30, 30);
}

void PlaceKeys(const IRECT& keys, std::span<Place> places) {
  // A button's column is as wide as a white key when 75 keys and two columns share the width: 1925
  // gives 25. Below 1540 the least width of 20 takes over.
  const float column = std::max(keys.W() / (kWhiteKeys + 2), kLeastColumn), middle = std::floor(keys.MidY());
  const IRECT left = keys.FromLeft(column);
  IRECT right = keys.FromRight(column);
  places[kOctaveDown].box = {left.L, left.T, left.R, middle};
  places[kFewerOctaves].box = {left.L, middle, left.R, left.B};
  places[kKeyboard].box = {left.R, keys.T, right.L, keys.B};
  // Only the right column ends higher, which keeps its lower button off the resizer's corner.
  right.B -= kCorner;
  const float upper = std::floor(right.T + 0.42f * right.H());
  places[kOctaveUp].box = {right.L, right.T, right.R, upper};
  places[kMoreOctaves].box = {right.L, upper, right.R, right.B};
}

void Arrange(const WindowState& window, std::span<const Row>, std::span<Place> places) {
  const IRECT area = window.Bounds().FromBottom(window.BottomHeight() - window.stripHeight);
  places[kGround].box = area;
  for (size_t i = kPitchWheel; i < kCount; ++i) places[i].shown = !window.bottomCollapsed;
  if (window.bottomCollapsed) {
    // The buttons end 32 before the window's right edge, 22 from this strip and 10 from its
    // margin, and so clear the resizer's 30.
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

// Bit i stands for source i, and the bit after the last source for the link matrix. If only the
// first five of eight sources fit, bits 5 to 8 are set, which is 480.
uint32_t MissingSources(const WindowState& window) {
  const std::vector<Place> places = PlaceRows(BottomPanelTable(), window);
  uint32_t missing = places[kLinkMatrix].shown ? 0 : 1u << kSourcePills.size();
  for (size_t i = 0; i < kSourcePills.size(); ++i) {
    if (!places[kSources + i].shown) missing |= 1u << i;
  }
  return missing;
}

PanelTable BottomPanelTable() {
  return {BottomRows(), Arrange};
}

}  // namespace editor
