#pragma once

#include "framework/plugin/color.h"

// The colour of every modulation source, wherever one is drawn.
namespace UIConstants {

using iplug::IColor;

inline constexpr IColor kLfoColors[4] = {
    {255, 255, 180, 40}, {255, 40, 230, 230}, {255, 60, 230, 60}, {255, 220, 50, 90}};
inline constexpr IColor kMacroColors[8] = {{255, 245, 245, 240}, {255, 140, 140, 145}, {255, 80, 200, 120},
                                           {255, 70, 130, 220},  {255, 255, 105, 180}, {255, 255, 200, 50},
                                           {255, 220, 60, 60},   {255, 139, 90, 43}};
inline constexpr IColor kPbColor{255, 153, 102, 204};     // pitch bend
inline constexpr IColor kMwColor{255, 240, 240, 0};       // mod wheel
inline constexpr IColor kVelColor{255, 255, 120, 0};      // velocity
inline constexpr IColor kAtColor{255, 180, 50, 255};      // aftertouch
inline constexpr IColor kKtColor{255, 255, 255, 205};     // key tracking
inline constexpr IColor kFfColor{255, 160, 30, 60};       // flip flop
inline constexpr IColor kBcColor{255, 64, 224, 208};      // breath
inline constexpr IColor kOscOutColor{255, 255, 75, 140};  // the output of a block
inline constexpr IColor kArpColors[4] = {
    {255, 70, 200, 70}, {255, 60, 160, 240}, {255, 240, 160, 40}, kMwColor};

}  // namespace UIConstants
