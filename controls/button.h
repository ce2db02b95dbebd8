#pragma once

#include <functional>

#include "controls/control.h"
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

// A framed button that does something. Its face is asked for before every frame, so it follows by itself
// whatever it tells of.
class ActionButton final : public Control {
 public:
  using Press = std::function<void(const IMouseMod& mod)>;
  ActionButton(Host& host, const IRECT& box, std::function<ButtonFace()> face, Press press);
  // One that always says the same.
  ActionButton(Host& host, const IRECT& box, const char* caption, std::function<void()> press,
               std::function<bool()> canPress = nullptr);

  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  bool IsDirty() override;

 private:
  void Follow();

  std::function<ButtonFace()> mAsk;
  Press mPress;
  ButtonFace mFace;
  bool mHeld = false;
};

}  // namespace controls
