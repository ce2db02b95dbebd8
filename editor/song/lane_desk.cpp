#include "editor/song/lane_desk.h"

#include <algorithm>

namespace editor {

using namespace velmora_seq;

const AutomationEnvelope* LaneDesk::Find(const Place& place) const {
  const Project& song = mTools.model.Song();
  if (!HasRow(song, place.row)) return nullptr;
  const auto& lanes = LanesOf(song, place.row);
  return place.lane >= 0 && place.lane < std::ssize(lanes) ? &lanes[place.lane] : nullptr;
}

void LaneDesk::Focus(const Place& place) {
  if (mFocused != place) Leave();
  mFocused = place;
  mTools.model.selection.Clear();
  mTools.model.row = place.row;
  mTools.model.Touch();
}

void LaneDesk::Leave() {
  mFocused = {};
  mChosen.clear();
  mDraws = false;
  mTools.model.Touch();
}

void LaneDesk::Follow() {
  const SongModel& model = mTools.model;
  const bool isReplaced = std::exchange(mReplacements, model.Replacements()) != model.Replacements();
  if (mFocused.row >= 0 && (isReplaced || !Lane() || !model.selection.IsEmpty())) Leave();
}

void LaneDesk::Choose(PointChoice points) {
  mChosen = std::move(points);
  mTools.model.Touch();
}

void LaneDesk::ToggleDrawing(const Place& place) {
  const bool draws = !(mDraws && mFocused == place);
  Focus(place);
  mDraws = draws;
}

void LaneDesk::Add(int row) {
  const Project& song = mTools.model.Song();
  std::vector<int32_t> offered = mServices.TargetsOf(row);
  // Wheels get a lane when they are recorded, or by the menu.
  std::erase_if(offered, [](int32_t t) { return t == kTargetPitchBend || t == kTargetModWheel; });
  const auto target = NextTarget(LanesOf(song, row), offered);
  if (!target) return;
  const bool isGain = *target == kTargetVolume;
  const float value = isGain ? song.audioTracks[row - kFirstAudioRow].gain / 2 : mServices.ValueOf(*target);
  int lane = 0;
  {
    SongEdit edit(mTools.model);
    auto& lanes = LanesOf(edit.song, row);
    lanes.push_back(FlatLane(*target, mServices.NameOfTarget(*target), value, edit.song.length));
    lane = static_cast<int>(lanes.size()) - 1;
  }
  Focus({row, lane});
}

void LaneDesk::Retarget(const Place& place, int32_t target) {
  Focus(place);
  Change([&](AutomationEnvelope& lane) {
    lane.target = target;
    lane.name = mServices.NameOfTarget(target);
  });
}

void LaneDesk::Remove(const Place& place) {
  if (!Find(place)) return;
  Leave();
  SongEdit edit(mTools.model);
  auto& lanes = LanesOf(edit.song, place.row);
  lanes.erase(lanes.begin() + place.lane);
}

void LaneDesk::AddPoint(double beat) {
  PointChoice added;
  Change([&](AutomationEnvelope& lane) {
    added = {PutPoint(lane, lane.PointOnCurve(static_cast<float>(beat)))};
  });
  MoveCursor(beat);
  Choose(std::move(added));
}

void LaneDesk::DeletePoints() {
  if (mChosen.empty()) return;
  Change([&](AutomationEnvelope& lane) { RemovePoints(lane, mChosen); });
  Choose({});
}

void LaneDesk::TurnShape() {
  if (!mChosen.empty()) Change([&](AutomationEnvelope& lane) { velmora_seq::TurnShape(lane, mChosen); });
}

void LaneDesk::Copy() {
  if (const AutomationEnvelope* lane = Lane()) mCopied = CopyPoints(*lane, mChosen);
  mTools.model.Touch();
}

void LaneDesk::Paste() {
  if (mCopied.empty()) return;
  PointChoice pasted;
  const float length = mTools.model.Song().length;
  Change([&](AutomationEnvelope& lane) {
    pasted = PastePoints(lane, mCopied, static_cast<float>(mCursor), length);
  });
  if (!pasted.empty()) Choose(std::move(pasted));
}

}  // namespace editor
