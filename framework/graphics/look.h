#pragma once

#include "framework/plugin/color.h"

// The look of the instrument: a dark, calm surface under one light from above. Strong colour means a value or
// a modulation source and nothing else. Whoever draws a control takes its colours, corners and lines from
// here. Lengths are UI units.
namespace iplug::igraphics::look {

// Grounds, from the depth up.
inline constexpr IColor kWindow{255, 20, 25, 35};
inline constexpr IColor kPanel{255, 35, 40, 60};
inline constexpr IColor kStrip{255, 10, 10, 15};  // a sunken strip that shows a value
inline constexpr IColor kStripFrame{255, 60, 60, 80};
inline constexpr IColor kCard{255, 30, 34, 48};  // floats over everything: menus, dialogs, tooltips

// Writing.
inline constexpr IColor kText{255, 214, 219, 230};
inline constexpr IColor kTextQuiet{255, 140, 147, 166};
inline constexpr IColor kTextOnFace{255, 16, 18, 24};

// Things to touch.
inline constexpr IColor kFace{255, 120, 120, 130};
inline constexpr IColor kFaceOn{255, 226, 231, 240};
inline constexpr IColor kFrame{255, 72, 78, 100};
inline constexpr IColor kHover{40, 255, 255, 255};
inline constexpr IColor kAccent{255, 96, 168, 255};  // what is chosen, marked or ready to be confirmed

// Text that is being edited.
inline constexpr IColor kEntryGround{255, 8, 10, 16};
inline constexpr IColor kEntryText{255, 240, 243, 250};
inline constexpr IColor kEntrySelection{255, 48, 92, 160};

// One family of corners and lines.
inline constexpr float kCorner = 4;      // buttons, fields, menu cells
inline constexpr float kCardCorner = 8;  // what floats
inline constexpr float kLine = 1;

// One shadow: it falls straight down and is soft.
inline constexpr IColor kShadow{130, 0, 0, 0};
inline constexpr float kShadowDrop = 2;
inline constexpr float kShadowBlur = 4;

inline constexpr float kDisabledAlpha = 0.4f;

}  // namespace iplug::igraphics::look
