/*
 * Fits the header to a narrow window: the preset's part first moves left, then it is squeezed, and
 * what it would cover is hidden.
 */
#include "blocks/layout/header.h"

#include <algorithm>

namespace blocks {
namespace {

constexpr float kMargin = 12, kLeft = 64, kLeastLogo = 140;

}  // namespace

// The preset ends at 1433, so with the margin it moves left in windows under 1445. At a width of
// 476 it has reached kLeft and the squeeze begins; at 276 it is half as wide.
Header::Header(float windowWidth)
    : mWidth(windowWidth),
      mShift(std::clamp(windowWidth - kMargin - (kPreset + kPresetWidth), kLeft - kPreset, 0.f)),
      mSqueeze(std::clamp((windowWidth - kMargin - kLeft) / kPresetWidth, 0.1f, 1.f)) {}

Header::Place Header::Of(const IRECT& box) const {
  const bool isPreset = box.L >= kPresetLine;
  Place place{isPreset ? box.Moved(mShift, 0) : box};
  if (place.box.L >= kLeft && mSqueeze < 1) {
    place.box.L = kLeft + (place.box.L - kLeft) * mSqueeze;
    place.box.R = kLeft + (place.box.R - kLeft) * mSqueeze;
  }
  place.shown = isPreset || place.box.R <= kPresetLine + mShift;
  return place;
}

Header::Place Header::OfLogo() const {
  Place place = Of(Logo());
  // Cut off on the right, the logo is whole from a width of 1710 and gone below 1600.
  place.box.R = std::min(place.box.R, mWidth - kMargin);
  place.shown = place.box.W() >= kLeastLogo;
  return place;
}

}  // namespace blocks
