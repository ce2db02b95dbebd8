#pragma once

#include "framework/graphics/painter.h"
#include "framework/graphics/popup_menu.h"

namespace iplug::igraphics {

// Room beside the text of every cell.
inline constexpr float kMenuTextPadding = 12;
inline constexpr float kMenuMarkSpace = 20;  // for the tick on the left, and for the arrow on the right

// Which small picture of a wave stands beside the item, 0 to 10, or -1: decided by its tag and its text.
int PopupWaveformPreviewKind(const IPopupMenu::Item* item);

float MenuItemWidth(const Painter& g, const IText& text, const IPopupMenu::Item& item);

// Tick, badge, text, wave and arrow of an item, all in one colour.
void DrawMenuItem(Painter& g, const IText& text, IColor color, const IPopupMenu::Item& item,
                  const IRECT& cell);

}  // namespace iplug::igraphics
