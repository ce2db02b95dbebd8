#pragma once

#include "editor/services/key_services.h"
#include "framework/graphics/popup_menu.h"

// Scales and chords as menus, for whoever offers them.
namespace editor {

void AddChordItems(iplug::igraphics::IPopupMenu& menu, const PlayingMode& mode);
void AddScaleItems(iplug::igraphics::IPopupMenu& menu, const PlayingMode& mode);
// Does what was chosen in either of them. Nothing happens when nothing was.
void ChooseKeyItem(KeyServices& keys, const iplug::igraphics::IPopupMenu* menu);

}  // namespace editor
