/*
 * A small sign that lies centred on a point but within the window, and stays hidden until ShowAt()
 * has placed it.
 */
#include "editor/cards/fetch_sign.h"

#include <algorithm>

#include "framework/graphics/faces.h"
#include "framework/graphics/graphics.h"

namespace editor {

using namespace iplug::igraphics;

void FetchSign::ShowAt(float x, float y) {
  constexpr float kWidth = 190, kHeight = 34;
  const IRECT window = Graphics()->GetBounds();
  // Scales below 1 are made up for: at 0.5 the sign is laid out 380 wide.
  const float zoom = 1 / std::min(Graphics()->DrawScale(), 1.f), width = kWidth * zoom,
              height = kHeight * zoom;
  // The inner max keeps clamp's upper bound from falling below 4 in a narrow window.
  const float left =
      std::clamp((x < 0 ? window.MidX() : x) - width / 2, 4.f, std::max(window.R - width - 4, 4.f));
  const float top =
      std::clamp((y < 0 ? window.MidY() : y) - height / 2, 4.f, std::max(window.B - height - 4, 4.f));
  Place(IRECT::Sized(left, top, width, height));
  Hide(false);
}

void FetchSign::Draw(IGraphics& g) {
  DrawCard(g, mRECT.Inset(2));
  g.DrawText({0.42f * mRECT.H(), look::kCardText, kMediumFont}, "Fetching the picture…", mRECT);
}

}  // namespace editor
