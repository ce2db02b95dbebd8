#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "instrument/core/presets/transfers.h"
#include "instrument/core/state/factory_content.h"
#include "instrument/core/state/sample_finder.h"

class ZipWriter;
struct DataFolders;
namespace iplug {
class Plugin;
}

struct PackFile {
  std::filesystem::path source;
  std::string name;  // in the pack
};

// Writes presets into one archive, with all samples, films and pictures that they play. [one thread]
class PackExport {
 public:
  // The plug-in tells the parameters' meaning.
  PackExport(const DataFolders& folders, const iplug::Plugin& plugin);

  // First the presets ("Bass/Deep.fxp"), then the archive. What can't be had is left out, and told in
  // sentences; whoever wants all of it looks there before writing.
  void Add(const PackFile& preset);
  const std::vector<std::string>& LeftOut() const { return mLeftOut; }
  bool Write(const std::filesystem::path& archive, Transfers::Progress& progress);
  const std::string& Problem() const { return mProblem; }

 private:
  // The path as it is stored, and the file that it means.
  bool AddSample(const std::string& path, const std::filesystem::path& file, const std::string& presetName);
  bool IsEverywhere(const std::string& path, const std::filesystem::path& file) const;
  std::string NewPath(const std::string& path, const std::string& presetName) const;
  bool Fail(std::string problem);

  const DataFolders& mFolders;
  const iplug::Plugin& mPlugin;
  const FactoryContent mFactory;
  SampleFinder mFinder;
  std::vector<PackFile> mPresets, mSamples;
  // How samples are called in the pack, by preset name and the path under which they are stored.
  std::map<std::pair<std::string, std::string>, std::string> mNames;
  std::set<std::string> mTaken;  // names in the pack, in small letters
  std::vector<std::string> mLeftOut;
  std::string mProblem;
};

// [in a job] One preset, which needs all that it plays.
TransferResult ExportPreset(const DataFolders& folders, const iplug::Plugin& plugin,
                            const std::filesystem::path& preset, const std::filesystem::path& archive,
                            Transfers::Progress& progress);
// All presets of the user. One missing sample of many presets stops nobody.
TransferResult ExportUserPresets(const DataFolders& folders, const iplug::Plugin& plugin,
                                 const std::filesystem::path& archive, Transfers::Progress& progress);
// All that the user has recorded, imported and collected.
TransferResult ExportUserSamples(const DataFolders& folders, const std::filesystem::path& archive,
                                 Transfers::Progress& progress);
