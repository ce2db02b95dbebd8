#pragma once

#include "controls/control.h"
#include "controls/preset_menu.h"

namespace controls {

// Of a name while it is typed.
inline IText PresetNameText(const IRECT& field) {
  return {std::min(16.f, 0.7f * field.H()), look::kText, kRegularFont, EAlign::Near};
}

// The name of the preset that plays, and of the folder that it lies in. A click opens the browser, a quick
// second one renames the preset in place, and a swipe steps to the next or previous one.
class PresetDisplay final : public Control {
 public:
  static constexpr char kKind = 0;
  bool IsKind(const char* kind) const override { return kind == &kKind || Control::IsKind(kind); }

  PresetDisplay(Host& host, PresetHost& presets, const IRECT& box);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;
  void OnTextEntryCompletion(const char* text, int valIdx) override;

 private:
  void OpenMenu();
  void Rename();
  void PaintName(IGraphics& g, const IRECT& box, float size) const;

  PresetHost& mPresets;
  PresetMenu mMenu;
  PresetHost::Title mTitle;  // as it is drawn
  std::string mMark;
  int mArrivals = 0;        // the last ones that were told
  bool mTransfers = false;  // the folder's name makes room for how far it is
  double mOpenedAt = -1;
  float mPressX = 0, mPressY = 0;
  bool mHeld = false;
};

}  // namespace controls
