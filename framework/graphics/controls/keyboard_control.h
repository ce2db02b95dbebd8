#pragma once

#include <vector>

#include "framework/graphics/control.h"
#include "framework/graphics/graphics.h"

namespace iplug::igraphics {

struct KeyboardColors {
  IColor white = look::kWhiteKey;
  IColor black = look::kBlackKey;
  IColor pressed = look::kKeyPressed;
  IColor frame = look::kStrip;
};

// A piano that shows which keys are held. Who plays it, and how, is the subclass's business.
class IVKeyboardControl : public IControl {
 public:
  explicit IVKeyboardControl(const IRECT& bounds, int low = 0, int high = 127, bool roundedKeys = false,
                             const KeyboardColors& colors = {});

  static constexpr float kBlackWidthRatio = 0.6f, kBlackHeightRatio = 0.6f;
  static constexpr bool IsBlack(int note) { return (0x54A >> (note % 12)) & 1; }

  int GetMinNote() const { return mLow; }
  int GetMaxNote() const { return mHigh; }
  void SetNoteRange(int low, int high);  // every key is dark afterwards
  bool IsKeyPressed(int note) const { return HasKey(note) && mPressed[static_cast<size_t>(note - mLow)]; }
  void SetKeyPressed(int note, bool pressed);
  float GetWhiteKeyWidth() const { return mWhiteWidth; }
  float GetKeyLeft(int note) const {
    return HasKey(note) ? mLeft[static_cast<size_t>(note - mLow)] : mRECT.L;
  }
  IRECT GetKeyRECT(int note) const;
  int NoteAt(float x, float y) const;  // -1: none

  void OnResize() override { PlaceKeys(); }
  void Draw(IGraphics& g) override;
  void ResetPressedKeys() override;
  bool IsKeyboardControl() const override { return true; }
  bool IsPlayableKeyboardHit(float x, float y) const override { return !IsHidden() && NoteAt(x, y) >= 0; }

 protected:
  bool HasKey(int note) const { return note >= mLow && note <= mHigh; }
  virtual IColor ColorOf(int note) const;  // of a key's face

 private:
  void PlaceKeys();

  int mLow, mHigh;
  bool mRoundedKeys;
  KeyboardColors mColors;
  std::vector<uint8_t> mPressed;
  std::vector<float> mLeft;
  float mWhiteWidth = 0;
};

// The pitch or the modulation wheel: dragged up and down, and moved by the hardware's own.
class IWheelControl : public IControl {
 public:
  // Controller 0 bends the pitch. Without a finger on it, the wheel follows where all hands have left it.
  explicit IWheelControl(const IRECT& bounds, int controller = 0, std::function<double()> position = nullptr);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  bool IsDirty() override;
  void Draw(IGraphics& g) override;
  bool IsKeyboardControl() const override { return true; }

 protected:
  // 0 to 1. A finger that was taken off, as by a card that closed, no longer turns it, wherever it still
  // goes.
  void Turn(double value);

 private:
  bool Bends() const { return mController == 0; }

  int mController;
  std::function<double()> mPosition;
  double mSeen;  // of it
  bool mHeld = false;
};

}  // namespace iplug::igraphics
