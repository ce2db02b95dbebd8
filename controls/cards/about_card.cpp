/*
 * Draws a dark veil over the window with a card centred on it, and handles its one link. Painting
 * and hit testing both place things through CardIn and Line, so the link reacts where it is drawn.
 * The pointer's place sets mOnLink, which changes the cursor and the link's look. A press on the
 * link goes on to ShowPage, and a press elsewhere closes the card.
 */
#include "controls/cards/about_card.h"

#include <algorithm>

#include "controls/cards/logo.h"
#include "framework/graphics/faces.h"

namespace controls {
namespace {

// Ten units stay free on each side until a limit is met: a window of 400 x 800 gives a card of 380
// x 560. Below 100 units the card is larger than the window.
IRECT CardIn(const IRECT& window) {
  return IRECT::Around(window.MidX(), window.MidY(), std::min(std::max(window.W() - 20, 100.f), 500.f),
                       std::min(std::max(window.H() - 20, 100.f), 560.f));
}
// A line of text, counted from the card's lower edge.
IRECT Line(const IRECT& card, float top, float bottom) {
  return {card.L, card.B - top, card.R, card.B - bottom};
}

}  // namespace

IRECT AboutOverlayControl::Link() const {
  return mTexts.page.empty() ? IRECT{} : Line(CardIn(Box()), 146, 118);
}

void AboutOverlayControl::PointAt(bool link) {
  // The pointer moves far more often than it crosses the link's edge; only a crossing sets the
  // cursor and redraws.
  if (std::exchange(mOnLink, link) == link) return;
  if (Graphics()) Graphics()->SetMouseCursor(link ? ECursor::Hand : ECursor::Arrow);
  SetDirty(false);
}

void AboutOverlayControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  Card::OnMouseOver(x, y, mod);
  PointAt(Link().Contains(Unzoomed(x), Unzoomed(y)));
}

void AboutOverlayControl::OnMouseOut() {
  PointAt(false);
  Card::OnMouseOut();
}

void AboutOverlayControl::OnMouseDown(float x, float y, const IMouseMod&) {
  if (!Link().Contains(Unzoomed(x), Unzoomed(y))) return Close();
  ShowPage(*Graphics(), mTexts.page);
}

void AboutOverlayControl::PaintContent(IGraphics& g, const IRECT& box) {
  constexpr float kLeastLogo = 40;
  g.FillRect({220, 10, 10, 15}, box);
  const IRECT card = CardIn(box);
  DrawCard(g, card);
  // The logo gets what the texts leave, the card's height less 264: 296 units on a card of 560. On
  // one of 304 or less it is left out, together with the line below it.
  const IRECT logo{card.L + 16, card.T + 16, card.R - 16, std::max(card.B - 232, card.T) - 16};
  if (logo.H() > kLeastLogo) {
    DrawLogo(g, logo.Inset(24, 0), "");
    const float y = card.B - 226;
    g.DrawLine({255, 60, 60, 72}, card.L + 20, y, card.R - 20, y, 1);
  }
  g.DrawText({24, COLOR_WHITE, kBoldFont}, mTexts.name + " v " + VersionOf(*Delegate()),
             Line(card, 218, 186));
  g.DrawText({16, {255, 200, 200, 200}}, mTexts.subtitle, Line(card, 178, 154));
  if (!mTexts.page.empty()) {
    const IRECT link = Line(card, 146, 118);
    const IText text{20, mOnLink ? IColor{255, 130, 215, 255} : IColor{255, 80, 180, 255}};
    g.DrawText(text, mTexts.page, link);
    const float half = g.TextWidth(text, mTexts.page) / 2;
    if (mOnLink) g.DrawLine(text.color, link.MidX() - half, link.B - 2, link.MidX() + half, link.B - 2, 1.2f);
  }
  g.DrawText({18, {150, 200, 200, 200}}, "Click anywhere to close", Line(card, 36, 12));
}

void ShowPage(IGraphics& graphics, const std::string& page) {
  if (!graphics.OpenURL(page.c_str()))
    graphics.ShowMessageBox(("The page is at " + page).c_str(), "No Browser", kMB_OK);
}

}  // namespace controls
