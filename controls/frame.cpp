/*
 * Draws small framed buttons whose measures are multiples of FrameUnit, so they keep their
 * proportions as the height changes. DrawFrame paints the body and its line. DrawFrameContent
 * fills it with an icon and a label, with the icon alone, or, if no icon is given, through
 * DrawFrameText with writing only.
 */
#include "controls/frame.h"

#include <algorithm>

#include "controls/text.h"

namespace controls {

float FrameUnit(const IGraphics& g, const IRECT& box) {
  // A height of 22 gives 1. Taller boxes get more only where the drawing is scaled down: 44 gives
  // 2 at a draw scale of 0.5, but 1 at a draw scale of 1.
  return std::clamp(box.H() / 22, 0.4f, std::max(1.f, 1 / g.DrawScale()));
}

void DrawFrame(IGraphics& g, const IRECT& box, const FrameLook& look) {
  const float unit = FrameUnit(g, box), radius = 4 * unit, line = look.line * unit;
  // Only fills more opaque than the disabled look's 140 cast a shadow.
  if (look.fill.A > kFrameDisabledLook.fill.A) g.DrawShadow(box, radius, 1.5f * unit, 3 * unit);
  g.FillRoundRect({look::Lighter(look.fill, 0.07f), look::Darker(look.fill, 0.07f)}, box.Inset(line / 2),
                  radius - line / 2);
  g.DrawRoundRect(look.border, box, radius, line);
}

IRECT FrameIconBox(const IGraphics& g, const IRECT& box) {
  const float unit = FrameUnit(g, box);
  // A box of 40 by 22 has unit 1 and gives min(30, 22) - 4 = 18.
  const float side = std::min(std::min(box.W(), 30 * unit), std::min(box.H(), 26 * unit)) - 4 * unit;
  return IRECT::Around(box.MidX(), box.MidY(), std::max(side, 1.f), std::max(side, 1.f));
}

IText FrameText(const IGraphics& g, const IRECT& box, IColor color) {
  const float unit = FrameUnit(g, box);
  // Heights over 24 units occur only where FrameUnit has reached its upper limit: 30 high with
  // unit 1 gets size 12. The 0.01 absorbs rounding.
  return {(box.H() <= 24 * unit + 0.01f ? 11 : 12) * unit, color, kBoldFont};
}

void DrawFrameText(IGraphics& g, const IRECT& box, std::string_view text, IColor color) {
  const IText style = FrameText(g, box, color);
  const float unit = FrameUnit(g, box);
  const IRECT room = box.Inset(4 * unit, 0);
  // Rather close to the frame than cut.
  const IText small = style.WithSize(LeastText(g));
  // In a box 60 wide with unit 1 the room is 52. Writing that is 54 wide at the least size may use
  // the padding; at 57 it goes to DrawFittedText.
  if (const float width = g.TextWidth(small, text); width > room.W() && width <= room.W() + 4 * unit)
    return g.DrawText(small, text, box);
  DrawFittedText(g, style, text, room);
}

void DrawFrameContent(IGraphics& g, const IRECT& box, DrawIcon icon, std::string_view label,
                      std::string_view shortLabel, IColor color) {
  const float unit = FrameUnit(g, box), padding = 4 * unit, gap = 3.5f * unit;
  if (!icon) {
    const IText least = FrameText(g, box, color).WithSize(LeastText(g));
    // The same limit as in DrawFrameText: the short label steps in only when the long one wouldn't
    // fit even with part of the padding.
    const bool isCut = !shortLabel.empty() && g.TextWidth(least, label) > box.W() - padding;
    return DrawFrameText(g, box, isCut ? shortLabel : label, color);
  }
  const float size = std::max(std::min(box.H(), 26 * unit) - 4 * unit, 6 * unit);
  const float room = box.W() - (2 * padding + size + gap);
  const IText style = FrameText(g, box, color);
  // The first one that needs to shrink only a little.
  const auto fits = [&](std::string_view text, float least) {
    // `least` is how far the writing may shrink. With a room of 40, a label 60 wide and a short
    // one 44 wide, the short one is taken, as 0.85 * 44 = 37.4 fits.
    return !text.empty() && room >= 8 * unit && room >= least * g.TextWidth(style, text);
  };
  const std::string_view text = fits(label, 1)            ? label
                                : fits(shortLabel, 0.85f) ? shortLabel
                                : fits(label, 0.85f)      ? label
                                : fits(shortLabel, 0.7f)  ? shortLabel
                                                          : "";
  if (text.empty()) {
    const float side = std::max(std::min(box.W() - 4 * unit, size), 1.f);
    return icon(g, IRECT::Around(box.MidX(), box.MidY(), side, side), color);
  }
  const float width = std::min(g.TextWidth(style, text), room);
  // Icon and writing are centred together, but keep the padding at the left.
  const float left = std::max(box.MidX() - (size + gap + width) / 2, box.L + padding);
  icon(g, IRECT::Sized(left, box.MidY() - size / 2, size, size), color);
  DrawFittedText(g, style, text, IRECT::Sized(left + size + gap, box.T, width + 0.5f, box.H()));
}

}  // namespace controls
