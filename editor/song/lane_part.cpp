/*
 * Sends what happens on the lanes to the desk or to a gesture. Everything left of the lanes' edge
 * belongs to the header and its buttons, everything right of it to the curve, where the delete
 * button goes before the points. Press notes what it took hold of, and DoubleClick acts if its own
 * place gives the same answer. HintFor tests places in much the same order as Press, so the two
 * should change together.
 */
#include "editor/song/lane_part.h"

#include <algorithm>
#include <utility>

#include "editor/song/lane_gestures.h"
#include "editor/song/lane_paint.h"

namespace editor {

using namespace iplug;
using namespace iplug::igraphics;
using namespace velmora_seq;

void LanePart::AskForTarget(const LaneDesk::Place& place, const IRECT& anchor) {
  mMenu.Clear();
  // The tag of an item is its index in this list. The menu's function keeps its own copy, as it
  // runs after this method has returned. There must be a lane at place here; PressButton has made
  // sure of it.
  const std::vector<int32_t> targets = mDesk.TargetsFor(place);
  for (int i = 0; i < std::ssize(targets); ++i) {
    const bool isIts = mDesk.Find(place)->target == targets[i];
    mMenu.AddItem(mDesk.Services().NameOfTarget(targets[i]), i,
                  isIts ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
  }
  mMenu.SetFunction([this, place, targets](IPopupMenu* menu) {
    // There is no item if nothing was picked, and the lane may have gone while the menu was open.
    if (const auto* item = menu->GetChosenItem(); item && mDesk.Find(place))
      mDesk.Retarget(place, targets[item->GetTag()]);
  });
  mEditor.Graphics()->CreatePopupMenu(mEditor, mMenu, anchor);
}

bool LanePart::PressButton(const LaneDesk::Place& place, const SongPointer& at) {
  const LanePlaces p(mTools.places, *mTools.places.Find(place.row), place.lane);
  const auto hits = [&](LaneButton button) { return p.Of(button).Contains(at.x, at.y); };
  // Add comes first because it is the one button that works without a lane. Remove and Draw name
  // their place themselves and return before the focus moves. Any other press in the header of a
  // lane, even beside the buttons, focuses it and counts as taken.
  if (hits(LaneButton::kAdd)) return mDesk.Add(place.row), true;
  if (!mDesk.Find(place)) return false;
  if (hits(LaneButton::kRemove)) return mDesk.Remove(place), true;
  if (hits(LaneButton::kDraw)) return mDesk.ToggleDrawing(place), true;
  mDesk.Focus(place);
  if (hits(LaneButton::kTarget)) AskForTarget(place, p.Of(LaneButton::kTarget));
  if (hits(LaneButton::kShape)) mDesk.TurnShape();
  return true;
}

bool LanePart::IsOn(HeaderButton, int row) const {
  return LaneDesk::ShowsLanes(mTools.model.Song(), row);
}

std::optional<bool> LanePart::Can(SongCommand command) const {
  // No answer at all without a focused lane. With one, commands other than these three get a plain
  // no.
  if (!mDesk.Lane()) return {};
  if (command == SongCommand::kCopy) return !mDesk.Chosen().empty();
  // Copy takes the whole choice, but delete needs a chosen point in view, the same condition that
  // shows the delete button.
  if (command == SongCommand::kDelete) return !mDesk.ChosenInView().empty();
  return command == SongCommand::kPaste && mDesk.CanPaste();
}

void LanePart::Do(SongCommand command) {
  if (command == SongCommand::kCopy) mDesk.Copy();
  if (command == SongCommand::kPaste) mDesk.Paste();
  if (command == SongCommand::kDelete) mDesk.DeletePoints();
}

bool LanePart::IsOnDelete(const LaneDesk::Place& place, float x, float y) const {
  // Checked first, because it makes sure that the desk's lane is the one at place before that lane
  // is used below.
  if (mDesk.Focused() != place || mDesk.ChosenInView().empty()) return false;
  return LanePlaces(mTools.places, *mTools.places.Find(place.row), place.lane)
      .DeleteButton(mTools.model.view.time, *mDesk.Lane())
      .Contains(x, y);
}

std::string_view LanePart::HintFor(const SongTarget& target, float x, float y) const {
  // In the order of LaneButton, whose number is the index here.
  static constexpr std::string_view kButtons[] = {
      "Automation Lane: Select this envelope for editing, copying and pasting points.",
      "Add Envelope: Add the next available default automation lane.",
      "Delete Envelope: Remove this automation lane and its points.",
      "Curve: Cycle selected segments through Linear, Power, Bezier and Instant.",
      "Draw: Toggle freehand automation drawing in this lane."};
  if (target.kind != SongTarget::kLane) return {};
  const LaneDesk::Place place{target.row, target.number};
  const LanePlaces p(mTools.places, *mTools.places.Find(place.row), place.lane);
  for (int i = 0; i < static_cast<int>(LaneButton::kCount); ++i)
    if (p.Of(static_cast<LaneButton>(i)).Contains(x, y)) return kButtons[i];
  if (x < mTools.places.lanes.L) return kButtons[0];
  if (IsOnDelete(place, x, y)) return "Delete Points: Remove the selected automation points.";
  const bool isFocused = mDesk.Focused() == place;
  if (mDesk.Draws() && isFocused)
    return "Draw Automation: Drag to paint values, replacing points along the stroke.";
  const AutomationEnvelope* lane = mDesk.Find(place);
  // A place without a lane gets an empty spot and so the hint for empty ground, where a tap adds
  // the lane along with its point.
  const LanePlaces::Spot spot =
      lane ? p.SpotAt(mTools.model.view.time, *lane, isFocused, x, y) : LanePlaces::Spot{};
  if (spot.point < 0)
    return "Automation: Tap to add a point, swipe to scroll, or hold-drag to select points.";
  return spot.isHandle ? "Curve Handle: Drag to bend this segment. Double-click resets it to linear."
                       : "Automation Point: Drag to change time and value. Double-click to delete.";
}

SongGesturePtr LanePart::Press(const SongTarget& target, const SongPointer& at) {
  // A bare gesture says that the press was dealt with and needs nothing more; nullptr says that it
  // was not taken.
  const auto done = [] { return std::make_unique<SongGesture>(); };
  // Forgotten first, so that a press on a button between two clicks on a point keeps them from
  // making a pair.
  mTaken = {};
  if (target.Is(HeaderButton::kLanes)) {
    mTools.commands.ToggleLanes(target.row);
    const bool isEmpty = LanesOf(mTools.model.Song(), target.row).empty();
    // Asked after the toggle: a row that has just opened its lanes and has none gets one to begin
    // with.
    if (isEmpty && IsOn(HeaderButton::kLanes, target.row)) mDesk.Add(target.row);
    return done();
  }
  if (target.kind != SongTarget::kLane) return nullptr;
  const LaneDesk::Place place{target.row, target.number};
  if (at.x < mTools.places.lanes.L) return PressButton(place, at) ? done() : nullptr;
  if (IsOnDelete(place, at.x, at.y)) {
    mDesk.DeletePoints();
    return done();
  }
  // Noted before PressLane, which may focus the lane. Handles count in a focused lane alone, so
  // asked afterwards this could name a handle where the press took a point.
  mTaken = SpotAt(place, at);
  return PressLane(mTools, mDesk, place, at);
}

// What a press there takes hold of. A line that is being drawn passes over everything.
LanePart::Taken LanePart::SpotAt(const LaneDesk::Place& place, const SongPointer& at) const {
  const AutomationEnvelope* lane = mDesk.Find(place);
  const bool isFocused = mDesk.Focused() == place;
  if (!lane || (mDesk.Draws() && isFocused)) return {};
  const LanePlaces p(mTools.places, *mTools.places.Find(place.row), place.lane);
  return {place, p.SpotAt(mTools.model.view.time, *lane, isFocused, at.x, at.y)};
}

// On a point it takes the point away, on a handle the bend: if both presses took the very same one.
bool LanePart::DoubleClick(const SongTarget& target, const SongPointer& at) {
  const LaneDesk::Place place{target.row, target.number};
  if (target.kind != SongTarget::kLane || at.x < mTools.places.lanes.L) return false;
  const LanePlaces::Spot spot = SpotAt(place, at).spot;
  // Clearing what was taken means that a further double click needs a press of its own. If the
  // first press took point 2 and this place gives point 3, or the handle of point 2, nothing
  // happens.
  if (std::exchange(mTaken, {}) != Taken{place, spot} || spot.point < 0) return false;
  mDesk.Focus(place);
  if (spot.isHandle) {
    mDesk.Change([&](AutomationEnvelope& its) {
      its.points[spot.point].curve = 0;
      its.points[spot.point].shape = kShapeLinear;
    });
    return true;
  }
  // A point within the choice takes the whole choice with it; one outside it goes alone.
  if (!mDesk.Chosen().contains(spot.point)) mDesk.Choose({spot.point});
  mDesk.DeletePoints();
  return true;
}

bool LanePart::HasButtonAt(const SongTarget& target, float x, float y) const {
  if (target.kind != SongTarget::kLane) return false;
  const LaneDesk::Place place{target.row, target.number};
  const LanePlaces p(mTools.places, *mTools.places.Find(place.row), place.lane);
  return IsOnDelete(place, x, y) || std::any_of(p.buttons.begin(), p.buttons.end(),
                                                [&](const IRECT& button) { return button.Contains(x, y); });
}

bool LanePart::Key(const iplug::IKeyPress& key) {
  // Escape is used up just while drawing is on, to turn it off. Otherwise the key is left for
  // others.
  if (!mDesk.Lane() || key.VK != kVK_ESCAPE || !mDesk.Draws()) return false;
  mDesk.ToggleDrawing(mDesk.Focused());
  return true;
}

void LanePart::DrawLanes(IGraphics& g, const SongPlaces&, const RowPlace& row) {
  for (int lane = 0; lane < row.lanes; ++lane) PaintLane(g, mTools, mDesk, row, lane);
}

void LanePart::DrawMoving(IGraphics& g, const SongPlaces& places) {
  if (mTools.model.view.openClip != 0) return;
  for (const RowPlace& row : places.order) {
    // Goes by the number of lanes the row shows; a place that holds no lane is passed over by
    // PaintLaneValue.
    for (int lane = 0; lane < row.lanes; ++lane) PaintLaneValue(g, mTools, mDesk, row, lane);
  }
}

}  // namespace editor
