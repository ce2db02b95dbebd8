#pragma once

#include "editor/pictures/picture_range.h"
#include "framework/graphics/geometry.h"

namespace editor {

using iplug::igraphics::IRECT;

// What can be touched or explained on the picture editor.
enum class PictureSpot {
  kNone,
  kHighEnd,  // of the range
  kLowEnd,
  kFilled,
  kImprint,
  kNegative,
  kFilter,
  kKeys,
  kExposure,
  kContrast,
  kHue,
  kDepth,
  kResolution,
  kDuration,
  kRotateLeft,
  kRotateRight,
  kMirrorHorizontal,
  kMirrorVertical,
  kPlay,
  kImport,
  kCancel,
  kZoomOut,
  kZoomIn,
  kZoom,   // between the two
  kSlide,  // a handle for the picture
  kBand,   // the rest of the range
  kSpectrum,
  kWaveform
};

// Where everything lies, for a picture of this size; 0 for none. Worked out anew whenever it is needed.
class PicturePlaces {
 public:
  PicturePlaces(const IRECT& card, const ImageSampleParameters& settings, int width, int height);

  // Lower ones would lay parts over each other.
  static float LeastHeight(float width) { return width >= 464 ? 464 : 543; }

  IRECT card, title, spectrum;
  IRECT axis;     // of pitch: as much of the spectrum as has the picture's shape
  IRECT picture;  // where it lies; may reach beyond the axis
  IRECT band;     // the range
  IRECT strip;    // for the range's ends
  IRECT keys, waveform;

  IRECT Of(PictureSpot spot) const;  // empty when it isn't there
  PictureSpot At(float x, float y) const;
  float EndY(RangeEnd end) const { return end == RangeEnd::kLow ? band.B : band.T; }
  double PlaceOf(float y) const { return (axis.B - y) / std::max(axis.H(), 1.f); }

  // --- Keys, by pitch class
  static constexpr int kWhites[] = {0, 2, 4, 5, 7, 9, 11};
  static constexpr int kBlacks[] = {1, 3, 6, 8, 10};
  IRECT Key(int pitchClass) const;
  int KeyAt(float x, float y) const;  // -1: none

  bool canZoom = false, canSlide = false;

 private:
  IRECT Column(int column, int columns, float gap, float top, float bottom) const;

  IRECT mMenus, mSwitches;  // right aligned
  float mMenuWidths[2] = {}, mMenuGap = 0, mSwitchWidth = 0;
};

}  // namespace editor
