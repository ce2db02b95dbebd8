#pragma once

#include "controls/control.h"

namespace pedals {

using namespace controls;

class FXOverlay;

// How much of a block goes into a pedal. A click switches it, a pull turns it; volume pedals have faders,
// which only pulls move.
class FXRoutingMatrixSlot final : public Control {
 public:
  FXRoutingMatrixSlot(Host& host, FXOverlay& board, int slot, int block);

  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  std::string HintAt(float x, float y) const override;

 private:
  FXOverlay& mBoard;
  const int mSlot, mBlock;
  const bool mIsFader;
  double mPulled = 0;   // between the steps too
  bool mWasOn = false;  // when it was pressed
  double mMix = 0;      // of the pedal then
};

}  // namespace pedals
