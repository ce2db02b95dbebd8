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

// Writing.
inline constexpr IColor kText{255, 214, 219, 230};
inline constexpr IColor kTextQuiet{255, 140, 147, 166};
inline constexpr IColor kTextOnFace{255, 16, 18, 24};

// Things to touch.
inline constexpr IColor kFace{255, 120, 120, 130};
inline constexpr IColor kFaceOn{255, 226, 231, 240};
inline constexpr IColor kFaceQuiet{255, 66, 72, 94};  // beside one that matters more
inline constexpr IColor kFrame{255, 72, 78, 100};
inline constexpr IColor kHover{40, 255, 255, 255};
inline constexpr IColor kAccent{255, 96, 168, 255};  // what is chosen, marked or ready to be confirmed

inline constexpr IColor kChosen{255, 52, 78, 124};  // the row or cell that is picked

// Knobs: nearly black where rings of modulation run.
inline constexpr IColor kKnobTop{255, 34, 36, 46};
inline constexpr IColor kKnobBottom{255, 12, 13, 18};
inline constexpr IColor kKnobRim{255, 92, 98, 118};
inline constexpr IColor kKnobCapTop{255, 60, 64, 80};
inline constexpr IColor kKnobCapBottom{255, 30, 32, 42};
inline constexpr IColor kTrack{255, 14, 16, 24};
inline constexpr IColor kKnobTrack{36, 255, 255, 255};  // the unlit part shows where the way ends
inline constexpr IColor kPointer{255, 222, 226, 236};

// Keys.
inline constexpr IColor kWhiteKey{255, 232, 234, 240};
inline constexpr IColor kBlackKey{255, 34, 36, 44};
inline constexpr IColor kKeyPressed{255, 42, 112, 206};  // carries white letters
inline constexpr IColor kWheel{255, 66, 70, 86};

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

// What floats over everything: menus, dialogs, tooltips. Without a tint, so that it belongs to no panel.
inline constexpr IColor kCard{245, 30, 30, 30};
inline constexpr IColor kCardFrame{255, 78, 78, 84};
inline constexpr IColor kCardCell{255, 70, 70, 75};  // what the pointer rests on
inline constexpr IColor kCardText{255, 230, 230, 230};
inline constexpr IColor kCardTextQuiet{255, 120, 120, 120};
inline constexpr IColor kCardShadow{150, 0, 0, 0};
inline constexpr float kCardShadowDrop = 6;
inline constexpr float kCardShadowBlur = 18;
inline constexpr IColor kBehindDialog{120, 6, 8, 14};

inline constexpr float kDisabledAlpha = 0.4f;
inline constexpr IColor kVeil{165, 32, 36, 52};  // over what can't be used now

// Towards b by f, 0 to 1.
constexpr IColor Mix(IColor a, IColor b, float f) {
  const auto mix = [f](int x, int y) {
    return static_cast<int>(static_cast<float>(x) + f * static_cast<float>(y - x) + 0.5f);
  };
  return {mix(a.A, b.A), mix(a.R, b.R), mix(a.G, b.G), mix(a.B, b.B)};
}
constexpr IColor Lighter(IColor c, float f) {
  return Mix(c, IColor{c.A, 255, 255, 255}, f);
}
constexpr IColor Darker(IColor c, float f) {
  return Mix(c, IColor{c.A, 0, 0, 0}, f);
}
constexpr IColor Faded(IColor c, float f) {
  return c.WithAlpha(static_cast<int>(static_cast<float>(c.A) * f + 0.5f));
}

}  // namespace iplug::igraphics::look
