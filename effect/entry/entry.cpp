/*
 * Gives a VST3 host what it needs to load the plug-in: a factory made from kModule, whose `make`
 * builds an instance and installs its X11 editor. The entry and exit calls have nothing to set up
 * or release.
 */
#include "effect/editor/open_editor.h"
#include "effect/velmora_fx.h"
#include "framework/vst3/module.h"
#include "framework/x11/x11_window.h"

// What a host looks for in the plug-in's file.

static constexpr uint32_t Code(const char (&letters)[5]) {
  // The first letter gets the highest byte: "Dvrn" gives 0x4476726E. The casts to uint8_t keep a
  // negative char from setting the higher bits.
  return uint32_t{static_cast<uint8_t>(letters[0])} << 24 | static_cast<uint8_t>(letters[1]) << 16 |
         static_cast<uint8_t>(letters[2]) << 8 | static_cast<uint8_t>(letters[3]);
}

static constexpr iplug::vst3::Module kModule{
    .vendor = "Dovrane",
    .url = "",
    .email = "",
    .id = {0xF2AEE70D, 0x00DE4F4E, Code("Dvrn"), Code("VlFX")},
    .name = "Velmora FX V " VELMORA_FX_VERSION,
    .version = VELMORA_FX_VERSION,
    .kind = "Effect",
    .make = [](iplug::IProjectHost& host) -> std::unique_ptr<iplug::HostedPlugin> {
      auto plugin = std::make_unique<velmora_fx::VelmoraFX>(host);
      InstallEditor(*plugin, [](velmora_fx::VelmoraFX& its, const auto& setup) {
        return iplug::igraphics::X11Window::MakeGraphics(&its, setup);
      });
      return plugin;
    }};

extern "C" {
void* GetPluginFactory() {
  return iplug::vst3::PluginFactory(kModule);
}
bool ModuleEntry(void*) {
  return true;
}
bool ModuleExit() {
  return true;
}
}
