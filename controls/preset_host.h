#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "support/preset_tree.h"

namespace controls {

// What the preset controls ask of the product whose presets they show. Paths are UTF-8. [UI thread]
class PresetHost {
 public:
  virtual ~PresetHost() = default;

  // --- The one that plays
  struct Title {
    std::string bank, name;
    bool changed = false;  // since it was loaded or saved
    bool operator==(const Title&) const = default;
  };
  virtual Title Current() const = 0;  // asked in each frame
  // Whether another sound would take away what no file holds. Asked before something goes.
  virtual bool HasChanges() { return Current().changed; }
  // What else than changes of the sound belongs to that, as sentences; empty for nothing.
  virtual std::string WhatElseGoes() const { return {}; }
  virtual bool HasSongChanges() const { return false; }  // they name the song
  virtual const std::string& CurrentPath() const = 0;    // empty: none
  virtual const char* SoundMark() const { return ""; }   // two letters about how everything sounds now

  // --- All presets
  virtual const std::vector<PresetNode>& Tree() const = 0;
  virtual void Rescan() = 0;    // after changes from outside
  virtual void OnBrowsing() {}  // the browser is about to open
  virtual std::string Folder() const = 0;
  static std::string TitleOf(const std::string& folder);                   // as it is shown
  virtual bool IsFactory(const std::string& path) const { return false; }  // nobody deletes or renames it
  virtual bool HoldsSong(const std::string& path) const { return false; }  // not only a sound

  // --- What can be done. None of it asks before it replaces or deletes something: preset_actions.h does.
  // What goes wrong the product tells the user itself; then nothing has changed.
  virtual void Load(const std::string& path) = 0;
  virtual bool HasNext() = 0;
  virtual void LoadNext() = 0;
  virtual bool HasPrevious() = 0;
  virtual void LoadPrevious() = 0;
  virtual void LoadInit() = 0;

  enum class Target { kFree, kCurrent, kOther };  // what lies where a file is to go
  virtual Target SaveTarget(const std::string& name) const = 0;
  virtual std::string SaveFolder() const { return {}; }  // where it lies; a path
  virtual void Save(const std::string& name) = 0;
  virtual Target RenameTarget(const std::string& path, const std::string& name) const = 0;
  virtual void Rename(const std::string& path, const std::string& name) = 0;
  virtual void Delete(const std::string& path) = 0;
  // A preset, a pack, or a folder with such. Packs take a while: `then` runs when all has come, unless the
  // window is closed before.
  virtual void Import(const std::string& path, std::function<void()> then) = 0;

  // --- Packs, and samples that go along. Without them the browser has presets and nothing else.
  virtual bool HasPacks() const { return false; }
  virtual std::string PackOf(const std::string& path) const {
    return {};
  }                                                                   // the folder that "Delete All" empties
  virtual int CountIn(const std::string& folder) const { return 0; }  // how many it would delete
  virtual bool DeletesCurrent(const std::string& folder) const { return false; }  // the one that plays, too
  virtual void DeletePack(const std::string& folder) {}
  virtual void Export(const std::string& path) {}  // asks where to, as the next one
  virtual void ExportSamples() {}
  virtual void ExportAll(const std::string& archive) {}

  // --- Imports and exports that go on beside the window. Asked in each frame.
  struct Transfer {
    std::string name;  // "Exporting"; empty: there is none
    float progress = 0;
  };
  virtual Transfer Running() const { return {}; }
  virtual void CancelTransfers() {}
  virtual std::string TakeExported() { return {}; }  // the file that was written since; empty: none

  // --- What the preset display tells for a moment
  struct Arrivals {
    int presets = 0;  // that have come
    int number = 0;   // of the arrivals
  };
  Arrivals arrivals;
  void Announce(int presets) { arrivals = {presets, arrivals.number + 1}; }

 protected:
  // For SaveTarget and RenameTarget: `own` may be replaced without a question.
  static Target WhatIsAt(const std::filesystem::path& target, const std::string& own);
};

}  // namespace controls
