#pragma once

#include <cstdint>

// A value that moves in a line through a stretch of frames and ends at `to`.
struct Slide {
  float from = 0, to = 0;
};

// Arithmetic on rows of floats, one value per frame: everything in a voice that isn't a wave or a filter.
// Eight frames run side by side, also where a value follows from the one before. Rows called `out` or `row`
// may be written up to the next multiple of 8 frames, those called `sum` never beyond `n`.
struct RowMath {
  // out[i] = start + (i + 1) * step
  void (*Line)(float* out, double start, double step, int n);
  // out[i] = end + way * ratio ^ (i + 1)
  void (*Fall)(float* out, float end, double way, double ratio, int n);
  void (*Fill)(float* out, float value, int n);
  void (*Copy)(float* out, const float* from, int n);
  // out[i] = value + factor * from[i]
  void (*Set)(float* out, float value, const float* from, float factor, int n);
  // Twice as many values, times the factor: each from[i + 1], and what lies between it and from[i + 2] on a
  // smooth curve. Reads to from[n + 2], and writes up to the next multiple of 16.
  void (*Spread)(float* out, const float* from, float factor, int n);

  void (*Scale)(float* row, float factor, int n);
  void (*Multiply)(float* row, const float* by, int n);
  void (*Add)(float* sum, const float* row, int n);
  void (*AddScaled)(float* sum, const float* row, float factor, int n);
  void (*AddProduct)(float* sum, const float* a, const float* b, float factor, int n);
  void (*AddConstant)(float* row, float value, int n);
  void (*Clamp)(float* row, float low, float high, int n);
  // row[i] = base[i] * 2 ^ row[i], within the limits
  void (*Exponential)(float* row, const float* base, float low, float high, int n);
  void (*Log2)(float* row, int n);  // of numbers above 0
  // row[i] = level[i] + (1 - level[i]) * row[i]
  void (*FallTo)(float* row, const float* level, int n);

  // y = keep * y + (1 - keep) * row[i]; gives the last y.
  float (*Smooth)(float* row, float y, float keep, int n);
  // Follows the row a part of the way with each frame: `rise` upwards, `fall` downwards. Gives the last
  // value.
  float (*Follow)(float* row, float value, float rise, float fall, int n);
  // y = x - last x + keep * y: takes out what doesn't move. Memory: last x, last y.
  void (*BlockDC)(float* row, float memory[2], float keep, int n);

  // The largest magnitude; not a number when the row holds one.
  float (*Peak)(const float* row, int n);
  // row[i] = (row[i] + bias) * gain
  void (*Drive)(float* row, const Slide& bias, const Slide& gain, int n);
  // Soft and hard ways to overdrive (the values of "FX Type"). The rows are every other value of one signal,
  // and become the curve's mean from the value before. `last` has its place, value and integral. Up to 128
  // frames.
  void (*Bend)(float* first, float* second, int type, float last[3], int n);
  // row[i] += mix * (wet[i] - row[i])
  void (*Mix)(float* row, const float* wet, const Slide& mix, int n);

  // For a place from -1 (left) to 1: cosine and sine of an eighth of a turn for 1.
  void (*Angle)(const float* place, float* cosine, float* sine, int n);
  // Turns the pair: left * cosine - right * sine, right * cosine + left * sine.
  void (*Rotate)(float* left, float* right, const float* cosine, const float* sine, int n);
};

// The fastest one for this machine. All sound the same.
const RowMath& Rows();

extern const RowMath kRowsBaseline, kRowsAvx2;
