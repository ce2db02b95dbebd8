#pragma once

#include <string>

#include "framework/graphics/painter.h"

namespace iplug::igraphics {

// What is too long for the width ends in "…".
std::string FittedStart(const Painter& g, const IText& style, std::string_view text, float width);
// The same from behind, since the end tells more about a path.
std::string FittedEnd(const Painter& g, const IText& style, std::string_view text, float width);

}  // namespace iplug::igraphics
