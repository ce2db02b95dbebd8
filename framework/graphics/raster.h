#pragma once

#include "framework/graphics/pixels.h"
#include "framework/plugin/color.h"

// Antialiased shapes, worked out pixel by pixel from their distance to the edge. All numbers are pixels of
// the surface; whatever isn't finite draws nothing. This is what makes a screen full of knobs cheap.
namespace iplug::igraphics::raster {

// A colour that may change from the top of a shape to its bottom.
struct Shade {
  IColor top, bottom;
  constexpr Shade(IColor c) : top(c), bottom(c) {}
  constexpr Shade(int a, int r, int g, int b) : Shade(IColor{a, r, g, b}) {}
  constexpr Shade(IColor top, IColor bottom) : top(top), bottom(bottom) {}
};

struct Target {
  Surface* surface = nullptr;
  PixelRect clip;  // inside the surface
};

struct Box {
  float l, t, r, b;
};

uint32_t Premultiplied(IColor c);

void FillBox(const Target& target, const Shade& shade, const Box& box);
void FillRoundBox(const Target& target, const Shade& shade, const Box& box, float radius);
// A line of this width inside the box's edge.
void StrokeRoundBox(const Target& target, const Shade& shade, const Box& box, float radius, float width);
// An inner radius below 0 makes a disc.
void FillRing(const Target& target, const Shade& shade, float cx, float cy, float inner, float outer);
// Part of a ring; degrees clockwise from the top, a1 < a2.
void FillArc(const Target& target, IColor color, float cx, float cy, float inner, float outer, float a1,
             float a2);
void FillLine(const Target& target, IColor color, float x1, float y1, float x2, float y2, float width,
              bool roundEnds);
void FillTriangle(const Target& target, IColor color, float x1, float y1, float x2, float y2, float x3,
                  float y3);
// The soft shadow of a body that is drawn afterwards: what lies beneath it stays as it is.
void FillShadow(const Target& target, IColor color, const Box& body, float radius, float drop, float blur);

// 8 bits of coverage a pixel.
void FillMask(const Target& target, uint32_t pixel, const uint8_t* mask, int width, int height, int x, int y);
// Lays one surface over another, unscaled.
void Overlay(const Target& target, const Surface& from, int x, int y, float opacity);

}  // namespace iplug::igraphics::raster
