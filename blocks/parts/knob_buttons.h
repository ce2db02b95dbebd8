#pragma once

#include <array>
#include <string>

#include "controls/control.h"
#include "controls/knob.h"

// Switches that share the place of a knob.
namespace blocks {

using namespace controls;

// On the knob's cap: "SN" lets it snap to steps, "SG" glides smartly. A click flips it; a pull and a double
// click are for the knob.
class CenteredSnapButton final : public Control {
 public:
  static constexpr float kRadius = 9.665f;

  CenteredSnapButton(Host& host, const IRECT& box, int param, std::string caption);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool Hits(const IRECT& box, float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override { mHeld = true; }
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { mHeld = false; }

 private:
  ModulatableKnob* PassToKnob();  // the rest of the press; null: none lies below
  std::array<int, kNumBlocks> Siblings() const;

  std::string mCaption;
  bool mHeld = false;
  std::array<double, kNumBlocks> mBefore{};  // in each block, when it was flipped last
};

// "AG", always glide: a triangle that sticks out below the glide knob, which lies over it.
class TriangularAGButton final : public Control {
 public:
  TriangularAGButton(Host& host, const IRECT& box, int param);
  // What it takes around the middle of the knob's dial.
  static constexpr IRECT BoxAt(float midX, float midY) {
    return {midX - kLeft, midY - kLeft, midX + 68, midY + 32};
  }
  void Paint(IGraphics& g, const IRECT& box) override;
  bool Hits(const IRECT& box, float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 private:
  static constexpr float kLeft = 31.75f;
};

}  // namespace blocks
