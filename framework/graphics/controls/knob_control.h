#pragma once

#include "framework/graphics/control.h"
#include "framework/graphics/controls/vector_base.h"

namespace iplug::igraphics {

enum class EDirection { Vertical, Horizontal };

struct ISliderControlBase {
  // Whether a drag moves five times slower.
  static bool IsFineControl(const IMouseMod& mod, bool wheel) { return mod.S; }
};

// A value that a drag changes. What the drag does is the subclass's business: the instrument's knobs all have
// their own.
class IKnobControlBase : public IControl {
 public:
  IKnobControlBase(const IRECT& bounds, int paramIdx, EDirection direction, double gearing)
      : IControl(bounds, paramIdx), mDirection(direction), mGearing(gearing) {}

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;  // back to the default

 protected:
  EDirection mDirection;
  double mGearing;
  bool mMouseDown = false;
};

// The knob. Its edge is the circle that fits the widget bounds. From the edge inwards: 1.5 units for the
// first ring that others may draw on it, the value's arc, and a nearly black face where further rings can be
// read.
class IVKnobControl : public IKnobControlBase, public IVectorBase {
 public:
  static constexpr char kKind = 0;
  bool IsKind(const char* kind) const override { return kind == &kKind; }

  // Angles are degrees from the top; the arc grows from the anchor.
  IVKnobControl(const IRECT& bounds, int paramIdx, const char* label = "",
                const IVStyle& style = DEFAULT_STYLE, bool valueIsEditable = false,
                bool valueInWidget = false, float angle1 = -135, float angle2 = 135, float anchorAngle = -135,
                EDirection direction = EDirection::Vertical, double gearing = 4, float trackSize = 2);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnResize() override;
  void Draw(IGraphics& g) override;
  void DrawWidget(IGraphics& g) override;

 protected:
  bool mValueIsEditable;
  float mAngle1, mAngle2, mAnchorAngle, mTrackSize;
};

}  // namespace iplug::igraphics
