#pragma once

// The way of a sample's fade, 0 to 1 on both axes: a line, exponential, logarithmic, S-shaped.
inline float FadeCurve(float t, int curve) {
  switch (curve) {
    case 1:
      return t * t;
    case 2:
      return 1 - (1 - t) * (1 - t);
    case 3:
      return t * t * (3 - 2 * t);
    default:
      return t;
  }
}
