#pragma once

#include <string_view>

#include "framework/graphics/painter.h"

namespace controls {

// Smaller letters can't be read: 9 pixels, in units.
float LeastText(const iplug::igraphics::Painter& g);

// Text that would leave its box is drawn smaller, down to half its size or the least that can be read. What
// is still too long ends in "…".
void DrawFittedText(iplug::igraphics::Painter& g, const iplug::igraphics::IText& text, std::string_view str,
                    const iplug::igraphics::IRECT& box);

// The same with a shadow, for grounds of any colour.
void DrawRaisedText(iplug::igraphics::Painter& g, const iplug::igraphics::IText& text, std::string_view str,
                    const iplug::igraphics::IRECT& box);

}  // namespace controls
