#pragma once

#include <vector>

#include "framework/graphics/painter.h"

// What all pictures in a block's display have in common.
namespace blocks {

using namespace iplug;
using namespace iplug::igraphics;

struct CurvePoint {
  float x, y;
};
using Curve = std::vector<CurvePoint>;

// A clear line over a soft fill, which is strongest at the edges of `area` and fades towards `ground`.
void DrawCurve(Painter& g, const Curve& curve, const IRECT& area, float ground, IColor color);
// What lies between two lines: many waves side by side, too fine to be seen.
void DrawBody(Painter& g, const Curve& top, const Curve& bottom, const IRECT& area, IColor color);

}  // namespace blocks
