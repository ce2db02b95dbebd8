#pragma once

#include <functional>
#include <string>

#include "controls/control.h"

namespace editor {

using namespace controls;

// A slider for a finger, with what it says above it.
class TouchStrip final : public Control {
 public:
  struct Its {
    std::function<std::string()> label;
    std::function<float()> place;  // of the thumb, 0 to 1
    std::function<void(float place)> move;
    std::function<void()> take = nullptr;    // a finger takes hold
    std::function<float()> share = nullptr;  // of the strip that the thumb covers
  };
  TouchStrip(Host& host, Its its) : Control(host, {}), mIts(std::move(its)) { SetDblAsSingleClick(true); }

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;

 private:
  struct Look {
    std::string label;
    float place = 0, share = 0;
    bool operator==(const Look&) const = default;
  };
  float ThumbWidth() const;

  const Its mIts;
  Look mLook;  // as drawn
};

}  // namespace editor
