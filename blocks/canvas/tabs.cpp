/*
 * Paints the two strips of tabs at the canvas' edges in layers: the tabs, the thumb over them,
 * then the names. The canvas never asks for a redraw, so each strip fetches what it shows in
 * IsDirty(), from the canvas and the host, and keeps copies for Paint(). A block's colour also
 * depends on whether it sounds, which is read from the parameters that the constructor links, and
 * on whether it modulates.
 */
#include "blocks/canvas/tabs.h"

#include <cmath>

#include "blocks/canvas/marks.h"
#include "blocks/layout/colors.h"
#include "blocks/layout/tables.h"
#include "controls/text.h"
#include "instrument/numbers/block_params.h"

namespace blocks {
namespace {

constexpr IColor kTrackGround{255, 20, 20, 25};
constexpr IColor kLine{220, 255, 255, 255};
constexpr float kLetter = 12;  // of a name that stands upright

// Silent blocks are grey whatever they modulate; selection comes before hovering. Where no third
// colour is given, the text stays white.
BlockTabs::Colors TabColorsOf(bool sounds, bool modulator, bool selected, bool hovered) {
  if (!sounds) {
    if (selected) return {{230, 95, 95, 100}, {255, 210, 210, 215}};
    if (hovered) return {{190, 75, 75, 80}, {220, 160, 160, 165}, {240, 240, 240, 245}};
    return {{140, 50, 52, 56}, {110, 80, 80, 85}, {230, 160, 160, 165}};
  }
  const IColor color = modulator ? kModulator : kCarrier;
  if (selected) return {color, modulator ? IColor{255, 255, 220, 120} : COLOR_WHITE};
  if (hovered)
    return {color.WithAlpha(245), modulator ? IColor{255, 255, 200, 90} : IColor{255, 255, 220, 235}};
  return {color.WithAlpha(220), modulator ? IColor{220, 240, 160, 60} : kCarrier.WithAlpha(180)};
}

// The number of the tab that the pointer is on, -1: none of these.
int HoveredTab(const Host& host, Hovered::Kind kind) {
  return host.hovered.kind == kind ? host.hovered.number : -1;
}

}  // namespace

// --- Blocks

BlockTabs::BlockTabs(Host& host, const BlockServices& blocks, const PluginScrollControl& canvas)
    : Control(host, {}), mBlocks(blocks), mCanvas(canvas) {
  using P = BlockParam;
  SetIgnoreMouse(true);
  SetNVals(kNumBlocks * kParams);
  // Slots run block by block, seven each, and this list must keep the order of Param: the targets
  // of block 2 are in slot 2 * 7 + 2 = 16.
  constexpr int kNumbers[kParams] = {P::kOscOn, P::kSolo, P::kSendTo, P::kDFM, P::kAFM, P::kAM, P::kBlend};
  for (int b = 0; b < kNumBlocks; ++b) {
    for (int i = 0; i < kParams; ++i) SetParamIdx(host.NumberOf(b, kNumbers[i]), b * kParams + i);
  }
}

bool BlockTabs::IsDirty() {
  // Before the base is asked, so that a change found here counts at once.
  Update(mCurrent, mCanvas.CurrentBlock());
  Update(mThumb, mCanvas.BlockThumbShown());
  Update(mHovered, HoveredTab(mHost, Hovered::kBlockTab));
  Update(mFocused, mHost.FocusedBlocks());
  return Control::IsDirty();
}

bool BlockTabs::Sounds(int block) const {
  bool soloed = false;
  // A solo counts even on a block that is off: then no block without solo sounds. mFocused has a
  // bit for each block; with 5, only blocks 0 and 2 pass.
  for (int b = 0; b < kNumBlocks; ++b) soloed |= Is(b, kSolo);
  return Is(block, kOn) && (mFocused >> block & 1) && (!soloed || Is(block, kSolo));
}

void BlockTabs::Paint(IGraphics& g, const IRECT& strip) {
  g.FillRect(kTrackGround, strip);
  const float width = strip.W() / kNumBlocks;
  const auto tab = [&](int block) {
    const float left = strip.L + width * static_cast<float>(block);
    return IRECT{left + 1.5f, strip.T, left + width - 1.5f, strip.B - 1};
  };
  // Two rounds, as the thumb must cover the tabs but not their names.
  for (int b = 0; b < kNumBlocks; ++b) PaintTab(g, tab(b), b);
  DrawTabThumb(g, mThumb.box, mThumb.lit);
  for (int b = 0; b < kNumBlocks; ++b) PaintName(g, tab(b), b);
  PaintLines(g, strip);
}

BlockTabs::Colors BlockTabs::ColorsOf(int block) const {
  return TabColorsOf(Sounds(block), mBlocks.IsModulator(block), block == mCurrent, block == mHovered);
}

void BlockTabs::PaintTab(IGraphics& g, const IRECT& tab, int block) {
  const Colors colors = ColorsOf(block);
  g.FillRoundRect(colors.fill, tab, 3);
  g.DrawRoundRect(colors.outline, tab, 3);
}

void BlockTabs::PaintName(IGraphics& g, const IRECT& tab, int block) {
  const std::string number = std::to_string(block + 1);
  // A tab 60 wide shows "OSC 3" in size 12, one of 45 the same in 10.5, one of 30 just "3".
  const IText text{tab.W() >= 52 ? 12 : 10.5f, ColorsOf(block).text, kBoldFont};
  DrawRaisedText(g, text, tab.W() >= 39 ? "OSC " + number : number, tab);
}

// From every block to those that it feeds. Longer ways run higher.
void BlockTabs::PaintLines(IGraphics& g, const IRECT& strip) {
  const auto middle = [&](int block) {
    return strip.L + (static_cast<float>(block) + 0.5f) * strip.W() / kNumBlocks;
  };
  for (int from = 0; from < kNumBlocks; ++from) {
    if (!Is(from, kOn) || !mBlocks.IsModulator(from)) continue;
    // Read as a whole number, since each bit is a target: 10 from block 0 draws lines to blocks 1
    // and 3.
    const int targets = GetParam(from * kParams + kSendTo)->Int();
    for (int to = 0; to < kNumBlocks; ++to) {
      if (to == from || !(targets >> to & 1)) continue;
      const float x1 = middle(from), x2 = middle(to);
      // Lines between neighbours run 4.8 above the strip, those from block 0 to 7 run 15.6 above,
      // so ways of different length don't fall on one another.
      const float top = strip.T - 3 - 1.8f * static_cast<float>(std::abs(from - to));
      g.DrawLine(kLine, x1, strip.T, x1, top, 1.2f);
      g.DrawLine(kLine, x1, top, x2, top, 1.2f);
      g.DrawLine(kLine, x2, top, x2, strip.T, 1.2f);
      g.FillRect(kCarrier, IRECT::Around(x1, strip.T, 3, 3));
      g.FillRect(COLOR_WHITE, IRECT::Around(x2, strip.T, 4, 4));
    }
  }
}

// --- Sections

SectionTabs::SectionTabs(Host& host, const PluginScrollControl& canvas) : Control(host, {}), mCanvas(canvas) {
  SetIgnoreMouse(true);
}

bool SectionTabs::IsDirty() {
  Update(mCurrent, mCanvas.CurrentSection());
  Update(mThumb, mCanvas.SectionThumbShown());
  Update(mHovered, HoveredTab(mHost, Hovered::kSectionTab));
  return Control::IsDirty();
}

void SectionTabs::Paint(IGraphics& g, const IRECT& strip) {
  g.FillRect(kTrackGround, strip);
  const float height = strip.H() / static_cast<float>(Sections().size());
  const int count = static_cast<int>(Sections().size());
  const auto tab = [&](int section) {
    const float top = strip.T + height * static_cast<float>(section);
    return IRECT{strip.L + 1, top + 1.5f, strip.R - 1, top + height - 1.5f};
  };
  for (int s = 0; s < count; ++s) PaintTab(g, tab(s), s);
  DrawTabThumb(g, mThumb.box, mThumb.lit);
  for (int s = 0; s < count; ++s) PaintName(g, tab(s), s);
}

void SectionTabs::PaintTab(IGraphics& g, const IRECT& tab, int section) {
  const bool selected = section == mCurrent, hovered = section == mHovered;
  // Needs a colour for each row of Sections().
  const IColor color = kSectionColors[section];
  g.FillRoundRect(color.WithAlpha(selected ? 255 : hovered ? 245 : 220), tab, 3);
  g.DrawRoundRect(selected  ? COLOR_WHITE
                  : hovered ? IColor{255, 255, 220, 235}
                            : color.WithAlpha(180),
                  tab, 3);
}

void SectionTabs::PaintName(IGraphics& g, const IRECT& tab, int section) {
  // A tab 40 high has room for 3 letters of 12; one is kept however low the tab is.
  const auto fitting = static_cast<size_t>(std::max(tab.H() / kLetter, 1.f));
  const std::string_view name =
      std::string_view(Sections()[static_cast<size_t>(section)].name).substr(0, fitting);
  // Starts half the name's height above the middle, so the letters stand centred: 18 for three.
  float y = tab.MidY() - kLetter * static_cast<float>(name.size()) / 2;
  for (size_t i = 0; i < name.size(); ++i, y += kLetter)
    DrawRaisedText(g, {11, COLOR_WHITE, kBoldFont}, name.substr(i, 1), {tab.L, y, tab.R, y + kLetter});
}

}  // namespace blocks
