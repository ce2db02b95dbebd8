/*
 * Works on a list of points sorted by x, with x from 0 to 1 over one cycle and y from -1 to 1.
 * Each edit changes the caller's list in place and clamps the wanted place to those ranges first.
 * The pencil and the line reuse a point that is close enough and fall back on InsertPoint
 * otherwise. Insertion searches by bisection, so an edit that broke the order of x would send
 * later points to the wrong place.
 */
#include "blocks/wave_editor/wave_edits.h"

#include <algorithm>
#include <cmath>

namespace blocks {
namespace {

constexpr double kColumns = 32, kRows = 8;  // of the grid, in a cycle and in the upper half
constexpr double kPencilReach = 0.008, kLineReach = 0.003, kLineMargin = 0.002;

WavePlaceXY Inside(const WavePlaceXY& place) {
  return {std::clamp(place.x, 0.0, 1.0), std::clamp(place.y, -1.0, 1.0)};
}
bool IsEnd(const WavePoints& points, int index) {
  return index <= 0 || index >= static_cast<int>(points.size()) - 1;
}

}  // namespace

WavePlaceXY Snapped(const WavePlaceXY& place) {
  // Steps are 1/32 of a cycle and 1/8 of the upper half: x = 0.26 gives 8.32, rounds to 8 and
  // lands on 0.25.
  return {std::round(place.x * kColumns) / kColumns, std::round(place.y * kRows) / kRows};
}

void InsertPoint(WavePoints& points, const WavePlaceXY& wanted) {
  // A full list drops the point silently, so callers can't count on finding it afterwards.
  if (points.size() >= kMostWavePoints) return;
  const WavePlaceXY place = Inside(wanted);
  // A point with the same x as others goes behind them. For x = 1 that would be behind the last
  // point, so the clamp below puts it just before.
  const auto after = std::upper_bound(points.begin(), points.end(), place.x,
                                      [](double x, const auto& point) { return x < point.x; });
  // Never outside of the ends.
  const auto at = points.size() < 2 ? after : std::clamp(after, points.begin() + 1, points.end() - 1);
  points.insert(at, {place.x, place.y});
}

void PencilPoint(WavePoints& points, const WavePlaceXY& wanted) {
  const WavePlaceXY place = Inside(wanted);
  CustomWaveform::Point* nearest = nullptr;
  for (CustomWaveform::Point& point : points) {
    const double distance = std::fabs(point.x - place.x);
    if (distance < kPencilReach && (!nearest || distance < std::fabs(nearest->x - place.x))) nearest = &point;
  }
  if (nearest) {
    // Only the height follows, which keeps the order of x and leaves the ends in place.
    nearest->y = place.y;
  } else {
    InsertPoint(points, place);
  }
}

void DrawLine(WavePoints& points, WavePlaceXY a, WavePlaceXY b) {
  a = Inside(a);
  b = Inside(b);
  if (b.x < a.x) std::swap(a, b);
  if (points.size() > 2)
    points.erase(std::remove_if(points.begin() + 1, points.end() - 1,
                                [&](const auto& point) {
                                  // The margin is smaller than kLineReach, so a point spared here
                                  // beside an end of the line is found below and becomes that end.
                                  return point.x > a.x + kLineMargin && point.x < b.x - kLineMargin;
                                }),
                 points.end() - 1);
  for (const WavePlaceXY& end : {a, b}) {
    const auto at = std::find_if(points.begin(), points.end(),
                                 [&](const auto& point) { return std::fabs(point.x - end.x) < kLineReach; });
    if (at == points.end()) {
      InsertPoint(points, end);
    } else {
      at->y = end.y;
      // A curve belongs to the way that leaves its point; without this the line from `a` could
      // keep an old bend.
      at->curve = 0;
    }
  }
}

bool RemovePoint(WavePoints& points, int index) {
  if (IsEnd(points, index)) return false;
  points.erase(points.begin() + index);
  return true;
}

void MovePoint(WavePoints& points, int index, const WavePlaceXY& wanted) {
  if (index < 0 || index >= static_cast<int>(points.size())) return;
  const auto i = static_cast<size_t>(index);
  const WavePlaceXY place = Inside(wanted);
  // Neighbours may share an x but never pass each other, so the list stays sorted.
  if (!IsEnd(points, index)) points[i].x = std::clamp(place.x, points[i - 1].x, points[i + 1].x);
  points[i].y = place.y;
}

void ChangeHeights(WavePoints& points, const std::function<double(double)>& change) {
  // Written as i + 1 < size because size - 1 would wrap round for an empty list.
  for (size_t i = 1; i + 1 < points.size(); ++i) points[i].y = std::clamp(change(points[i].y), -1.0, 1.0);
}

// The middle of the way, where the wave itself goes through.
WavePlaceXY HandleOf(const WavePoints& points, int index) {
  // There has to be a point after `index`; this isn't checked.
  const auto& from = points[static_cast<size_t>(index)];
  const auto& to = points[static_cast<size_t>(index) + 1];
  double part = 0.5;
  if (std::fabs(from.curve) >= 0.001 && from.flag == 0) {
    // A curve of 0.25 gives 0.5 squared, so 0.25. Rising from 0 to 1 this turns into 0.75, and
    // falling from 1 to 0 it stays 0.25; both put the handle at 0.75. A positive curve thus lifts
    // it above the straight line either way, a negative one lowers it.
    part = std::pow(0.5, std::exp2(4 * std::fabs(from.curve)));
    if ((from.curve > 0) == (from.y <= to.y)) part = 1 - part;
  }
  return {(from.x + to.x) / 2, std::lerp(from.y, to.y, part)};
}

}  // namespace blocks
