#include "instrument/core/presets/pack_export.h"

#include <algorithm>

#include "instrument/core/presets/pack_names.h"
#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/state/data_folders.h"
#include "support/files.h"
#include "support/text.h"
#include "support/zip.h"

namespace fs = std::filesystem;

namespace {

bool IsFile(const fs::path& path) {
  std::error_code error;
  return fs::is_regular_file(path, error);
}

// By a block or by a clip: then no other file will do.
bool IsHeard(const SoundRecord& sound, const std::string& path) {
  const auto plays = [&](const auto& each) { return each.samplePath == path; };
  return std::any_of(sound.samples.begin(), sound.samples.end(), plays) ||
         std::any_of(
             sound.project.audioTracks.begin(), sound.project.audioTracks.end(),
             [&](const auto& track) { return std::any_of(track.items.begin(), track.items.end(), plays); });
}

std::string PresetName(const PackFile& preset) {
  return fs::path(preset.name).stem().string();
}

bool Fits(const std::vector<PackFile>& files) {
  uint64_t names = 0, contents = 0;
  for (const PackFile& file : files) {
    std::error_code error;
    const uintmax_t size = fs::file_size(file.source, error);
    names += file.name.size();
    contents += error ? 0 : size;
  }
  return ZipWriter::Fits(files.size(), names, contents);
}
constexpr const char* kTooMuch = "An archive can hold 65,535 files and 4 GB. This is more.";

}  // namespace

PackExport::PackExport(const DataFolders& folders, const iplug::Plugin& plugin)
    : mFolders(folders), mPlugin(plugin), mFactory(folders.root), mFinder(folders) {}

bool PackExport::Fail(std::string problem) {
  if (mProblem.empty()) mProblem = std::move(problem);
  return false;
}

void PackExport::Add(const PackFile& preset) {
  const StoredPreset stored = ReadPreset(preset.source.string(), mPlugin);
  if (!stored) return mLeftOut.push_back(stored.problem.text);
  mPresets.push_back({preset.source, WithSlashes(preset.name)});
  for (const std::string& path : GetUsedSamplePaths(stored)) {
    const fs::path file = IsHeard(*stored.sound.record, path) ? mFinder.Find(path) : mFinder.FindAny(path);
    if (!AddSample(path, file, PresetName(mPresets.back())))
      mLeftOut.push_back("\"" + preset.source.stem().string() + "\" plays \"" + path +
                         "\", which can't be found.");
  }
}

// Samples that come with the program. The user can put others beside them.
bool PackExport::IsEverywhere(const std::string& path, const fs::path& file) const {
  const bool isLibrary = IsFile(file) && file.lexically_relative(mFolders.samples).begin()->native() != "..";
  return IsFactorySamplePath(path, mFolders) && (!isLibrary || mFactory.HasUntouched(file));
}

bool PackExport::AddSample(const std::string& path, const fs::path& file, const std::string& presetName) {
  if (IsEverywhere(path, file) || mNames.contains({presetName, path})) return true;
  if (!file.is_absolute() || !IsFile(file) || !IsMediaFile(file)) return false;
  const std::string folder = std::string(kPackSamples) + presetName + "/";
  const fs::path wanted = FileNameOf(path);
  std::string name = wanted.string();
  for (int number = 2; !mTaken.insert(LowerAscii(folder + name)).second; ++number)
    name = wanted.stem().string() + "_" + std::to_string(number) + wanted.extension().string();
  mNames[{presetName, path}] = name;
  mSamples.push_back({file, folder + name});
  for (const char* ending : {".ilink", ".vlink"}) {
    if (IsFile(file.string() + ending)) mSamples.push_back({file.string() + ending, folder + name + ending});
  }
  return true;
}

std::string PackExport::NewPath(const std::string& path, const std::string& presetName) const {
  const auto found = mNames.find({presetName, path});
  return found == mNames.end() ? path : found->second;
}

bool PackExport::Write(const fs::path& archive) {
  std::vector<PackFile> all = mPresets;
  all.insert(all.end(), mSamples.begin(), mSamples.end());
  if (!Fits(all)) return Fail(kTooMuch);
  std::error_code error;
  for (const PackFile& preset : mPresets) {
    if (fs::equivalent(preset.source, archive, error)) return Fail("It would replace the preset itself.");
  }

  ZipWriter zip;
  if (!zip.Open(archive)) return Fail(zip.Error());
  for (const PackFile& preset : mPresets) {
    const StoredPreset stored = ReadPreset(preset.source.string(), mPlugin);
    const auto packed =
        WithSamplePaths(stored, [&](const std::string& path) { return NewPath(path, PresetName(preset)); });
    if (stored.file.empty()) return Fail(stored.problem.text);
    if (!packed) return Fail("\"" + preset.name + "\" is too large for a pack.");
    if (!zip.Add(preset.name, *packed)) return Fail(zip.Error());
  }
  for (const PackFile& sample : mSamples) {
    std::string link, problem;
    if (!IsMediaLink(sample.name)) {
      if (!zip.AddFile(sample.name, sample.source)) return Fail(zip.Error());
      continue;
    }
    if (!ReadFile(sample.source, kLongestMediaLink, link, &problem)) return Fail(problem);
    const std::string presetName = fs::path(sample.name).parent_path().filename().string();
    link = WithLinkedPath(link, [&](const std::string& path) { return NewPath(path, presetName); });
    if (!zip.Add(sample.name, link)) return Fail(zip.Error());
  }
  return zip.Close() || Fail(zip.Error());
}

bool ExportUserSamples(const DataFolders& folders, const fs::path& archive, std::string& problem) {
  std::vector<PackFile> files;
  for (const fs::path& folder : {folders.userSamples, folders.recorded, folders.importedSamples}) {
    std::error_code error;
    fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, error), end;
    for (; !error && entry != end; entry.increment(error)) {
      std::error_code status;
      if (!IsMediaName(entry->path().native()) || !entry->is_regular_file(status)) continue;
      if (InputFile file; !file.Open(entry->path(), &problem)) continue;  // the others come all the same
      files.push_back({entry->path(), WithSlashes(entry->path().lexically_relative(folders.root).string())});
    }
  }
  const auto fail = [&](const std::string& text) { return problem = text, false; };
  if (files.empty()) return fail("No user, recorded, or imported samples found to export.");
  if (!Fits(files)) return fail(kTooMuch);
  ZipWriter zip;
  if (!zip.Open(archive)) return fail(zip.Error());
  for (const PackFile& file : files) {
    if (!zip.AddFile(file.name, file.source)) return fail(zip.Error());
  }
  return zip.Close() || fail(zip.Error());
}
