#pragma once

#include <vector>

#include "instrument/synth/waves/custom_waveform.h"
#include "support/random.h"

// What can be done to the points of a drawn wave. They stay sorted by x, and the first and the last one stay
// where they are: the ends of the cycle. Places outside of the wave are moved to its edge.
using WavePoints = std::vector<CustomWaveform::Point>;

inline constexpr size_t kMostWavePoints = 2048;

struct WavePlace {
  double x = 0, y = 0;

  WavePlace Inside() const;   // x 0 to 1, y -1 to 1
  WavePlace Snapped() const;  // to the nearest line of the grid: 32 across the wave, 8 for one unit of height
};

// All of these return false, and change nothing, where there is nothing to do.
bool AddWavePoint(WavePoints& points, WavePlace place);
bool RemoveWavePoint(WavePoints& points, int point);  // never an end
// Stops at its neighbours.
bool MoveWavePoint(WavePoints& points, int point, WavePlace place);
// One touch of the pencil: moves a point that is close by, else adds one.
bool PencilWavePoint(WavePoints& points, WavePlace place);
// A straight line in place of what lies between its ends.
bool DrawWaveLine(WavePoints& points, WavePlace from, WavePlace to);

// The way from a point to the next one. Its handle lies in the middle.
bool BendWave(WavePoints& points, int segment, double curve);  // -1 to 1
bool ToggleWaveS(WavePoints& points, int segment);             // S-shaped or not
WavePlace WaveHandle(const WavePoints& points, int segment);

// Up to that much higher or lower, by chance.
double WaveNoise(double y, double amount, Random& random);
void AddWaveNoise(WavePoints& points, double amount, Random& random);
