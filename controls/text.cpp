#include "controls/text.h"

#include <algorithm>

namespace controls {

using namespace iplug::igraphics;

void DrawFittedText(Painter& g, const IText& text, std::string_view str, const IRECT& box) {
  const float width = g.TextWidth(text, str);
  const float fit = width > box.W() && box.W() > 0 ? std::max(box.W() / width, 0.5f) : 1;
  g.DrawText(fit < 1 ? text.WithSize(text.size * fit) : text, str, box);
}

void DrawRaisedText(Painter& g, const IText& text, std::string_view str, const IRECT& box) {
  DrawFittedText(g, text.WithColor({150, 0, 0, 0}), str, box.Moved(1, 1));
  DrawFittedText(g, text, str, box);
}

}  // namespace controls
