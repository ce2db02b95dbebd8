#pragma once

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
  virtual Title Current() const = 0;
  virtual const std::string& CurrentPath() const = 0;   // empty: none
  virtual const char* SoundMark() const { return ""; }  // two letters about how everything sounds now

  // --- All presets
  virtual const std::vector<PresetNode>& Tree() const = 0;
  virtual void Rescan() = 0;  // after changes from outside
  virtual std::string Folder() const = 0;
  virtual bool IsFactory(const std::string& path) const = 0;      // nobody deletes or renames it
  virtual std::string PackOf(const std::string& path) const = 0;  // the folder that "Delete All" empties
  virtual int CountIn(const std::string& folder) const = 0;       // how many it would delete

  // --- What can be done. None of it asks before it replaces or deletes something: preset_actions.h does.
  // What goes wrong the product tells the user itself; then nothing has changed.
  virtual void Load(const std::string& path) = 0;
  virtual void LoadNext() = 0;
  virtual void LoadPrevious() = 0;
  virtual void LoadInit() = 0;

  enum class Target { kFree, kCurrent, kOther };  // what lies where a file is to go
  virtual Target SaveTarget(const std::string& name) const = 0;
  virtual void Save(const std::string& name) = 0;
  virtual Target RenameTarget(const std::string& path, const std::string& name) const = 0;
  virtual void Rename(const std::string& path, const std::string& name) = 0;
  virtual void Delete(const std::string& path) = 0;
  virtual void DeletePack(const std::string& folder) = 0;

  // A preset, a pack, or a folder with such.
  virtual void Import(const std::string& path) = 0;
  virtual void Export(const std::string& path) = 0;  // asks where to, as the next one
  virtual void ExportSamples() = 0;
  virtual void ExportAll(const std::string& archive) = 0;

  // --- What the preset display tells for a moment
  struct Arrivals {
    int presets = 0;  // that have come
    int number = 0;   // of the arrivals
  };
  Arrivals arrivals;
  void Announce(int presets) { arrivals = {presets, arrivals.number + 1}; }
};

}  // namespace controls
