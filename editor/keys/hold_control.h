#pragma once

#include "editor/keys/long_press.h"
#include "editor/keys/pill.h"
#include "editor/services/key_services.h"
#include "editor/services/tags.h"

namespace editor {

// HOLD: a click lets notes sound on after their release. A long press or the right button opens its menu,
// with chords and scales; hold stays as it was.
class HoldControl final : public LongPressControl {
 public:
  static constexpr int kTag = Tag::kHold;

  HoldControl(Host& host, KeyServices& keys, const IRECT& box);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;

 private:
  void OnShortPress(float x, float y) override;
  void FillMenu(IPopupMenu& menu) override;
  bool Blinks() const;  // bright now, while a chord is recorded

  KeyServices& mKeys;
  PlayingMode mMode;  // as drawn
  bool mBright = false;
};

Row HoldPill();

}  // namespace editor
