#pragma once

#include "patch.h"

// What presets of single players have in common.

// The hand begins to shake once a note stands: `depth` in semitones, `swell` as a share of the volume,
// `after` in milliseconds. It is LFO 1 of these blocks, whose gain the wheel and macros move.
struct Shake {
  double rate = 5.3, depth = 0.3, swell = 0.1, gain = 25, after = 450;
};
void Vibrato(Patch& patch, std::initializer_list<int> blocks, const Shake& shake);

// A body or a mouth that stands still while the keys wander: the block plays it at its own pitch, and the
// blocks that it feeds get its partials, as loud as the wood or the vowel wants them.
void StandStill(Patch& patch, int block, const char* body, std::initializer_list<int> fed);

// The nail, the plectrum or the hammer's wood: noise that is gone at once, and that soft keys hardly have.
void Click(Patch& patch, int block, double volume, double hz, double milliseconds = 12);

// An equalizer that a macro can turn into a hand which plucks, bows or strikes nearer to the end of the
// string.
inline Patch::Pedal Body(double low = 0, double middle = 0, double high = 0) {
  return {kEq, {0.3, low, middle, high, 100}};
}
inline std::vector<Reach> Thinner() {
  return {{Patch::FX(kEq, 1), -0.35}, {Patch::FX(kEq, 2), 0.08}, {Patch::FX(kEq, 3), 0.25}};
}
