/*
 * Shows the tooltip of the hovered control once the pointer has rested. Follow keeps the control,
 * the place and the time of the last change, and when the rest is long enough it wraps the text,
 * places the card and shows it; Draw then paints the stored lines.
 */
#include "framework/graphics/tooltip.h"

#include "framework/graphics/dialogs/dialog_control.h"
#include "framework/graphics/faces.h"
#include "framework/graphics/graphics.h"

namespace iplug::igraphics {
namespace {

constexpr double kRestSeconds = 0.7;
constexpr IText kTipText{13, look::kCardText, kRegularFont, EAlign::Near};
constexpr float kMaxWidth = 320, kLineHeight = 17;

}  // namespace

Tooltip::Tooltip() : IControl({}) {
  SetIgnoreMouse(true);
  Hide(true);
}

void Tooltip::Follow(const IControl* hovered, float x, float y) {
  const IGraphics& g = *Graphics();
  if (hovered != mOver || x != mX || y != mY) {
    const bool sameControl = hovered == mOver;
    mOver = hovered;
    mX = x;
    mY = y;
    if (!IsHidden() && sameControl) return;  // it stays where it came up
    // Movement while hidden starts the wait anew, as does a change of control.
    mSince = g.Now();
    if (!IsHidden()) Hide(true);
  }
  if (!IsHidden() || !hovered || hovered->GetTooltip().empty() || g.Now() - mSince < kRestSeconds) return;
  mZoom = std::max(1.f, 1 / g.GetBackingPixelScale());  // as large as at scale 1
  mLines = WrapText(g, kTipText, hovered->GetTooltip(), kMaxWidth);
  float w = 0;
  for (const std::string& line : mLines) w = std::max(w, g.TextWidth(kTipText, line));
  w = (w + 20) * mZoom;
  const float h = (static_cast<float>(mLines.size()) * kLineHeight + 10) * mZoom;
  // The inner max keeps the upper limit from falling below 4, which std::clamp doesn't allow; too
  // wide a card starts at 4.
  const float left = std::clamp(x - w / 2, 4.f, std::max(4.f, static_cast<float>(g.Width()) - w - 4));
  const float top = y + 22 + h < static_cast<float>(g.Height()) ? y + 22 : y - 12 - h;
  Place(IRECT::Sized(left, top, w, h));
  Hide(false);
}

void Tooltip::Draw(IGraphics& g) {
  const Painter::Zoom zoom(g, mZoom);
  // mRECT already includes the zoom, so it is divided out before drawing applies it again.
  const IRECT card{mRECT.L / mZoom, mRECT.T / mZoom, mRECT.R / mZoom, mRECT.B / mZoom};
  DrawCard(g, card);
  IRECT line = card.Inset(10, 5).FromTop(kLineHeight);
  for (const std::string& text : mLines) {
    g.DrawText(kTipText, text, line);
    line = line.Moved(0, kLineHeight);
  }
}

}  // namespace iplug::igraphics
