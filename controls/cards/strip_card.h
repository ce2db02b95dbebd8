#pragma once

#include "controls/card.h"

namespace controls {

// A band as wide as the window that takes room from the canvas, with its close box at the right.
class StripCard : public Card {
 public:
  using Card::Card;

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void PaintContent(IGraphics& g, const IRECT& box) override;

 protected:
  static constexpr float kCloseWidth = 24, kCloseHeight = 20;
  IRECT CloseBox() const;
  // Its cells, from the left to the right and from the top to the bottom.
  IRECT Cell(int index, int columns, int rows) const;

 private:
  bool mOnClose = false;
};

}  // namespace controls
