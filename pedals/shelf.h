#pragma once

#include <vector>

#include "controls/control.h"
#include "framework/graphics/scroll_view.h"

namespace pedals {

using namespace controls;

class FXOverlay;

// The pedals that aren't used, one of each kind, with their upper ends in sight. From here they are carried
// into the chain; let go over it, a pedal leaves the chain.
class FXShelf final : public Control {
 public:
  FXShelf(Host& host, FXOverlay& board) : Control(host, {}), mBoard(board) { SetDblAsSingleClick(true); }

  void Offer(std::vector<int> slots);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool Hits(const IRECT& box, float x, float y) const override;
  bool IsDirty() override;
  void OnResize() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  bool OnTwoFingers(float dX, float dY) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  std::string HintAt(float x, float y) const override;

 private:
  IRECT Strip(const IRECT& box) const;  // without the room for a pedal that comes up
  IRECT PedalBox(size_t place) const;
  int SlotAt(float x, float y) const;  // -1: none
  void Glide();

  FXOverlay& mBoard;
  ScrollView mScroll;
  std::vector<int> mSlots;
  int mPressed = -1, mRaised = -1;
  int mCarried = -1;  // as it is drawn
};

}  // namespace pedals
