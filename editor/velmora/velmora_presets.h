/*
 * Adapter through which controls written for controls::PresetHost work with the Velmora's presets.
 * It holds references only, to the instrument, its preset manager and the editor's open work. It
 * owns none of them, so all three must outlive it.
 */
#pragma once

#include "controls/preset_host.h"
#include "editor/open_work.h"

class PresetManager;
class Velmora;

namespace editor {

class VelmoraPresets final : public controls::PresetHost {
 public:
  VelmoraPresets(Velmora& velmora, const OpenWork& work);
  // The manager is called once more here, so it must still exist when this object goes.
  ~VelmoraPresets() override { CancelTransfers(); }  // nobody sees them any more

  Title Current() const override;
  bool HasChanges() override;
  std::string WhatElseGoes() const override;
  bool HasSongChanges() const override;
  // A reference, not a copy: copy the path if it is needed after another preset was loaded.
  const std::string& CurrentPath() const override;
  const char* SoundMark() const override;

  // Don't hold on to the nodes across Rescan(); fetch the tree again afterwards.
  const std::vector<PresetNode>& Tree() const override;
  void Rescan() override;
  std::string Folder() const override;
  bool IsFactory(const std::string& path) const override;
  bool HoldsSong(const std::string& path) const override;
  // Packs are served here by PackOf(), CountIn(), DeletesCurrent() and DeletePack().
  bool HasPacks() const override { return true; }
  std::string PackOf(const std::string& path) const override;
  int CountIn(const std::string& folder) const override;
  bool DeletesCurrent(const std::string& folder) const override;

  void Load(const std::string& path) override;
  bool HasNext() override;
  void LoadNext() override;
  bool HasPrevious() override;
  void LoadPrevious() override;
  void LoadInit() override;

  Target SaveTarget(const std::string& name) const override;
  std::string SaveFolder() const override;
  void Save(const std::string& name) override;
  Target RenameTarget(const std::string& path, const std::string& name) const override;
  void Rename(const std::string& path, const std::string& name) override;
  void Delete(const std::string& path) override;
  void DeletePack(const std::string& folder) override;

  void Import(const std::string& path, std::function<void()> then) override;
  void Export(const std::string& path) override;
  void ExportSamples() override;
  void ExportAll(const std::string& archive) override;
  Transfer Running() const override;
  void CancelTransfers() override;
  std::string TakeExported() override;

 private:
  Velmora& mVelmora;
  PresetManager& mPresets;
  const OpenWork& mWork;
};

}  // namespace editor
