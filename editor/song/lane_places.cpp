/*
 * Works out where the parts of one lane lie and which point or handle is under the hand. Painting
 * and pressing both ask here, so they agree as long as they pass the same view and lane. Searches
 * keep to the points that Seen returns, which relies on the points being sorted by beat.
 */
#include "editor/song/lane_places.h"

#include <algorithm>
#include <cmath>

namespace editor {

using velmora_seq::AutomationEnvelope;
using velmora_seq::AutomationPoint;

namespace {

constexpr float kReach = 22;  // units around a point or handle

}  // namespace

LanePlaces::LanePlaces(const SongPlaces& places, const RowPlace& row, int lane)
    : unit(places.unit), body(places.Lane(row, lane)) {
  header = {places.content.L, body.T, places.lanes.L, body.B};
  const float u = unit, middle = header.L + 0.38f * header.W();
  // The order is that of LaneButton. The lower two share the width at 38 percent: in a header from
  // 0 to 200 at a unit of 1, the last runs from 8 to 74 and the one before it from 78 to 196.
  buttons = {IRECT{header.L + 8 * u, header.T + 3 * u, header.R - 58 * u, header.T + 23 * u},
             IRECT{header.R - 56 * u, header.T + 3 * u, header.R - 30 * u, header.T + 23 * u},
             IRECT{header.R - 28 * u, header.T + 3 * u, header.R - 2 * u, header.T + 23 * u},
             IRECT{middle + 2 * u, header.B - 27 * u, header.R - 4 * u, header.B - 4 * u},
             IRECT{header.L + 8 * u, header.B - 27 * u, middle - 2 * u, header.B - 4 * u}};
}

std::pair<int, int> LanePlaces::Seen(const TimeAxis& time, const AutomationEnvelope& lane) {
  const auto at = [&](double beat) {
    const auto point = std::lower_bound(lane.points.begin(), lane.points.end(), beat,
                                        [](const AutomationPoint& p, double b) { return p.beat < b; });
    return static_cast<int>(point - lane.points.begin());
  };
  const int last = static_cast<int>(lane.points.size());
  // First and one past the last, widened by a point on either side so that segments crossing an
  // edge are included. With points at 0, 4, 8, 12 and 16 and a view from 5 to 9, this gives 1 and
  // 4: the points at 4, 8 and 12.
  return {std::max(at(time.Start()) - 1, 0), std::min(at(time.Start() + time.Shown()) + 1, last)};
}

IRECT LanePlaces::DeleteButton(const TimeAxis& time, const AutomationEnvelope& lane) const {
  const float width = 70 * unit, height = 24 * unit, margin = 4 * unit;
  const auto [first, end] = Seen(time, lane);
  const auto covers = [&](const IRECT& box) {
    const IRECT around = box.Grown(kReach / 2 * unit);
    return std::any_of(lane.points.begin() + first, lane.points.begin() + end, [&](const AutomationPoint& p) {
      return around.Contains(time.XOf(p.beat), YOf(p.value));
    });
  };
  const IRECT usual = IRECT::Sized(body.R - margin - width, body.T + margin, width, height);
  // Tries top right, bottom right, top left and bottom left, and takes the first with no point
  // inside it or within 11 units around. If all are covered, it is top right after all.
  for (const float x : {usual.L, body.L + margin}) {
    for (const float y : {usual.T, body.B - margin - height}) {
      const IRECT box = IRECT::Sized(x, y, width, height);
      if (!covers(box)) return box;
    }
  }
  return usual;
}

IRECT LanePlaces::Handle(const TimeAxis& time, const AutomationEnvelope& lane, int point) const {
  if (point < 0 || point + 1 >= std::ssize(lane.points)) return {};
  const AutomationPoint &from = lane.points[point], &to = lane.points[point + 1];
  const float left = time.XOf(from.beat), right = time.XOf(to.beat);
  // Too narrow a segment would crowd its handle against the points, and an instant one has nothing
  // to bend. The last point leads nowhere, so it has none either.
  if (right - left < 40 * unit || from.shape == velmora_seq::kShapeInstant) return {};
  // Halfway in time, at the value the curve has there, so the handle rides on the painted line.
  const float value = from.value + (to.value - from.value) * from.Interpolate(0.5f);
  return IRECT::Around((left + right) / 2, YOf(value), 22 * unit, 18 * unit);
}

LanePlaces::Spot LanePlaces::SpotAt(const TimeAxis& time, const AutomationEnvelope& lane, bool isFocused,
                                    float x, float y) const {
  Spot spot;
  float nearest = kReach * unit;
  const auto [first, end] = Seen(time, lane);
  for (int i = first; i < end; ++i) {
    const float distance = std::hypot(time.XOf(lane.points[i].beat) - x, YOf(lane.points[i].value) - y);
    // The nearest wins, within 22 units. An equal distance does not replace what was found, so a
    // point goes before its own handle and an earlier point before a later one on the same spot.
    if (distance < nearest) {
      nearest = distance;
      spot = {i, false};
    }
    const IRECT handle = isFocused ? Handle(time, lane, i) : IRECT{};
    const float toHandle = std::hypot(handle.MidX() - x, handle.MidY() - y);
    // An empty handle still has a middle, which could seem close to the hand, so it is ruled out
    // here.
    if (!handle.Empty() && toHandle < nearest) {
      nearest = toHandle;
      spot = {i, true};
    }
  }
  return spot;
}

}  // namespace editor
