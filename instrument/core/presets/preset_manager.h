#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "instrument/core/presets/transfers.h"
#include "support/preset_tree.h"

class FactoryContent;
class Velmora;
struct PackFile;
struct StoredPreset;

// The presets of the user: which there are, which one plays, and all that can be done with them. Operations
// say whether they worked; what went wrong they tell the user themselves. None of them asks before it deletes
// or replaces something: whoever calls them does. Paths are UTF-8. [UI thread]
class PresetManager {
 public:
  explicit PresetManager(Velmora& velmora) : mVelmora(velmora) {}

  // --- What there is
  void ScanPresets();  // after changes from outside; all operations below do it themselves
  const std::vector<PresetNode>& GetPresets() const { return mPresets; }
  int GetPresetCount() const;
  std::string GetPresetsRootPath() const;
  std::string GetUserPresetsPath() const;
  std::string GetImportedPresetsPath() const;
  bool IsFactoryPresetPath(const std::string& path) const;
  // It came with the program, also when it was copied into the user's folders. Such presets can be loaded,
  // not replaced or deleted: the next start would bring them back.
  bool IsKept(const std::string& path) const;

  // --- The current one
  const std::string& GetCurrentPresetPath() const;  // empty: none
  std::string GetCurrentPresetName() const;         // with "*" behind it when the sound was changed since
  std::string GetCurrentBankName() const;

  // Loads a preset, or begins to import a pack. What can't be loaded changes nothing. A preset of which a
  // part can't be read sounds, but isn't the current one then, so that no save takes its place.
  bool LoadPreset(const std::string& path);
  void LoadInitPreset();
  // The next or previous one that can be loaded, if there is one.
  void LoadNextPreset();
  void LoadPrevPreset();

  // --- Changes of the user's presets
  // The file that a save under this name will write, replacing what is there.
  std::filesystem::path GetSaveTarget(const std::string& name) const;
  bool PresetExists(const std::string& name) const;  // that file does
  bool SavePreset(const std::string& name);
  std::filesystem::path GetRenameTarget(const std::string& path, const std::string& name) const;
  bool RenamePreset(const std::string& path, const std::string& name);
  // When it was the current one, its neighbour is loaded.
  bool DeletePreset(const std::string& path);
  // What "Delete All" empties for this preset: its folder, or the whole pack that it came with.
  std::string GetPresetDeleteAllFolder(const std::string& path) const;
  int CountDeletable(const std::string& folder) const;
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
  std::vector<std::string> Paths() const;  // in the order of the tree
  std::vector<std::string> PathsFromHere(bool forwards) const;
  // The first one that can be loaded. When there is none, the user reads why it isn't the first.
  bool LoadFirstOf(const std::vector<std::string>& paths);
  void Put(StoredPreset preset, const std::string& path);
  bool Import(Transfers::Job job, const Then& then);
  std::string FindSuccessor(const std::string& path) const;
  std::set<std::filesystem::path> FindDeletable(const std::filesystem::path& folder, bool isPack) const;
  void SetCurrent(const std::string& path);
  bool Tell(const std::string& caption, const std::string& problem);  // gives false

  Velmora& mVelmora;
  std::vector<PresetNode> mPresets;
  std::string mPartlyRead;               // plays, but isn't the current one; the next follows it
  std::filesystem::path mFactoryFolder;  // of the whole system, only read; empty when there is none
  std::shared_ptr<const FactoryContent> mInstalled;
  std::string mExported;
  Transfers mTransfers;  // the last one, since its worker uses the others
};
