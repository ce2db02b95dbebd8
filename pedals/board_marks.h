#pragma once

#include <functional>

#include "controls/control.h"

namespace pedals {

using namespace controls;

// Something small that lies over the pedals: a thumb, the bar where a pedal would go, the pedal in the hand.
// The board places it.
class BoardMark final : public Control {
 public:
  using PaintMark = std::function<void(IGraphics& g, const IRECT& box, bool lit)>;
  using Press = std::function<void(float x, float y)>;

  BoardMark(Host& host, PaintMark paint, Press press = nullptr);
  void Show(const IRECT& box);  // an empty one hides it

  void Paint(IGraphics& g, const IRECT& box) override { mPaint(g, box, GetMouseIsOver()); }
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 private:
  PaintMark mPaint;
  Press mPress;
};

void PaintThumb(IGraphics& g, const IRECT& box, bool lit);
void PaintDropBar(IGraphics& g, const IRECT& box, bool lit);
void PaintWhereFrom(IGraphics& g, const IRECT& box, bool lit);  // of an empty board
void PaintCloseBox(IGraphics& g, const IRECT& box, bool lit);

}  // namespace pedals
