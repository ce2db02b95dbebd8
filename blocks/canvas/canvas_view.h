#pragma once

#include "framework/graphics/geometry.h"

namespace blocks {

using iplug::igraphics::IRECT;

// How the canvas is looked at: scrolled, or with one section zoomed to its whole width. Boxes on the canvas
// are those of the layout tables.
struct CanvasView {
  static constexpr float kTrack = 16;        // the strips at the right and lower edge
  static constexpr float kCloseColumn = 46;  // beside a zoomed section, for the box that leads back

  IRECT area;       // on the window, strips included
  float scale = 1;  // pixels per unit
  float contentWidth = 0, contentHeight = 0;
  float x = 0, y = 0;  // what is scrolled away

  int group = -1;  // the zoomed section, -1: none
  IRECT groupBox;
  float groupY = 0;

  bool IsZoomed() const { return group >= 0; }
  float MaxX() const { return std::max(contentWidth - area.W(), 0.f); }
  float MaxY() const { return std::max(contentHeight - area.H(), 0.f); }
  // The strips, empty when there is nothing to scroll. A zoomed section keeps them: they lead to others.
  IRECT BlockStrip() const;
  IRECT SectionStrip() const;

  IRECT Pane() const;      // the area without the strips
  IRECT ZoomArea() const;  // what a zoomed section has for itself
  float Zoom() const;      // 1 while none is
  float MaxGroupY() const;
  // What is scrolled away, in pixels: whole ones, or neighbours would wobble against each other.
  int PixelsX() const;
  int PixelsY() const;
  // Where a box of the canvas is on the window.
  IRECT ToWindow(const IRECT& box) const;

  void Limit();  // after any change of the above
};

}  // namespace blocks
