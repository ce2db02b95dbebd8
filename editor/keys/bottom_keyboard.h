#pragma once

#include <map>

#include "editor/services/key_services.h"
#include "framework/graphics/controls/keyboard_control.h"

namespace editor {

// The piano at the lower edge. The deeper a key is pressed, the louder it sounds; every finger plays its own
// note, and keys light up whoever plays them.
class BottomKeyboard final : public iplug::igraphics::IVKeyboardControl {
 public:
  BottomKeyboard(KeyServices& keys, const iplug::igraphics::IRECT& box);

  void OnMouseDown(float x, float y, const iplug::igraphics::IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const iplug::igraphics::IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const iplug::igraphics::IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const iplug::igraphics::IMouseMod& mod) override;
  void ResetPressedKeys() override;
  bool IsDirty() override;

 private:
  struct Finger {
    int note = -1;  // -1: beside the keys
    int velocity = 127;
  };
  void Move(Finger& finger, int note);
  bool IsHeld(int note) const;
  int VelocityAt(int note, float y) const;

  KeyServices& mKeys;
  std::map<uint64_t, Finger> mFingers;
};

}  // namespace editor
