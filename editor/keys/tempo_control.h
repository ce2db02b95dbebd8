#pragma once

#include <string>

#include "controls/control.h"
#include "editor/keys/long_press.h"
#include "editor/layout/row.h"
#include "editor/services/key_services.h"
#include "framework/graphics/popup_menu.h"

namespace editor {

// Tempo and meter. Taps set the tempo; a long press or the right button offers to type either of them.
class TempoCombinedControl final : public Control {
 public:
  static constexpr int kTag = 16;

  TempoCombinedControl(Host& host, KeyServices& keys, const IRECT& box);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;
  void OnTextEntryCompletion(const char* text, int valIdx) override;

 private:
  enum Choice { kTempo, kMeter };
  std::string Shown() const;
  void OpenMenu();
  void Flash();

  KeyServices& mKeys;
  IPopupMenu mMenu;
  LongPress mPress;
  std::string mShown;
  float mFlash = 0;  // 1 at the tap, then fading
};

// A row for it, in whatever panel has room.
Row Tempo(const IRECT& box);

}  // namespace editor
