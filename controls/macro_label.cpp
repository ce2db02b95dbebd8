/*
 * Draws a macro's name and turns a click into a text entry whose result renames the macro through
 * MacroServices. The name itself lives there; this control keeps a copy to draw.
 */
#include "controls/macro_label.h"

#include "controls/text.h"

namespace controls {

MacroLabelControl::MacroLabelControl(Host& host, MacroServices& macros, const IRECT& box, int macro)
    : Control(host, box), mMacros(macros), mMacro(macro) {
  SetTextEntryLength(60);
}

bool MacroLabelControl::IsDirty() {
  // Fetched at each poll, so a rename made below comes back to the screen by this way.
  Update(mName, mMacros.MacroName(mMacro));
  return Control::IsDirty();
}

void MacroLabelControl::OnMouseDown(float, float, const IMouseMod&) {
  Graphics()->ReleaseMouseCapture();
  Graphics()->CreateTextEntry(*this, {15}, mRECT.Grown(2), mName.c_str());
}

void MacroLabelControl::OnTextEntryCompletion(const char* text, int) {
  // Null leaves the name as it was.
  if (text) mMacros.RenameMacro(mMacro, text);
}

void MacroLabelControl::Paint(IGraphics& g, const IRECT& box) {
  const bool hovered = GetMouseIsOver();
  if (hovered) g.DrawRoundRect(COLOR_WHITE.WithAlpha(50), box);
  const IColor color = hovered ? COLOR_WHITE : IColor{255, 200, 200, 200};
  DrawFittedText(g, {18, color, kBoldFont}, mName, box.Inset(2, 0));
}

}  // namespace controls
