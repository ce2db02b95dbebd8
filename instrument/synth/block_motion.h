#pragma once

#include <array>

// What moves in a block, as it stands after a piece.
struct BlockMotion {
  std::array<float, 4> lfos{};                     // their values
  std::array<float, 4> lfoPhases{-1, -1, -1, -1};  // where in its wave each is, 0 to 1; -1 while it rests
  std::array<float, 4> arps{};         // length, note and velocity of the step, and its pulse; 0 while off
  std::array<float, 7> performance{};  // pitch bend, mod wheel, velocity, aftertouch, key, flip flop, breath
  float trigger = -1;                  // what moves the steps, 0 to 1; -1 while the clock does
};
