#pragma once

#include "controls/host.h"
#include "editor/routing/pedal_places.h"
#include "editor/routing/routing_part.h"
#include "framework/graphics/edit_gesture.h"
#include "pedals/pedal_services.h"

namespace editor {

// The pedals on the routing card: their order, and which way each oscillator takes through them. [UI thread]
class PedalPart final : public RoutingPart {
 public:
  explicit PedalPart(pedals::PedalServices& services) : mServices(services) {}

  const PedalPlaces& Places() const { return mPlaces; }

  const char* Title() const override { return "FX PEDAL ROUTING MATRIX & CHAIN"; }
  Size PlaceAt(float x, float y, float width) override;
  void Paint(IGraphics& g, const IRECT& seen) override;
  void PaintCarried(IGraphics& g, const IRECT& seen) override;
  void Follow() override;

  bool Press(const RoutingPointer& at) override;
  bool DoubleClick(const RoutingPointer& at) override;
  void Pull(const RoutingPointer& at) override;
  void Release(const RoutingPointer& at) override;
  void Cancel() override;
  bool Carries() const override { return mCarried.isMoving; }
  void Hover(float x, float y) override;
  std::string HintAt(float x, float y) const override;
  int ParamAt(float x, float y) const override { return ParamOf(mPlaces.Find(x, y)); }
  void OnMenu(const IPopupMenu::Item* item) override;
  void FoldAll() override { mOpen.reset(); }

 private:
  // A pedal or, without a slot, a whole stage in the hand.
  struct Carried {
    int slot = -1, stage = -1;
    bool isMoving = false;
    float x = 0, y = 0;
    FXPlace target;  // where it would go
  };

  int ParamOf(const PedalTarget& target) const;  // of a fader, -1 for all else
  void Act(const PedalTarget& target);
  std::vector<int> FreePedals() const;  // one of each kind
  void OpenMenu();
  void Aim(float x, float y);
  FXStages AfterDrop(const Carried& carried) const;  // what a release here makes of the chain
  std::string WhatDropDoes() const;

  void PaintGroup(IGraphics& g, const PedalGroup& group, int stage);
  void PaintRow(IGraphics& g, const PedalRow& row);
  void PaintButton(IGraphics& g, const PedalTarget& target, const char* caption, bool on = false);
  void PaintFader(IGraphics& g, const PedalTarget& target, IColor color, bool withLabel);
  void PaintAdd(IGraphics& g);

  pedals::PedalServices& mServices;
  FXStages mStages;  // as they lie on the card
  PedalPlaces mPlaces;
  std::bitset<kFXSlots> mOpen;
  std::vector<double> mShown;  // values that are seen

  PedalTarget mHovered, mHeld;
  double mTurned = 0;     // between the steps too
  double mMixBefore = 0;  // the held one was pulled
  EditGesture mEdit;
  Carried mCarried;
  IPopupMenu mMenu;
};

}  // namespace editor
