/*
 * Rounds beats to the nearest grid place and chooses the range to record over, without keeping any
 * state.
 */
#include "instrument/sequencer/record_grid.h"

#include <algorithm>
#include <cmath>

namespace velmora_seq {

double RecordGrid::Snap(double beat) const {
  if (!(beats > 0)) return beat;
  const double step = std::clamp(beats, 1.0f / 32, 512.0f);
  if (kind != kStraight || step >= 2 || swing <= 0.001) return std::round(beat / step) * step;
  const double pair = std::floor(beat / (2 * step)) * 2 * step, place = beat - pair;
  // With steps of 0.25 and full swing a pair offers 0, 0.4 and 0.5, so 0.3 goes to 0.4.
  double nearest = 0;
  for (const double late : {(1 + 0.6 * std::min(swing, 1.0)) * step, 2 * step}) {
    if (std::fabs(place - late) < std::fabs(place - nearest)) nearest = late;
  }
  return pair + nearest;
}

BeatRange RecordRange(const Project& song, const Region* playing) {
  if (song.HasLoop()) return {song.loopStart, song.loopEnd};
  // An empty region gives way to the song.
  if (playing && playing->start < playing->end) return {playing->start, playing->end};
  return {0, song.length};
}

}  // namespace velmora_seq
