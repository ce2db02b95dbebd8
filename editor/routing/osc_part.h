#pragma once

#include "blocks/blend/blend_menu.h"
#include "blocks/services/services.h"
#include "editor/routing/osc_places.h"
#include "editor/routing/routing_part.h"
#include "framework/graphics/edit_gesture.h"

namespace editor {

// The oscillators on the routing card: who shapes whom. A block that is dragged onto another one begins to
// feed it. [UI thread]
class OscPart final : public RoutingPart {
 public:
  explicit OscPart(const blocks::Services& services);

  const OscPlaces& Places() const { return mPlaces; }

  const char* Title() const override { return "OSC ROUTING & MODULATION CHAINS"; }
  Size PlaceAt(float x, float y, float width) override;
  void Paint(IGraphics& g, const IRECT& seen) override;
  void PaintCarried(IGraphics& g, const IRECT& seen) override;
  void Open(int block) override;
  IRECT BoxOf(int block) const override;
  void Follow() override;

  bool Press(const RoutingPointer& at) override;
  bool DoubleClick(const RoutingPointer& at) override;
  void Pull(const RoutingPointer& at) override;
  void Release(const RoutingPointer& at) override;
  void Cancel() override;
  bool Carries() const override { return mCarried.isMoving; }
  void Hover(float x, float y) override;
  std::string HintAt(float x, float y) const override;
  int ParamAt(float x, float y) const override;
  void OnMenuPreview(const IPopupMenu::Item& item) override;
  void OnMenuCancel() override;
  void OnMenu(const IPopupMenu::Item* item) override;
  void FoldAll() override { mOpen = 0; }

 private:
  // A block in the hand, and what its release would do here.
  struct Carried {
    int block = -1, parent = -1;
    bool isMoving = false;
    float x = 0, y = 0;
    bool isHome = false;
    int target = -1;  // the block below the pointer
    bool onLeft = false;
    RouteDrop drop = RouteDrop::kNothing;
  };
  enum Role { kSingle, kCarrier, kModulator };

  const OscCard& CardOf(const OscTarget& target) const {
    return mPlaces.cards[static_cast<size_t>(target.card)];
  }
  Role RoleOf(int block) const;
  IParam& Param(int block, int param) const;
  int ParamOf(const OscTarget& target) const;  // the block's own number; -1: none
  void Send(int block, int param, double normalized, const IMouseMod& mod = {});
  void TakeRoutes(int source, const BlockRoutings& routes, const IRECT& from);
  void Aim(float x, float y);
  void Drop();
  void Toggle(const OscTarget& target, const IMouseMod& mod);
  void OpenWaves(const OscTarget& target);
  void SendWave(const IPopupMenu::Item& item);
  std::string WhatDropDoes() const;

  void PaintCard(IGraphics& g, const OscCard& card);
  void PaintHeader(IGraphics& g, const OscCard& card);
  void PaintSummary(IGraphics& g, const OscCard& card);
  void PaintRows(IGraphics& g, const OscCard& card);
  void PaintDropZones(IGraphics& g, const OscCard& card);

  const blocks::Services& mServices;
  controls::Host& mHost;
  BlockRoutings mRoutes;  // as they lie on the card
  OscPlaces mPlaces;
  uint32_t mOpen = 0;          // a bit for each unfolded block
  std::vector<double> mShown;  // values that are seen

  // A fader that is being pulled.
  struct Turned {
    int block = -1, param = -1;
    double value = 0;  // between the steps too
  };

  OscTarget mHovered;
  float mX = -1, mY = -1;  // of the pointer: what lies there changes
  Turned mTurned;
  EditGesture mEdit;
  Carried mCarried;

  IPopupMenu mWaveMenu;
  std::array<blocks::BlendMenu, kNumBlocks> mBlendMenus;
  OscTarget::Kind mMenu = OscTarget::kNothing;
  int mMenuBlock = 0;
  double mWaveBefore = 0;
};

}  // namespace editor
