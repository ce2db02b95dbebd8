/*
 * Gives the parts of the song editor their colors as constants, written alpha, red, green, blue,
 * so that a first number below 255 lets what lies beneath show through.
 */
#pragma once

#include "framework/plugin/color.h"

namespace editor::song {

using iplug::IColor;

// Grounds, from the depth up.
inline constexpr IColor kGround{255, 12, 16, 26};
// The two differ by three or four steps a channel, just enough to tell neighboring rows apart.
inline constexpr IColor kRowEven{255, 15, 19, 29}, kRowOdd{255, 12, 16, 25};
inline constexpr IColor kHeader{255, 18, 22, 34}, kHeaderFocused{255, 26, 32, 48},
    kHeaderArmed{255, 64, 35, 55};
inline constexpr IColor kAsleep{120, 0, 0, 0};  // over the header of a block that is off
inline constexpr IColor kStrip{255, 14, 18, 26};
inline constexpr IColor kRuler{255, 18, 24, 36};
inline constexpr IColor kLine{255, 42, 50, 70}, kStrongLine{255, 60, 70, 95}, kFocusLine{255, 80, 140, 200};

// Time.
inline constexpr IColor kGrid{255, 32, 40, 56}, kBarLine{255, 65, 78, 105};
inline constexpr IColor kPlayhead{255, 0, 245, 255}, kJump{225, 255, 190, 65};
// The area covers about 31 percent (80 of 255), so that what it is drawn over stays readable; its
// edge is opaque.
inline constexpr IColor kLoop{80, 70, 220, 155}, kLoopLine{255, 95, 235, 170};

// Buttons.
inline constexpr IColor kFace{255, 34, 40, 58}, kFaceLine{255, 95, 110, 140};
inline constexpr IColor kOn{255, 40, 108, 145}, kOnLine{255, 100, 195, 230};
inline constexpr IColor kText{255, 220, 230, 245}, kQuiet{255, 160, 175, 195}, kDark{255, 92, 102, 122};
inline constexpr IColor kRed{255, 205, 45, 62}, kRedLine{255, 255, 120, 130};
inline constexpr IColor kGreen{255, 30, 140, 110}, kGreenLine{255, 80, 220, 180};

// Rows: a block that is heard, one that only feeds others, and the rest.
inline constexpr IColor kCarrier{255, 230, 80, 120}, kModulator{255, 200, 130, 45};
inline constexpr IColor kGlobal{255, 180, 140, 220}, kAudio{255, 100, 185, 235};

// The length follows from the list, eight as it stands: an index must stay below
// std::size(kRegions), so wrap a running number.
inline constexpr IColor kRegions[] = {{255, 32, 115, 145}, {255, 155, 90, 35}, {255, 115, 65, 155},
                                      {255, 42, 135, 85},  {255, 155, 45, 75}, {255, 55, 95, 175},
                                      {255, 165, 135, 40}, {255, 135, 55, 105}};

}  // namespace editor::song
