#include "effect/preset_manager.h"

#include "effect/velmora_fx.h"
#include "framework/graphics/graphics.h"
#include "support/paths.h"

namespace velmora_fx {

PresetManager::PresetManager(VelmoraFX& plugin)
    : PresetLibrary(static_cast<PresetLibrary::Owner&>(*this), DataRoot("VelmoraFX") / "presets"),
      mPlugin(plugin) {}

bool PresetManager::GiveSound(iplug::IByteChunk& chunk) {
  return mPlugin.SaveSound(chunk);
}

std::string PresetManager::TakeSound(const iplug::IByteChunk& chunk) {
  return mPlugin.LoadSound(chunk);
}

void PresetManager::BeginAnew() {
  mPlugin.ResetToDefaults();
}

void PresetManager::Tell(const std::string& caption, const std::string& problem) {
  if (iplug::igraphics::IGraphics* graphics = mPlugin.Graphics())
    graphics->ShowMessageBox(problem.c_str(), caption.c_str(), iplug::igraphics::kMB_OK);
}

void PresetManager::OnCurrent(const std::string& path) {
  mPlugin.OnPreset(path);
}

}  // namespace velmora_fx
