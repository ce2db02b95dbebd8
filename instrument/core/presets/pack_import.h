#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "instrument/core/presets/transfers.h"
#include "support/zip.h"

struct DataFolders;
namespace iplug {
class Plugin;
}

// Brings the presets of a pack among the imported ones, and their samples among the imported samples. Nothing
// that is there is replaced: what is the same stays, and what isn't gets another place. Packs come from
// anywhere, so nothing is believed that they say of themselves. [one thread]
class PackImport {
 public:
  // The plug-in tells the parameters' meaning.
  PackImport(const std::filesystem::path& pack, const DataFolders& folders, const iplug::Plugin& plugin,
             Transfers::Progress& progress);

  // False when no preset came, or when its job was stopped; then nothing has changed.
  bool Run();
  const std::vector<std::string>& Presets() const { return mPresets; }  // as the pack has them, all there now
  const std::string& Problem() const { return mProblem; }  // also when only a part of the pack could be used

 private:
  // The samples of all presets with one name.
  struct SampleFolder {
    std::set<std::filesystem::path> files;      // below it
    std::vector<std::filesystem::path> places;  // where they can lie; the first one that fits is taken
  };
  struct Entry {
    enum Kind { kOther, kPreset, kSample } kind = kOther;
    std::filesystem::path name;  // of a sample within its folder
    std::string folder;          // of the samples
  };

  Entry Classify() const;
  // Those that can be used, until a visit fails.
  bool ForEach(const std::function<bool(const Entry&)>& visit);
  bool GoesOn();  // asked with each piece
  bool LookAtPreset();
  void LeaveOutPreset();
  bool LookAtSample(const Entry& entry);
  bool WriteSample(const Entry& entry);
  bool WritePreset(const Entry& entry);
  SampleFolder& Folder(const std::string& name);
  bool Fail(const std::string& reason);
  void TakeBack();

  const std::filesystem::path mPack;
  const DataFolders& mFolders;
  const iplug::Plugin& mPlugin;
  Transfers::Progress& mProgress;
  uint64_t mMostUnpacked;
  ZipReader mZip;
  int mPasses = 0;                 // through the archive
  int mUsable = 0;                 // presets
  std::string mRefusal;            // why another one isn't
  bool mIsWhole = true;            // nothing had to be left out
  std::set<std::string> mLeftOut;  // of the presets, by name
  std::map<std::string, SampleFolder> mSamples;
  std::vector<std::filesystem::path> mWritten;
  std::vector<std::string> mPresets;
  std::string mProblem;
};
