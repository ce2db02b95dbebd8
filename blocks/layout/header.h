#pragma once

#include "framework/graphics/geometry.h"

namespace blocks {

using iplug::igraphics::IRECT;

// The header of a product's window: the master's knobs, the macros, then the preset with its buttons and the
// logo. Where things lie in a wide window the tables say; here is what becomes of them in a narrow one.
// Lengths are UI units.
class Header {
 public:
  static constexpr float kHeight = 130, kTop = 13;
  static constexpr float kMacros = 351.5f, kMacroPitch = 83;
  static constexpr float kPresetLine = 1016, kPreset = 1033, kPresetWidth = 400, kPitch = 67.5f;

  static constexpr IRECT Macro(int macro, float height) {  // all that belongs to it
    return IRECT::Sized(kMacros + 29 + kMacroPitch * (static_cast<float>(macro) - 0.5f), kTop, kMacroPitch,
                        height);
  }
  static constexpr IRECT MacroLink(int macro) {  // at the end of its value
    return IRECT::Sized(Macro(macro, 0).MidX() + 18, kTop + 82, 18, 18);
  }
  static constexpr IRECT MacroName(int macro) {
    return IRECT::Sized(kMacros - 10 + kMacroPitch * static_cast<float>(macro), kTop, 78, 20);
  }
  static constexpr IRECT Cell(int column, float top) {  // of a button below the preset's name
    return IRECT::Sized(kPreset + kPitch * static_cast<float>(column), top, 62.5f, 30);
  }
  static constexpr IRECT Logo() { return {kPreset + 415, 5, kPreset + 665, 125}; }

  // The preset is always in reach: in a narrow window it lies over the last knobs, which are hidden then.
  explicit Header(float windowWidth);
  struct Place {
    IRECT box;
    bool shown = true;
  };
  Place Of(const IRECT& box) const;
  Place OfLogo() const;  // it gets smaller, then it goes

 private:
  float mWidth, mShift, mSqueeze;
};

}  // namespace blocks
