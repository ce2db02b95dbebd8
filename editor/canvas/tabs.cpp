/*
 * Draws one strip of tabs for the blocks and one for the sections, and lines from each modulating
 * block to those that it feeds. It ignores the mouse: what is selected and hovered comes from the
 * canvas and the host. Now gathers this, IsDirty compares it with mState and stores it if it
 * differs, and Paint takes strips, selection and hovering from mState. Whether a block sounds and
 * where it sends is read from the bound parameters while painting.
 */
#include "editor/canvas/tabs.h"

#include <cmath>

#include "editor/canvas/scroll_control.h"
#include "editor/layout/colors.h"
#include "editor/layout/tables.h"
#include "instrument/core/param_ids.h"

namespace editor {
namespace {

constexpr IColor kTrackGround{255, 20, 20, 25};
constexpr IColor kLine{220, 255, 255, 255};

struct TabColors {
  IColor fill, outline, text = COLOR_WHITE;
};

// Blocks that don't sound are grey, the others have the colour of their role. Being selected goes
// before being hovered. Where no text colour is given, it stays white.
TabColors ColorsOf(bool sounds, bool modulator, bool selected, bool hovered) {
  if (!sounds) {
    if (selected) return {{230, 95, 95, 100}, {255, 210, 210, 215}};
    if (hovered) return {{190, 75, 75, 80}, {220, 160, 160, 165}, {240, 240, 240, 245}};
    return {{140, 50, 52, 56}, {110, 80, 80, 85}, {160, 160, 160, 165}};
  }
  const IColor color = modulator ? kModulator : kCarrier;
  if (selected) return {color, modulator ? IColor{255, 255, 220, 120} : COLOR_WHITE};
  if (hovered)
    return {color.WithAlpha(245), modulator ? IColor{255, 255, 200, 90} : IColor{255, 255, 220, 235}};
  return {color.WithAlpha(220), modulator ? IColor{220, 240, 160, 60} : kCarrier.WithAlpha(180)};
}

}  // namespace

NavigationTabs::NavigationTabs(Host& host, const BlockServices& blocks,
                               const PluginScrollControl& canvas)
    : Control(host, {0, 0, 1, 1}), mBlocks(blocks), mCanvas(canvas) {
  using P = BlockParam;
  SetIgnoreMouse(true);
  SetNVals(kNumBlocks * kParams);
  // Has to stand in the order of the class's own indices such as kOn, kSolo and kSendTo, because
  // Of and GetParam find the values by them.
  constexpr int kNumbers[kParams] = {P::kOscOn, P::kSolo, P::kSendTo, P::kDFM, P::kAFM, P::kAM, P::kBlend};
  for (int b = 0; b < kNumBlocks; ++b) {
    // The values lie block by block: parameter i of block b is at b * kParams + i.
    for (int i = 0; i < kParams; ++i) SetParamIdx(BlockParamIndex(b, kNumbers[i]), b * kParams + i);
  }
}

NavigationTabs::State NavigationTabs::Now() const {
  const CanvasView& view = mCanvas.View();
  // Hovering over anything but a tab counts as none, so it doesn't cause a new picture here.
  const bool hovers = mHost.hovered.kind == Hovered::kBlockTab ||
                      mHost.hovered.kind == Hovered::kSectionTab;
  return {view.BlockStrip(), view.SectionStrip(), mCanvas.CurrentBlock(), mCanvas.CurrentSection(),
          hovers ? mHost.hovered : Hovered{}};
}

bool NavigationTabs::IsDirty() {
  if (!(Now() == mState)) {
    mState = Now();
    // False asks for a redraw only, without running the control's action as if a value had been
    // changed.
    SetDirty(false);
  }
  return Control::IsDirty();
}

// A block sounds if it is on and, as soon as any block is soloed, only if it is soloed too. The
// solo of a block that is off counts as well.
bool NavigationTabs::Sounds(int block) const {
  bool soloed = false;
  for (int b = 0; b < kNumBlocks; ++b) soloed |= Of(b, kSolo) >= 0.5;
  return Of(block, kOn) >= 0.5 && (!soloed || Of(block, kSolo) >= 0.5);
}

void NavigationTabs::Paint(IGraphics& g, const IRECT&) {
  // Cuts a strip into equal cells: of eight between 0 and 80, cell 2 runs from 20 to 30.
  const auto cell = [](float from, float to, int i, int count) {
    const float size = (to - from) / static_cast<float>(count);
    return std::pair{from + size * static_cast<float>(i), from + size * static_cast<float>(i + 1)};
  };
  if (const IRECT& strip = mState.blocks; !strip.Empty()) {
    g.FillRect(kTrackGround, strip);
    for (int b = 0; b < kNumBlocks; ++b) {
      const auto [l, r] = cell(strip.L, strip.R, b, kNumBlocks);
      PaintBlock(g, {l + 1.5f, strip.T, r - 1.5f, strip.B - 1}, b);
    }
    // Drawn after the tabs, because the squares at the ends of the lines overlap their upper edge.
    PaintLines(g);
  }
  if (const IRECT& strip = mState.sections; !strip.Empty()) {
    const int count = static_cast<int>(Sections().size());
    g.FillRect(kTrackGround, strip);
    for (int s = 0; s < count; ++s) {
      const auto [t, b] = cell(strip.T, strip.B, s, count);
      PaintSection(g, {strip.L + 1, t + 1.5f, strip.R - 1, b - 1.5f}, s);
    }
  }
}

void NavigationTabs::PaintBlock(IGraphics& g, const IRECT& cell, int block) {
  const bool hovered = mState.hovered == Hovered{Hovered::kBlockTab, block};
  const TabColors colors = ColorsOf(Sounds(block), mBlocks.IsModulator(block), block == mState.block, hovered);
  g.FillRoundRect(colors.fill, cell, 3);
  g.DrawRoundRect(colors.outline, cell, 3);
  const std::string number = std::to_string(block + 1);
  // A tab of 39 units or more has room for "OSC 3", a narrower one shows "3" alone. The larger
  // letters begin at 52.
  g.DrawText({cell.W() >= 52 ? 12 : 10.5f, colors.text, kBoldFont}, cell.W() >= 39 ? "OSC " + number : number,
             cell);
}

// From every block to those that it feeds, over the strip. Longer ways run higher.
void NavigationTabs::PaintLines(IGraphics& g) {
  const IRECT& strip = mState.blocks;
  const auto middle = [&](int block) {
    return strip.L + (static_cast<float>(block) + 0.5f) * strip.W() / kNumBlocks;
  };
  for (int from = 0; from < kNumBlocks; ++from) {
    if (Of(from, kOn) < 0.5 || !mBlocks.IsModulator(from)) continue;
    // One bit for each target: 5 is binary 101 and feeds blocks 0 and 2. A block's own bit is
    // skipped below.
    const int targets = GetParam(from * kParams + kSendTo)->Int();
    for (int to = 0; to < kNumBlocks; ++to) {
      if (to == from || !(targets >> to & 1)) continue;
      const float x1 = middle(from), x2 = middle(to);
      // Three units above the strip and 1.8 more for each block of distance: from block 1 to block
      // 4 that is 8.4. The lines thus lie outside the strip.
      const float top = strip.T - 3 - 1.8f * static_cast<float>(std::abs(from - to));
      g.DrawLine(kLine, x1, strip.T, x1, top, 1.2f);
      g.DrawLine(kLine, x1, top, x2, top, 1.2f);
      g.DrawLine(kLine, x2, top, x2, strip.T, 1.2f);
      g.FillRect(kCarrier, IRECT::Around(x1, strip.T, 3, 3));
      g.FillRect(COLOR_WHITE, IRECT::Around(x2, strip.T, 4, 4));
    }
  }
}

void NavigationTabs::PaintSection(IGraphics& g, const IRECT& cell, int section) {
  const bool selected = section == mState.section;
  const bool hovered = mState.hovered == Hovered{Hovered::kSectionTab, section};
  // Indexed by the same number as Sections(), so the table needs a colour for every section there.
  const IColor color = kSectionColors[section];
  g.FillRoundRect(color.WithAlpha(selected ? 255 : hovered ? 245 : 220), cell, 3);
  g.DrawRoundRect(selected  ? COLOR_WHITE
                  : hovered ? IColor{255, 255, 220, 235}
                            : color.WithAlpha(180),
                  cell, 3);
  const std::string_view name = Sections()[static_cast<size_t>(section)].name;
  constexpr float kLetter = 12;
  // The name runs downwards, one letter to a line, centred on the tab: four letters take 48 units
  // and start 24 above the middle. Each step takes a single byte, so names have to be ASCII.
  float y = cell.MidY() - kLetter * static_cast<float>(name.size()) / 2;
  for (size_t i = 0; i < name.size(); ++i, y += kLetter)
    g.DrawText({11, COLOR_WHITE, kBoldFont}, name.substr(i, 1), {cell.L, y, cell.R, y + kLetter});
}

}  // namespace editor
