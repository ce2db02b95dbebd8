#pragma once

#include "blocks/canvas/scroll_control.h"
#include "controls/host.h"
#include "controls/link_index.h"
#include "effect/velmora_fx.h"

namespace velmora_fx {

using namespace controls;

// The controls' host for the effect.
class EffectHost final : public Host {
 public:
  explicit EffectHost(VelmoraFX& plugin) : mPlugin(plugin) {}

  const ParamMap& Params() const override { return kVelmoraFXParams; }
  const std::vector<Link>& Links() const override { return Index().All(); }
  const std::vector<Link>& LinksTo(int param) const override { return Index().To(param); }
  double LiveValue(const LinkSource& source, int param) const override;
  double ReachOf(const Link& link) const override;
  bool CanLink(const LinkSource& source, int param) const override { return mPlugin.CanLink(source, param); }
  void SetLink(const LinkSource& source, int param, double amount) override {
    mPlugin.SetLink(source, param, amount);
  }
  void BeginLinkEdit() override { mPlugin.BeginChange(); }
  void EndLinkEdit() override { mPlugin.EndChange(); }
  bool IsOpenGround(float x, float y) const override { return canvas && canvas->IsOpenGround(x, y); }
  IRECT CanvasArea() const override { return area; }
  void TurnWheel(float x, float y, const IMouseMod& mod, float d) override;
  void PanCanvas(float x, float y) override;
  void PullCanvas(float dX, float dY) override {
    if (canvas) canvas->ScrollBy(-dX, -dY);
  }
  void CarryOverCanvas(float x, float y) override {
    if (canvas) canvas->Carry(x, y);
  }
  void EndCarry() override {
    if (canvas) canvas->EndCarry();
  }
  IRECT EdgeTowards(const Control& control) const override {
    return canvas ? canvas->EdgeTowards(control) : IRECT{};
  }
  void ToggleZoom(int) override {}

  IRECT area;                                     // below the header
  blocks::PluginScrollControl* canvas = nullptr;  // while it is seen

 private:
  const LinkIndex& Index() const;

  VelmoraFX& mPlugin;
  mutable LinkIndex mIndex;
};

}  // namespace velmora_fx
