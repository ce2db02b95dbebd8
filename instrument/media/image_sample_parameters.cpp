/*
 * Gives a copy of the settings with numbers brought into their ranges: one loop over a table of
 * member pointers treats the floats, and the grid and sample rate follow. Notes, flags, mask and
 * interpretation pass unchanged.
 */
#include "instrument/media/image_sample_parameters.h"

#include <algorithm>
#include <cmath>

ImageSampleParameters ImageSampleParameters::WithinRanges() const {
  constexpr struct {
    float ImageSampleParameters::*value;
    float least, most;
  } kRanges[] = {
      {&ImageSampleParameters::exposureEV, -4, 4},          {&ImageSampleParameters::contrast, 0.125f, 6},
      {&ImageSampleParameters::hueDegrees, -180, 180},      {&ImageSampleParameters::depth, 0.125f, 16},
      {&ImageSampleParameters::durationSeconds, 0.25f, 16}, {&ImageSampleParameters::lowCutoffHz, 20, 20000},
      {&ImageSampleParameters::highCutoffHz, 20, 20000},    {&ImageSampleParameters::cropOffset, -1e6f, 1e6f},
      {&ImageSampleParameters::imageZoom, -1e6f, 1e6f},
  };
  ImageSampleParameters result = *this;
  for (const auto& range : kRanges) {
    float& value = result.*range.value;
    // Must come before the clamp, which would let NaN through. An infinite contrast becomes 1,
    // while 50 becomes 6.
    if (!std::isfinite(value)) value = ImageSampleParameters().*range.value;
    value = std::clamp(value, range.least, range.most);
  }
  result.gridWidth = std::clamp(gridWidth, 48, 2048);
  result.gridHeight = std::clamp(gridHeight, 24, 1024);
  result.sampleRate = std::clamp(sampleRate, 8000, 192000);
  return result;
}
