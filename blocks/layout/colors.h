#pragma once

#include "framework/plugin/color.h"

// What the parts of a block are told apart by.
namespace blocks {

inline constexpr iplug::IColor kRed{255, 230, 80, 120}, kOrange{255, 255, 140, 20}, kBlue{255, 0, 140, 200},
    kViolet{255, 180, 60, 220};

inline constexpr iplug::IColor kCarrier = kRed, kModulator{255, 215, 120, 35};  // headers of blocks
inline constexpr iplug::IColor kModulatorPanel{255, 42, 38, 48}, kModulatorFrame{255, 200, 130, 45};
inline constexpr iplug::IColor kSectionColors[5] = {
    kRed, kBlue, {255, 220, 180, 60}, {255, 50, 160, 80}, {255, 80, 50, 160}};

}  // namespace blocks
