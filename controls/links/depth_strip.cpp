/*
 * Works out where the dials for a target's links lie, and what their sources are called.
 * PlaceBeside sets the closed spot, the open one, the direction and the dials per row; RowY,
 * SlotOf, Panel, SlotAt and Hits build on these, so it has to run first. As `open` goes from 0 to
 * 1, each dial slides from the closed spot to its own slot, and the hit tests follow the movement.
 */
#include "controls/links/depth_strip.h"

#include <cmath>

#include "instrument/links/link_names.h"

namespace controls {
namespace {

constexpr float kClosed = 8.5f, kOpened = 14;  // radius of a dial
constexpr float kAbove = 34, kBelow = 42;      // its middle to the ends of its slot
constexpr float kMargin = 3;
constexpr float kBeside = 10;  // an open strip leaves the knob's rings in view
constexpr int kMostRows = 6;   // more of them open where they are fewer

float Between(float a, float b, float share) {
  return a + (b - a) * share;
}

// Looked up by source.index, so the order has to match the lanes' numbers. The short mark comes
// first, then the full name.
constexpr const char* kLanes[kLinkArpLanes][2] = {
    {"AL", "Length"}, {"AN", "Note"}, {"AV", "Velocity"}, {"AS", "Step"}};

}  // namespace

void DepthStrip::PlaceBeside(const IRECT& place, const IRECT& canvas, bool isOnCanvas) {
  const bool isMarker = target->IsWaveformMarker();
  if (place.W() > 2 * place.H() && place.H() > 50 * unit) {  // a grid
    x = place.L + 9 * unit;
    y = place.T + 9 * unit;
  } else if (place.H() < 40 * unit && !isMarker) {  // a button: others stand beside it
    x = place.R - 3 * unit;
    y = place.T;
  } else {
    x = place.R + 15 * unit;
    // Off the middle by 0.35 of the height, but at most 20 units: 17.5 for a height of 50 units,
    // 20 for one of 80.
    y = place.MidY() + (isMarker ? 0 : std::min(0.35f * place.H(), 20 * unit)) * (isHigh ? -1.f : 1.f);
  }
  // The first dial opens where the hand rests, so that a press there pulls it.
  const float slot = kSlot * unit, end = slot / 2 + kMargin * unit,
              besideHand = std::min(x + kBeside * unit, area.R - end);
  const float rightwards = area.R - end - besideHand, toTheLeft = place.L - 2 * end - area.L;
  // The first dial needs no way, hence the 1: with slots of 50, a way of 120 holds 3 dials.
  // Without room there is still one, so SlotOf never divides by 0.
  const auto fitting = [slot](float way) { return std::max(static_cast<int>(way / slot) + 1, 1); };
  perRow = fitting(rightwards);
  // Beside the panels' knobs there are buttons at the outer side.
  const bool isInPanel = !isOnCanvas && (place.B <= canvas.T || place.T >= canvas.B);
  // Rows() is asked while perRow is the count that fits to the right, so that has to be set
  // before.
  leftwards = isInPanel ? x > area.MidX() : Rows() > kMostRows && toTheLeft > rightwards;
  if (leftwards) perRow = fitting(toTheLeft);
  openX = leftwards ? place.L - end : besideHand;
  openY = y;
  if (!isOnCanvas && place.B <= canvas.T) {
    openX = place.MidX();
    // The top edge of the first row then lies kMargin units below the canvas's edge, just where
    // `way` ends.
    openY = canvas.T + (kAbove + kMargin) * unit;
    way = {place.L, place.T, x + kClosed * unit, canvas.T + kMargin * unit};
  }
}

// Rows that have no room below the first one stand above it.
float DepthStrip::RowY(int row) const {
  const float height = kRow * unit, top = openY - kAbove * unit, highest = area.T + kMargin;
  const auto room = static_cast<int>((area.B - kMargin - top) / height);
  // Of 5 rows with room for 3, rows 0 to 2 go downwards, and rows 3 and 4 stand one and two
  // heights above the first.
  const int below = std::clamp(room - 1, 0, Rows() - 1), above = Rows() - 1 - below;
  if (room >= 1 && top - static_cast<float>(above) * height >= highest)
    return openY + static_cast<float>(row <= below ? row : below - row) * height;
  // All of them stay in the area, though the first dial then moves away from its place.
  const float lowest = area.B - kMargin - static_cast<float>(Rows()) * height;
  // The rows move as one block, up from the lower edge if need be. If they are taller than the
  // area, the upper edge wins.
  return openY + static_cast<float>(row) * height + std::max(std::min(top, lowest), highest) - top;
}

DepthStrip::Slot DepthStrip::SlotOf(int link) const {
  const auto column = static_cast<float>(link % perRow);
  const float opened = openX + column * kSlot * unit * (leftwards ? -1 : 1);
  // The dials start on top of each other at the closed spot and spread as `open` grows.
  Slot slot{Between(x, opened, open), Between(y, RowY(link / perRow), open),
            Between(kClosed, kOpened, open) * unit};
  slot.box = {slot.x - kSlot / 2 * unit, slot.y - kAbove * unit, slot.x + kSlot / 2 * unit,
              slot.y + kBelow * unit};
  slot.cross = {slot.box.L, slot.y + (kOpened + 5) * unit, slot.box.R, slot.box.B};
  return slot;
}

IRECT DepthStrip::Panel() const {
  IRECT all;
  for (int i = 0; i < static_cast<int>(links.size()); ++i) all = all.Union(SlotOf(i).box);
  const Slot first = SlotOf(0);
  const IRECT closed = IRECT::Around(first.x, first.y, 2 * first.radius, 2 * first.radius);
  return {Between(closed.L, all.L, open), Between(closed.T, all.T, open), Between(closed.R, all.R, open),
          Between(closed.B, all.B, open)};
}

int DepthStrip::SlotAt(float atX, float atY) const {
  // Until the strip is half open, a hit means the first link, wherever the dials are on their way.
  if (open < 0.5f) return Hits(atX, atY) ? 0 : -1;
  for (int i = 0; i < static_cast<int>(links.size()); ++i) {
    if (SlotOf(i).box.Contains(atX, atY)) return i;
  }
  return -1;
}

bool DepthStrip::Hits(float atX, float atY) const {
  if (!area.Contains(atX, atY)) return false;
  if (open > 0.01f && Panel().Grown(kMargin).Contains(atX, atY)) return true;
  // The closed spot still counts while the strip is open, when the panel may lie elsewhere.
  return std::hypot(atX - x, atY - y) <= (kClosed + 1) * unit;
}

std::string ShortName(const LinkSource& source, bool withBlock) {
  const std::string number = std::to_string(source.index + 1), block = std::to_string(source.block + 1);
  const auto i = static_cast<size_t>(source.index);
  switch (source.kind) {
    case LinkSource::kMacro:
      return "M" + number;
    case LinkSource::kLfo:
      // Indices count from 0 and names from 1: index 1 in block 0 gives L1-2, or L2 without the
      // block.
      return withBlock ? "L" + block + "-" + number : "L" + number;
    case LinkSource::kArp:
      return kLanes[i][0] + (withBlock ? block : "");
    case LinkSource::kPerformance:
      break;
  }
  return source.index < kFirstOutputSource ? kPlayedSources[i].mark
                                           : "O" + std::to_string(source.index - kFirstOutputSource + 1);
}

std::string AmountHint(const LinkSource& source) {
  // The return type is written out because some cases give plain text and others a string.
  const auto name = [&]() -> std::string {
    const std::string number = std::to_string(source.index + 1), block = std::to_string(source.block + 1);
    const auto i = static_cast<size_t>(source.index);
    switch (source.kind) {
      case LinkSource::kMacro:
        return "Macro Mod";
      case LinkSource::kLfo:
        return "LFO " + number + " (OSC " + block + ")";
      case LinkSource::kArp:
        return "ARP " + block + " " + kLanes[i][1];
      case LinkSource::kPerformance:
        break;
    }
    return source.index < kFirstOutputSource ? kPlayedSources[i].helped
                                             : "OSC " + std::to_string(source.index - kFirstOutputSource + 1);
  };
  return name() + " Amount: Drag up/down to adjust intensity.";
}

}  // namespace controls
