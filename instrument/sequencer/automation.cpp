/*
 * Reads, thins, cuts, mirrors and joins curves that are kept as points in order of their beats.
 * The curve and shape of a segment stand in the point at its left end, so whoever cuts or turns a
 * segment must carry them along. ValueAt gives the height at a beat, for Evaluate and for the cuts
 * alike. PasteAutomation joins a head, the clip and a tail, the outer two made by SliceAutomation.
 * Only SimplifyAutomation sorts; the others count on the order.
 */
#include "instrument/sequencer/automation.h"

#include <algorithm>
#include <cmath>

namespace velmora_seq {
namespace {

constexpr float kSameBeat = 0.00001f;
// Must stay larger than kSameBeat, or SimplifyAutomation would merge the two points of a seam.
constexpr float kSeam = 0.0001f;  // old and pasted curve each get their own point, this far apart
constexpr int kCutPieces = 64;    // straight pieces in place of a bent segment that was cut

using Points = std::vector<AutomationPoint>;

// The first point at or behind the beat.
Points::const_iterator PointAt(const Points& points, float beat) {
  return std::lower_bound(points.begin(), points.end(), beat,
                          [](const AutomationPoint& point, float b) { return point.beat < b; });
}

// An empty lane gives 0.5, and outside the points the nearest end value holds. With these cases
// gone, the point found below has one in front of it, so next - 1 is valid.
float ValueAt(const Points& points, float beat) {
  if (points.empty()) return 0.5f;
  if (!(beat > points.front().beat)) return points.front().value;  // also for a beat that is no number
  if (beat >= points.back().beat) return points.back().value;
  const auto next = PointAt(points, beat);
  const auto from = next - 1;
  const float length = next->beat - from->beat;
  if (length <= kSameBeat) return from->value;
  const float way = from->Interpolate((beat - from->beat) / length);
  return way < 1 ? from->value + way * (next->value - from->value) : next->value;
}

// Marks the point between first and last that lies farthest from the straight line, then looks left and
// right.
void KeepWhatMatters(const Points& points, size_t first, size_t last, float tolerance,
                     std::vector<bool>& kept) {
  std::vector<std::pair<size_t, size_t>> runs{{first, last}};
  while (!runs.empty()) {
    const auto [start, end] = runs.back();
    runs.pop_back();
    const AutomationPoint& a = points[start];
    const AutomationPoint& b = points[end];
    // No division by zero: the caller has merged points closer than kSameBeat.
    const float slope = (b.value - a.value) / (b.beat - a.beat);
    float farthest = tolerance;
    // Inner points begin at start + 1, so 0 can mean that none was found.
    size_t at = 0;
    for (size_t i = start + 1; i < end; ++i) {
      // Measured in value, not at right angles to the line: with 0, 0.5 and 0 at beats 0, 1 and 2,
      // the middle one is 0.5 off.
      const float distance = std::fabs(points[i].value - (a.value + (points[i].beat - a.beat) * slope));
      if (distance > farthest) {
        farthest = distance;
        at = i;
      }
    }
    if (at == 0) continue;
    kept[at] = true;
    runs.push_back({start, at});
    runs.push_back({at, end});
  }
}

}  // namespace

std::optional<float> RestOfWheel(int32_t target) {
  if (target == kTargetPitchBend) return 0.5f;
  if (target == kTargetModWheel) return 0.0f;
  return {};
}

float AutomationPoint::Interpolate(float t) const {
  t = t > 0 ? std::min(t, 1.0f) : 0.0f;
  switch (shape) {
    case kShapePower:
      if (LeadsStraight()) return t;
      // Curve 1 gives t cubed, 0.125 halfway; curve -1 is its mirror image, 0.875 halfway.
      return curve > 0 ? std::pow(t, 2 * curve + 1) : 1 - std::pow(1 - t, 1 - 2 * curve);
    case kShapeBezier: {
      const float bend = std::clamp(curve, -1.0f, 1.0f);
      // Heights of the two inner control points: 0 and 1 for bend 0, which is 0.5 halfway; both 0
      // for bend 1 and both 1 for -1.
      const float early = std::max(-bend, 0.0f), late = std::min(1 - bend, 1.0f);
      const float rest = 1 - t;
      return 3 * rest * rest * t * early + 3 * rest * t * t * late + t * t * t;
    }
    case kShapeInstant:
      return t < 1 ? 0.0f : 1.0f;
    default:
      return t;
  }
}

bool AutomationEnvelope::FollowsKnob() const {
  return bypass && std::all_of(points.begin(), points.end(), [this](const AutomationPoint& point) {
           return point.value == points[0].value;
         });
}

float AutomationEnvelope::Evaluate(float beat, float period) const {
  if (period > 0) {
    // fmod keeps the sign: beat -1 in a period of 4 stays -1 and becomes 3 below.
    beat = std::fmod(beat, period);
    if (beat < 0) beat += period;
  }
  return ValueAt(points, beat);
}

AutomationPoint AutomationEnvelope::PointOnCurve(float beat) const {
  AutomationPoint point{beat, ValueAt(points, beat)};
  const auto after = std::upper_bound(points.begin(), points.end(), beat,
                                      [](float b, const AutomationPoint& p) { return b < p.beat; });
  if (after != points.begin()) {
    point.curve = (after - 1)->curve;
    point.shape = (after - 1)->shape;
  }
  return point;
}

void SimplifyAutomation(AutomationEnvelope& envelope, float tolerance) {
  Points& points = envelope.points;
  if (points.size() < 2) return;
  tolerance = std::max(tolerance, 0.0f);
  // Stable, so that points at one beat keep their order and the merging below finds the latest one
  // last.
  std::stable_sort(points.begin(), points.end(),
                   [](const AutomationPoint& a, const AutomationPoint& b) { return a.beat < b.beat; });
  Points merged;
  for (const AutomationPoint& point : points) {  // of points at one beat, the last one stays
    if (!merged.empty() && point.beat - merged.back().beat < kSameBeat)
      merged.back() = point;
    else
      merged.push_back(point);
  }
  points = merged;
  if (points.size() < 2) return;

  const size_t last = points.size() - 1;
  std::vector<bool> kept(points.size());
  kept[0] = kept[last] = true;
  // Runs end at bent and stepped segments, so KeepWhatMatters compares only straight ones with its
  // line.
  for (size_t i = 0; i < last; ++i)
    if (!points[i].LeadsStraight()) kept[i] = kept[i + 1] = true;
  const std::vector<bool> ends = kept;
  for (size_t i = 1, start = 0; i <= last; ++i) {
    if (!ends[i]) continue;
    KeepWhatMatters(points, start, i, tolerance, kept);
    start = i;
  }
  size_t count = 0;
  for (size_t i = 0; i <= last; ++i)
    if (kept[i]) points[count++] = points[i];
  points.resize(count);

  const auto isLevel = [&](const AutomationPoint& point) {
    return std::fabs(point.value - points[0].value) <= tolerance;
  };
  // Two points left may also be a slope, or hide a middle one that is near the line but not level.
  // At tolerance 0.01, evenly spaced 0.5, 0.514 and 0.51 keep two points, as 0.514 is 0.014 from
  // the first.
  if (count == 2 && points[0].LeadsStraight() && std::all_of(merged.begin(), merged.end(), isLevel))
    points.resize(1);
}

AutomationEnvelope SliceAutomation(const AutomationEnvelope& envelope, float from, float length) {
  AutomationEnvelope slice{envelope.target, envelope.name, {}, envelope.bypass};
  const Points& source = envelope.points;
  if (source.empty() || !(length > 0)) return slice;
  const float to = from + length;
  Points& points = slice.points;
  const auto put = [&](float beat, float value) {
    if (points.empty() || points.back().beat != beat || points.back().value != value)
      points.push_back({beat, value});
  };

  put(0, ValueAt(source, from));
  for (size_t i = 0; i + 1 < source.size(); ++i) {
    const AutomationPoint& p = source[i];
    const AutomationPoint& q = source[i + 1];
    const float start = std::max(p.beat, from), end = std::min(q.beat, to);
    if (!(start < end)) continue;
    if (p.beat >= from) put(p.beat - from, p.value);
    if (p.beat >= from && q.beat <= to) {
      points.back().curve = p.curve;
      points.back().shape = p.shape;
    } else if (p.shape == kShapeInstant) {
      points.back().shape = kShapeInstant;
    } else if (!p.LeadsStraight()) {
      // Curve and shape describe a whole segment, not a part of it, so the part is sampled from
      // the source. The points at its two ends are put outside this loop.
      for (int piece = 1; piece < kCutPieces; ++piece) {
        const float beat = start + piece * (end - start) / kCutPieces;
        points.push_back({beat - from, ValueAt(source, beat)});
      }
    }
    if (q.beat < to) put(q.beat - from, q.value);
  }
  // The slice reaches its full length even if the source ends earlier, which mirroring and pasting
  // need.
  points.push_back({length, ValueAt(source, to)});
  return slice;
}

AutomationEnvelope MirrorAutomation(const AutomationEnvelope& slice, float length) {
  AutomationEnvelope mirrored{slice.target, slice.name, {}, slice.bypass};
  Points& points = mirrored.points;
  // Backwards, the left end of a segment comes after its right end, so its shape goes to the point
  // put last, with the curve negated. In a length of 4, a step from 0.2 at beat 1 to 0.8 at 3
  // becomes 0.8 at 1, 0.2 at 1.0001 and 0.2 at 3.
  for (auto point = slice.points.rbegin(); point != slice.points.rend(); ++point) {
    const float beat = length - point->beat;
    // A step is done where the segment begins now.
    if (!points.empty() && point->shape == kShapeInstant)
      points.push_back({std::min(points.back().beat + kSeam, beat), point->value});
    else if (!points.empty())
      points.back().curve = -point->curve, points.back().shape = point->shape;
    points.push_back({beat, point->value});
  }
  return mirrored;
}

void PasteAutomation(AutomationEnvelope& envelope, const AutomationEnvelope& clip, float at, float clipLength,
                     float limit) {
  if (clip.points.empty() || !(at < limit)) return;
  const bool fits = at + clipLength <= limit;
  const Points pasted = fits ? clip.points : SliceAutomation(clip, 0, limit - at).points;
  const float tailStart = std::min(at + clipLength + kSeam, limit);
  // Pasting 2 beats at 4 ends the head at 3.9999 and starts the tail at 6.0001. At beat 0 the head
  // has no length and so no points.
  Points points = SliceAutomation(envelope, 0, std::max(at - kSeam, 0.0f)).points;
  const auto append = [&](const Points& part, float offset) {
    for (AutomationPoint point : part) {
      point.beat += offset;
      points.push_back(point);
    }
  };
  append(pasted, at);
  append(SliceAutomation(envelope, tailStart, limit - tailStart).points, tailStart);
  // Asked before the points are replaced, since the old curve decides: a bypassed lane with a
  // drawn curve stays bypassed.
  if (envelope.FollowsKnob()) envelope.bypass = clip.bypass;
  envelope.points = std::move(points);
}

}  // namespace velmora_seq
