/*
 * Lays out the editor's card and answers which part lies at a point. The constructor computes the
 * big areas in order, each from those before it: menus and title, keys and waveform, spectrum,
 * then axis, range band and picture. Of() derives the smaller parts from these on request, and
 * At() searches through Of(), so drawing and touching use the same rectangles. Heights on the axis
 * are shares from 0 at the bottom to 1 at the top, while y grows downwards.
 */
#include "editor/pictures/picture_places.h"

#include <cmath>

namespace editor {
namespace {

// When most is below least, least wins; std::clamp would be undefined there.
float Clamped(float x, float least, float most) {
  return std::max(std::min(x, most), least);
}

}  // namespace

PicturePlaces::PicturePlaces(const IRECT& box, const ImageSampleParameters& settings, int width, int height)
    : card(box) {
  const float w = card.W(), h = card.H();
  const bool isLandscape = w >= h, isNarrow = w < 430;

  const float margin = isNarrow ? 12 : 24;
  mMenuGap = isNarrow ? 6 : 8;
  mMenuWidths[0] = isNarrow ? 80 : 92;
  mMenuWidths[1] = isNarrow ? 58 : 68;
  mMenus = {card.L + margin, card.T + 12, card.R - margin, card.T + 44};
  // Of() already works here because the resolution menu depends on nothing but mMenus, the widths
  // and the gap, all set above. Keep this order.
  title = {mMenus.L, mMenus.T, Of(PictureSpot::kResolution).L - mMenuGap, mMenus.B};

  // Leaves 10 above the sliders, which start at B - 150.
  const float bottom = card.B - 160;  // of keys and waveform
  const float keyHeight = isLandscape ? Clamped(0.08f * h, 40, 54) : Clamped(0.065f * h, 44, 54);
  const float waveHeight = Clamped(0.055f * h, 32, 54);
  if (isLandscape) {
    // The 64 are both margins of 24 and the gap of 16. A card 864 wide shares out 800: 464 for the
    // keys and 336 for the waveform.
    const float right = card.L + 24 + 0.58f * std::max(w - 64, 2.f);
    keys = {card.L + 24, bottom - keyHeight, right, bottom};
    waveform = {right + 16, keys.T, card.R - 24, bottom};
  } else {
    waveform = {card.L + 24, bottom - waveHeight, card.R - 24, bottom};
    // The 25 make room for the waveform's caption, which starts 22 above it.
    const float top = waveform.T - 25 - keyHeight;
    keys = IRECT::Around(card.MidX(), top + keyHeight / 2, Clamped(w - 48, 80, 720), keyHeight);
  }

  // The 58 on the left hold the strip with the range ends, the 30 below hold the filter switch.
  // The spectrum stays at least 40 high, even on a card that is too low.
  spectrum = {card.L + 58, card.T + 70, card.R - 24, std::max(keys.T - 30, card.T + 110)};
  // The 26 are insets of 5 at both ends and two gaps of 8. A spectrum 206 wide gives three
  // switches of 60.
  mSwitchWidth = std::min(std::max(spectrum.W() - 26, 3.f) / 3, 96.f);
  mSwitches = {spectrum.L + 5, std::max(spectrum.B - 25, spectrum.T + 5), spectrum.R - 5, spectrum.B - 5};

  const bool isThere = width > 0 && height > 0;
  axis = isThere ? spectrum.Fitted(static_cast<float>(width), static_cast<float>(height)) : spectrum;
  const PictureRange range = RangeOf(settings);
  // Reads axis, so it can't be used before the line that sets it.
  const auto y = [this](double place) { return axis.B - static_cast<float>(place) * axis.H(); };
  band = {axis.L, y(range.high), axis.R, y(range.low)};
  strip = {axis.L - 30, axis.T, axis.L - 6, axis.B};

  picture = axis;
  if (!isThere) return;
  // With imprint the picture always fills the range as far as its shape allows, so zoom and offset
  // don't apply and both flags stay false.
  if (settings.imprint) {
    picture = band.Empty() ? band : band.Fitted(static_cast<float>(width), static_cast<float>(height));
    return;
  }
  const double zoom = ZoomOf(settings);
  const Limits limits = OffsetLimits(settings);
  // std::clamp needs ordered limits, hence the inner max against rounding that puts most just
  // below least.
  const double offset =
      std::clamp<double>(settings.cropOffset, limits.least, std::max(limits.most, limits.least));
  // The offset counts in picture heights and moves the picture up. Zoom 2 with offset 0 reaches
  // from 0.5 axis heights above the axis to 0.5 below; offset 0.25 lifts it by another 0.5. The
  // width doesn't change.
  picture.T = axis.T + axis.H() * static_cast<float>(0.5 - 0.5 * zoom - offset * zoom);
  picture.B = picture.T + axis.H() * static_cast<float>(zoom);
  canZoom = true;
  canSlide = limits.most - limits.least > 1e-4;
}

IRECT PicturePlaces::Column(int column, int columns, float gap, float top, float bottom) const {
  const float left = card.L + 24, all = card.R - 24 - left;
  // For 800 in all, 4 columns and a gap of 12, a column is (800 - 36) / 4 = 191 wide.
  const float width = (all - gap * static_cast<float>(columns - 1)) / static_cast<float>(columns);
  const float x = left + static_cast<float>(column) * (width + gap);
  return {x, top, x + width, bottom};
}

IRECT PicturePlaces::Of(PictureSpot spot) const {
  using S = PictureSpot;
  // Position within a group of spots. It counts on their order in PictureSpot, so moving an entry
  // there moves the part on the card.
  const auto from = [spot](S first) { return static_cast<int>(spot) - static_cast<int>(first); };
  switch (spot) {
    case S::kHighEnd:
    case S::kLowEnd: {
      const float at = EndY(spot == S::kLowEnd ? RangeEnd::kLow : RangeEnd::kHigh);
      return {strip.L + 1, at - 7, strip.R - 2, at + 7};
    }
    case S::kFilled:
    case S::kImprint:
    case S::kNegative: {
      // Counted from the right: kFilled is outermost and kNegative ends up furthest left.
      const float right = mSwitches.R - static_cast<float>(from(S::kFilled)) * (mSwitchWidth + 8);
      return {std::max(right - mSwitchWidth, mSwitches.L), mSwitches.T, right, mSwitches.B};
    }
    case S::kFilter:
      return {keys.R - mSwitchWidth, keys.T - 25, keys.R, keys.T - 5};
    case S::kKeys:
      return keys;
    case S::kExposure:
    case S::kContrast:
    case S::kHue:
    case S::kDepth:
      return Column(from(S::kExposure), 4, 12, card.B - 150, card.B - 94);
    case S::kDuration:
      return {mMenus.R - mMenuWidths[1], mMenus.T, mMenus.R, mMenus.B};
    case S::kResolution: {
      const float right = mMenus.R - mMenuWidths[1] - mMenuGap;
      return {right - mMenuWidths[0], mMenus.T, right, mMenus.B};
    }
    case S::kRotateLeft:
    case S::kRotateRight:
    case S::kMirrorHorizontal:
    case S::kMirrorVertical:
    case S::kPlay:
    case S::kImport:
    case S::kCancel:
      return Column(from(S::kRotateLeft), 7, Clamped(0.006f * card.W(), 3, 8), card.B - 48, card.B - 12);
    case S::kZoomOut:
    case S::kZoomIn:
    case S::kZoom: {
      if (!canZoom) return {};
      const float width = Clamped(0.24f * axis.W(), 76, 112);
      const IRECT box{axis.R - width - 6, axis.T + 6, axis.R - 6, axis.T + 30};
      return spot == S::kZoom ? box : spot == S::kZoomIn ? box.FromRight(27) : box.FromLeft(27);
    }
    case S::kSlide: {  // beside whatever else lies at the axis' right edge
      if (!canSlide || band.H() < 24) return {};
      const float half = std::min(band.H() - 4, 36.f) / 2;
      const float top = band.MidY() - half, end = band.MidY() + half;
      // kNegative stands for all three switches, being the leftmost. The handle gives way to the
      // zoom field or the switches if it shares any height with them.
      const IRECT zoom = Of(S::kZoom), switches = Of(S::kNegative);
      float right = (zoom.T < end && top < zoom.B ? zoom.L : axis.R) - 5;
      if (switches.T < end && top < switches.B) right = std::min(right, switches.L - 5);
      // Keeps the handle, 18 wide, at least 5 inside the left edge of the axis.
      right = std::max(right, axis.L + 23);
      return {right - 18, top, right, end};
    }
    case S::kBand:
      return band;
    case S::kSpectrum:
      return spectrum;
    case S::kWaveform:
      return waveform;
    case S::kNone:
      break;
  }
  return {};
}

PictureSpot PicturePlaces::At(float x, float y) const {
  using S = PictureSpot;
  if (!card.Contains(x, y)) return S::kNone;
  // Tested first and wider than the handles, so the ends are easy to grab. At equal distance the
  // low end wins.
  if (IRECT(axis.L - 38, axis.T - 14, axis.L + 10, axis.B + 14).Contains(x, y))  // the nearer end
    return std::abs(y - band.T) < std::abs(y - band.B) ? S::kHighEnd : S::kLowEnd;
  // The order of PictureSpot decides between overlapping parts: the zoom buttons come before the
  // field around them, and the band and spectrum after what lies on them.
  for (int i = static_cast<int>(S::kFilled); i <= static_cast<int>(S::kWaveform); ++i) {
    const S spot = static_cast<S>(i);
    if (spot == S::kBand && !canSlide) continue;
    if (Of(spot).Contains(x, y)) return spot;
  }
  return S::kNone;
}

// pitchClass must be 0 to 11. A black key straddles the border of two white ones: for 1 it runs
// from 0.71 to 1.29 white widths.
IRECT PicturePlaces::Key(int pitchClass) const {
  constexpr int kLeft[] = {0, 0, 1, 1, 2, 3, 3, 4, 4, 5, 5, 6};  // white keys before its middle
  const float width = keys.W() / 7, left = keys.L + static_cast<float>(kLeft[pitchClass]) * width;
  if (std::find(std::begin(kBlacks), std::end(kBlacks), pitchClass) == std::end(kBlacks))
    return {left, keys.T, left + width, keys.B};
  return {left + 0.71f * width, keys.T, left + 1.29f * width, keys.T + 0.62f * keys.H()};
}

int PicturePlaces::KeyAt(float x, float y) const {
  // Blacks first, since they lie over the whites.
  for (const int key : kBlacks)
    if (Key(key).Contains(x, y)) return key;
  for (const int key : kWhites)
    if (Key(key).Contains(x, y)) return key;
  return -1;
}

}  // namespace editor
