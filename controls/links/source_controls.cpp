/*
 * Paints the controls from which a source is taken: a pill with a caption, and a macro's button.
 * Both get their "L" from DrawSourceHandle, so it looks the same everywhere. Being in hand goes
 * before the pointer being over the control: the first turns the face white, the second only
 * changes the mix of its colour.
 */
#include "controls/links/source_controls.h"

#include "controls/text.h"
#include "instrument/links/link_names.h"

namespace controls {
namespace {

// Macros are white, grey and brown too: what lies on them must be read on each.
IColor WritingOn(IColor ground) {
  // The weights add up to 1000, so the limit is a brightness of 120 out of 255: a grey of 128
  // gives 128000 and counts as light.
  const int light = 299 * ground.R + 587 * ground.G + 114 * ground.B;
  return light > 120000 ? look::kTextOnFace : COLOR_WHITE;
}

}  // namespace

void DrawSourceHandle(IGraphics& g, const IRECT& box, IColor color, bool lit, bool inHand) {
  const IColor face = inHand ? COLOR_WHITE : lit ? look::Mix(color, COLOR_WHITE, 0.35f) : color;
  g.FillRoundRect(face, box, 3);
  g.DrawRoundRect(look::Mix(color, COLOR_BLACK, 0.35f), box, 3);
  g.DrawText({0.68f * box.H(), WritingOn(face), kBoldFont}, "L", box);
}

void MacroLinkButton::Paint(IGraphics& g, const IRECT& box) {
  DrawSourceHandle(g, box, ColorOf(mSource), GetMouseIsOver(), IsInHand());
}

IRECT PerformanceSourceControl::Handle(const IRECT& box) {
  // A square with 2.5 left above, below and at the right: a box 24 high gives 19.
  const float size = box.H() - 5;
  return IRECT::Sized(box.R - size - 2.5f, box.T + 2.5f, size, size);
}

IRECT PerformanceSourceControl::SourceHandle(const LinkSource& source) const {
  // For any other source the place is empty, which FindSourceHandle passes over.
  return source == mSource ? OnScreen(Handle(Box())) : IRECT{};
}

void PerformanceSourceControl::Paint(IGraphics& g, const IRECT& box) {
  const IColor color = ColorOf(mSource);
  const IColor face =
      IsInHand() ? COLOR_WHITE : look::Mix(look::kPanel, color, GetMouseIsOver() ? 0.55f : 0.35f);
  const IRECT handle = Handle(box);
  g.FillRoundRect(face, box, 3);
  g.DrawRoundRect(look::Mix(look::kPanel, color, 0.8f), box, 3);
  DrawFittedText(g, {12, WritingOn(face), kBoldFont}, mCaption, {box.L + 4, box.T, handle.L - 2, box.B});
  DrawSourceHandle(g, handle, color, GetMouseIsOver(), IsInHand());
}

}  // namespace controls
