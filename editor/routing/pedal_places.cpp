/*
 * Works out in one pass from top to bottom where the pedals of a chain lie, then answers from
 * those boxes what a point hits and what a drop there means. PlacePedals makes one group for each
 * stage, lone pedals included, so an index into groups is a stage number; BoxOf, Find and the drop
 * methods rely on that. Coordinates are those of the x and y passed in, and scrolling therefore
 * needs a new PlacePedals.
 */
#include "editor/routing/pedal_places.h"

#include <algorithm>

#include "pedals/pedal_table.h"

namespace editor {
namespace {

// A row of 24 in a pitch of 34 has 2 units free above it and 8 below.
constexpr float kRow = 24, kPitch = 34, kBetweenStages = 8;
constexpr float kLeastWidth = 650;
constexpr float kGroupHeader = 20, kGroupTop = 28, kGroupEnd = 5, kGroupSide = 12;
constexpr float kFader = 24, kFaderGap = 6, kPanelMargin = 8;
constexpr float kGapReach = 5;  // of the ground between two stages

// The faders of an open pedal. Returns where the panel ends.
float PlaceFaders(PedalRow& row, float top) {
  const size_t count = pedals::PedalKindOf(row.slot).knobs.size();
  // 742 is the width of a row inside a group when the card has 766. A lone row, which has no side
  // margins, gets its fifth column at 742 already.
  const size_t columns = row.box.W() >= 766 - 2 * kGroupSide ? 5 : 4;
  // Rounds up: 7 knobs in 4 columns make (7 + 3) / 4 = 2 lines, and the panel is then 2 * 30 - 6 +
  // 16 = 70 high.
  const size_t lines = (count + columns - 1) / columns;
  const float height = static_cast<float>(lines) * (kFader + kFaderGap) - kFaderGap + 2 * kPanelMargin;
  row.panel = {row.box.L, top, row.box.R, top + height};
  // 11 units on the left and 8 after each column are taken off first. A row of 650 with 4 columns
  // leaves 151.75 for a fader.
  const float width =
      (row.box.W() - 11 - kPanelMargin * static_cast<float>(columns)) / static_cast<float>(columns);
  for (size_t i = 0; i < count; ++i) {
    const float left = row.box.L + 11 + static_cast<float>(i % columns) * (width + kPanelMargin);
    row.faders.push_back(IRECT::Sized(
        left, top + kPanelMargin + static_cast<float>(i / columns) * (kFader + kFaderGap), width, kFader));
  }
  return row.panel.B;
}

}  // namespace

PedalPlaces PlacePedals(const FXStages& stages, const std::bitset<kFXSlots>& open, float x, float y,
                        float width) {
  PedalPlaces places;
  // The width may come out larger than what was asked for; the caller reads it from the result and
  // can scroll. It also leaves the mix bar, which takes what remains of the row, at least 68 units
  // inside a group.
  places.width = std::max(kLeastWidth, width);
  const float right = x + places.width;
  float top = y;
  for (int stage = 0; stage < std::ssize(stages); ++stage) {
    const std::vector<int>& slots = stages[static_cast<size_t>(stage)];
    const bool isGroup = slots.size() > 1;
    PedalGroup group{{x, top, right, top}, {}, static_cast<int>(slots.size())};
    if (isGroup) {
      // The header begins 4 to the right, beside the coloured strip on the edge of the frame.
      group.header = {x + 4, top, right, top + kGroupHeader};
      top += kGroupTop;
    }
    for (const int slot : slots) {
      const float side = isGroup ? kGroupSide : 0;
      PedalRow row{slot, stage, {x + side, top + 2, right - side, top + 2 + kRow}};
      top += kPitch;
      // The panel begins 4 below the row, which ended 8 above top, and the next row follows 6
      // below the panel. Volume slots never unfold.
      if (open[static_cast<size_t>(slot)] && !IsVolumeSlot(slot)) top = PlaceFaders(row, top - 4) + kFaderGap;
      places.rows.push_back(std::move(row));
    }
    top += isGroup ? kGroupEnd : 0;
    // A lone folded pedal gets a box of 28, 2 around its row. Two folded pedals in a group get 28
    // + 2 * 34 + 5 = 101.
    group.box.B = top - (isGroup ? 0 : 6);
    places.groups.push_back(group);
    top += kBetweenStages;
  }
  if (stages.empty()) {
    places.none = {x, top, right, top + 28};
    top += 36;
  }
  places.add = IRECT::Around(x + places.width / 2, top + 18, 153, 26);
  places.height = places.add.B + 10 - y;
  return places;
}

// Null if the slot is not in the chain. The pointer leads into rows and is valid only until the
// places are replaced.
const PedalRow* PedalPlaces::RowOf(int slot) const {
  const auto at =
      std::find_if(rows.begin(), rows.end(), [slot](const PedalRow& row) { return row.slot == slot; });
  return at == rows.end() ? nullptr : &*at;
}

IRECT PedalPlaces::BoxOf(const PedalTarget& target) const {
  if (target.kind == PedalTarget::kAdd) return add;
  // A group has no slot, so it is answered before a row is looked up. Its index must be an
  // existing stage.
  if (target.kind == PedalTarget::kGroup) return groups[static_cast<size_t>(target.index)].header;
  const PedalRow* row = RowOf(target.slot);
  if (!row) return {};
  switch (target.kind) {
    case PedalTarget::kGrip:
      return row->Grip();
    case PedalTarget::kTitle:
      return row->Title();
    case PedalTarget::kSend:
      return row->Send(target.index);
    case PedalTarget::kAll:
    case PedalTarget::kClear:
    case PedalTarget::kSum:
      // Counts on kAll, kClear and kSum standing side by side in the enum: they give 0, 1 and 2.
      return row->Button(target.kind - PedalTarget::kAll);
    case PedalTarget::kMix:
      return IsVolumeSlot(row->slot) ? IRECT{} : row->Mix();
    case PedalTarget::kFader:
      // A folded row has no faders, so an index kept from before gets an empty box.
      return target.index < std::ssize(row->faders) ? row->faders[static_cast<size_t>(target.index)]
                                                    : IRECT{};
    case PedalTarget::kRemove:
      return row->Remove();
    default:
      return {};
  }
}

// Hits are tested with the boxes of BoxOf, the same ones that are painted. Ground between the
// cells or faders finds nothing.
PedalTarget PedalPlaces::Find(float x, float y) const {
  using T = PedalTarget;
  if (add.Contains(x, y)) return {T::kAdd};
  for (int stage = 0; stage < std::ssize(groups); ++stage) {
    if (groups[static_cast<size_t>(stage)].header.Contains(x, y)) return {T::kGroup, -1, stage};
  }
  for (const PedalRow& row : rows) {
    const auto hits = [&](const T& target) { return BoxOf(target).Contains(x, y); };
    if (row.box.Contains(x, y)) {
      for (const T::Kind kind : {T::kGrip, T::kTitle, T::kAll, T::kClear, T::kSum, T::kMix, T::kRemove}) {
        if (hits({kind, row.slot})) return {kind, row.slot};
      }
      for (int block = 0; block < kFXBlocks; ++block) {
        if (hits({T::kSend, row.slot, block})) return {T::kSend, row.slot, block};
      }
    }
    for (int fader = 0; row.panel.Contains(x, y) && fader < std::ssize(row.faders); ++fader) {
      if (hits({T::kFader, row.slot, fader})) return {T::kFader, row.slot, fader};
    }
  }
  return {};
}

IRECT PedalPlaces::DropBox(const FXPlace& place) const {
  // In an empty chain the note itself is the place for a drop, and there is no group to index.
  if (groups.empty()) return none;
  const bool isEnd = place.stage >= std::ssize(groups);
  const IRECT& box = groups[static_cast<size_t>(isEnd ? std::ssize(groups) - 1 : place.stage)].box;
  if (!place.IsNewStage()) return box;
  // The line runs 4 outside the box and the strip reaches 5 to both sides, so it overlaps the box
  // by 1.
  const float line = isEnd ? box.B + kBetweenStages / 2 : box.T - kBetweenStages / 2;
  return {box.L, line - kGapReach, box.R, line + kGapReach};
}

FXPlace PedalPlaces::DropAt(float x, float y) const {
  const int count = static_cast<int>(groups.size());
  // The strips go first because they overlap the edges of the boxes. The loop runs to count
  // itself, which stands for a new stage at the end.
  for (int stage = 0; stage <= count; ++stage) {
    if (DropBox({stage, -1}).Contains(x, y)) return {stage, -1};
  }
  for (int stage = 0; stage < count; ++stage) {
    const PedalGroup& group = groups[static_cast<size_t>(stage)];
    // The number of pedals as index means the end of the stage: {1, 2} for a second stage that
    // holds two.
    if (group.box.Contains(x, y)) return {stage, group.pedals};
  }
  return {};
}

}  // namespace editor
