/*
 * Draws the ground of a block's LFO section and the four tabs on it, which choose, copy and link
 * an LFO. IsDirty takes the shown LFO, the copied section and the link in hand over into mShown;
 * painting and hit tests both lay out the tabs from there, so a press meets what was drawn. What
 * is copied is kept in the shared BlockServices, not in the control, so a copy can go to another
 * block's tabs.
 */
#include "blocks/lfo/lfo_tabs.h"

#include <utility>

#include "blocks/layout/tables.h"
#include "controls/links/source_controls.h"
#include "framework/graphics/faces.h"
#include "instrument/links/palette.h"

namespace blocks {
namespace {

constexpr int kTabs = 4;
constexpr float kReach = 2;  // around a copy box

IColor Darker(IColor color, float by) {
  const auto part = [by](int value) { return static_cast<int>(static_cast<float>(value) / by); };
  return {255, part(color.R), part(color.G), part(color.B)};
}

}  // namespace

bool LFOContainer::IsDirty() {
  Update(mShown, mBlocks.ShownLfo(mBlock));
  return Control::IsDirty();
}

void LFOContainer::Paint(IGraphics& g, const IRECT& box) {
  g.FillRect(Darker(UIConstants::kLfoColors[mShown], 3), box);
}

// The widths add up to the strip: 0.34 + 3 * 0.22 = 1. On a strip of 500 with tab 1 shown, tab 2
// begins at 110 + 170 = 280.
LFOTabSelector::Tab LFOTabSelector::LayOut(const IRECT& strip, int tab, int shown) {
  const auto width = [&](int of) { return (of == shown ? 0.34f : 0.22f) * strip.W(); };
  float left = strip.L;
  for (int before = 0; before < tab; ++before) left += width(before);
  const IRECT box{left, strip.T + 2, left + width(tab), strip.B - 2};
  const IRECT label{box.L + 4, strip.T + 4, box.R - 2, strip.B - 4};
  // The link sits farther right on the shown tab, whose name is written larger.
  return {box, label, IRECT::Sized(label.L + (tab == shown ? 59.f : 44.f), box.MidY() - 7, 14, 14),
          IRECT::Sized(box.R - 27, box.MidY() - 9, 18, 18)};
}

bool LFOTabSelector::IsDirty() {
  Update(mShown, {mBlocks.ShownLfo(mBlock), mBlocks.copied, mHost.link.InHand()});
  return Control::IsDirty();
}

int LFOTabSelector::TabAt(float x, float y) const {
  for (int tab = 0; tab < kTabs; ++tab) {
    if (LayOut(Box(), tab, mShown.tab).box.Contains(Unzoomed(x), Unzoomed(y))) return tab;
  }
  return -1;
}

int LFOTabSelector::LinkAt(float x, float y) const {
  const int tab = TabAt(x, y);
  const bool isThere =
      tab >= 0 && LayOut(Box(), tab, mShown.tab).link.Grown(kReach).Contains(Unzoomed(x), Unzoomed(y));
  return isThere ? tab : -1;
}

IRECT LFOTabSelector::SourceHandle(const LinkSource& source) const {
  if (source.kind != LinkSource::kLfo || source.block != mBlock) return {};
  return OnScreen(LayOut(Box(), source.index, mShown.tab).link);
}

IRECT LFOTabSelector::LeadsTo(int param) const {
  const ParamPlace place = mHost.Params().PlaceOf(param);
  // The page on which a parameter lies tells its LFO; other pages and other blocks give an empty
  // box.
  const int lfo = place.block == mBlock ? LfoOf(PageOf(place.param)) : -1;
  return lfo < 0 ? IRECT{} : OnScreen(LayOut(Box(), lfo, mShown.tab).box);
}

void LFOTabSelector::OnMouseDown(float x, float y, const IMouseMod&) {
  const int tab = TabAt(x, y);
  mPressed = -1;
  if (tab < 0) return;
  // The link comes first: its box lies inside the tab, and a press there must not show the LFO.
  if (LinkAt(x, y) == tab) return mHost.link.Press(*this, LinkSource::Lfo(mBlock, tab));
  const Tab at = LayOut(Box(), tab, mShown.tab);
  if (!at.copy.Grown(kReach).Contains(Unzoomed(x), Unzoomed(y))) {
    mPressed = tab;
    return mBlocks.ShowLfo(mBlock, tab);
  }
  const CopiedSection copied = mBlocks.copied;
  // Emptied first: a second press on the copied tab drops the copy, and a paste uses it up.
  mBlocks.copied = {};
  if (copied == Lfo(tab)) return;
  // A copied section of another kind, or one without a single LFO, is not pasted but replaced by
  // this tab.
  const bool isOne = copied.kind == CopiedSection::kLfo && copied.lfo >= 0;
  if (isOne) {
    mBlocks.Paste(copied, Lfo(tab));
  } else {
    mBlocks.copied = Lfo(tab);
  }
}

void LFOTabSelector::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  // Taking mPressed away makes the link start once, with the first drag; later ones only pull it.
  if (const int tab = std::exchange(mPressed, -1); tab >= 0)
    mHost.link.Press(*this, LinkSource::Lfo(mBlock, tab));
  mHost.link.Pull(*this, x, y);
}

