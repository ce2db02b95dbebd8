#pragma once

#include "instrument/presets/preset_library.h"

namespace velmora_fx {

class VelmoraFX;

// The effect's presets, in the folder that all its instances share.
class PresetManager final : public PresetLibrary {
 public:
  explicit PresetManager(VelmoraFX& plugin);

  std::string GetPresetsRootPath() const { return mRoot.string(); }  // [any thread]
  std::string GetUserPresetsPath() const { return (mRoot / "user presets").string(); }
  const std::string& GetCurrentPresetPath() const override { return mCurrent; }
  // What plays came from this one already: a host's project has said so.
  void Follow(const std::string& path) { mCurrent = path; }
  void LoadInitPreset() override;
  std::filesystem::path SaveFolder() const override;
  // Takes a copy in, unless it is one of them already. Others of the same name get a number.
  bool ImportPreset(const std::string& path);

 private:
  std::vector<PresetNode> FindPresets() override;
  std::optional<Problem> Play(const std::string& path) override;
  void SetCurrent(const std::string& path) override;
  bool GiveSound(iplug::IByteChunk& chunk) override;
  void OnSaved() override;
  void OnLost() override;
  void Say(const std::string& caption, const std::string& problem) override;

  VelmoraFX& mPlugin;
  const std::filesystem::path mRoot;  // "user presets" and "imported" lie in it
  std::string mCurrent;
};

}  // namespace velmora_fx
