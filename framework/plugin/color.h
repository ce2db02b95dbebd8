#pragma once

#include <cstdint>

namespace iplug {

// A colour with 8 bits for each part. Alpha comes first, here and wherever four numbers stand for a colour.
struct IColor {
  uint8_t A = 255, R = 0, G = 0, B = 0;

  constexpr IColor() = default;
  constexpr IColor(int a, int r, int g, int b)
      : A(static_cast<uint8_t>(a)),
        R(static_cast<uint8_t>(r)),
        G(static_cast<uint8_t>(g)),
        B(static_cast<uint8_t>(b)) {}

  constexpr IColor WithAlpha(int alpha) const { return {alpha, R, G, B}; }
  constexpr bool operator==(const IColor&) const = default;
};

inline constexpr IColor COLOR_TRANSPARENT{0, 0, 0, 0};
inline constexpr IColor COLOR_BLACK{255, 0, 0, 0};
inline constexpr IColor COLOR_WHITE{255, 255, 255, 255};
inline constexpr IColor COLOR_GRAY{255, 127, 127, 127};
inline constexpr IColor COLOR_RED{255, 255, 0, 0};

}  // namespace iplug
