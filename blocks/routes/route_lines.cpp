/*
 * Turns the routings between blocks into lines with swap buttons, and shows the part of them that
 * crosses one block's column. LayOutRoutes places all lines in canvas coordinates; the control
 * keeps that list, and Left turns its places into those on screen. IsDirty compares the routings
 * with those last laid out and builds the list anew when they differ. Painting, hints and presses
 * then read the same list, in which mLit and the result of ButtonAt are indices.
 */
#include "blocks/routes/route_lines.h"

#include <algorithm>
#include <cmath>

#include "blocks/layout/tables.h"
#include "framework/graphics/look.h"

namespace blocks {
namespace {

constexpr float kOut = 97, kFirstIn = 55, kInPitch = 5;  // below the menu "SEND", from the column's edge
constexpr float kMenuEnd = 207, kFirstLevel = 211, kPitch = 2, kButtonY = 218.5f;
constexpr float kButtonWidth = 22, kButtonHeight = 13;
constexpr IColor kLine{225, 235, 238, 245}, kLit{255, 0, 225, 255};

// The left edge of a block's column, counted from the canvas' left edge.
float ColumnOf(int block) {
  return kFirstBlock + kBlockPitch * static_cast<float>(block);
}

// In the middle of its line, or as near to it as there is room. No button hangs over the edge of a column.
float PlaceButton(const RouteLine& line, const std::vector<RouteLine>& others) {
  const float middle = (line.from + line.to) / 2;
  // A column's room begins at kBox.L, 10 left of the block itself, so that is taken off before the
  // remainder is formed. The middle must stay 11 inside both edges, and 26 away from the middle of
  // each button placed before.
  const auto isFree = [&](float x) {
    const float inColumn = std::fmod(x - kFirstBlock - RouteLines::kBox.L, kBlockPitch);
    return inColumn > kButtonWidth / 2 && inColumn < kBlockPitch - kButtonWidth / 2 &&
           std::none_of(others.begin(), others.end(), [&](const RouteLine& other) {
             return other.button >= 0 && std::fabs(other.button - x) < kButtonWidth + 4;
           });
  };
  // Tries the middle, then 2 to the right, 2 to the left, 4 to the right and so on, for less than
  // one pitch. If none of these is free, the middle is taken all the same.
  for (float way = 0; way < kBlockPitch; way += 2) {
    if (isFree(middle + way)) return middle + way;
    if (isFree(middle - way)) return middle - way;
  }
  return middle;
}

}  // namespace

std::vector<RouteLine> LayOutRoutes(const BlockRoutings& routes, const BlockServices& blocks) {
  std::vector<RouteLine> lines;
  for (int s = 0; s < kNumBlocks; ++s) {
    if (!routes[static_cast<size_t>(s)].on) continue;
    for (int t = 0; t < kNumBlocks; ++t) {
      if (!(TargetsOf(routes, s) >> t & 1)) continue;
      const auto level = static_cast<float>(s);
      // Height and arrival depend on the modulator, so lines from different blocks don't cover
      // each other. Block 2 runs at 211 + 2 * 2 = 215 and arrives 55 + 5 * 2 = 65 from the
      // carrier's edge.
      RouteLine line{s, t, ColumnOf(s) + kOut, ColumnOf(t) + kFirstIn + kInPitch * level,
                     kFirstLevel + kPitch * level};
      // Must come before the push: the list then holds just the earlier lines, whose buttons keep
      // their places.
      if (blocks.CanSwap(s, t)) line.button = PlaceButton(line, lines);
      lines.push_back(line);
    }
  }
  return lines;
}

RouteLines::RouteLines(Host& host, BlockServices& blocks, const IRECT& box, int block)
    : BlockControl(host, box, block), mBlocks(blocks) {
  SetDblAsSingleClick(true);
}

// Undoes the placing of the box, which starts at the canvas' left edge plus ColumnOf(mBlock) plus
// kBox.L.
float RouteLines::Left(const IRECT& box) const {
  return box.L - kBox.L - ColumnOf(mBlock);
}

// A zoomed section has the others' lines no more.
bool RouteLines::IsDirty() {
  const BlockRoutings routes = Zoom() == 1 && mBlocks.ShowsRoutes() ? mBlocks.Routes() : BlockRoutings();
  if (routes != mRoutes) {
    mLines = LayOutRoutes(routes, mBlocks);
    // An index into the old list could light a wrong button in the new one.
    mLit = -1;
    Update(mRoutes, routes);
  }
  return Control::IsDirty();
}

// --- The hand

int RouteLines::ButtonAt(const IRECT& box, float x, float y) const {
  constexpr float kNear = 3;
  for (size_t i = 0; i < mLines.size(); ++i) {
    // The reach is 3 wider on each side than the face, 28 by 19. Where two of them overlap, the
    // earlier line wins.
    const IRECT button = IRECT::Around(Left(box) + mLines[i].button, box.T - kBox.T + kButtonY,
                                       kButtonWidth + 2 * kNear, kButtonHeight + 2 * kNear);
    // A button belongs to the column that holds its middle, as in Paint, so a neighbour that knows
    // the same line doesn't answer for it.
    if (mLines[i].button >= 0 && box.Contains(button.MidX(), button.MidY()) && button.Contains(x, y))
      return static_cast<int>(i);
  }
  return -1;
}

void RouteLines::OnMouseDown(float x, float y, const IMouseMod&) {
  const int at = ButtonAt(Box(), Unzoomed(x), Unzoomed(y));
  if (at < 0) return;
  const RouteLine line = mLines[static_cast<size_t>(at)];
  mBlocks.Swap(line.modulator, line.carrier);
}

void RouteLines::OnMouseOver(float x, float y, const IMouseMod& mod) {
  Update(mLit, ButtonAt(Box(), Unzoomed(x), Unzoomed(y)));
  Control::OnMouseOver(x, y, mod);
}

void RouteLines::OnMouseOut() {
  Update(mLit, -1);
  Control::OnMouseOut();
}

std::string RouteLines::HintAt(float x, float y) const {
  const int at = ButtonAt(Box(), Unzoomed(x), Unzoomed(y));
  if (at < 0) return {};
  const RouteLine& line = mLines[static_cast<size_t>(at)];
  return "Swap Carrier/Modulator: Exchange routing & modulation between OSC " +
         std::to_string(line.modulator + 1) + " and OSC " + std::to_string(line.carrier + 1) + ".";
}

// --- Picture

void RouteLines::Paint(IGraphics& g, const IRECT& box) {
  const float left = Left(box), top = box.T - kBox.T;
  for (const RouteLine& line : mLines) {
    const float from = left + line.from, to = left + line.to, y = top + line.y;
    // Cuts the line to this column. If it passes by altogether, first is not below last and
    // nothing is drawn; the neighbours draw the other pieces.
    const float first = std::max(std::min(from, to), box.L), last = std::min(std::max(from, to), box.R);
    if (first < last) g.DrawLine(kLine, first, y, last, y);
    if (from >= box.L && from < box.R) g.DrawLine(kLine, from, top + kMenuEnd, from, y);
    if (to >= box.L && to < box.R) {
      g.DrawLine(kLine, to, top + kMenuEnd, to, y);
      g.FillTriangle(kLine, to - 2.5f, top + kMenuEnd + 3.5f, to + 2.5f, top + kMenuEnd + 3.5f, to,
                     top + kMenuEnd - 0.5f);
    }
  }
  // A second pass, so that no later line runs across a button.
  for (size_t i = 0; i < mLines.size(); ++i) {
    const float x = left + mLines[i].button;
    if (mLines[i].button >= 0 && x >= box.L && x < box.R)
      PaintButton(g, x, top + kButtonY, static_cast<int>(i) == mLit);
  }
}

void RouteLines::PaintButton(IGraphics& g, float x, float y, bool lit) const {
  const IRECT face = IRECT::Around(x, y, kButtonWidth, kButtonHeight);
  g.FillRoundRect({255, 24, 24, 30}, face, 5);
  g.DrawRoundRect(lit ? kLit : IColor{220, 180, 185, 195}, face, 5, lit ? 1.5f : 1);
  const IColor color = lit ? kLit : COLOR_WHITE;
  // way is 1 or -1 and mirrors the arrow about x; its tip lies 6 from the middle.
  const auto arrow = [&](float way, float at) {
    g.DrawLine(color, x - 5.5f * way, at, x + 4.5f * way, at, 1.2f);
    g.FillTriangle(color, x + 2 * way, at - 2.2f, x + 2 * way, at + 2.2f, x + 6 * way, at);
  };
  arrow(1, y - 2.5f);
  arrow(-1, y + 2.5f);
}

}  // namespace blocks
