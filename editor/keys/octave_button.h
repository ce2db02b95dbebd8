#pragma once

#include "blocks/layout/row.h"
#include "controls/control.h"
#include "editor/services/key_services.h"

namespace editor {

using namespace blocks;

// Beside the piano: moves its keys by an octave, or shows one octave more or less.
class BottomKeyboardOctaveButton final : public Control {
 public:
  enum Mode { kShift, kCount };
  BottomKeyboardOctaveButton(Host& host, KeyServices& keys, const IRECT& box, Mode mode, int direction);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  bool IsKeyboardControl() const override { return true; }  // works while a menu is open

 private:
  bool CanActivate() const;

  KeyServices& mKeys;
  const Mode mMode;
  const int mDirection;
  int mOctaves = 0;  // as drawn
  bool mFlash = false;
};

Row OctaveButton(BottomKeyboardOctaveButton::Mode mode, int direction, int tag);

}  // namespace editor
