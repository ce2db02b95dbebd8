#include "controls/frame.h"

#include <algorithm>

#include "controls/text.h"

namespace controls {

float FrameUnit(const IRECT& box) {
  return std::clamp(box.H() / 22, 0.4f, 1.f);
}

void DrawFrame(Painter& g, const IRECT& box, const FrameLook& look) {
  const float unit = FrameUnit(box), radius = 4 * unit, line = look.line * unit;
  if (look.fill.A > kFrameDisabledLook.fill.A) g.DrawShadow(box, radius, 1.5f * unit, 3 * unit);
  g.FillRoundRect({look::Lighter(look.fill, 0.07f), look::Darker(look.fill, 0.07f)}, box.Inset(line / 2),
                  radius - line / 2);
  g.DrawRoundRect(look.border, box, radius, line);
}

IText FrameText(const IRECT& box, IColor color) {
  const float unit = FrameUnit(box);
  return {(box.H() <= 24 * unit + 0.01f ? 11 : 12) * unit, color, kBoldFont};
}

void DrawFrameText(Painter& g, const IRECT& box, std::string_view text, IColor color) {
  DrawFittedText(g, FrameText(box, color), text, box.Inset(4 * FrameUnit(box), 0));
}

void DrawFrameContent(Painter& g, const IRECT& box, DrawIcon icon, std::string_view label,
                      std::string_view shortLabel, IColor color) {
  if (!icon) return DrawFrameText(g, box, label, color);
  const float unit = FrameUnit(box), padding = 4 * unit, gap = 3.5f * unit;
  const float size = std::max(std::min(box.H(), 26 * unit) - 4 * unit, 6 * unit);
  const float room = box.W() - (2 * padding + size + gap);
  const IText style = FrameText(box, color);
  // The first one that needs to shrink only a little.
  const auto fits = [&](std::string_view text, float least) {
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
  const float left = std::max(box.MidX() - (size + gap + width) / 2, box.L + padding);
  icon(g, IRECT::Sized(left, box.MidY() - size / 2, size, size), color);
  DrawFittedText(g, style, text, IRECT::Sized(left + size + gap, box.T, width + 0.5f, box.H()));
}

}  // namespace controls
