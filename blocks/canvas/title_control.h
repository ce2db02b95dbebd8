#pragma once

#include <string>

#include "controls/control.h"

namespace blocks {

using namespace controls;

// The name of a section. A click zooms the section to the whole canvas, another one leads back. With Alt, a
// pull moves the canvas.
class SectionTitle final : public Control {
 public:
  SectionTitle(Host& host, const IRECT& box, std::string text, int group)
      : Control(host, box), mText(std::move(text)), mGroup(group) {}

  std::string HintAt(float, float) const override {
    return "Zoom: Click to see only this section, as large as it fits. Click again to return.";
  }
  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { mMayPull = false; }

 private:
  std::string mText;
  int mGroup;
  bool mMayPull = false;
};

}  // namespace blocks
