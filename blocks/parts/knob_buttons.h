#pragma once

#include <string>

#include "controls/control.h"

// Switches that share the place of a knob.
namespace blocks {

using namespace controls;

// On the knob's cap: "SN" lets it snap to steps, "SG" glides smartly.
class CenteredSnapButton final : public Control {
 public:
  static constexpr float kRadius = 9.665f;

  CenteredSnapButton(Host& host, const IRECT& box, int param, std::string caption);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool Hits(const IRECT& box, float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 private:
  std::string mCaption;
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
