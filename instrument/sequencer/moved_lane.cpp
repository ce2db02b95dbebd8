#include "instrument/sequencer/moved_lane.h"

#include <algorithm>
#include <cmath>

#include "instrument/sequencer/automation.h"

namespace velmora_seq {
namespace {

constexpr float kSeam = 0.0001f;  // the curves on both sides of a cut have a point each, this far apart
constexpr float kSameBeat = kSeam / 2;
constexpr float kSameValue = 0.00002f;

using Points = std::vector<AutomationPoint>;

void Append(Points& points, const Points& more, float beats) {
  for (AutomationPoint point : more) {
    point.beat += beats;
    points.push_back(point);
  }
}

// The curve up to a beat, with a point there.
Points Until(const AutomationEnvelope& lane, float beat) {
  if (beat < 0 || lane.points.empty()) return {};
  const auto cut = std::find_if(lane.points.begin(), lane.points.end(),
                                [&](const AutomationPoint& p) { return p.beat >= beat - kSameBeat; });
  if (cut == lane.points.begin()) return {{beat, cut->value}};
  Points points(lane.points.begin(), cut - 1);
  const float last = (cut - 1)->beat;
  Append(points, SliceAutomation(lane, last, beat - last).points, last);
  return points;
}

// Likewise from there on.
Points From(const AutomationEnvelope& lane, float beat, float songLength) {
  const auto next = std::find_if(lane.points.begin(), lane.points.end(),
                                 [&](const AutomationPoint& p) { return p.beat > beat + kSameBeat; });
  if (next == lane.points.end()) {
    if (beat > songLength || lane.points.empty()) return {};
    return {{beat, lane.points.back().value}};
  }
  Points points;
  Append(points, SliceAutomation(lane, beat, next->beat - beat).points, beat);
  points.pop_back();
  points.insert(points.end(), next, lane.points.end());
  return points;
}

bool HasPointAt(const Points& points, float beat) {
  return std::any_of(points.begin(), points.end(),
                     [&](const AutomationPoint& p) { return std::fabs(p.beat - beat) <= kSameBeat; });
}

// The curve is the same without this point.
bool IsNeedless(const AutomationPoint* before, const AutomationPoint& point, const AutomationPoint* next) {
  const auto isLevel = [&](const AutomationPoint& other) {
    return std::fabs(other.value - point.value) <= kSameValue;
  };
  if (!before) return next && isLevel(*next);
  if (!next) return isLevel(*before);
  if (before->shape == kShapeInstant)
    return isLevel(*before) &&
           (point.shape == kShapeInstant || isLevel(*next) || next->beat - point.beat < 2 * kSeam);
  if (!before->LeadsStraight() || !point.LeadsStraight()) return false;
  const float way = (point.beat - before->beat) / std::max(next->beat - before->beat, kSeam);
  return std::fabs(before->value + way * (next->value - before->value) - point.value) <= kSameValue;
}

// Points that a cut has made, each beside another one or not.
struct Cut {
  float beat, beside = -1;
};

void Heal(Points& points, const std::vector<Cut>& cuts) {
  Points healed;
  for (size_t i = 0; i < points.size(); ++i) {
    const bool isCut = std::any_of(cuts.begin(), cuts.end(), [&](const Cut& cut) {
      return std::fabs(points[i].beat - cut.beat) <= kSameBeat &&
             (cut.beside < 0 || !HasPointAt(points, cut.beside));
    });
    const AutomationPoint* const before = healed.empty() ? nullptr : &healed.back();
    const AutomationPoint* const next = i + 1 < points.size() ? &points[i + 1] : nullptr;
    if (!isCut || !IsNeedless(before, points[i], next)) healed.push_back(points[i]);
  }
  points = std::move(healed);
}

}  // namespace

Points PutPiece(const AutomationEnvelope& lane, const Points& piece, float songLength) {
  const float before = piece.front().beat - kSeam, behind = piece.back().beat + kSeam;
  Points points = Until(lane, before);
  Append(points, piece, 0);
  Append(points, From(lane, behind, songLength), 0);
  Heal(points, {{before}, {behind}});
  return points;
}

std::vector<AutomationPoint> MoveStretches(const AutomationEnvelope& lane, const Stretches& moved,
                                           float beats, float songLength) {
  if (lane.points.size() < 2) return lane.points;  // one level everywhere
  AutomationEnvelope rest = lane;
  std::vector<Cut> ends, around;
  for (const auto& [from, to] : moved) {
    Points left = Until(rest, from - kSeam);
    Append(left, From(rest, to + kSeam, songLength), 0);
    rest.points = std::move(left);
    around.insert(around.end(), {{from - kSeam}, {to + kSeam}});
    // An end that has its own point keeps it, unless that is half of an older cut. One that gets a point
    // shows by another one beside it that this is a cut.
    for (const auto& [end, beside] : {std::pair(from, -kSeam), std::pair(to, kSeam)}) {
      const bool isNew = !HasPointAt(lane.points, end);
      if (isNew || HasPointAt(lane.points, end + beside)) ends.push_back({end + beats});
      around.push_back({end + beats + beside, isNew ? end + beats : -1});
    }
  }
  // Where they come to lie beside a place that they have left, the curve goes on to its other end.
  const auto isLeft = [&](float beat) {
    return std::any_of(moved.begin(), moved.end(),
                       [&](const auto& stretch) { return stretch.first <= beat && beat <= stretch.second; });
  };
  for (const auto& [from, to] : moved) {
    const float before = from + beats - kSeam, behind = to + beats + kSeam;
    const Points piece = SliceAutomation(lane, from, to - from).points;
    Points with = Until(rest, before), after = From(rest, behind, songLength);
    if (isLeft(before) && !with.empty()) with.back().value = piece.front().value;
    if (isLeft(behind) && !after.empty()) after.front().value = piece.back().value;
    Append(with, piece, from + beats);
    Append(with, after, 0);
    rest.points = std::move(with);
  }
  for (const auto* cuts : {&around, &ends, &around}) Heal(rest.points, *cuts);
  return rest.points;
}

}  // namespace velmora_seq
