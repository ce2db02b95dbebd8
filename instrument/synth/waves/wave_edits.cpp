/*
 * Edits the points of a drawn wave in place. The search for a place to insert needs them sorted by
 * x, so a new point goes in behind its left neighbour and a moved one is held between its two.
 * Pencil and line first look for a point close by and fall back on AddWavePoint, which clamps
 * again and refuses when the wave is full.
 */
#include "instrument/synth/waves/wave_edits.h"

#include <algorithm>
#include <cmath>

namespace {

using Point = CustomWaveform::Point;

constexpr double kPencilReach = 0.008, kLineReach = 0.003, kLineMargin = 0.002, kEnd = 0.001;

bool IsInner(const WavePoints& points, int i) {
  return i > 0 && i + 1 < static_cast<int>(points.size());
}
// A segment has the index of the point it starts from, so the last point has none.
bool IsSegment(const WavePoints& points, int i) {
  return i >= 0 && i + 1 < static_cast<int>(points.size());
}

// The point nearest to x within that distance, -1 for none.
int Nearest(const WavePoints& points, double x, double reach) {
  int nearest = -1;
  for (size_t i = 0; i < points.size(); ++i) {
    const double distance = std::fabs(points[i].x - x);
    // The reach shrinks to the best distance so far: of equally near points the first one wins,
    // and one exactly at the reach doesn't count.
    if (distance < reach) {
      reach = distance;
      nearest = static_cast<int>(i);
    }
  }
  return nearest;
}

}  // namespace

WavePlace WavePlace::Inside() const {
  return {std::clamp(x, 0.0, 1.0), std::clamp(y, -1.0, 1.0)};
}
// Rounds without clamping: 0.26, 0.3 becomes 0.25, 0.25, but an x of 1.2 becomes 1.1875 and stays
// outside.
WavePlace WavePlace::Snapped() const {
  return {std::round(x * 32) / 32, std::round(y * 8) / 8};
}

bool AddWavePoint(WavePoints& points, WavePlace place) {
  if (points.size() >= kMostWavePoints) return false;
  place = place.Inside();
  const auto after = std::upper_bound(points.begin(), points.end(), place.x,
                                      [](double x, const Point& point) { return x < point.x; });
  std::ptrdiff_t at = after - points.begin();
  const auto last = static_cast<std::ptrdiff_t>(points.size()) - 1;
  // At x = 1 the search ends behind the last point. With points at 0, 0.5 and 1 it gives 3, which
  // becomes 2, so the new point lands before the end.
  if (last > 0) at = std::clamp<std::ptrdiff_t>(at, 1, last);  // nothing lies beyond the ends
  points.insert(points.begin() + at, {place.x, place.y});
  return true;
}

bool RemoveWavePoint(WavePoints& points, int point) {
  if (!IsInner(points, point)) return false;
  points.erase(points.begin() + point);
  return true;
}

bool MoveWavePoint(WavePoints& points, int point, WavePlace place) {
  if (point < 0 || point >= static_cast<int>(points.size())) return false;
  Point& moved = points[point];
  const WavePlace old{moved.x, moved.y};
  place = place.Inside();
  // An end takes only the new height.
  if (IsInner(points, point)) moved.x = std::clamp(place.x, points[point - 1].x, points[point + 1].x);
  moved.y = place.y;
  return moved.x != old.x || moved.y != old.y;
}

bool PencilWavePoint(WavePoints& points, WavePlace place) {
  place = place.Inside();
  // With a point at 0.5, a touch at 0.503 only changes its height, while one at 0.509 adds a
  // point.
  const int near = Nearest(points, place.x, kPencilReach);
  if (near < 0) return AddWavePoint(points, place);
  if (points[near].y == place.y) return false;
  points[near].y = place.y;
  return true;
}

bool DrawWaveLine(WavePoints& points, WavePlace from, WavePlace to) {
  if (points.size() < 2) return false;
  from = from.Inside();
  to = to.Inside();
  if (to.x < from.x) std::swap(from, to);
  const WavePoints before = points;
  // What lies within the margin of an end survives. The margin is less than kLineReach, so the
  // loop below finds such a point and moves it instead of adding another beside it.
  std::erase_if(points, [&](const Point& point) {
    return point.x > from.x + kLineMargin && point.x < to.x - kLineMargin && point.x > kEnd &&
           point.x < 1 - kEnd;
  });
  for (const WavePlace& end : {from, to}) {
    const int near = Nearest(points, end.x, kLineReach);
    if (near < 0) {
      AddWavePoint(points, end);
    } else {
      points[near].y = end.y;
      points[near].curve = 0;
    }
  }
  return points != before;
}

bool BendWave(WavePoints& points, int segment, double curve) {
  curve = std::clamp(curve, -1.0, 1.0);
  if (!IsSegment(points, segment) || points[segment].curve == curve) return false;
  points[segment].curve = curve;
  return true;
}

bool ToggleWaveS(WavePoints& points, int segment) {
  if (!IsSegment(points, segment)) return false;
  points[segment].flag = !points[segment].flag;
  return true;
}

WavePlace WaveHandle(const WavePoints& points, int segment) {
  if (!IsSegment(points, segment)) return {};
  const Point &from = points[segment], &to = points[segment + 1];
  return {(from.x + to.x) / 2, CustomWaveform::Between(from, to, 0.5)};
}

double WaveNoise(double y, double amount, Random& random) {
  return std::clamp(y + amount * random.Bipolar(), -1.0, 1.0);
}

void AddWaveNoise(WavePoints& points, double amount, Random& random) {
  // Written as i + 1 < size because size - 1 would wrap around for an empty wave.
  for (size_t i = 1; i + 1 < points.size(); ++i) points[i].y = WaveNoise(points[i].y, amount, random);
}
