#include "controls/button.h"

#include "controls/text.h"
#include "framework/graphics/faces.h"

namespace controls {

ActionButton::ActionButton(Host& host, const IRECT& box, std::string caption, std::function<void()> press,
                           std::function<bool()> canPress)
    : Control(host, box),
      mCaption(std::move(caption)),
      mPress(std::move(press)),
      mCanPress(std::move(canPress)) {
  SetDblAsSingleClick(true);
}

bool ActionButton::IsDirty() {
  if (mCanPress && mCanPress() == IsDisabled()) SetDisabled(!IsDisabled());
  return Control::IsDirty();
}

void ActionButton::OnMouseDown(float, float, const IMouseMod&) {
  mHeld = true;
  SetDirty(false);
  mPress();
}

void ActionButton::OnMouseUp(float, float, const IMouseMod&) {
  mHeld = false;
  SetDirty(false);
}

void ActionButton::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  OnMouseUp(x, y, mod);
}

void ActionButton::Paint(IGraphics& g, const IRECT& box) {
  DrawFace(g, box.Inset(1), look::kFaceQuiet,
           {.hovered = GetMouseIsOver(), .pressed = mHeld, .disabled = IsDisabled()});
  const IText text{13, TextOnFace(look::kFaceQuiet, look::kText, IsDisabled()), kBoldFont};
  DrawFittedText(g, text, mCaption, box.Inset(4, 0));
}

}  // namespace controls
