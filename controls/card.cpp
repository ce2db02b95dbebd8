/*
 * Gives a card its frame, its title bar and the box that closes it, and leaves the rest to
 * PaintContent. Without a title there is no frame, and the content gets the whole box. Parts that
 * were added are hidden and shown together with the card.
 */
#include "controls/card.h"

#include <algorithm>

#include "framework/graphics/faces.h"

namespace controls {

Card::Card(Host& host, std::string title) : Control(host, {}), mTitle(std::move(title)) {
  SetDblAsSingleClick(true);
}

void Card::Hide(bool hide) {
  Control::Hide(hide);
  for (IControl* part : mParts) part->Hide(hide);
}

void Card::KeepReadable() {
  // The zoom makes up for draw scales below 1, down to kMinScale; from 1 upwards it stays 1.
  if (Graphics()) PlaceZoomed(mRECT, 1 / std::clamp(Graphics()->DrawScale(), IGraphics::kMinScale, 1.f));
}

IRECT Card::Content() const {
  const IRECT box = Box();
  return mTitle.empty() ? box : IRECT{box.L, box.T + kTitleHeight, box.R, box.B};
}

IRECT Card::CloseBox() const {
  const IRECT box = Box();
  return mTitle.empty() ? IRECT{} : IRECT{box.R - kTitleHeight, box.T, box.R, box.T + kTitleHeight};
}

bool Card::IsOnCloseBox(float x, float y) const {
  return CloseBox().Contains(x, y);
}

void Card::OnMouseDown(float x, float y, const IMouseMod&) {
  // The mouse comes in zoomed units, but CloseBox is in those of Paint, so the point is converted
  // first.
  if (IsOnCloseBox(Unzoomed(x), Unzoomed(y))) Close();
}

void Card::Paint(IGraphics& g, const IRECT& box) {
  if (!mTitle.empty()) {
    g.FillRect(look::kPanel, box);
    const IRECT bar{box.L, box.T, box.R, box.T + kTitleHeight};
    g.FillRect(look::kWindow, bar);
    g.FillRect(look::kFrame, bar.FromBottom(1));
    g.DrawText({16, look::kText, kBoldFont, EAlign::Near}, mTitle, bar.Inset(14, 0));
    const IRECT close = CloseBox();
    constexpr float kArm = 5;
    const float x = close.MidX(), y = close.MidY();
    g.DrawLine(look::kText, x - kArm, y - kArm, x + kArm, y + kArm, 2);
    g.DrawLine(look::kText, x - kArm, y + kArm, x + kArm, y - kArm, 2);
  }
  PaintContent(g, Content());
}

}  // namespace controls
