#pragma once

#include <vector>

#include "controls/knob.h"
#include "framework/graphics/scroll_pane.h"
#include "pedals/pedal_body.h"
#include "pedals/pedal_table.h"

namespace pedals {

// The controls of one pedal, which move together. While it isn't seen, it costs nothing.
class PedalView {
 public:
  PedalView(Host& host, FXOverlay& board, ScrollPane& pane, int slot);

  int Slot() const { return mSlot; }
  // Where it stands, on the ground, and where it has to go.
  IRECT now, target;
  bool IsUnderWay() const { return now != target; }
  void Move(float part);  // of the way

  // In the window; what doesn't meet the area is hidden.
  void Place(const IRECT& box, const IRECT& area);
  void Hide();
  // Its page may have been turned by anybody. Before every frame.
  void Follow();

 private:
  struct Knob {
    const PedalKnob& row;
    ModulatableKnob* control;
  };
  int Page() const;
  double Mix() const;

  const int mSlot;
  FXPedalBody* mBody;
  std::vector<Knob> mKnobs;
  std::vector<Control*> mSends;
  ModulatableKnob* mMix = nullptr;  // among them, where blocks have sends
  double mMixBefore = 0;            // it was pulled
  int mPage = 0;
  IRECT mBox, mArea;  // as it was placed
  bool mShown = false;
};

}  // namespace pedals
