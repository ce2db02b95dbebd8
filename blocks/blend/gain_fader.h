#pragma once

#include <string>

#include "blocks/parts/block_control.h"
#include "blocks/services/block_services.h"
#include "controls/toggle.h"
#include "instrument/numbers/block_params.h"

namespace blocks {

// The four ways in which a block shapes others: the switch of each, how much of it there is, and its colour.
struct Modulation {
  int on, gain;
  const char* name;
  IColor color;
};
inline constexpr Modulation kModulations[] = {
    {BlockParam::kDFM, BlockParam::kDFMGain, "DFM", {255, 0, 220, 255}},
    {BlockParam::kAFM, BlockParam::kAFMGain, "AFM", {255, 255, 180, 50}},
    {BlockParam::kAM, BlockParam::kAMGain, "AM", {255, 230, 80, 180}},
    {BlockParam::kBlend, BlockParam::kBlendGain, "Blend", {255, 78, 190, 118}}};

// Switches "DFM", "AFM" or "AM". Its fader hangs below: by finger, a tap opens and closes it.
class ModulationSwitch final : public ToggleControl {
 public:
  ModulationSwitch(Host& host, const BlockServices& blocks, const IRECT& box, int block,
                   const Modulation& modulation, const std::string& caption)
      : ToggleControl(host, box, host.NumberOf(block, modulation.on), {caption, caption}),
        mBlocks(blocks),
        mBlock(block),
        mOwnParam(modulation.on),
        mGain(host.NumberOf(block, modulation.gain)) {}
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  IRECT LeadsTo(int param) const override { return param == mGain ? mRECT : IRECT{}; }

 private:
  const BlockServices& mBlocks;
  const int mBlock, mOwnParam, mGain;
};

// How much of a modulation there is. It slides out while the pointer rests on its switch, a finger has tapped
// it, or a link is carried over it.
class ModulatorGainFader final : public BlockControl {
 public:
  ModulatorGainFader(Host& host, const IRECT& box, int block, const Modulation& modulation);
  static IRECT BoxBelow(const IRECT& anchor);  // the face of its switch

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  bool Hits(const IRECT& box, float x, float y) const override;
  int TakesLink(float, float) const override { return GetParamIdx(); }
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;

 private:
  struct Places;
  Places PlacesIn(const IRECT& box) const;
  bool IsWanted() const;
  void SlideTo(float end);
  void SwitchOff();

  const Modulation& mModulation;
  const int mSwitch;  // by its number in the product's list
  float mOpen = 0;    // 0 to 1
  float mFrom = 0, mEnd = 0;
  bool mHeld = false;
  bool mDismissed = false;  // by its cross, until the pointer has left
  bool mOverCross = false;
  double mDragValue = 0;
  double mMoved = 0;  // by links
};

}  // namespace blocks
