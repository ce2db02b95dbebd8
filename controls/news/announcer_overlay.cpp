/*
 * Shows the news as wrapped text in a panel that scrolls, with one button to close it and one to
 * fetch again. The poll in IsDirty drives it: it wraps the text anew when it differs from the last
 * one, moves a running scroll on, and then lets Card decide. Painting takes the lines and the
 * scroll area from that step. The rectangles are worked out from Box() at each call, so that
 * drawing, clicks and hints agree on where things are.
 */
#include "controls/news/announcer_overlay.h"

#include <algorithm>

#include "framework/graphics/dialogs/dialog_control.h"
#include "framework/graphics/faces.h"

namespace controls {
namespace {

constexpr IText kText{17, {255, 225, 225, 230}, kRegularFont, EAlign::Near};
constexpr float kLine = 25, kBlank = 15, kMargin = 16;

// Wrap adds these heights up for the scroll range and PaintContent steps down by them, so both
// have to use this one function or the end of the text would be out of reach.
float HeightOf(const std::string& line) {
  return line.empty() ? kBlank : kLine;
}

}  // namespace

void AnnouncerOverlay::OnOpen(int) {
  // News that is there already is shown as it is; asking again is left to the button.
  if (mAsks == kWhenOpened && !mNews.IsNewsLoaded()) Refresh();
}

void AnnouncerOverlay::Refresh() {
  if (mNews.IsNewsFetching()) return;
  // The answer may come after the overlay is gone, so the token is tested before any member is
  // touched. The text isn't set here: Wrap finds it at the next poll.
  mNews.FetchNewsAsync([this, there = std::weak_ptr(mIsThere)](bool) {
    if (!there.expired()) mScroll.JumpTo(0, 0);
  });
}

// --- Places

void AnnouncerOverlay::OnResize() {
  KeepReadable();
  // Wrap's text is not empty in any case, so an empty mText makes the next poll wrap for the new
  // size.
  mText.clear();
}

IRECT AnnouncerOverlay::Panel() const {
  const IRECT box = Box();
  const auto length = [](float all, float part, float least, float most) {
    // A share of the room, held between two limits, then at least 20 less than the room, but not
    // under 100. For the width: 800 gives 600, 1000 gives 680 instead of 750, and 290 gives 270,
    // as the least of 280 would leave too little margin.
    return std::max(std::min(std::clamp(part * all, least, most), all - 20), 100.f);
  };
  return IRECT::Around(box.MidX(), box.MidY(), length(box.W(), 0.75f, 280, 680),
                       length(box.H(), 0.8f, 220, 540));
}

IRECT AnnouncerOverlay::Bar() const {
  const IRECT panel = Panel();
  return panel.FromTop(std::min(0.2f * panel.H(), 46.f));
}
IRECT AnnouncerOverlay::CloseBox() const {
  const IRECT bar = Bar();
  return bar.FromRight(bar.H());
}
IRECT AnnouncerOverlay::RefreshButton() const {
  const IRECT panel = Panel(), bar = panel.FromBottom(Bar().H());
  return IRECT::Around(bar.MidX(), bar.MidY(), std::min(0.4f * panel.W(), 120.f),
                       std::min(0.75f * bar.H(), 30.f));
}

// Once for each text and size.
void AnnouncerOverlay::Wrap() {
  const std::string& news = mNews.NewsText();
  // A running fetch comes before older news, so its message replaces them until the answer is
  // there.
  std::string text = mNews.IsNewsFetching() ? "Fetching news and updates from the server..."
                     : news.empty() ? "No news messages available right now. Click Refresh to check again."
                                    : news;
  if (text == mText) return;
  mText = std::move(text);
  const IRECT panel = Panel(), bar = Bar();
  const IRECT area{panel.L + kMargin, bar.B + 6, panel.R - kMargin, panel.B - bar.H() - 6};
  mLines = WrapText(*Graphics(), kText, mText, std::max(area.W() - 18, 20.f));
  // 8 is the 4 that PaintContent leaves above the first line, and as much below the last. Two
  // lines with a blank between them make 8 + 25 + 15 + 25 = 73.
  float height = 8;
  for (const std::string& line : mLines) height += HeightOf(line);
  mScroll.SetArea(area, area.W(), height, Graphics()->GetBackingPixelScale() * Zoom());
  SetDirty(false);
}

// --- The hand

bool AnnouncerOverlay::OnKey(const IKeyPress& key) {
  // With nothing to scroll, the key is reported as not used.
  if (mScroll.Max(ScrollView::kY) <= 0) return false;
  // A page leaves a fifth of the old view in sight; an arrow key moves by two lines, or 50.
  const float page = 0.8f * mScroll.Area().H(), line = 2 * kLine;
  const float way = key.VK == kVK_PRIOR  ? -page
                    : key.VK == kVK_NEXT ? page
                    : key.VK == kVK_UP   ? -line
                    : key.VK == kVK_DOWN ? line
                                         : 0;
  if (way == 0) return false;
  mScroll.GlideBy(0, way);
  return true;
}

void AnnouncerOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  x = Unzoomed(x);
  y = Unzoomed(y);
  // A press beside the panel closes it, too.
  if (CloseBox().Contains(x, y) || !Panel().Contains(x, y)) return Close();
  if (RefreshButton().Contains(x, y)) {
    // The thumb is tried first; a press that misses it takes hold of the text itself.
    Refresh();
  } else if (!mScroll.GrabThumb(x, y) && mScroll.Area().Contains(x, y)) {
    mScroll.GrabContent(x, y);
  }
}

