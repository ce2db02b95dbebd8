/*
 * Turns the values of knobs and wheels that arrive while recording into curves, and draws these
 * into automation lanes. Move opens or extends one movement per track and target, FollowTurn
 * splits it where the song jumps, and Strike ties held wheels to the keys that are struck. Finish
 * puts curves into mDone, and Take hands them out. A movement may wait after a turn until it is
 * really moved or a key needs it; until then it yields no curve. PutCurve then replaces the
 * stretch of the lane that a curve covers.
 */
#include "instrument/sequencer/recorded_moves.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "instrument/sequencer/automation.h"

namespace velmora_seq {
namespace {

constexpr double kRest = 0.35;          // seconds after which a knob was let go; a wheel rests at once
constexpr double kPause = 0.1;          // seconds after which a value has stayed, not moved slowly
constexpr float kShortestMove = 0.02f;  // beats
constexpr double kJump = 0.05;          // beats by which the song's place may differ from its clock
constexpr float kStep = 0.0001f;        // beats between a value that stayed and the next one
constexpr float kTolerance = 0.002f;    // of the thinned curve
constexpr float kSteady = 0.02f;        // a hand that holds a wheel moves it by less
constexpr double kMoment = 1;           // beats: a knob that is held over the turn may only be let go late

double RestsAfter(int32_t target) {
  return RestOfWheel(target) ? kPause : kRest;
}

// A target without a rest value gives 0.
float FromRest(int32_t target, float value) {
  return std::fabs(value - RestOfWheel(target).value_or(value));
}

// The first value stays, since it holds before it, too: what jumps at once makes a step there.
void Add(std::vector<AutomationPoint>& points, double beat, float value) {
  // Half a step leaves room for float rounding, so the two points of a step stay apart. Another
  // value at the same place replaces the last one, but a lone first point is kept and gets a
  // second one behind it.
  const auto at = static_cast<float>(beat);
  if (at - points.back().beat >= kStep / 2)
    points.push_back({at, value});
  else if (points.size() > 1)
    points.back().value = value;
  else if (points.back().value != value)
    points.push_back({points.back().beat + kStep, value});
}

}  // namespace

bool IsWheelAtRest(const RecordedCurve& curve) {
  const std::optional<float> rest = RestOfWheel(curve.target);
  return rest && std::all_of(curve.points.begin(), curve.points.end(), [&](const AutomationPoint& point) {
           return std::fabs(point.value - *rest) < kTolerance;
         });
}

void RecordedMoves::Move(int track, int32_t target, float value, const SongTime& at, const BeatRange& range,
                         bool held) {
  // The clamp would let NaN through into the curve.
  if (!std::isfinite(value)) return;
  value = std::clamp(value, 0.0f, 1.0f);
  // Moving it again cancels a return to rest that still waits for a key.
  std::erase_if(mLetGo, [&](const Rest& rest) { return rest.track == track && rest.target == target; });
  const auto movement = std::find_if(mMovements.begin(), mMovements.end(), [&](const Movement& m) {
    return m.curve.track == track && m.curve.target == target;
  });
  const auto begin = [&] {
    return Movement{{track, target, {{static_cast<float>(at.beat), value}}, static_cast<float>(range.end)},
                    at,
                    at.seconds,
                    range,
                    held,
                    at.clock};
  };
  if (movement == mMovements.end()) {
    mMovements.push_back(begin());
  } else if (!movement->held && at.seconds - movement->moved >= RestsAfter(target)) {
    // The old curve ends where it last moved. It has to be finished before the movement is
    // overwritten.
    Finish(*movement);
    *movement = begin();
  } else {
    movement->held = held;
    // Extend finds a pause by the time of the last movement, so that is set afterwards.
    Extend(*movement, at, value);
    movement->moved = at.seconds;
    // A wheel let go while it waits leaves no curve. The next key struck for its track decides
    // whether its return to rest is written.
    if (!movement->waits || held || !RestOfWheel(target)) return;
    mLetGo.push_back({track, target, at, movement->curve.until});
    mMovements.erase(movement);
  }
}

// Between two values the curve leads straight; after a pause it steps, since that is what was heard.
void RecordedMoves::Extend(Movement& movement, const SongTime& to, float value) {
  // The turn comes first, since it replaces the points and may make the movement wait.
  FollowTurn(movement, to);
  if (movement.waits && Waits(movement, to, value)) return;
  std::vector<AutomationPoint>& points = movement.curve.points;
  // 0.2 at beat 1 and 0.8 at beat 2, more than 0.1 seconds apart, become 0.2 at 1, 0.2 at 1.9999
  // and 0.8 at 2.
  if (to.seconds - movement.moved > kPause) Add(points, to.beat - kStep, points.back().value);
  Add(points, to.beat, value);
}

// Where the song went back to the beginning of the range, one curve ends and another begins.
void RecordedMoves::FollowTurn(Movement& movement, const SongTime& to) {
  const SongTime last = std::exchange(movement.last, to);
  // The clock runs on when the song goes back. In a range from 0 to 4, beat 3.9 and 0.2 beats on
  // the clock lead to 4.1; if the song is at 0.1 instead, the curve is held to 4 and the next
  // begins at 0.
  const double runsTo = last.beat + to.clock - last.clock;
  if (std::fabs(runsTo - to.beat) <= kJump) return;
  std::vector<AutomationPoint>& points = movement.curve.points;
  const float before = points.back().value;
  const bool wrapped = runsTo >= movement.range.end - kJump && to.beat >= movement.range.start;
  if (wrapped) Add(points, movement.range.end, before);
  // This goes by the old `waits`, so it comes before that is set for the next round.
  Finish(movement);
  points = {{static_cast<float>(wrapped ? movement.range.start : to.beat), before}};
  movement.isTaken = false;
  movement.stood = -1;
  const bool isStruckFor = std::exchange(movement.isStruckFor, false);
  const bool isForEnd = wrapped && last.clock - movement.began > kMoment;
  movement.waits = RestOfWheel(movement.curve.target) ? !isStruckFor : isForEnd;
  movement.reach = 1;
}

// A wheel that comes down isn't moved on. A knob that goes on counts since the turn.
bool RecordedMoves::Waits(Movement& movement, const SongTime& to, float value) {
  AutomationPoint& now = movement.curve.points.back();
  const int32_t target = movement.curve.target;
  // A knob's point stays at the turn, so once it stops waiting its curve begins there.
  if (!RestOfWheel(target)) return movement.waits = value == now.value && to.beat - now.beat < kMoment;
  // The wheel's point moves along with the song, and `reach` keeps the least distance from rest.
  // After distances of 0.4 and 0.3, 0.31 still waits while 0.33 counts as moved on.
  movement.reach = std::min(movement.reach, FromRest(target, now.value));
  now.beat = static_cast<float>(to.beat);
  const bool isMoved = movement.stood >= 0 && movement.held && std::fabs(value - movement.stood) > kSteady;
  movement.waits = !isMoved && FromRest(target, value) < movement.reach + kSteady;
  if (movement.waits) now.value = value;
  return movement.waits;
}

void RecordedMoves::WaitForKeys() {
  for (Movement& movement : mMovements) {
    const std::vector<AutomationPoint>& points = movement.curve.points;
    // Only a wheel that has stood still since its curve began, with nothing taken yet, is made to
    // wait.
    if (points.size() > 1 || movement.isTaken || !RestOfWheel(movement.curve.target)) continue;
    movement.waits = true;
    movement.stood = points[0].value;
  }
}

void RecordedMoves::Strike(int tracks, double start, const SongTime& at) {
  const auto isFor = [tracks](int track) { return track == kGlobalTrack || (tracks >> track & 1); };
  std::erase_if(mLetGo, [&](const Rest& rest) {
    if (!isFor(rest.track)) return false;
    // The return lies where the note begins, but neither before the wheel was let go nor later
    // than now.
    const auto beat = static_cast<float>(std::max(std::min(start, at.beat), rest.since.beat));
    const float value = *RestOfWheel(rest.target);
    // If the song has jumped since, the place no longer fits, and the entry goes without a curve.
    if (std::fabs(rest.since.beat + at.clock - rest.since.clock - at.beat) < kJump)
      mDone.push_back({rest.track,
                       rest.target,
                       {{beat, value}, {beat + kShortestMove, value}},
                       rest.until,
                       static_cast<float>(rest.since.beat)});
    return true;
  });
  for (Movement& movement : mMovements) {
    if (!movement.held || !RestOfWheel(movement.curve.target) || !isFor(movement.curve.track)) continue;
    FollowTurn(movement, at);
    // In a range from 0 to 4, a key struck at 3.95 and put at 0 belongs to the next round. It
    // leaves the wait as it is, but the wheel won't wait after the turn.
    const bool isEarly = start + movement.range.Length() / 2 < at.beat;
    movement.isStruckFor |= isEarly;
    if (isEarly || !std::exchange(movement.waits, false)) continue;
    movement.curve.points.back().beat = static_cast<float>(std::min(start, at.beat));
  }
}

void RecordedMoves::Finish(Movement& movement) {
  if (movement.waits) return;
  std::vector<AutomationPoint>& points = movement.curve.points;
  // A value that stood still lasts 0.02 beats, since one point makes no curve. After a Take the
  // lone point was already handed out, so it isn't given twice.
  if (points.size() == 1 && !movement.isTaken)
    points.push_back({points[0].beat + kShortestMove, points[0].value});
  if (points.size() > 1) mDone.push_back(movement.curve);
}

template <class F>
void RecordedMoves::LetGoIf(const SongTime& at, F&& matches) {
  std::erase_if(mMovements, [&](Movement& movement) {
    if (!matches(movement)) return false;
    // What is held keeps its value until now; what was let go ends where it last moved.
    if (movement.held) Extend(movement, at, movement.curve.points.back().value);
    Finish(movement);
    return true;
  });
}

void RecordedMoves::LetGo(int32_t target, const SongTime& at) {
  LetGoIf(at, [&](const Movement& movement) { return movement.curve.target == target; });
}

void RecordedMoves::LetGoAll(const SongTime& at) {
  // Otherwise a later key could still write these returns to rest.
  mLetGo.clear();
  LetGoIf(at, [](const Movement&) { return true; });
}

bool RecordedMoves::HasDone(const SongTime& now) const {
  return !mDone.empty() || std::any_of(mMovements.begin(), mMovements.end(), [&](const Movement& movement) {
    return !movement.held && now.seconds - movement.moved >= RestsAfter(movement.curve.target);
  });
}

std::vector<RecordedCurve> RecordedMoves::Take(const SongTime& now) {
  LetGoIf(now, [&](const Movement& movement) {
    return !movement.held && now.seconds - movement.moved >= RestsAfter(movement.curve.target);
  });
  for (Movement& movement : mMovements) {
    std::vector<AutomationPoint>& points = movement.curve.points;
    if (movement.held) Extend(movement, now, points.back().value);
    Finish(movement);
    // The last point stays as the first of the next piece, so the pieces join.
    points.erase(points.begin(), points.end() - 1);
    movement.isTaken = !movement.waits;
  }
  return std::exchange(mDone, {});
}

bool IsNewIn(const AutomationEnvelope& lane, const RecordedCurve& curve) {
  if (curve.letGo < 0) return true;
  const float start = curve.points.front().beat;
  // A return to rest is new only where the lane is off its rest and has no point since the wheel
  // was let go.
  return FromRest(curve.target, lane.Evaluate(start, 0)) > kTolerance &&
         std::none_of(lane.points.begin(), lane.points.end(), [&](const AutomationPoint& point) {
           return point.beat > curve.letGo && point.beat <= start;
         });
}

void PutCurve(AutomationEnvelope& lane, const RecordedCurve& curve, float songLength) {
  const float start = curve.points.front().beat, end = curve.points.back().beat;
  // Written this way, it turns away NaN, too.
  if (!(start < songLength)) return;
  // Before it was touched for the first time, a wheel was at rest.
  if (const auto rest = RestOfWheel(lane.target); rest && lane.points.empty()) lane.points = {{0, *rest}};

  auto next = std::find_if(lane.points.begin(), lane.points.end(),
                           [end](const AutomationPoint& point) { return point.beat > end; });
  // The last point in front of a seam belongs to what lies before it.
  if (lane.points.end() - next > 1 && next[1].beat - next->beat < 2 * kStep) ++next;
  // With an end of 3 and `until` at 4, an old point at 3.5 takes over there. Without one the new
  // value holds to 4, where the old course goes on.
  const float leaves = std::max(curve.until, end + kStep);
  // Gathered before lane.points is replaced, since `next` points into it.
  std::vector<AutomationPoint> behind;
  if (next != lane.points.end() && next->beat <= leaves) {
    behind.assign(next, lane.points.end());
  } else if (leaves < songLength) {
    behind = SliceAutomation(lane, leaves, songLength - leaves).points;
    // A slice counts from its own beginning, so it is moved back to its place in the song.
    for (AutomationPoint& point : behind) point.beat += leaves;
  }

  AutomationEnvelope drawn{.points = curve.points};
  SimplifyAutomation(drawn, kTolerance);
  std::erase_if(drawn.points, [&](const AutomationPoint& point) { return point.beat > songLength; });
  // The last value holds until the old course goes on, instead of gliding towards it.
  drawn.points.back().shape = kShapeInstant;
  // What lies in front ends a step earlier, so the points stay in order.
  lane.points = SliceAutomation(lane, 0, std::max(start - kStep, 0.0f)).points;
  lane.points.insert(lane.points.end(), drawn.points.begin(), drawn.points.end());
  lane.points.insert(lane.points.end(), behind.begin(), behind.end());
  lane.bypass = false;
}

}  // namespace velmora_seq
