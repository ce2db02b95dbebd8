#pragma once

#include <string>
#include <vector>

#include "controls/control.h"
#include "controls/rings.h"

namespace controls {

// A knob with its caption above, its value below, and a ring for every source that moves its parameter.
class ModulatableKnob final : public Control {
 public:
  static constexpr char kKind = 0;
  bool IsKind(const char* kind) const override { return kind == &kKind || Control::IsKind(kind); }
  // What a knob takes, for a dial of the usual size.
  static constexpr float kWidth = 104, kHeight = 104;

  ModulatableKnob(Host& host, const IRECT& box, int param, std::string caption, IColor color);

  // For what stands at the right end of the strip that shows the value.
  void KeepRoomBesideValue(float width) { mBesideValue = width; }
  void GrowFromMiddle() { mAnchor = 0; }  // the arc of a value that goes both ways

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;  // also while its modulation moves
  bool Hits(const IRECT& box, float x, float y) const override;
  int TakesLink(float, float) const override { return GetParamIdx(); }
  IRECT LinkPlace() const override { return OnScreen(Dial(Box())); }
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  // A macro's knob shows what the macro moves.
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;

 private:
  static bool IsBare(const IRECT& box) { return box.H() < kHeight / 2; }  // room for the dial alone
  static IRECT Dial(const IRECT& box);
  static IRECT ValueBox(const IRECT& box);
  double Quantized(double value) const;
  std::string ValueText() const;
  void ResetOthersAt(float x, float y, const IMouseMod& mod);

  std::string mCaption;
  IColor mColor;
  float mBesideValue = 0;
  float mAnchor = -135;
  std::vector<Ring> mRings;  // as they are drawn
  std::string mText;         // likewise: it may follow a switch beside the knob
  double mTextSince = -1;
  double mDragValue = 0;  // between the steps too
  bool mHeld = false;
  bool mResets = false;  // after a double click, until the release: every knob that is crossed
};

}  // namespace controls
