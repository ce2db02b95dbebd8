/*
 * Serves the macros' names from a copy that is fetched again when the plug-in's edition moves, so
 * repeated questions while drawing need no new list.
 */
#pragma once

#include "controls/macro_services.h"
#include "effect/velmora_fx.h"

namespace velmora_fx {

class EffectMacros final : public controls::MacroServices {
 public:
  explicit EffectMacros(VelmoraFX& plugin) : mPlugin(plugin) {}

  const std::string& MacroName(int macro) const override {
    if (mEdition != mPlugin.Edition()) {
      mEdition = mPlugin.Edition();
      mNames = mPlugin.MacroNames();
    }
    return mNames[static_cast<size_t>(macro)];
  }
  void RenameMacro(int macro, const std::string& name) override {
    // Confirming a name without altering it changes nothing in the plug-in.
    if (name != MacroName(macro)) mPlugin.SetMacroName(macro, name);
  }

 private:
  VelmoraFX& mPlugin;
  mutable std::array<std::string, kLinkMacros> mNames;
  mutable uint32_t mEdition = ~0u;
};

}  // namespace velmora_fx
