#pragma once

#include <cstdint>

#include "instrument/media/image_sample_parameters.h"

// How much of a picture is heard: arithmetic on rows of its grid. Analysis, preview and sound share it, so
// they agree to the last bit. Rows may be read and written up to the next multiple of 8 cells.

// What is quiet disappears; what remains starts at 0 again.
struct LevelCurve {
  float floor;
  float exponent;

  // `exponent` counts on top.
  static LevelCurve For(float contrast, float exponent = 1);
};
// row[i] = curve(from[i] / peak) * scale
void ApplyLevelCurve(const LevelCurve& curve, const float* from, float peak, float scale, float* row, int n);

// Four rows of picture points for one row of cells: what lies left and right, above and below.
struct CellCorners {
  const uint32_t *aboveLeft, *aboveRight, *belowLeft, *belowRight;
  const float* right;  // how far to the right, 0 to 1
  float below;
};

struct Colours {
  float *red, *green, *blue;
};

class CellMath {
 public:
  explicit CellMath(const ImageSampleParameters& settings);
  // As `Tint` leaves it.
  void SetBackground(const float colour[3]);

  static void Blend(const CellCorners& corners, const Colours& colours, int n);
  // Hue and exposure.
  void Tint(const Colours& colours, int n) const;
  // What stands out from the background: areas by their strength, or a grey picture for edges.
  void Foreground(const Colours& tinted, float* base, int n) const;
  // Needs rows that are closed at both ends.
  void Energy(const float* above, const float* at, const float* below, float* energy, int n) const;

 private:
  bool mFilled, mNegative;
  float mGain, mHue, mContrast, mExcess, mDepth;
  float mBackground[3] = {}, mAdjusted[3] = {};
};

// The mean of each cell and its neighbours, of which it counts half. SmoothDown gives the largest value.
void SmoothAcross(const float* row, float* out, int n);
float SmoothDown(const float* above, const float* at, const float* below, float* out, int n);

// From dark blue to white, for values from 0 to 1; R is the lowest byte.
void Paint(const float* values, uint32_t* pixels, int n);
