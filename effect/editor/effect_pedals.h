/*
 * Serves the pedal rows from a copy tied to the plug-in's edition, and sends new arrangements and
 * grouped edits back to it.
 */
#pragma once

#include "effect/velmora_fx.h"
#include "pedals/pedal_services.h"

namespace velmora_fx {

class EffectPedals final : public pedals::PedalServices {
 public:
  explicit EffectPedals(VelmoraFX& plugin) : mPlugin(plugin) {}

  const FXStages& Stages() const override {
    if (mEdition != mPlugin.Edition()) {
      mEdition = mPlugin.Edition();
      mStages = mPlugin.GetRows();
    }
    return mStages;
  }
  void Arrange(const FXStages& stages) override {
    // Putting a pedal back where it was changes nothing.
    if (stages != Stages()) mPlugin.SetRows(stages);
  }
  // Whatever edit() does falls between one BeginChange() and one EndChange().
  void Edit(const std::function<void()>& edit) override {
    mPlugin.BeginChange();
    edit();
    mPlugin.EndChange();
  }
  bool AreHeard() const override { return !Stages().empty(); }

 private:
  VelmoraFX& mPlugin;
  mutable FXStages mStages;
  mutable uint32_t mEdition = ~0u;
};

}  // namespace velmora_fx
