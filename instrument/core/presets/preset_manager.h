#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "instrument/core/presets/transfers.h"
#include "instrument/presets/preset_library.h"

class FactoryContent;
class Velmora;
struct PackFile;
struct StoredPreset;

// The instrument's presets, with its packs. [UI thread]
class PresetManager final : public PresetLibrary {
 public:
  explicit PresetManager(Velmora& velmora) : mVelmora(velmora) {}

  // --- What there is
  int GetPresetCount() { return static_cast<int>(Paths().size()); }
  std::string GetPresetsRootPath() const;
  std::string GetUserPresetsPath() const;
  std::string GetImportedPresetsPath() const;
  bool IsFactoryPresetPath(const std::string& path) const;
  // Also when it was copied into the user's folders: the next start would bring it back.
  bool IsKept(const std::string& path) const override;
  bool HoldsSong(const std::string& path) const;  // music or drawn lines

  // --- The current one
  const std::string& GetCurrentPresetPath() const override;
  std::string GetCurrentPresetName() const override;  // with "*" behind it when the sound was changed since
  void LoadInitPreset() override;

  // --- Changes of the user's presets
  std::filesystem::path SaveFolder() const override;
  bool PresetExists(const std::string& name) const;  // the file that a save would write does
  // What "Delete All" empties for this preset: its folder, or the whole pack that it came with.
  std::string GetPresetDeleteAllFolder(const std::string& path) const;
  int CountDeletable(const std::string& folder) const;
  bool DeletesCurrent(const std::string& folder) const;  // the current one is among them
  int DeletePresetsInFolder(const std::string& folder);  // gives how many are gone

  // --- From elsewhere. Presets that are there already stay; others of the same name get a number. The last
  // one plays, unless the sound has changed meanwhile. `then` runs when all has come.
  using Then = std::function<void()>;
  bool ImportPreset(const std::string& path, const Then& then = {});     // a preset or a pack
  bool ImportZipPreset(const std::string& path, const Then& then = {});  // a pack
  bool ImportFolder(const std::string& folder, const Then& then = {});   // with presets and packs

  // --- To elsewhere, with the samples, films and pictures that they use
  bool ExportUserPresetsToZip(const std::string& archive);
  bool ExportPresetToZip(const std::string& preset, const std::string& archive);
  bool ExportUserSamplesToZip(const std::string& archive);  // all of them, without presets
  // Writes such a file, and tells in a box with this caption what goes wrong. True, since it only begins
  // here.
  bool Export(const char* caption, const std::string& file, Transfers::Job write);
  // The file that was written since this was last asked; empty: none.
  std::string TakeExported() { return std::exchange(mExported, {}); }

  // Packs come and go beside the window.
  Transfers& GetTransfers() { return mTransfers; }

 private:
  std::vector<PresetNode> FindPresets() override;
  std::optional<Problem> Play(const std::string& path) override;
  void SetCurrent(const std::string& path) override;
  bool GiveSound(iplug::IByteChunk& chunk) override;
  void OnSaved() override;
  void OnLost() override;
  void Say(const std::string& caption, const std::string& problem) override;
  std::string AboutLargeSounds() const override { return " Its song may have too many notes."; }
  const std::string& Here() const override;

  // One of which a part can't be read sounds, but isn't the current one then, so that no save takes its
  // place.
  void Put(StoredPreset preset, const std::string& path);
  // `played`: the pack in the tree that the user goes to, or none.
  bool ImportPack(const std::string& path, const Then& then, const std::string& played);
  bool Import(Transfers::Job job, const Then& then, const std::string& played = {});
  std::set<std::filesystem::path> FindDeletable(const std::string& folder) const;

  Velmora& mVelmora;
  std::string mPack;                     // in the tree, of which a preset plays or is about to; or none
  std::string mPartlyRead;               // plays, but isn't the current one; the next follows it
  std::filesystem::path mFactoryFolder;  // of the whole system, only read; empty when there is none
  std::shared_ptr<const FactoryContent> mInstalled;
  std::string mExported;
  Transfers mTransfers;  // the last one, since its worker uses the others
};
