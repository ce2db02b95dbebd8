/*
 * Keeps one automation lane in focus, with its chosen points and the row of pasted copies, while
 * recording, undo or other edits may change the song underneath. Follow brings this state up to
 * date: it finds the lane again by its target, then the chosen points by comparing them with a
 * remembered copy, then the copies by their traces. Edits of points go through Change, which opens
 * a SongEdit, updates the choice before touching the lane, and remembers the result. Chosen points
 * are indices, so they mean something only together with that remembered copy.
 */
#include "editor/song/lane_desk.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "editor/song/lane_places.h"
#include "instrument/sequencer/clip_cuts.h"

namespace editor {

using namespace velmora_seq;

namespace {

constexpr double kNearby = 16;  // units by which a hand that draws misses a bar

// However the way from it to the next one is bent.
bool HasPoint(const std::vector<AutomationPoint>& points, const AutomationPoint& point) {
  // The binary search relies on points sorted by beat. Beat and value must match exactly.
  const auto at = std::lower_bound(points.begin(), points.end(), point.beat,
                                   [](const AutomationPoint& its, float beat) { return its.beat < beat; });
  return at != points.end() && at->beat == point.beat && at->value == point.value;
}

}  // namespace

// Gives null for a row that the song lacks and for lane -1 too. The pointer leads into the song's
// own lanes, so look it up again after an edit.
const AutomationEnvelope* LaneDesk::Find(const Place& place) const {
  const Project& song = mTools.model.Song();
  if (!HasRow(song, place.row)) return nullptr;
  const auto& lanes = LanesOf(song, place.row);
  return place.lane >= 0 && place.lane < std::ssize(lanes) ? &lanes[place.lane] : nullptr;
}

void LaneDesk::Focus(const Place& place) {
  // Focusing the same lane again keeps its chosen points and the drawing mode. For another one,
  // Leave has to run before the assignment, as it resets mFocused.
  if (mFocused != place) Leave();
  mFocused = place;
  if (Lane()) mTarget = Lane()->target;
  mTools.model.selection.Clear();
  mTools.model.row = place.row;
  mTools.model.Touch();
}

// What was copied stays, so it can be pasted into another lane.
void LaneDesk::Leave() {
  mFocused = {};
  mChosen.clear();
  mCopies.Begin(-1, 0);
  mDraws = false;
  mTools.model.Touch();
}

// Lanes are laid out and the playhead is followed even without a focus. FollowLane must come
// before the test for the lane, because its index may be out of date; the last two steps come
// after it, as FollowCopies reads Lane() without a check.
void LaneDesk::Follow() {
  const SongModel& model = mTools.model;
  mTools.model.LayLanes([this](int32_t target) { return mServices.ValueOf(target); });
  FollowPlayhead();
  if (mFocused.row < 0) return;
  FollowLane();
  const bool isThere = Lane() && ShowsLanes(model.Song(), mFocused.row);
  if (!isThere || !model.selection.IsEmpty()) return Leave();
  FollowPoints();
  FollowCopies();
}

void LaneDesk::FollowPlayhead() {
  const int moves = mTools.transport.Moves();
  // Takes the playhead's position once per move, so a cursor that was set by hand stays until the
  // playhead moves again.
  if (std::exchange(mMoves, moves) == moves) return;
  MoveCursor(mTools.transport.Cursor());
  mTools.model.Touch();
}

// When lane 0 is removed while lane 2 has the focus, the target is found again at index 1. If no
// lane has it any more, the index becomes -1, Lane() gives null and Follow leaves.
void LaneDesk::FollowLane() {
  if (!HasRow(mTools.model.Song(), mFocused.row) || (Lane() && Lane()->target == mTarget)) return;
  const auto& lanes = LanesOf(mTools.model.Song(), mFocused.row);
  const auto its = std::find_if(lanes.begin(), lanes.end(),
                                [this](const AutomationEnvelope& lane) { return lane.target == mTarget; });
  mFocused.lane = its == lanes.end() ? -1 : static_cast<int>(its - lanes.begin());
  mTools.model.Touch();
}

// Turns old indices into new ones by looking for an equal point. With a point inserted in front, a
// choice of {2} becomes {3}; a point with no equal left drops out of the choice.
void LaneDesk::FollowPoints() {
  if (mChosen.empty() || !Lane() || Lane()->points == mKnown) return;
  PointChoice found;
  for (const int i : mChosen) {
    if (i >= std::ssize(mKnown)) continue;
    const auto& points = Lane()->points;
    const auto place = std::find(points.begin(), points.end(), mKnown[i]);
    if (place != points.end()) found.insert(static_cast<int>(place - points.begin()));
  }
  Choose(std::move(found));
}

void LaneDesk::FollowCopies() {
  // Compared before mCopies follows, since that can change its cursor. Only a cursor that was
  // resting there goes along, not one that has been put elsewhere.
  const bool rests = mCursor == mCopies.Cursor();
  const auto isThere = [this](const Trace& trace) {
    return HasPoint(Lane()->points, trace.point) == trace.isThere;
  };
  if (!mCopies.Follow(isThere) || !rests) return;
  mCursor = mCopies.Cursor();
  mTools.model.Touch();
}

bool LaneDesk::ShowsLanes(const Project& song, int row) {
  return row < kFirstAudioRow ? song.tracks[row].lanesShown
                              : song.audioTracks[row - kFirstAudioRow].lanesShown;
}

// Also ends the row of copies, so the next paste starts at this beat.
void LaneDesk::MoveCursor(double beat) {
  mCopies.Begin(-1, 0);
  mCursor = beat;
}

void LaneDesk::Choose(PointChoice points) {
  mChosen = std::move(points);
  // Must be taken whenever the choice changes, because FollowPoints reads the indices against this
  // copy.
  mKnown = Lane() ? Lane()->points : std::vector<AutomationPoint>();
  mTools.model.Touch();
}

void LaneDesk::Hold(const Held& held) {
  mHeld = held;
  mTools.model.Touch();
}

void LaneDesk::ToggleDrawing(const Place& place) {
  // Worked out before Focus, which clears mDraws when the lane is another one.
  const bool draws = !(mDraws && mFocused == place);
  Focus(place);
  mDraws = draws;
  if (!draws) Choose({});  // what is pressed next is meant alone, not the whole line
}

void LaneDesk::Add(int row) {
  const Project& song = mTools.model.Song();
  std::vector<int32_t> offered = mServices.TargetsOf(row);
  // Wheels get a lane when they are recorded, or by the menu.
  std::erase_if(offered, [](int32_t t) { return t == kTargetPitchBend || t == kTargetModWheel; });
  const auto target = NextTarget(LanesOf(song, row), offered);
  if (!target) return;
  // The edit ends with the inner block, before Focus looks for the new lane in the song.
  int lane = 0;
  {
    SongEdit edit(mTools.model);
    auto& lanes = LanesOf(edit.song, row);
    lanes.push_back(
        FlatLane(*target, mServices.NameOfTarget(*target), mServices.ValueOf(*target), edit.song.length));
    // Change clears this with the first edit of the points.
    lanes.back().bypass = true;
    lane = static_cast<int>(lanes.size()) - 1;
  }
  Focus({row, lane});
}

// The lane must exist when targets are offered, as its own target is read without a check;
// Retarget makes sure of that first.
std::vector<int32_t> LaneDesk::TargetsFor(const Place& place) const {
  std::vector<int32_t> targets = mServices.TargetsOf(place.row);
  const auto& lanes = LanesOf(mTools.model.Song(), place.row);
  std::erase_if(targets, [&](int32_t target) {
    return target != Find(place)->target &&
           std::any_of(lanes.begin(), lanes.end(), [=](const auto& lane) { return lane.target == target; });
  });
  return targets;
}

// A lane that is still flat says nothing yet: the sound stays as it is.
void LaneDesk::Retarget(const Place& place, int32_t target) {
  Focus(place);
  // The lane is looked up after the edit has begun, since beginning one can bring in what was
  // being recorded.
  SongEdit edit(mTools.model);
  if (!Find(place)) return;
  const std::vector<int32_t> free = TargetsFor(place);  // one may have been recorded meanwhile
  AutomationEnvelope& lane = LanesOf(edit.song, place.row)[place.lane];
  if (lane.target == target || std::find(free.begin(), free.end(), target) == free.end()) return;
  // A lane without points counts as flat too, and points[0] is not read then. In a lane that isn't
  // flat the values stay and apply to the new target.
  const bool isFlat = std::all_of(lane.points.begin(), lane.points.end(), [&](const AutomationPoint& point) {
    return point.value == lane.points[0].value;
  });
  if (isFlat)
    for (AutomationPoint& point : lane.points) point.value = mServices.ValueOf(target);
  // Both change together; otherwise FollowLane would search for the old target and lose the focus.
  lane.target = mTarget = target;
  lane.name = mServices.NameOfTarget(target);
  mTools.model.Touch();
}

void LaneDesk::Remove(const Place& place) {
  if (!Find(place)) return;
  Leave();
  SongEdit edit(mTools.model);
  auto& lanes = LanesOf(edit.song, place.row);
  lanes.erase(lanes.begin() + place.lane);
}

// The new index is chosen only after Change, so the remembered points include the new one. Without
// a lane, nothing is added and the choice ends up empty.
void LaneDesk::AddPoint(double beat) {
  PointChoice added;
  Change([&](AutomationEnvelope& lane) {
    added = {PutPoint(lane, lane.PointOnCurve(static_cast<float>(beat)))};
  });
  MoveCursor(beat);
  Choose(std::move(added));
}

PointChoice LaneDesk::ChosenInView() const {
  const AutomationEnvelope* lane = Lane();
  const RowPlace* row = mTools.places.Find(mFocused.row);
  if (!lane || !row || mChosen.empty()) return {};
  const LanePlaces p(mTools.places, *row, mFocused.lane);
  // The extra unit lets points right on the border count as in view.
  const IRECT seen = mTools.places.lanes.Grown(1);
  PointChoice inView;
  for (const int i : mChosen) {
    if (i >= std::ssize(lane->points)) continue;
    const AutomationPoint& point = lane->points[i];
    if (seen.Contains(mTools.model.view.time.XOf(point.beat), p.YOf(point.value))) inView.insert(i);
  }
  return inView;
}

void LaneDesk::DeletePoints() {
  SongEdit edit(mTools.model);  // what is being recorded there comes first
  FollowPoints();
  const PointChoice gone = ChosenInView();
  if (gone.empty()) return;
  PointChoice left;
  // Chosen points that stay move down by the number removed in front of them: of {1, 3, 5} with 3
  // out, {1, 4} are left. This relies on walking the choice in ascending order.
  int before = 0;  // of those that are gone
  for (const int i : mChosen) {
    if (gone.contains(i)) {
      ++before;
    } else {
      left.insert(i - before);
    }
  }
  Change(edit, [&](AutomationEnvelope& lane) { RemovePoints(lane, gone); });
  Choose(std::move(left));
}

void LaneDesk::TurnShape() {
  if (!mChosen.empty()) Change([&](AutomationEnvelope& lane) { velmora_seq::TurnShape(lane, mChosen); });
}

void LaneDesk::Copy() {
  Follow();
  const AutomationEnvelope* lane = Lane();
  if (!lane || mChosen.empty()) return;
  // Turns the distance on screen into beats: at a density of 64 units per beat it is 0.25.
  const auto sliver = static_cast<float>(kNearby / mTools.model.view.time.Density());
  // This first copy only measures; the second one below carries the length in whole steps. With a
  // step of 1, a start at 4 and a length of 1.5, the span runs from 4 to 6 and the copied length
  // is 2. A span of zero still gets one step.
  const CopiedPoints chosen = CopyPoints(*lane, mChosen, 0, sliver);
  const double step = mTools.model.Grid().step, start = chosen.points.front().beat;
  const double hair = std::min<double>(kBeside, step / 4);  // beside a line it counts as there
  const double end = SnapUp(start + chosen.Length() - hair, step);
  mCopiedLength = std::max(end - SnapDown(start + hair, step), step);
  mCopied = CopyPoints(*lane, mChosen, static_cast<float>(mCopiedLength), sliver);
  // A paste made before the cursor moves lands right behind the original rather than at the
  // cursor.
  mCopies.Begin(mCursor, start + mCopiedLength);
  mTools.model.Touch();
}

void LaneDesk::Paste() {
  mTools.model.Follow();  // an undo may have come since the last frame
  Follow();
  if (!Lane() || mCopied.points.empty()) return;
  PointChoice pasted;
  const float length = mTools.model.Song().length;
  // An untouched cursor means that the paste continues the row of copies. Such a copy must fit as
  // a whole before the song's end, or the user is told why there is no room.
  const bool goesOn = mCursor == mCopies.Cursor();
  double place = goesOn ? mCopies.Place() : mCursor;
  if (mCopied.Length() > length || (goesOn && !mCopied.Fits(static_cast<float>(place), length)))
    return mTools.model.Services().Tell(WhyNoRoom(mTools.model.Song()));
  std::vector<AutomationPoint> before, after;
  Change([&](AutomationEnvelope& lane) {
    before = lane.points;
    pasted = PastePoints(lane, mCopied, static_cast<float>(place), length);
    after = lane.points;
  });
  if (pasted.empty()) return;
  // Comparing with the points as pasted shows whether the song really took the edit; if not, the
  // new indices would point at the wrong things.
  if (!Lane() || Lane()->points != after) return Choose({});  // the song was full
  Choose(std::move(pasted));
  place = std::min<double>(place, Lane()->points[*mChosen.begin()].beat);
  if (!goesOn) mCopies.Begin(mCursor, place);
  // The cursor stops at the song's end but the next place doesn't: with place 6, a copied length
  // of 2 and a song of 7 they become 7 and 8, so the next paste is refused instead of landing on
  // this one.
  mCursor = std::min<double>(place + mCopiedLength, length);
  mCopies.Add(TracesOf(before), mCursor, place + mCopiedLength);
}

// Needs the pasted points to be chosen already, as it reads mChosen. Points that lay there before
// prove nothing about the paste, so they are left out.
std::vector<LaneDesk::Trace> LaneDesk::TracesOf(const std::vector<AutomationPoint>& before) const {
  std::vector<Trace> traces;
  for (const int i : mChosen)
    if (!HasPoint(before, Lane()->points[i])) traces.push_back({Lane()->points[i]});
  if (!traces.empty()) return traces;
  for (const AutomationPoint& point : before)
    if (!HasPoint(Lane()->points, point)) traces.push_back({point, false});
  return traces;
}

}  // namespace editor
