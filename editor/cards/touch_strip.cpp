/*
 * Draws and drives a horizontal slider through the functions in mIts. IsDirty fetches label, place
 * and share into mLook, and both Paint and the drag work from that copy.
 */
#include "editor/cards/touch_strip.h"

#include "controls/text.h"
#include "framework/graphics/faces.h"

namespace editor {
namespace {

constexpr float kLabelHeight = 22, kLeastThumb = 20;

}  // namespace

float TouchStrip::ThumbWidth() const {
  return std::max(kLeastThumb, mLook.share * Box().W());
}

bool TouchStrip::IsDirty() {
  Update(mLook, {mIts.label(), mIts.place(), mIts.share ? mIts.share() : 0});
  return Control::IsDirty();
}

void TouchStrip::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (mIts.take) mIts.take();
  OnMouseDrag(x, y, 0, 0, mod);
}

void TouchStrip::OnMouseDrag(float x, float, float, float, const IMouseMod&) {
  const float way = Box().W() - ThumbWidth();
  // Centres the thumb on the finger: in a box 200 wide with a share of 0.2 the thumb is 40 and the
  // way 160, so a finger 100 from the left gives 80 / 160 = 0.5. A thumb that fills the box leaves
  // no way to move.
  if (way > 0) mIts.move(std::clamp((Unzoomed(x) - Box().L - ThumbWidth() / 2) / way, 0.f, 1.f));
}

void TouchStrip::Paint(IGraphics& g, const IRECT& box) {
  DrawFittedText(g, {13, look::kText, kBoldFont}, mLook.label, box.FromTop(kLabelHeight));
  const IRECT track{box.L, box.T + kLabelHeight + 3, box.R, box.B};
  DrawWell(g, track);
  const float left = track.L + (track.W() - ThumbWidth()) * mLook.place;
  DrawFace(g, IRECT{left, track.T, left + ThumbWidth(), track.B}.Inset(2), look::kFace,
           {.hovered = GetMouseIsOver(), .shadow = false});
}

}  // namespace editor
