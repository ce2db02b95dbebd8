#pragma once

#include <string_view>

#include "framework/graphics/graphics.h"

// The framed look of the small buttons that stand together in bars and rows: a dark body in a light line.
// All its measures follow the button's height, so it stays itself in a bar that is only 22 pixels high.
namespace controls {

using namespace iplug;
using namespace iplug::igraphics;

struct FrameLook {
  IColor fill, border, text;
  float line = 1.2f;  // for a button 22 units high, as all widths here

  bool operator==(const FrameLook&) const = default;
};
// Under the pointer it lights up.
struct FrameLooks {
  FrameLook still, hovered;

  bool operator==(const FrameLooks&) const = default;
  const FrameLook& operator[](bool isHovered) const { return isHovered ? hovered : still; }
};
inline constexpr FrameLooks kFrame{{{190, 42, 42, 42}, {195, 185, 185, 185}, {255, 220, 220, 220}},
                                   {{230, 65, 65, 65}, {255, 0, 170, 220}, COLOR_WHITE}};
inline constexpr FrameLooks kFrameOn{{{240, 0, 140, 190}, {255, 80, 210, 255}, COLOR_WHITE},
                                     {{255, 0, 180, 230}, {255, 120, 240, 255}, COLOR_WHITE}};
inline constexpr FrameLook kFrameDisabledLook{{140, 25, 25, 25}, {110, 80, 80, 80}, {190, 122, 124, 130}};
inline constexpr FrameLooks kFrameDisabled{kFrameDisabledLook, kFrameDisabledLook};

// What the widths above are multiplied by. Writing grows with the button, but not beyond what can be read.
float FrameUnit(const IGraphics& g, const IRECT& box);
void DrawFrame(IGraphics& g, const IRECT& box, const FrameLook& look);

// What is in it: writing that shrinks to fit, and where there is room for both, an icon beside it. A long
// label gives way to its short one, and that to the icon alone.
using DrawIcon = void (*)(Painter& g, const IRECT& box, IColor color);
IRECT FrameIconBox(const IGraphics& g, const IRECT& box);  // of an icon alone
IText FrameText(const IGraphics& g, const IRECT& box, IColor color);
void DrawFrameText(IGraphics& g, const IRECT& box, std::string_view text, IColor color);
void DrawFrameContent(IGraphics& g, const IRECT& box, DrawIcon icon, std::string_view label,
                      std::string_view shortLabel, IColor color);

}  // namespace controls