void LFOTabSelector::OnMouseUp(float, float, const IMouseMod&) {
  mPressed = -1;
  mHost.link.Release(*this);
}

void LFOTabSelector::OnTouchCancelled(float, float, const IMouseMod&) {
  mPressed = -1;
  mHost.link.Cancel();
}

// A link.Rest is undone by a Leave at the next call, so -1 only leaves.
void LFOTabSelector::Rest(int tab) {
  if (mRestsOn >= 0) mHost.link.Leave(LinkSource::Lfo(mBlock, mRestsOn));
  if (tab >= 0) mHost.link.Rest(LinkSource::Lfo(mBlock, tab));
  mRestsOn = tab;
}

void LFOTabSelector::OnMouseOver(float x, float y, const IMouseMod& mod) {
  const int tab = TabAt(x, y);
  const bool isOnCopy =
      tab >= 0 && LayOut(Box(), tab, mShown.tab).copy.Grown(kReach).Contains(Unzoomed(x), Unzoomed(y));
  Update(mLitCopy, isOnCopy ? tab : -1);
  Update(mLitLink, LinkAt(x, y));
  Rest(tab);
  Control::OnMouseOver(x, y, mod);
}

void LFOTabSelector::OnMouseOut() {
  Update(mLitCopy, -1);
  Update(mLitLink, -1);
  Rest(-1);
  Control::OnMouseOut();
}

void LFOTabSelector::Paint(IGraphics& g, const IRECT& strip) {
  for (int tab = 0; tab < kTabs; ++tab) {
    const Tab at = LayOut(strip, tab, mShown.tab);
    const bool isShown = tab == mShown.tab;
    const IColor color = UIConstants::kLfoColors[tab];
    const IColor face = isShown ? color : Darker(color, 1.4f);
    g.FillRect(face, at.box);
    g.DrawRect({255, 80, 80, 80}, at.box);
    // Numbers are shown from 1: block 0, tab 2 reads LFO1-3.
    g.DrawText({isShown ? 15.f : 12.f, ReadableOn(face, COLOR_BLACK), kBoldFont, EAlign::Near},
               "LFO" + std::to_string(mBlock + 1) + "-" + std::to_string(tab + 1), at.label);
    PaintCopy(g, at.copy, tab);
    DrawSourceHandle(g, at.link, color, tab == mLitLink, mShown.inHand == LinkSource::Lfo(mBlock, tab));
  }
}

void LFOTabSelector::PaintCopy(IGraphics& g, const IRECT& box, int tab) const {
  const bool isCopied = mShown.copied == Lfo(tab), isLit = tab == mLitCopy;
  // The same test as in OnMouseDown; keep the two alike, so that "P" stands only where a press
  // would paste.
  const bool pastes = mShown.copied.kind == CopiedSection::kLfo && mShown.copied.lfo >= 0 && !isCopied;
  const IColor face = isLit ? IColor{255, 80, 80, 80} : isCopied ? COLOR_WHITE : UIConstants::kLfoColors[tab];
  g.FillRoundRect({100, 0, 0, 0}, box.Moved(1, 1), 2);
  g.FillRoundRect(face, box, 2);
  g.DrawRoundRect(isCopied ? COLOR_WHITE : IColor{200, 200, 200, 200}, box, 2);
  g.DrawText({9, isLit ? COLOR_WHITE : COLOR_BLACK, kBoldFont}, pastes ? "P" : "C", box);
}

}  // namespace blocks
