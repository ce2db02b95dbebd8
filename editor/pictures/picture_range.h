#pragma once

#include <string>

#include "instrument/media/image_sample_parameters.h"

// The part of the pitch axis that a picture sounds in, and how the picture lies over it. Places on the axis
// run from 0 at its lower to 1 at its upper end. The picture always covers the whole range.
namespace editor {

struct PictureRange {
  double low = 0, high = 1;
};
PictureRange RangeOf(const ImageSampleParameters& settings);

enum class RangeEnd { kNone, kLow, kHigh };
// As far as the other end and the sample rate allow.
void MoveRangeEnd(ImageSampleParameters& settings, RangeEnd end, double place);
std::string RangeText(const ImageSampleParameters& settings, RangeEnd end);  // "A4" or "1.2 kHz"

struct Limits {
  double least = 0, most = 0;
};
double ZoomOf(const ImageSampleParameters& settings);  // as it takes effect
Limits OffsetLimits(const ImageSampleParameters& settings);
// After the range has changed.
void CoverRange(ImageSampleParameters& settings);
// What lies at this place of the axis stays there.
void ZoomPicture(ImageSampleParameters& settings, double zoom, double place);
void SlidePicture(ImageSampleParameters& settings, double offset);

inline constexpr const char* kPitchClassNames[] = {"C",  "C#", "D",  "D#", "E",  "F",
                                                   "F#", "G",  "G#", "A",  "A#", "B"};

}  // namespace editor
