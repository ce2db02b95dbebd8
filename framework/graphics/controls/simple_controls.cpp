/*
 * Shows a parameter's value as text and lets the user change it, from a menu if the parameter has
 * at least two texts, else by typing. Drawing and typing share ValueText.
 */
#include "framework/graphics/controls/simple_controls.h"

namespace iplug::igraphics {

std::string ICaptionControl::ValueText() const {
  const IParam* param = GetParam();
  if (!param) return {};
  std::string text = param->DisplayText(param->FromNormalized(GetValue()));
  if (mShowUnit && *param->GetLabel()) text = text + " " + param->GetLabel();
  return text;
}

void ICaptionControl::OnMouseDown(float, float, const IMouseMod&) {
  const IParam* param = GetParam();
  if (!param) return;
  if (param->TextCount() < 2) return Graphics()->CreateTextEntry(*this, mText, mRECT, ValueText().c_str());
  mMenu.Clear();
  for (int i = 0; i < param->TextCount(); ++i) mMenu.AddItem(param->GetText(i));
  // Menu entries count from 0, values from the minimum: with a minimum of 1, the value 3 checks
  // entry 2.
  mMenu.CheckItemAlone(param->Int() - static_cast<int>(param->GetMin()));
  Graphics()->CreatePopupMenu(*this, mMenu, mRECT);
}

void ICaptionControl::Draw(IGraphics& g) {
  g.FillRect(mBackground, mRECT);
  const IParam* param = GetParam();
  if (!param) return;
  IRECT room = mRECT;
  if (param->TextCount() > 1) {
    const float x = mRECT.R - 10, y = mRECT.MidY();
    g.FillTriangle(mText.color, x - 4, y - 2, x + 4, y - 2, x, y + 3);
    // The arrow reaches from R - 14 to R - 6, so the text ends where it begins.
    room.R -= 14;
  }
  g.DrawText(mText, ValueText(), room);
}

}  // namespace iplug::igraphics
