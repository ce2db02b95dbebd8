#pragma once

#include "instrument/presets/preset_library.h"

namespace velmora_fx {

class VelmoraFX;

// The effect's presets, in the folder that all its instances share. They are always saved among the user's
// own.
class PresetManager final : private PresetLibrary::Owner, public PresetLibrary {
 public:
  explicit PresetManager(VelmoraFX& plugin);

 private:
  bool GiveSound(iplug::IByteChunk& chunk) override;
  std::string TakeSound(const iplug::IByteChunk& chunk) override;
  void BeginAnew() override;
  void Tell(const std::string& caption, const std::string& problem) override;
  void OnCurrent(const std::string& path) override;

  VelmoraFX& mPlugin;
};

}  // namespace velmora_fx
