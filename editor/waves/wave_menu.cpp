/*
 * Offers the waves of a parameter as a popup menu and sets the one that is picked. A press fills
 * mMenu from the parameter's texts and opens it, and the choice comes back in
 * OnPopupMenuSelection, where the item's tag is turned into a normalized value.
 */
#include "editor/waves/wave_menu.h"

#include "framework/graphics/faces.h"
#include "framework/plugin/param.h"
#include "instrument/synth/wave_generator.h"

namespace editor {

WaveformMenu::WaveformMenu(Host& host, const IRECT& box, int param) : Control(host, box, param) {
  // The second press of a quick pair counts as a click of its own.
  SetDblAsSingleClick(true);
}

void WaveformMenu::Paint(IGraphics& g, const IRECT& box) {
  if (GetMouseIsOver()) g.DrawRoundRect(look::kAccent, box, look::kCorner, 1.5f);
  const float x = box.R - 11, y = box.B - 8;
  g.FillTriangle(GetMouseIsOver() ? look::kText : look::kTextQuiet, x - 4, y - 2.5f, x + 4, y - 2.5f, x,
                 y + 2);
}

// The tag of a wave is its value.
void WaveformMenu::OnMouseDown(float, float, const IMouseMod&) {
  const IParam* param = GetParam();
  if (!param) return;
  mMenu.Clear();
  for (int wave = 0; wave < param->TextCount(); ++wave) {
    // The gap this leaves makes positions in the menu differ from values, which is why each item
    // carries its value as a tag.
    if (static_cast<Wave>(wave) == Wave::kRandomSquare) continue;  // only LFOs play it
    mMenu.AddItem(param->GetText(wave), wave,
                  wave == param->Int() ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
  }
  Graphics()->CreatePopupMenu(*this, mMenu, mRECT);
}

void WaveformMenu::OnPopupMenuSelection(IPopupMenu* menu, int) {
  // No menu or no chosen item means that nothing was picked, and the value stays.
  const IPopupMenu::Item* item = menu ? menu->GetChosenItem() : nullptr;
  if (item) SetValueFromUserInput(GetParam()->ToNormalized(item->GetTag()));
}

}  // namespace editor
