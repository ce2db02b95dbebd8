#pragma once

#include <functional>

#include "controls/card_stack.h"
#include "controls/frame.h"

namespace controls {

// What a framed button shows now. The texts live as long as the program.
struct ButtonFace {
  const char* label = "";
  const char* shortLabel = "";
  DrawIcon icon = nullptr;
  FrameLooks looks = kFrame;
  bool canPress = true;  // nobody presses what can do nothing now

  bool operator==(const ButtonFace&) const = default;
};

// What a hand does with it.
struct ButtonLight {
  bool isLit = false, isHeld = false;

  IColor On(IColor face) const { return isHeld ? look::Darker(face, 0.3f) : face; }  // what is held darkens
};
FrameLook LookOf(const ButtonFace& face, ButtonLight light);
void DrawButton(IGraphics& g, const IRECT& box, const ButtonFace& face, ButtonLight light);

// The face of a button that opens a card: lit while the card is open, and dark while there is none.
ButtonFace CardFace(const CardStack& cards, CardId card, ButtonFace face);

// A framed button that does something. Its face is asked for before every frame, so it follows by itself
// whatever it tells of.
class FramedButton : public Control {
 public:
  FramedButton(Host& host, const IRECT& box) : Control(host, box) { SetDblAsSingleClick(true); }

  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) final;
  void OnMouseUp(float x, float y, const IMouseMod& mod) final;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) final;
  bool IsDirty() override;

 protected:
  virtual ButtonFace Face() const = 0;
  virtual void Press(const IMouseMod& mod) = 0;

  FrameLook Look() const { return LookOf(mFace, Light()); }  // now

 private:
  void Follow();
  ButtonLight Light() const { return {GetMouseIsOver(), mHeld}; }

  ButtonFace mFace;
  bool mHeld = false;
};

// One that needs nothing else.
class ActionButton final : public FramedButton {
 public:
  ActionButton(Host& host, const IRECT& box, std::function<ButtonFace()> face,
               std::function<void(const IMouseMod& mod)> press)
      : FramedButton(host, box), mAsk(std::move(face)), mPress(std::move(press)) {}
  // One that always says the same.
  ActionButton(Host& host, const IRECT& box, const char* caption, std::function<void()> press,
               std::function<bool()> canPress = nullptr);

  // For one that opens what holds these parameters: links to them end here while they are hidden.
  ActionButton* LeadTo(bool (*holds)(int param)) {
    mHolds = holds;
    return this;
  }
  IRECT LeadsTo(int param) const override { return mHolds && mHolds(param) ? mRECT : IRECT{}; }

 private:
  ButtonFace Face() const override { return mAsk(); }
  void Press(const IMouseMod& mod) override { mPress(mod); }

  std::function<ButtonFace()> mAsk;
  std::function<void(const IMouseMod& mod)> mPress;
  bool (*mHolds)(int param) = nullptr;
};

}  // namespace controls
