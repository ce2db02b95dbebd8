#pragma once

#include "instrument/effects/units/double_lanes.h"

// The sine of a phase that counts turns, from 0 to 1. Within 1e-9, and several times faster than std::sin.
// For a double or a pair of them.
template <class Real>
VELMORA_INLINE Real SineOfTurn(const Real& phase) {
  const Real off = phase - 0.25;
  Real x = 0.25 - (off < 0 ? -off : off);  // the first quarter and its mirror images
  const Real mirrored = -0.5 - x;
  x = (x < mirrored ? mirrored : x) * 6.283185307179586;
  const Real s = x * x;
  const Real series =
      -1.0 / 6 + s * (1.0 / 120 + s * (-1.0 / 5040 +
                                       s * (1.0 / 362880 + s * (-1.0 / 39916800 + s * (1.0 / 6227020800)))));
  return x + x * s * series;
}
