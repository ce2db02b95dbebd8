/*
 * Works out where the canvas' boxes land on the window. The strips and ZoomArea() divide the area,
 * the Max functions say how far it can scroll, and ToWindow() joins scroll and zoom. It reads only
 * its own fields, so area, scale and group box must be set first.
 */
#include "blocks/canvas/canvas_view.h"

#include <cmath>

#include "blocks/layout/tables.h"

namespace blocks {

IRECT CanvasView::BlockStrip() const {
  if (!IsZoomed() && MaxX() <= 0) return {};
  return area.FromBottom(kTrack);
}

IRECT CanvasView::SectionStrip() const {
  if (!IsZoomed() && MaxY() <= 0) return {};
  const IRECT strip = area.FromRight(kTrack);
  // Ends above the lower strip, which keeps the corner; an empty one takes no height.
  return {strip.L, strip.T, strip.R, strip.B - BlockStrip().H()};
}

IRECT CanvasView::Pane() const {
  if (IsZoomed()) return ZoomArea();
  return {area.L, area.T, area.R - SectionStrip().W(), area.B - BlockStrip().H()};
}

int CanvasView::PixelsX() const {
  return IsZoomed() ? 0 : static_cast<int>(std::lround(x * scale));
}
int CanvasView::PixelsY() const {
  return static_cast<int>(std::lround((IsZoomed() ? groupY : y) * scale));
}

IRECT CanvasView::ZoomArea() const {
  return {area.L + kCloseColumn, area.T, area.R - kTrack, area.B - kTrack};
}

float CanvasView::Zoom() const {
  return IsZoomed() && groupBox.W() > 1 ? std::max(ZoomArea().W() / groupBox.W(), 0.1f) : 1;
}

// To where the last row of knobs is clear of the buttons over the canvas' corner.
float CanvasView::MaxGroupY() const {
  constexpr float kButtons = 50, kBelowKnobs = 11;  // of the window, and of the section
  // At zoom 2 the section brings 22 of the 50 itself, so 28 more are needed.
  const float more = std::max(kButtons - kBelowKnobs * Zoom(), 0.f);
  return std::max(groupBox.H() * Zoom() + more - ZoomArea().H(), 0.f);
}

IRECT CanvasView::ToWindow(const IRECT& box) const {
  // The rounded pixels go back to units: 10.3 at scale 2 is 21 pixels, hence 10.5.
  const float scrolledX = static_cast<float>(PixelsX()) / scale,
              scrolledY = static_cast<float>(PixelsY()) / scale;
  if (!IsZoomed()) return box.Moved(area.L - scrolledX, area.T - kCanvasTop - scrolledY);
  const float zoom = Zoom();
  const IRECT room = ZoomArea();
  // A section shorter than the room stands in its middle; a taller one starts at the top and
  // scrolls.
  const float left = room.L, top = room.T + std::max(room.H() - groupBox.H() * zoom, 0.f) / 2 - scrolledY;
  const auto fromX = [&](float at) { return left + (at - groupBox.L) * zoom; };
  const auto fromY = [&](float at) { return top + (at - groupBox.T) * zoom; };
  return {fromX(box.L), fromY(box.T), fromX(box.R), fromY(box.B)};
}

void CanvasView::Limit() {
  x = std::clamp(x, 0.f, MaxX());
  y = std::clamp(y, 0.f, MaxY());
  groupY = std::clamp(groupY, 0.f, MaxGroupY());
}

}  // namespace blocks
