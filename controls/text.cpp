/*
 * Draws a line of text so that it fits its box, by shrinking it first and cutting it only when it
 * may not get any smaller.
 */
#include "controls/text.h"

#include <algorithm>

#include "framework/graphics/fitted_text.h"

namespace controls {

using namespace iplug::igraphics;

float LeastText(const Painter& g) {
  constexpr float kPixels = 9,
                  kLeastScale = 0.75f;  // whoever makes all smaller than that wants small letters
  // 4.5 units at a scale of 2, and 12 at 0.75. Below that it stays at 12.
  return kPixels / std::max(g.Scale(), kLeastScale);
}

void DrawFittedText(Painter& g, const IText& text, std::string_view str, const IRECT& box) {
  const float least = LeastText(g);
  IText style = text.WithSize(std::max(text.size, least));
  const float width = g.TextWidth(style, str);
  if (width <= box.W() || box.W() <= 0) return g.DrawText(style, str, box);
  style.size = std::max({style.size * box.W() / width, 0.5f * text.size, least});
  // The half unit keeps text that was shrunk to just fit from being cut because of rounding.
  g.DrawText(style, FittedStart(g, style, str, box.W() + 0.5f), box);
}

void DrawRaisedText(Painter& g, const IText& text, std::string_view str, const IRECT& box) {
  DrawFittedText(g, text.WithColor({150, 0, 0, 0}), str, box.Moved(1, 1));
  DrawFittedText(g, text, str, box);
}

}  // namespace controls
