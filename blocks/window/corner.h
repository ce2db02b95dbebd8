#pragma once

#include "blocks/layout/tags.h"
#include "blocks/window/window_size.h"
#include "controls/control.h"

namespace blocks {

using namespace controls;

// The lower right corner of the window. Dragged, it says how large the window will be, and resizes it in the
// end; a double click brings the size that everything was laid out for.
class CustomCornerResizer final : public Control {
 public:
  static constexpr int kTag = BlockTag::kSize;
  CustomCornerResizer(Host& host, WindowSize& window, const IRECT& box)
      : Control(host, box), mWindow(window) {}

  void OnAttached() override;
  void Paint(IGraphics& g, const IRECT& box) override;
  bool Hits(const IRECT& box, float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { End(); }
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;

 private:
  void End();

  WindowSize& mWindow;
  float mX = 0, mY = 0;  // of the press
};

// Marks the corner of the window that is to come, and tells its size.
class SizeReadout final : public Control {
 public:
  SizeReadout(Host& host, const WindowSize& window, const IRECT& box) : Control(host, box), mWindow(window) {
    SetIgnoreMouse(true);
  }
  bool IsDirty() override;
  void Paint(IGraphics& g, const IRECT& box) override;

 private:
  const WindowSize& mWindow;
  std::string mText;
};

}  // namespace blocks
