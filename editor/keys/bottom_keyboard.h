#pragma once

#include <map>
#include <string>

#include "controls/host.h"
#include "editor/services/key_services.h"
#include "framework/graphics/controls/keyboard_control.h"

namespace editor {

using namespace controls;

// The piano at the lower edge. The deeper a key is pressed, the louder it sounds; every finger plays its own
// note, and keys light up whoever plays them.
class BottomKeyboard final : public IVKeyboardControl {
 public:
  static constexpr int kTag = 1;

  BottomKeyboard(Host& host, KeyServices& keys, const IRECT& box);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnMouseOver(float, float, const IMouseMod&) override {}  // nothing changes, so nothing is redrawn
  void OnMouseOut() override {}
  bool IsHit(float x, float y) const override;
  bool IsPlayableKeyboardHit(float x, float y) const override { return !IsHidden() && KeyAt(x, y) >= 0; }
  void ResetPressedKeys() override;
  bool IsDirty() override;
  void Draw(IGraphics& g) override;

 protected:
  IColor ColorOf(int note) const override;

 private:
  struct Finger {
    int note = -1;  // -1: beside the keys
    int velocity = 127;
  };
  int KeyAt(float x, float y) const;
  void Move(Finger& finger, int key);
  int VelocityAt(int key, float y) const;
  const KeyLook& LookOf(int note) const { return mLooks[static_cast<size_t>(note)]; }
  int LetterOf(int note) const;  // the computer's key that plays it, -1: none

  Host& mHost;
  KeyServices& mKeys;
  std::map<uint64_t, Finger> mFingers;
  KeyRange mRange;                                              // as drawn
  std::array<std::string, KeyRange::kLetterSpan + 1> mLetters;  // as they are printed on the keys
  std::array<KeyLook, 128> mLooks{};                            // likewise
};

}  // namespace editor
