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

void Heal(Points& points, const std::vector<float>& cuts) {
  Points healed;
  for (size_t i = 0; i < points.size(); ++i) {
    const bool isCut = std::any_of(cuts.begin(), cuts.end(),
                                   [&](float beat) { return std::fabs(points[i].beat - beat) <= kSameBeat; });
    const AutomationPoint* const before = healed.empty() ? nullptr : &healed.back();
    const AutomationPoint* const next = i + 1 < points.size() ? &points[i + 1] : nullptr;
    if (!isCut || !IsNeedless(before, points[i], next)) healed.push_back(points[i]);
  }
  points = std::move(healed);
}

}  // namespace

std::vector<AutomationPoint> MoveStretches(const AutomationEnvelope& lane, const Stretches& moved,
                                           float beats, float songLength) {
  if (lane.points.size() < 2) return lane.points;  // one level everywhere
  AutomationEnvelope rest = lane;
  std::vector<float> cuts;
  for (const auto& [from, to] : moved) {
    Points around = Until(rest, from - kSeam);
    Append(around, From(rest, to + kSeam, songLength), 0);
    rest.points = std::move(around);
    cuts.insert(cuts.end(), {from - kSeam, to + kSeam, from + beats - kSeam, to + beats + kSeam});
    // An end that has its own point keeps it, unless that is half of an older cut.
    if (!HasPointAt(lane.points, from) || HasPointAt(lane.points, from - kSeam)) cuts.push_back(from + beats);
    if (!HasPointAt(lane.points, to) || HasPointAt(lane.points, to + kSeam)) cuts.push_back(to + beats);
  }
  for (const auto& [from, to] : moved) {
    Points with = Until(rest, from + beats - kSeam);
    Append(with, SliceAutomation(lane, from, to - from).points, from + beats);
    Append(with, From(rest, to + beats + kSeam, songLength), 0);
    rest.points = std::move(with);
  }
  Heal(rest.points, cuts);
  return rest.points;
}

}  // namespace velmora_seq