void AnnouncerOverlay::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  if (!mScroll.IsHeld()) return;
  mScroll.Pull(Unzoomed(x), Unzoomed(y));
  SetDirty(false);
}

void AnnouncerOverlay::OnMouseUp(float, float, const IMouseMod&) {
  mScroll.LetGo();
}

void AnnouncerOverlay::OnMouseOver(float x, float y, const IMouseMod&) {
  // One bit for each part that lights up under the pointer. It reads mX and mY when called, so the
  // old state has to be taken before they change. Going from the close box to the button turns 1
  // into 2 and redraws; moving within the text stays at 0 and costs nothing.
  const auto lit = [this] {
    return (CloseBox().Contains(mX, mY) ? 1 : 0) + (RefreshButton().Contains(mX, mY) ? 2 : 0) +
           (mScroll.Thumb(ScrollView::kY).Contains(mX, mY) ? 4 : 0);
  };
  const int before = lit();
  mX = Unzoomed(x);
  mY = Unzoomed(y);
  if (lit() != before) SetDirty(false);
}

void AnnouncerOverlay::OnMouseOut() {
  OnMouseOver(-1, -1, {});
}

void AnnouncerOverlay::OnMouseWheel(float, float, const IMouseMod& mod, float d) {
  mScroll.Wheel(mod, d);
}

std::string AnnouncerOverlay::HintAt(float x, float y) const {
  x = Unzoomed(x);
  y = Unzoomed(y);
  if (RefreshButton().Contains(x, y)) return "Refresh: Ask the server for the latest news.";
  if (CloseBox().Contains(x, y)) return "Close: Return to the instrument.";
  return "News: What is new in this program.";
}

// --- Picture

bool AnnouncerOverlay::IsDirty() {
  // Comes first, since it sets the scroll area and range that the next step and the painting work
  // with.
  Wrap();
  if (mScroll.IsMoving() && mScroll.Advance(Graphics()->Now())) SetDirty(false);
  return Card::IsDirty();
}

void AnnouncerOverlay::PaintContent(IGraphics& g, const IRECT& box) {
  const IRECT panel = Panel(), bar = Bar(), refresh = RefreshButton(), area = mScroll.Area();
  g.FillRect({220, 20, 20, 24}, box);
  DrawCard(g, panel, {255, 36, 36, 40});
  g.DrawText({std::clamp(0.48f * bar.H(), 14.f, 20.f), COLOR_WHITE, kBoldFont}, "Velmora News & Updates",
             bar);
  g.FillRect(look::kCardFrame, IRECT{panel.L, bar.B, panel.R, bar.B + 1});
  g.FillRect(look::kCardFrame, IRECT{panel.L, panel.B - bar.H(), panel.R, panel.B - bar.H() + 1});

  const bool onClose = CloseBox().Contains(mX, mY);
  const IRECT cross = IRECT::Around(CloseBox().MidX(), CloseBox().MidY(), 16, 16);
  if (onClose) g.FillRoundRect(look::kCardCell, CloseBox().Inset(6));
  const IColor color = onClose ? IColor{255, 255, 100, 100} : COLOR_WHITE;
  g.DrawLine(color, cross.L, cross.T, cross.R, cross.B, 2.2f);
  g.DrawLine(color, cross.L, cross.B, cross.R, cross.T, 2.2f);

  DrawFace(g, refresh, look::kCardCell, {.hovered = refresh.Contains(mX, mY)});
  g.DrawText({13, COLOR_WHITE, kBoldFont}, "REFRESH", refresh);

  g.PathClipRegion(area);
  float top = area.T + 4 - mScroll.Y();
  for (const std::string& line : mLines) {
    const IRECT place{area.L + 4, top, area.R - 20, top + HeightOf(line)};
    if (place.Intersects(area)) g.DrawText(kText, line, place);
    // Lines out of sight aren't drawn, but still count for the place of the next one.
    top = place.B;
  }
  // Lifts the clip, so that the thumbs aren't cut off at the text's area.
  g.PathClipRegion();
  mScroll.DrawThumbs(g, mX, mY);
}

}  // namespace controls
