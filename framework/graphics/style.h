#pragma once

#include <cstdint>
#include <string_view>

#include "framework/graphics/look.h"
#include "framework/plugin/color.h"

namespace iplug::igraphics {

// The name of a font, small enough to be copied with every text.
struct FontId {
  uint64_t hash;

  constexpr FontId(const char* name) : FontId(std::string_view(name)) {}
  constexpr FontId(std::string_view name) : hash(14695981039346656037u) {
    for (const char c : name) hash = (hash ^ static_cast<unsigned char>(c)) * 1099511628211u;
  }
  constexpr bool operator==(const FontId&) const = default;
};

inline constexpr FontId kRegularFont{"Roboto-Regular"};
inline constexpr FontId kMediumFont{"Roboto-Medium"};
inline constexpr FontId kBoldFont{"Roboto-Bold"};

enum class EAlign { Near, Center, Far };
enum class EVAlign { Top, Middle };

// How a line of text looks. The size is the height of the em square, in UI units.
struct IText {
  float size = 14;
  IColor color = look::kText;
  FontId font = kRegularFont;
  EAlign align = EAlign::Center;
  EVAlign vAlign = EVAlign::Middle;
  float angle = 0;  // degrees, clockwise
  // While this text is being edited. The text colour is no use there: it may be black or white.
  IColor entryBackground = look::kEntryGround;
  IColor entryForeground = look::kEntryText;

  constexpr IText() = default;
  constexpr IText(float size, IColor color = look::kText, FontId font = kRegularFont,
                  EAlign align = EAlign::Center, EVAlign vAlign = EVAlign::Middle, float angle = 0,
                  IColor entryBackground = look::kEntryGround, IColor entryForeground = look::kEntryText)
      : size(size),
        color(color),
        font(font),
        align(align),
        vAlign(vAlign),
        angle(angle),
        entryBackground(entryBackground),
        entryForeground(entryForeground) {}

  constexpr IText WithSize(float s) const {
    IText text = *this;
    text.size = s;
    return text;
  }
  constexpr IText WithColor(IColor c) const {
    IText text = *this;
    text.color = c;
    return text;
  }
  constexpr IText WithFont(FontId f) const {
    IText text = *this;
    text.font = f;
    return text;
  }
  constexpr IText WithAlign(EAlign a) const {
    IText text = *this;
    text.align = a;
    return text;
  }
};

// How a ready-made control looks. Copy DEFAULT_STYLE and change what differs.
struct IVStyle {
  bool showLabel = true;
  bool showValue = true;
  bool drawFrame = true;
  bool drawShadows = true;
  float shadowOffset = look::kShadowDrop;
  float roundness = look::kCorner;  // corner radius, in units
  float frameWidth = look::kLine;
  IText labelText{14, look::kText, kBoldFont};
  IText valueText{14, look::kText, kBoldFont};
  IColor background = COLOR_TRANSPARENT;  // behind the whole control
  IColor foreground = look::kFace;        // a button's face, a knob's value arc
  IColor pressed = look::kFaceOn;         // a face that is on or held
  IColor frame = look::kFrame;
  IColor highlight = look::kHover;  // laid over what the pointer rests on
};

inline constexpr IVStyle DEFAULT_STYLE{};

}  // namespace iplug::igraphics
