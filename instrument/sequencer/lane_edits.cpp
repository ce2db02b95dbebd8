/*
 * Edits an automation lane's points: putting, removing, copying, pasting, bending, dragging and
 * drawing. The searches by place rely on points sorted by beat, and two points closer than half of
 * kPointsApart count as one. Pasted and drawn curves both enter the lane through PutLine, which
 * tells the new points by their beats. PointDrag and LineDraw keep the lane as it was at the start
 * and work each step out from that, so steps don't add up. Indices are only good until points are
 * inserted or removed.
 */
#include "instrument/sequencer/lane_edits.h"

#include <algorithm>
#include <cmath>

#include "instrument/sequencer/automation.h"
#include "instrument/sequencer/moved_lane.h"

namespace velmora_seq {
namespace {

using Points = std::vector<AutomationPoint>;

constexpr float kJump = 0.0003f;         // beats: closer points are the two ends of a jump
constexpr float kStopsBefore = 0.0005f;  // a pulled point comes no closer to its neighbour, and makes none

bool IsAtOnePlace(float a, float b) {
  return std::fabs(a - b) < kPointsApart / 2;
}

// Begins half a spacing early, so a point at 3.99996 is found for beat 4 and can be replaced
// instead of getting a twin.
Points::iterator PlaceOf(Points& points, float beat) {
  return std::lower_bound(points.begin(), points.end(), beat - kPointsApart / 2,
                          [](const AutomationPoint& point, float b) { return point.beat < b; });
}

// Gives the new points.
PointChoice PutLine(AutomationEnvelope& lane, const Points& curve, float songLength) {
  if (curve.size() == 1) return {PutPoint(lane, curve[0])};  // or it would be a needle
  lane.points = PutPiece(lane, curve, songLength);
  PointChoice points;
  // Whatever now lies between the curve's first and last beat counts as new. The half spacing
  // keeps rounding from losing the two ends.
  for (int i = 0; i < std::ssize(lane.points); ++i) {
    if (lane.points[i].beat > curve.front().beat - kPointsApart / 2 &&
        lane.points[i].beat < curve.back().beat + kPointsApart / 2)
      points.insert(i);
  }
  return points;
}

// A hand that draws a curve up to a bar lets go a little before. There the line jumps back to the old one,
// which goes on over the bar without a point of its own.
bool IsSliver(const Points& points, int start, float bar, float longest) {
  // With the bar at 4 and longest 0.1, points at 3.95 and 3.9502 with nothing more up to 4.1 make
  // the second one a sliver. It needs a point before it, so index 0 is refused, as is one past the
  // end.
  if (start < 1 || start >= std::ssize(points) || points[start].beat - points[start - 1].beat > kJump)
    return false;
  const bool goesOn = start + 1 == std::ssize(points) || points[start + 1].beat > bar + longest;
  return goesOn && points[start].beat <= bar && bar - points[start].beat <= longest;
}

}  // namespace

std::optional<int32_t> NextTarget(const std::vector<AutomationEnvelope>& lanes,
                                  std::span<const int32_t> offered) {
  for (const int32_t target : offered) {
    if (std::none_of(lanes.begin(), lanes.end(), [&](const auto& lane) { return lane.target == target; }))
      return target;
  }
  return std::nullopt;
}

AutomationEnvelope FlatLane(int32_t target, std::string name, float value, float songLength) {
  return {target, std::move(name), {{0, value}, {songLength, value}}};
}

// A point that is already there is replaced whole, with its shape and curve.
int PutPoint(AutomationEnvelope& lane, const AutomationPoint& point) {
  auto place = PlaceOf(lane.points, point.beat);
  if (place != lane.points.end() && IsAtOnePlace(place->beat, point.beat))
    *place = point;
  else
    place = lane.points.insert(place, point);
  return static_cast<int>(place - lane.points.begin());
}

void RemovePoints(AutomationEnvelope& lane, const PointChoice& points) {
  // Counts the places before the removal. It is captured by reference, so the count goes on even
  // if the algorithm copies the predicate.
  int index = 0;
  std::erase_if(lane.points, [&](const AutomationPoint&) { return points.contains(index++); });
}

CopiedPoints CopyPoints(const AutomationEnvelope& lane, const PointChoice& points, float length,
                        float sliver) {
  const Points& all = lane.points;
  std::vector<int> chosen;
  for (const int i : points)
    if (i >= 0 && i < std::ssize(all)) chosen.push_back(i);
  // A frame takes both ends of a jump at its edge. The outer one belongs to what lies beside the curve.
  if (chosen.size() > 2 && all[chosen[1]].beat - all[chosen[0]].beat < kJump) chosen.erase(chosen.begin());
  // Where the copied stretch ends in the lane, counted from the first point that is kept.
  const float end = chosen.empty() ? 0 : all[chosen[0]].beat + length;
  if (chosen.size() > 2 && IsSliver(all, chosen.back(), end, sliver)) chosen.pop_back();

  CopiedPoints copied{.sliver = sliver};
  for (const int i : chosen) copied.points.push_back(all[i]);
  const float rest = length - copied.Length();
  // A single point has no rest, and neither has a copy with the default length of 0.
  if (chosen.size() < 2 || rest < kJump) return copied;
  const int last = chosen.back();
  // A sliver dropped above is met here again if it directly follows the last kept point. The old
  // line beyond it must not come along, so the last value is held: a curve of 3.9 beats in a
  // length of 4 gets a flat 0.1.
  if (IsSliver(all, last + 1, end, sliver)) {
    copied.rest = FlatLane(lane.target, "", all[last].value, rest);
  } else if (last + 1 == std::ssize(all) || all[last + 1].beat > end - kJump) {
    copied.rest = SliceAutomation(lane, all[last].beat, rest);
  }
  return copied;
}

bool CopiedPoints::Fits(float beat, float songLength) const {
  return beat + Length() < songLength + kJump;  // the other end of a jump needs no room
}

PointChoice PastePoints(AutomationEnvelope& lane, const CopiedPoints& copied, float beat, float songLength) {
  const float length = copied.Length();
  if (copied.points.empty() || length > songLength) return {};
  Points points = copied.points;
  // A curve of 4 beats pasted at 14 into a song of 16 begins at 12. Fits lets an end stick out by
  // less than kJump, and such points are dropped after the shift.
  const float place = copied.Fits(beat, songLength) ? beat : songLength - length;
  const float offset = std::max(place, 0.0f) - points.front().beat;
  for (AutomationPoint& point : points) point.beat += offset;
  while (points.back().beat > songLength) points.pop_back();

  const float last = points.back().beat, room = songLength - last;
  if (!copied.rest.points.empty() && room > 2 * kPointsApart) {
    const float rest = std::min(copied.rest.points.back().beat, room);
    // The rest begins at 0 on the beat of the last point and takes its place.
    points.pop_back();
    for (AutomationPoint point : SliceAutomation(copied.rest, 0, rest).points) {
      point.beat += last;
      points.push_back(point);
    }
  }
  const float start = points.front().beat;
  // Looked up before PutLine, which changes the lane and its indices.
  const int before = static_cast<int>(PlaceOf(lane.points, start) - lane.points.begin()) - 1;
  const bool joins = points.size() > 1 && IsSliver(lane.points, before, start, copied.sliver);
  PointChoice pasted = PutLine(lane, points, songLength);
  if (!joins) return pasted;
  // The curve before it lasts until there.
  const int gone = *pasted.begin() - before;
  // IsSliver says yes only from index 1 on, so there is a point before it.
  lane.points[before - 1].shape = kShapeInstant;
  lane.points.erase(lane.points.begin() + before, lane.points.begin() + before + gone);
  PointChoice moved;
  // If the sliver was point 3 and the pasted ones are 5 and 6, two points go and the new ones
  // become 3 and 4.
  for (const int i : pasted) moved.insert(i - gone);
  return moved;
}

void BendSegment(AutomationEnvelope& lane, int point, float curve) {
  // The last point has no segment after it to bend.
  if (point < 0 || point + 1 >= std::ssize(lane.points)) return;
  AutomationPoint& from = lane.points[point];
  from.curve = std::clamp(curve, -1.0f, 1.0f);
  // Other shapes are kept and only take the new curve value.
  if (from.shape == kShapeLinear) from.shape = kShapePower;
}

void TurnShape(AutomationEnvelope& lane, const PointChoice& points) {
  const auto isThere = [&](int i) { return i >= 0 && i < std::ssize(lane.points); };
  const auto first = std::find_if(points.begin(), points.end(), isThere);
  if (first == points.end()) return;
  // The loop below may change this very point, so the new shape is settled before it starts.
  const AutomationPoint& model = lane.points[*first];
  const bool isStraight = model.LeadsStraight();
  // A straight segment becomes a bent one with curve 0.5. Other shapes step on by one, from
  // kShapeInstant back to 0, and lose their bend.
  const auto next =
      isStraight ? kShapePower : static_cast<PointShape>((model.shape + 1) % (kShapeInstant + 1));
  for (const int i : points) {
    if (!isThere(i)) continue;
    lane.points[i].shape = next;
    lane.points[i].curve = isStraight ? 0.5f : 0;
  }
}

PointDrag::PointDrag(const AutomationEnvelope& lane, const PointChoice& points, float songLength)
    : mBefore(lane.points), mPoints(points), mBack(songLength), mAhead(songLength), mDown(1), mUp(1) {
  const int count = static_cast<int>(mBefore.size());
  std::erase_if(mPoints, [&](int i) { return i < 0 || i >= count; });
  const auto jumps = [&](int i) { return mBefore[i + 1].beat - mBefore[i].beat < kJump; };
  for (const int i : mPoints) {
    // The lowest and the highest point set the limits for all: values 0.2 and 0.9 allow 0.2 down
    // and 0.1 up.
    mDown = std::min(mDown, mBefore[i].value);
    mUp = std::min(mUp, 1 - mBefore[i].value);
    if (i > 0 && jumps(i - 1)) mOtherEnds.insert(i - 1);
    if (i + 1 < count && jumps(i)) mOtherEnds.insert(i + 1);
  }
  // A chosen point already moves with the hand, in value too, so it can't also be an other end.
  for (const int i : mPoints) mOtherEnds.erase(i);

  const auto moves = [&](int i) { return mPoints.contains(i) || mOtherEnds.contains(i); };
  for (int i = 0; i < count; ++i) {
    if (!moves(i)) continue;
    float low = 0, high = songLength;
    // Only a neighbour that stays put is a limit. A point at 2 between others at 1 and 3 can go
    // 0.9995 either way.
    if (i > 0 && !moves(i - 1)) low = mBefore[i - 1].beat + kStopsBefore;
    if (i + 1 < count && !moves(i + 1)) high = mBefore[i + 1].beat - kStopsBefore;
    // A neighbour may already be closer than kStopsBefore. Then there is no room, rather than a
    // negative one.
    mBack = std::min(mBack, std::max(mBefore[i].beat - low, 0.0f));
    mAhead = std::min(mAhead, std::max(high - mBefore[i].beat, 0.0f));
  }
}

void PointDrag::Move(AutomationEnvelope& lane, float beats, float value) const {
  if (lane.points.size() != mBefore.size()) return;  // somebody else has changed them
  beats = std::clamp(beats, -mBack, mAhead);
  // A value slightly outside 0 to 1 makes mDown or mUp negative, and clamp needs its low end below
  // its high end.
  value = std::clamp(value, -std::max(mDown, 0.0f), std::max(mUp, 0.0f));
  for (const int i : mPoints) {
    lane.points[i].beat = mBefore[i].beat + beats;
    lane.points[i].value = mBefore[i].value + value;
  }
  for (const int i : mOtherEnds) {
    // For a single point, a later other end is pushed by moving ahead and an earlier one by moving
    // back. Other ends exist only beside a chosen point, so begin is there.
    const bool isPushed = (beats > 0) == (i > *mPoints.begin());
    lane.points[i].beat = mBefore[i].beat + (mPoints.size() > 1 || isPushed ? beats : 0);
  }
}

PointChoice LineDraw::DrawTo(AutomationEnvelope& lane, float beat, float value) {
  const AutomationPoint to{std::clamp(beat, 0.0f, mSongLength), std::clamp(value, 0.0f, 1.0f), 0,
                           kShapeLinear};
  Points& drawn = mDrawn.points;
  const AutomationPoint from = drawn.empty() ? to : mLast;
  const auto [low, high] = std::minmax(from.beat, to.beat);
  // Going back over the line replaces it: from 5 to 2, what was drawn between them goes, and only
  // the two ends are put in again.
  std::erase_if(drawn, [low = low, high = high](const AutomationPoint& point) {
    return point.beat > low - kPointsApart / 2 && point.beat < high + kPointsApart / 2;
  });
  PutPoint(mDrawn, from);
  PutPoint(mDrawn, to);
  mLast = to;

  // Starts over from the untouched lane, so parts of the drawing that were replaced leave no trace
  // in it.
  lane.points = mBefore.points;
  return PutLine(lane, drawn, mSongLength);
}

}  // namespace velmora_seq
