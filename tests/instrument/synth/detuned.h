#pragma once

#include <cmath>

#include "instrument/numbers/block_params.h"
#include "instrument/synth/player.h"

// By how many dB a held note of eight voices is louder than before once "Detune" has been tried and is back
// at 0.
inline double LouderAfterDetune(Player& p, int key) {
  const auto level = [&] {
    double energy = 0;
    for (const float x : p.Play(24000)) energy += x * x;
    return 10 * std::log10(energy);
  };
  p.Set(0, BlockParam::kUnison, 8);
  p.On(key, 0);
  p.Play(4800);
  const double before = level();
  for (const double detune : {60, 0}) {
    p.Set(0, BlockParam::kDetune, detune);
    p.Play(96000);
  }
  return level() - before;
}
