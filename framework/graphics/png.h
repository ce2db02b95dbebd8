#pragma once

#include <string>

#include "framework/graphics/pixels.h"

namespace iplug::igraphics {

// A PNG of any format; empty when there is none.
Surface ReadPNG(const std::string& path);

}  // namespace iplug::igraphics
