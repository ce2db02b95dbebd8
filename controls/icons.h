#pragma once

#include "framework/graphics/painter.h"

// Small drawings for buttons, each in the middle of its square and of one colour.
namespace controls {

using namespace iplug;
using namespace iplug::igraphics;

void DrawGear(Painter& g, const IRECT& box, IColor color);
void DrawWarningSign(Painter& g, const IRECT& box, IColor color);
void DrawSpectrum(Painter& g, const IRECT& box, IColor color);
void DrawUndo(Painter& g, const IRECT& box, IColor color);
void DrawRedo(Painter& g, const IRECT& box, IColor color);
void DrawUpArrow(Painter& g, const IRECT& box, IColor color);
void DrawDownArrow(Painter& g, const IRECT& box, IColor color);
void DrawKeys(Painter& g, const IRECT& box, IColor color);
void DrawBigKeys(Painter& g, const IRECT& box, IColor color);
void DrawKnobs(Painter& g, const IRECT& box, IColor color);
void DrawTwoUpArrows(Painter& g, const IRECT& box, IColor color);
// Two arrows that run in a circle, turned by this many degrees.
void DrawRenew(Painter& g, const IRECT& box, IColor color, float turned = 0);

}  // namespace controls
