#pragma once

#include <functional>
#include <string>

#include "blocks/layout/row.h"
#include "controls/control.h"
#include "framework/graphics/faces.h"

// The performance strip's round-ended buttons.
namespace editor {

using namespace blocks;

inline constexpr IColor kPillOn{255, 24, 92, 142}, kPillOnFrame{255, 70, 175, 235};

struct PillLook {
  IColor face = look::kFaceQuiet;
  IColor frame = COLOR_TRANSPARENT;  // glows around what is on
  bool hovered = false, pressed = false;
};
// Gives the room for the caption.
IRECT DrawPill(IGraphics& g, const IRECT& box, const PillLook& look);
void DrawPillText(IGraphics& g, const IRECT& room, const PillLook& look, std::string_view text,
                  float size = 13);

// A parameter as a pill: the wheel turns it, a click opens a field to type in, and where `drag` isn't 0, it
// is pulled up and down.
class ValuePill final : public Control {
 public:
  struct Kind {
    std::string (*text)(double value, float width);
    double notch;         // of the wheel
    double drag = 0;      // for a unit
    bool lights = false;  // while the value isn't at its lowest
  };
  ValuePill(Host& host, const IRECT& box, int param, const Kind& kind);

  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;

 private:
  void Add(double change, const IMouseMod& mod);

  const Kind& mKind;
  double mDragged = 0;  // the value between its steps
  bool mHeld = false;
};

Row SwingPill();
Row PolyphonyPill();
Row TunePill();

}  // namespace editor
