/*
 * Lets controls read and edit the plug-in's parameters and links through one interface. Links are
 * served from an index that is brought up to the plug-in's edition on each question, while edits
 * go straight to the plug-in.
 */
#pragma once

#include "blocks/canvas/canvas_host.h"
#include "controls/link_index.h"
#include "effect/velmora_fx.h"

namespace velmora_fx {

using namespace controls;

// The controls' host for the effect.
class EffectHost final : public blocks::CanvasHost {
 public:
  explicit EffectHost(VelmoraFX& plugin) : mPlugin(plugin) {}

  const ParamMap& Params() const override { return kVelmoraFXParams; }
  // The list belongs to mIndex, which a later call may renew, so read it at once instead of
  // keeping the reference.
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
  IRECT CanvasArea() const override { return area; }
  void ToggleZoom(int) override {}

  IRECT area;  // below the header

 private:
  const LinkIndex& Index() const;

  VelmoraFX& mPlugin;
  mutable LinkIndex mIndex;
};

}  // namespace velmora_fx
