#pragma once

#include <unordered_map>

#include "controls/host.h"
#include "effect/velmora_fx.h"

namespace velmora_fx {

using namespace controls;

// The controls' host for the effect.
class EffectHost final : public Host {
 public:
  explicit EffectHost(VelmoraFX& plugin) : mPlugin(plugin) {}

  const ParamMap& Params() const override { return kVelmoraFXParams; }
  const std::vector<Link>& LinksTo(int param) const override;
  double LiveValue(const LinkSource& source, int param) const override;
  double ReachOf(const Link& link) const override;
  bool CanLink(const LinkSource& source, int param) const override { return mPlugin.CanLink(source, param); }
  void SetLink(const LinkSource& source, int param, double amount) override {
    mPlugin.SetLink(source, param, amount);
  }
  void ToggleLink(const LinkSource& source, int param) override { mPlugin.ToggleLink(source, param); }
  void BeginLinkEdit() override { mPlugin.BeginChange(); }
  void EndLinkEdit() override { mPlugin.EndChange(); }
  bool IsOpenGround(float, float) const override { return true; }
  IRECT CanvasArea() const override { return board; }
  void TurnWheel(float x, float y, const IMouseMod& mod, float d) override;
  void PanCanvas(float, float) override {}
  void ToggleZoom(int) override {}

  IRECT board;  // below the header
  std::function<void(float x, float y, const IMouseMod& mod, float d)> onWheel;

 private:
  VelmoraFX& mPlugin;
  mutable std::unordered_map<int, std::vector<Link>> mLinks;  // as the sound has them
  mutable uint32_t mEdition = ~0u;
};

}  // namespace velmora_fx
