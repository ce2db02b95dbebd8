/*
 * Translates what the preset controls ask into calls of the plug-in's preset manager. Nothing is
 * copied here: names, paths and the tree are read from the manager each time, and only the mark
 * for unsaved changes comes from the plug-in itself.
 */
#pragma once

#include "controls/preset_host.h"
#include "effect/velmora_fx.h"

namespace velmora_fx {

// Presets without packs.
class EffectPresets final : public controls::PresetHost {
 public:
  // The manager is looked up once and held by reference, so it has to live as long as this object.
  explicit EffectPresets(VelmoraFX& plugin) : mPlugin(plugin), mPresets(plugin.Presets()) {}

  Title Current() const override {
    return {mPresets.GetCurrentBankName(), mPresets.GetCurrentPresetName(), mPlugin.HasChanges()};
  }
  const std::string& CurrentPath() const override { return mPresets.GetCurrentPresetPath(); }
  const std::vector<PresetNode>& Tree() const override { return mPresets.GetPresets(); }
  void Rescan() override { mPresets.ScanPresets(); }
  void OnBrowsing() override { mPresets.ScanPresets(); }  // other instances save there too
  std::string Folder() const override { return mPresets.GetPresetsRootPath(); }

  void Load(const std::string& path) override { mPresets.LoadPreset(path); }
  bool HasNext() override { return mPresets.HasNextPreset(); }
  void LoadNext() override { mPresets.LoadNextPreset(); }
  bool HasPrevious() override { return mPresets.HasPrevPreset(); }
  void LoadPrevious() override { mPresets.LoadPrevPreset(); }
  void LoadInit() override { mPresets.LoadInitPreset(); }

  // The path handed along is that of the current preset, the one being saved.
  Target SaveTarget(const std::string& name) const override {
    return WhatIsAt(mPresets.GetSaveTarget(name), CurrentPath());
  }
  std::string SaveFolder() const override { return mPresets.SaveFolder().string(); }
  void Save(const std::string& name) override { mPresets.SavePreset(name); }
  // Here it is the path of the preset being renamed, which need not be the current one.
  Target RenameTarget(const std::string& path, const std::string& name) const override {
    return WhatIsAt(mPresets.GetRenameTarget(path, name), path);
  }
  void Rename(const std::string& path, const std::string& name) override {
    mPresets.RenamePreset(path, name);
  }
  void Delete(const std::string& path) override { mPresets.DeletePreset(path); }
  // The callback runs before Import() returns, and is skipped when the import fails.
  void Import(const std::string& path, std::function<void()> then) override {
    if (mPresets.ImportPreset(path)) then();
  }

 private:
  VelmoraFX& mPlugin;
  PresetManager& mPresets;
};

}  // namespace velmora_fx
