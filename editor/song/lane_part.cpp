#include "editor/song/lane_part.h"

#include "editor/song/lane_gestures.h"
#include "editor/song/lane_paint.h"

namespace editor {

using namespace iplug;
using namespace iplug::igraphics;
using namespace velmora_seq;

void LanePart::AskForTarget(const LaneDesk::Place& place, const IRECT& anchor) {
  mMenu.Clear();
  const std::vector<int32_t> targets = mDesk.Services().TargetsOf(place.row);
  for (int i = 0; i < std::ssize(targets); ++i) {
    const bool isIts = mDesk.Find(place)->target == targets[i];
    mMenu.AddItem(mDesk.Services().NameOfTarget(targets[i]), i,
                  isIts ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
  }
  mMenu.SetFunction([this, place, targets](IPopupMenu* menu) {
    if (const auto* item = menu->GetChosenItem(); item && mDesk.Find(place))
      mDesk.Retarget(place, targets[item->GetTag()]);
  });
  mEditor.Graphics()->CreatePopupMenu(mEditor, mMenu, anchor);
}

bool LanePart::PressButton(const LaneDesk::Place& place, const SongPointer& at) {
  const LanePlaces p(mTools.places, *mTools.places.Find(place.row), place.lane);
  const auto hits = [&](LaneButton button) { return p.Of(button).Contains(at.x, at.y); };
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
  const Project& song = mTools.model.Song();
  return row < kFirstAudioRow ? song.tracks[row].lanesShown
                              : song.audioTracks[row - kFirstAudioRow].lanesShown;
}

std::optional<bool> LanePart::CanPress(SongButton button) const {
  if (!mDesk.Lane()) return {};
  if (button == SongButton::kCopy) return !mDesk.Chosen().empty();
  if (button == SongButton::kPaste) return mDesk.CanPaste();
  return {};
}

bool LanePart::PressBar(SongButton button) {
  if (!mDesk.Lane()) return false;
  if (button == SongButton::kCopy) return mDesk.Copy(), true;
  if (button == SongButton::kPaste) return mDesk.Paste(), true;
  return false;
}

SongGesturePtr LanePart::Press(const SongTarget& target, const SongPointer& at) {
  const auto done = [] { return std::make_unique<SongGesture>(); };
  if (target.kind == SongTarget::kButton && PressBar(static_cast<SongButton>(target.number))) return done();
  if (target.Is(HeaderButton::kLanes)) {
    mTools.commands.ToggleLanes(target.row);
    const bool isEmpty = LanesOf(mTools.model.Song(), target.row).empty();
    if (isEmpty && IsOn(HeaderButton::kLanes, target.row)) mDesk.Add(target.row);
    return done();
  }
  if (target.kind != SongTarget::kLane) return nullptr;
  const LaneDesk::Place place{target.row, target.number};
  if (at.x < mTools.places.lanes.L) return PressButton(place, at) ? done() : nullptr;
  return PressLane(mTools, mDesk, place, at);
}

// On a point it takes the point away, on a handle the bend.
bool LanePart::DoubleClick(const SongTarget& target, const SongPointer& at) {
  const LaneDesk::Place place{target.row, target.number};
  const AutomationEnvelope* lane = target.kind == SongTarget::kLane ? mDesk.Find(place) : nullptr;
  if (!lane || at.x < mTools.places.lanes.L) return false;
  const LanePlaces p(mTools.places, *mTools.places.Find(place.row), place.lane);
  const LanePlaces::Spot spot = p.SpotAt(mTools.model.view.time, *lane, at.x, at.y);
  if (spot.point < 0) return false;
  mDesk.Focus(place);
  if (spot.isHandle) {
    mDesk.Change([&](AutomationEnvelope& its) {
      its.points[spot.point].curve = 0;
      its.points[spot.point].shape = kShapeLinear;
    });
    return true;
  }
  if (!mDesk.Chosen().contains(spot.point)) mDesk.Choose({spot.point});
  mDesk.DeletePoints();
  return true;
}

bool LanePart::Key(const iplug::IKeyPress& key) {
  if (!mDesk.Lane()) return false;
  if ((key.VK == kVK_DELETE || key.VK == kVK_BACK) && !mDesk.Chosen().empty())
    return mDesk.DeletePoints(), true;
  if (key.VK == kVK_ESCAPE && mDesk.Draws()) return mDesk.ToggleDrawing(mDesk.Focused()), true;
  return false;
}

void LanePart::DrawLanes(IGraphics& g, const SongPlaces&, const RowPlace& row) {
  for (int lane = 0; lane < row.lanes; ++lane) PaintLane(g, mTools, mDesk, row, lane);
}

void LanePart::DrawMoving(IGraphics& g, const SongPlaces& places) {
  if (mTools.model.view.openClip != 0) return;
  for (const RowPlace& row : places.order) {
    for (int lane = 0; lane < row.lanes; ++lane) PaintLaneValue(g, mTools, mDesk, row, lane);
  }
}

}  // namespace editor
