#include "instrument/sequencer/lane_edits.h"

#include <algorithm>
#include <cmath>

#include "instrument/sequencer/automation.h"

namespace velmora_seq {
namespace {

using Points = std::vector<AutomationPoint>;

bool IsAtOnePlace(float a, float b) {
  return std::fabs(a - b) < kPointsApart / 2;
}

Points::iterator PlaceOf(Points& points, float beat) {
  return std::lower_bound(points.begin(), points.end(), beat - kPointsApart / 2,
                          [](const AutomationPoint& point, float b) { return point.beat < b; });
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

int PutPoint(AutomationEnvelope& lane, const AutomationPoint& point) {
  auto place = PlaceOf(lane.points, point.beat);
  if (place != lane.points.end() && IsAtOnePlace(place->beat, point.beat))
    *place = point;
  else
    place = lane.points.insert(place, point);
  return static_cast<int>(place - lane.points.begin());
}

void RemovePoints(AutomationEnvelope& lane, const PointChoice& points) {
  int index = 0;
  std::erase_if(lane.points, [&](const AutomationPoint&) { return points.contains(index++); });
}

Points CopyPoints(const AutomationEnvelope& lane, const PointChoice& points) {
  Points copied;
  for (const int i : points) {
    if (i >= 0 && i < std::ssize(lane.points)) copied.push_back(lane.points[i]);
  }
  return copied;
}

PointChoice PastePoints(AutomationEnvelope& lane, const Points& copied, float beat, float songLength) {
  PointChoice pasted;
  if (copied.empty()) return pasted;
  const float length = copied.back().beat - copied.front().beat;
  if (length > songLength) return pasted;
  const float offset = std::clamp(beat, 0.0f, songLength - length) - copied.front().beat;
  for (AutomationPoint point : copied) {
    point.beat += offset;
    PutPoint(lane, point);
  }
  for (int i = 0; i < std::ssize(lane.points); ++i) {
    const float at = lane.points[i].beat - offset;
    if (std::any_of(copied.begin(), copied.end(), [&](const auto& p) { return IsAtOnePlace(p.beat, at); }))
      pasted.insert(i);
  }
  return pasted;
}

void BendSegment(AutomationEnvelope& lane, int point, float curve) {
  if (point < 0 || point + 1 >= std::ssize(lane.points)) return;
  AutomationPoint& from = lane.points[point];
  from.curve = std::clamp(curve, -1.0f, 1.0f);
  if (from.shape == kShapeLinear) from.shape = kShapePower;
}

void TurnShape(AutomationEnvelope& lane, const PointChoice& points) {
  const auto isThere = [&](int i) { return i >= 0 && i < std::ssize(lane.points); };
  const auto first = std::find_if(points.begin(), points.end(), isThere);
  if (first == points.end()) return;
  const AutomationPoint& model = lane.points[*first];
  const bool isStraight = model.LeadsStraight();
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
  for (const int i : mPoints) {
    const AutomationPoint& point = mBefore[i];
    mDown = std::min(mDown, point.value);
    mUp = std::min(mUp, 1 - point.value);
    float low = 0, high = songLength;
    if (i > 0 && !mPoints.contains(i - 1)) low = mBefore[i - 1].beat + kPointsApart;
    if (i + 1 < count && !mPoints.contains(i + 1)) high = mBefore[i + 1].beat - kPointsApart;
    mBack = std::min(mBack, std::max(point.beat - low, 0.0f));
    mAhead = std::min(mAhead, std::max(high - point.beat, 0.0f));
  }
}

void PointDrag::Move(AutomationEnvelope& lane, float beats, float value) const {
  if (lane.points.size() != mBefore.size()) return;  // somebody else has changed them
  beats = std::clamp(beats, -mBack, mAhead);
  value = std::clamp(value, -std::max(mDown, 0.0f), std::max(mUp, 0.0f));
  for (const int i : mPoints) {
    lane.points[i].beat = mBefore[i].beat + beats;
    lane.points[i].value = mBefore[i].value + value;
  }
}

PointChoice LineDraw::DrawTo(AutomationEnvelope& lane, float beat, float value) {
  const AutomationPoint to{std::clamp(beat, 0.0f, mSongLength), std::clamp(value, 0.0f, 1.0f), 0,
                           kShapeLinear};
  Points& drawn = mDrawn.points;
  const AutomationPoint from = drawn.empty() ? to : mLast;
  const auto [low, high] = std::minmax(from.beat, to.beat);
  std::erase_if(drawn, [low = low, high = high](const AutomationPoint& point) {
    return point.beat > low - kPointsApart / 2 && point.beat < high + kPointsApart / 2;
  });
  PutPoint(mDrawn, from);
  PutPoint(mDrawn, to);
  mLast = to;

  const float start = drawn.front().beat, length = drawn.back().beat - start;
  AutomationEnvelope moved = mDrawn;
  for (AutomationPoint& point : moved.points) point.beat -= start;
  lane.points = mBefore.points;
  PasteAutomation(lane, moved, start, length, mSongLength);
  PointChoice points;
  for (int i = 0; i < std::ssize(lane.points); ++i) {
    if (lane.points[i].beat > start - kPointsApart / 2 &&
        lane.points[i].beat < start + length + kPointsApart / 2)
      points.insert(i);
  }
  return points;
}

}  // namespace velmora_seq
