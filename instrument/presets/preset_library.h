#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "framework/plugin/byte_chunk.h"
#include "support/preset_tree.h"

// A product's presets: which there are, which one plays, and what the user does with them. The product
// derives its own from it, and says how a file is played. Operations say whether they worked; what went wrong
// they tell the user themselves. None of them asks before it deletes or replaces something: whoever calls
// them does. Paths are UTF-8. [UI thread]
class PresetLibrary {
 public:
  virtual ~PresetLibrary() = default;

  // --- What there is
  // Looked up when somebody first asks: there may be thousands, and a host may open many instances.
  const std::vector<PresetNode>& GetPresets();
  void ScanPresets();  // after changes from outside; all operations below do it themselves
  // It came with the program. Such presets can be loaded, not replaced or deleted.
  virtual bool IsKept(const std::string& /*path*/) const { return false; }

  // --- The current one
  virtual const std::string& GetCurrentPresetPath() const = 0;  // empty: none
  virtual std::string GetCurrentPresetName() const;
  std::string GetCurrentBankName() const;

  bool LoadPreset(const std::string& path) {
    return LoadFirstOf({path});
  }  // what can't be loaded changes nothing
  virtual void LoadInitPreset() = 0;
  // The next or previous one that can be loaded, if there is one.
  bool LoadNextPreset() { return LoadFirstOf(PathsBehind()); }
  bool LoadPrevPreset() { return LoadFirstOf(PathsBefore()); }
  bool HasNextPreset() { return !PathsBehind().empty(); }
  bool HasPrevPreset() { return !PathsBefore().empty(); }

  // --- Changes
  virtual std::filesystem::path SaveFolder() const = 0;  // where a save goes now
  // The file that a save under this name will write, replacing what is there.
  std::filesystem::path GetSaveTarget(const std::string& name) const;
  bool SavePreset(const std::string& name);
  std::filesystem::path GetRenameTarget(const std::string& path, const std::string& name) const;
  bool RenamePreset(const std::string& path, const std::string& name);
  bool DeletePreset(const std::string& path);  // when it was the current one, its neighbour is loaded

 protected:
  struct Problem {
    std::string caption, text;
  };
  virtual std::vector<PresetNode> FindPresets() = 0;
  // Plays this file from now on. Otherwise nothing has changed, and the user may read why.
  virtual std::optional<Problem> Play(const std::string& path) = 0;
  virtual void SetCurrent(const std::string& path) = 0;
  virtual bool GiveSound(iplug::IByteChunk& chunk) = 0;
  virtual void OnSaved() = 0;  // the current file holds what plays
  virtual void OnLost() = 0;   // it does so no more: it is gone, or another one has taken its place
  virtual void Say(const std::string& caption, const std::string& problem) = 0;
  virtual std::string AboutLargeSounds() const { return {}; }  // what makes them large
  // Where the next and the previous one lie beside.
  virtual const std::string& Here() const { return GetCurrentPresetPath(); }

  static bool TakesFiles(const std::filesystem::path& folder);
  std::vector<std::string> Paths();  // in the order of the tree
  // The first one that can be loaded. When there is none, the user reads why it isn't the first.
  bool LoadFirstOf(const std::vector<std::string>& paths);
  bool Tell(const std::string& caption, const std::string& problem);  // gives false

 private:
  // The nearest one comes first.
  std::vector<std::string> PathsBehind();
  std::vector<std::string> PathsBefore();
  std::string FindSuccessor(const std::string& path);

  std::vector<PresetNode> mPresets;
  bool mIsScanned = false;
};
