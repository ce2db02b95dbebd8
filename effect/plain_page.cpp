#include "effect/velmora_fx.h"
#include "framework/graphics/controls/knob_control.h"
#include "framework/graphics/controls/simple_controls.h"
#include "framework/graphics/graphics.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace velmora_fx {
namespace {

class Knob : public IVKnobControl {
 public:
  using IVKnobControl::IVKnobControl;
  void OnMouseDrag(float, float, float, float dY, const IMouseMod& mod) override {
    SetValueFromUserInput(GetValue() - static_cast<double>(dY) / (mod.S ? 1000 : 200));
  }
  void OnMouseWheel(float, float, const IMouseMod&, float delta) override {
    SetValueFromUserInput(GetValue() + static_cast<double>(delta) / 50);
  }
};

}  // namespace

// The volume, as a knob and as a text that can be typed. Everything else is turned in the host's own list.
void VelmoraFX::LayOut(IGraphics& g) {
  if (g.NControls() == 0) {
    g.AttachControl(new IPanelControl({}, look::kPanel));
    g.AttachControl(new Knob({}, GlobalParam::kMasterVolume, "Master Vol"));
    g.AttachControl(new ICaptionControl({}, GlobalParam::kMasterVolume, {24}, look::kStrip));
  }
  const float x = static_cast<float>(g.Width()) / 2, y = static_cast<float>(g.Height()) / 2;
  g.GetControl(0)->Place(g.GetBounds());
  g.GetControl(1)->Place({x - 150, y - 200, x + 150, y + 120});
  g.GetControl(2)->Place({x - 80, y + 140, x + 80, y + 180});
}

}  // namespace velmora_fx
