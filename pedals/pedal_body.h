#pragma once

#include <string>

#include "controls/control.h"

namespace pedals {

using namespace controls;

class FXOverlay;

// The case of a pedal: its title, by which it is carried, and the badges on it. Its knobs and sends are
// controls of their own in front of it.
class FXPedalBody final : public Control {
 public:
  FXPedalBody(Host& host, FXOverlay& board, int slot);

  int Slot() const { return mSlot; }
  bool IsOnBadge(float x, float y) const;  // "ALL" or "SUM"

  static constexpr float kTitle = 25;  // its height
  // Where the sends begin, below the row of their badges. Volume pedals have nothing else.
  static IRECT SendsBox(const IRECT& pedal, bool isVolume);
  // The case without badges, for pedals that lie on the shelf or in the hand. One with less weight is seen
  // through.
  static void PaintCase(IGraphics& g, const IRECT& box, int slot, float weight);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool Hits(const IRECT& box, float x, float y) const override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  std::string HintAt(float x, float y) const override;

 private:
  enum class Spot { kNone, kTitle, kRemove, kPage, kAll, kSum };
  struct State {  // as it is drawn
    bool carried = false, advanced = false, all = false, sum = false;
    Spot lit = Spot::kNone;
    bool operator==(const State&) const = default;
  };

  IRECT BoxOf(Spot spot, const IRECT& box) const;
  Spot SpotAt(const IRECT& box, float x, float y) const;
  void Press(Spot spot);
  void PaintBadge(IGraphics& g, const IRECT& box, Spot spot, bool on) const;

  FXOverlay& mBoard;
  const int mSlot;
  State mState;
  Spot mHovered = Spot::kNone;
};

}  // namespace pedals
