#pragma once

#include <memory>
#include <vector>

#include "controls/card.h"
#include "framework/graphics/scroll_pane.h"
#include "framework/graphics/scroll_view.h"
#include "pedals/board_places.h"
#include "pedals/pedal_services.h"

namespace pedals {

using namespace controls;

class BoardMark;
class FXShelf;
class PedalView;

// What differs between the boards of the products.
struct BoardSetup {
  // The pedals that there are. Those of one kind stand behind each other; the shelf shows the first free one
  // of each kind, in this order.
  std::vector<int> slots;
  bool hasSends = true;        // each block has its own share in a pedal
  bool closes = true;          // it has a box for that
  bool dragsAnywhere = false;  // a pedal is taken at any free spot, not only at its title
  bool playsInLine = false;    // those of a column too, from top to bottom
  BoardMeasures measures;
};

// The board: pedals of the chain in columns, the others on a shelf at its lower edge. Whoever takes one by
// its title moves it: a bar shows where it would go, and the order changes when it is let go.
//
//   auto* board = graphics.AttachControl(new FXOverlay(host, services, {.slots = …}));
//   board->Place(area);
//
// What other hands do to the order or to a value is seen in the next frame.
class FXOverlay final : public Card {
 public:
  FXOverlay(Host& host, PedalServices& services, BoardSetup setup);
  ~FXOverlay() override;

  void OnAttached() override;
  void OnResize() override;
  void OnRescale() override { OnResize(); }
  void Hide(bool hide) override;
  void FinishEdits() override { PutBack(); }
  bool OnKey(const IKeyPress& key) override;  // Escape puts back what is carried
  void CarryLink(float x, float y) override;
  void EndCarryLink() override { mScroll.EndCarry(); }
  bool IsOpaque() const override { return true; }
  // As large as it is, it never asks for a redraw: all that changes are its parts.
  bool IsDirty() override;
  void PaintContent(IGraphics& g, const IRECT& content) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  bool OnTwoFingers(float dX, float dY) override;
  void OnMouseOver(float, float, const IMouseMod&) override {}
  void OnMouseOut() override {}
  std::string HintAt(float x, float y) const override;

  // --- For its parts
  const BoardSetup& Setup() const { return mSetup; }
  PedalServices& Services() const { return mServices; }
  int Carried() const { return mCarried; }  // the pedal that is on its way, -1 none
  // A press on a pedal takes it, and the first pull lifts it. Only one is in the hand at a time.
  void Take(int slot) { mTaken = mCarried < 0 ? slot : mTaken; }
  void Carry(int slot, float x, float y);
  void Drop(int slot, float x, float y);
  void PutBack();  // it stays where it was, and the rest of the press does nothing
  void Remove(int slot);

 private:
  void Lay();  // after any change of the order, the size, or what is carried
  void PlacePedals();
  void Glide();
  void OnGlide();
  IRECT Ground() const;  // above the shelf
  bool IsOnShelf(float y) const { return y >= Ground().B; }
  void PaintHand(IGraphics& g, const IRECT& box) const;
  std::string WhatDropDoes() const;

  PedalServices& mServices;
  const BoardSetup mSetup;
  ScrollView mScroll;
  ScrollPane mPane;
  std::vector<std::unique_ptr<PedalView>> mPedals;
  FXShelf* mShelf = nullptr;
  BoardMark *mThumbX = nullptr, *mThumbY = nullptr, *mCloseBox = nullptr, *mBar = nullptr, *mGhost = nullptr;
  BoardMark* mWhereFrom = nullptr;

  FXStages mStages;  // as they are shown
  BoardPlaces mPlaces;
  int mTaken = -1, mCarried = -1;
  FXPlace mTarget;               // of the carried one
  float mHandX = 0, mHandY = 0;  // which carries it
  double mLastGlide = -1;
};

}  // namespace pedals
