#pragma once

#include "blocks/arp/steps.h"
#include "blocks/parts/block_control.h"
#include "blocks/services/services.h"
#include "controls/rings.h"

namespace blocks {

// Sixteen columns with length, pitch and velocity of the arpeggiator's steps, and the ties between them
// above. Alt takes all steps; a double click resets, and dragging on resets what it crosses. The line below
// them shows what moves the steps in place of the clock: a mark below the step that it picks, or a ball that
// plays the next step whenever it comes over the middle.
class ArpGridControl final : public BlockControl {
 public:
  ArpGridControl(const Services& services, const IRECT& box, int block);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  int TakesLink(float x, float y) const override { return IsLinked() ? -1 : mTrigger; }
  std::string HintAt(float x, float y) const override;
  bool IsArpGridControl() const override { return true; }

 private:
  // What lies at a point: a step of a row, or a tie above the line between two steps.
  struct Spot {
    int step = -1;  // -1: none
    int row = -1;   // -1: the tie to the next step

    bool operator==(const Spot&) const = default;
  };
  // What the picture depends on beyond the parameters.
  struct Shown {
    int playing = -1, leader = -1, steps = 16;
    bool picksStep = false;  // what is linked, rather than to play the next one

    bool operator==(const Shown&) const = default;
  };

  Spot SpotAt(float x, float y) const;
  ArpSteps Steps() const;
  void Send(const ArpSteps& steps);  // what has changed
  bool IsLinked() const { return mShown.leader != mBlock; }
  ArpSteps::Row PressedRow() const { return static_cast<ArpSteps::Row>(mPressed.row); }
  void PaintTie(IGraphics& g, const IRECT& box, int step, bool tied) const;
  void PaintStep(IGraphics& g, const IRECT& column, int step, const ArpSteps& steps) const;
  void PaintTrigger(IGraphics& g, const IRECT& line) const;
  void FollowTrigger();

  const BlockServices& mBlocks;
  const int mTrigger;                  // its number; -1: this product has none
  std::vector<controls::Ring> mRings;  // of its links, as they are drawn
  float mTriggerPlace = -1;            // likewise
  Shown mShown;
  Spot mHovered, mPressed;
  ArpSteps mBefore;  // when the press began
  float mWay = 0;    // up, since then
  bool mResets = false;
};

}  // namespace blocks
