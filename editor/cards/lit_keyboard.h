#pragma once

#include "controls/host.h"
#include "editor/cards/key_fingers.h"
#include "framework/graphics/controls/keyboard_control.h"

namespace editor {

using namespace controls;

// A piano that is played with the mouse and with fingers. Its keys light up whoever plays them; they show the
// scale, the chords, and the letters of the computer's keys.
class LitKeyboard : public IVKeyboardControl {
 public:
  // How deep a key has to be pressed to be as loud as can be, as a part of the keyboard's height; and for how
  // many seconds a lifted key sounds on.
  struct Feel {
    float white = 0.82f, black = 0.6f;
    double late = 0;
  };
  LitKeyboard(KeyServices& keys, const IRECT& box, int low, int high, const Feel& feel);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseOver(float, float, const IMouseMod&) override {}  // nothing changes, so nothing is redrawn
  void OnMouseOut() override {}
  bool IsPlayableKeyboardHit(float x, float y) const override { return !IsHidden() && KeyAt(x, y) >= 0; }
  void ResetPressedKeys() override { mFingers.LiftAll(); }
  bool IsDirty() override;
  void Draw(IGraphics& g) override;

 protected:
  IColor ColorOf(int note) const override;
  int KeyAt(float x, float y) const;  // a finger a little beside the keys means the nearest

  KeyServices& mKeys;

 private:
  int VelocityAt(int key, float y) const;
  const KeyLook& LookOf(int note) const { return mLooks[static_cast<size_t>(note)]; }
  int LetterOf(int note) const;  // the computer's key that plays it, -1: none

  const Feel mFeel;
  KeyFingers mFingers;
  int mLetters;                                                 // as drawn
  std::array<std::string, KeyRange::kLetterSpan + 1> mPrinted;  // on those keys
  std::array<KeyLook, 128> mLooks{};                            // likewise
};

}  // namespace editor
