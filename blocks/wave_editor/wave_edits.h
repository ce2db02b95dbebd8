#pragma once

#include <functional>
#include <vector>

#include "instrument/synth/waves/custom_waveform.h"

// What a hand does to a drawn wave. The first and the last point are its ends: they move up and down, but
// stay where they are, and never go.
namespace blocks {

using WavePoints = std::vector<CustomWaveform::Point>;

inline constexpr size_t kMostWavePoints = 2048;

struct WavePlaceXY {
  double x = 0, y = 0;
};
// The nearest crossing of the grid.
WavePlaceXY Snapped(const WavePlaceXY& place);

// The pencil: a point that is near enough follows, or there is a new one. Beyond the ends it moves these.
void PencilPoint(WavePoints& points, const WavePlaceXY& place);
// A straight way takes the place of what lay there.
void DrawLine(WavePoints& points, WavePlaceXY a, WavePlaceXY b);
void InsertPoint(WavePoints& points, const WavePlaceXY& place);
bool RemovePoint(WavePoints& points, int index);                          // false: it has to stay
void MovePoint(WavePoints& points, int index, const WavePlaceXY& place);  // up to its neighbours
// `change` gives each point but the ends another height.
void ChangeHeights(WavePoints& points, const std::function<double(double)>& change);

// Where the bend of the way from this point to the next is held.
WavePlaceXY HandleOf(const WavePoints& points, int index);

}  // namespace blocks
