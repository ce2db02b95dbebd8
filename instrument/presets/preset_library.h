#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "framework/plugin/byte_chunk.h"
#include "support/preset_tree.h"

// A product's presets: which there are, which one plays, and what the user does with them. It knows the
// product only as its owner. Operations say whether they worked; what went wrong they tell the user
// themselves. None of them asks before it deletes or replaces something: whoever calls them does. Paths are
// UTF-8. [UI thread]
class PresetLibrary {
 public:
  class Owner {
   public:
    virtual ~Owner() = default;
    virtual bool GiveSound(iplug::IByteChunk& chunk) = 0;
    // Why this sound can't be played; empty when it plays now.
    virtual std::string TakeSound(const iplug::IByteChunk& chunk) = 0;
    virtual void BeginAnew() = 0;
    virtual void Tell(const std::string& caption, const std::string& problem) = 0;
    virtual void OnCurrent(const std::string& path) = 0;  // another one plays from now on; empty: none
  };

  // "user presets" and "imported" lie in the root.
  PresetLibrary(Owner& owner, std::filesystem::path root) : mOwner(owner), mRoot(std::move(root)) {}

  // Looked up when somebody first asks: there may be thousands, and a host may open many instances.
  const std::vector<PresetNode>& GetPresets();
  void ScanPresets();  // after changes from outside
  std::string GetRootPath() const { return mRoot.string(); }
  std::string GetUserPresetsPath() const { return (mRoot / "user presets").string(); }
  std::string GetImportedPresetsPath() const { return (mRoot / "imported").string(); }

  const std::string& GetCurrentPresetPath() const { return mCurrent; }  // empty: none
  // What plays came from this one already: a host's project has said so.
  void Follow(const std::string& path) { mCurrent = path; }
  std::string GetCurrentPresetName() const;
  std::string GetCurrentBankName() const;

  bool LoadPreset(const std::string& path);  // what can't be loaded changes nothing
  void LoadInitPreset();
  // The next or previous one that can be loaded, if there is one.
  bool LoadNextPreset();
  bool LoadPrevPreset();

  // The file that a save under this name will write, replacing what is there.
  std::filesystem::path GetSaveTarget(const std::string& name) const;
  bool SavePreset(const std::string& name);
  std::filesystem::path GetRenameTarget(const std::string& path, const std::string& name) const;
  bool RenamePreset(const std::string& path, const std::string& name);
  bool DeletePreset(const std::string& path);  // when it was the current one, its neighbour is loaded
  // Takes a copy in, unless it is one of them already. Others of the same name get a number.
  bool ImportPreset(const std::string& path);

 private:
  std::vector<std::string> Paths();
  // The first one that can be loaded. When there is none, the user reads why it isn't the first.
  bool LoadFirstOf(const std::vector<std::string>& paths);
  bool Tell(const std::string& caption, const std::string& problem);  // gives false
  void SetCurrent(const std::string& path);

  Owner& mOwner;
  const std::filesystem::path mRoot;
  std::vector<PresetNode> mPresets;
  bool mIsScanned = false;
  std::string mCurrent;
};
