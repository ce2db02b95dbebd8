/*
 * Two controls for parameters with few values: a button that stands for one of them, and a field
 * that opens a menu of all. The button sends its value through Change, so an edit can reach all
 * blocks. The menu is filled anew at each press from the parameter's own texts.
 */
#include "controls/choice.h"

#include <cmath>

#include "controls/text.h"
#include "framework/graphics/faces.h"
#include "framework/plugin/param.h"

namespace controls {

ChoiceButton::ChoiceButton(Host& host, const IRECT& box, int param, int choice, std::string caption)
    : Control(host, box, param), mChoice(choice), mCaption(std::move(caption)) {
  SetDblAsSingleClick(true);
}

double ChoiceButton::Normalized() const {
  const IParam* param = GetParam();
  // mChoice counts from the parameter's minimum: with a minimum of 1, choice 2 is the value 3,
  // which is then normalized.
  return param ? param->ToNormalized(param->GetMin() + mChoice) : 0;
}

void ChoiceButton::OnMouseDown(float, float, const IMouseMod& mod) {
  Change(Normalized(), mod);
}

void ChoiceButton::Paint(IGraphics& g, const IRECT& box) {
  // Both are computed as floating point numbers, so they are compared with a tolerance.
  const bool chosen = std::fabs(GetValue() - Normalized()) < 1e-6;
  const IColor color = chosen ? look::kFaceOn : look::kFace;
  DrawFace(g, box.Inset(1), color, {.hovered = GetMouseIsOver(), .disabled = IsDisabled()});
  const IText text{13, TextOnFace(color, COLOR_BLACK, IsDisabled()), kBoldFont};
  DrawFittedText(g, text, mCaption, box.Inset(4, 0));
}

ChoiceMenu::ChoiceMenu(Host& host, const IRECT& box, int param) : Control(host, box, param) {
  SetDblAsSingleClick(true);
}

void ChoiceMenu::OnMouseDown(float, float, const IMouseMod&) {
  const IParam* param = GetParam();
  if (!param) return;
  mMenu.Clear();
  for (int i = 0; i < param->TextCount(); ++i) mMenu.AddItem(param->GetText(i));
  // Items count from 0, values from the minimum: a value of 3 with a minimum of 1 checks item 2.
  mMenu.CheckItemAlone(param->Int() - static_cast<int>(param->GetMin()));
  Graphics()->CreatePopupMenu(*this, mMenu, mRECT);
}

void ChoiceMenu::Paint(IGraphics& g, const IRECT& box) {
  DrawWell(g, box);
  if (GetMouseIsOver()) g.FillRoundRect(look::kHover, box);
  const float x = box.R - 12, y = box.MidY();
  g.FillTriangle(look::kText, x - 4, y - 2, x + 4, y - 2, x, y + 3);
  // The writing ends 20 before the right edge, which leaves 4 free before the arrow.
  if (const IParam* param = GetParam())
    DrawFittedText(g, {14}, param->DisplayText(), {box.L + 6, box.T, box.R - 20, box.B});
}

}  // namespace controls
