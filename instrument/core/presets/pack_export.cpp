/*
 * Collects presets and the samples they use into one archive, and can also archive the user's
 * samples alone. Add reads a preset, finds its files and gives each a name in the pack; Write then
 * reads the presets again and stores them with those names in place of the old paths. So each Add
 * must come before Write, and mNames links the two steps. Contents counts written bytes for the
 * progress and tells when the job is stopped. ExportPreset gives up if anything was left out,
 * while ExportUserPresets writes what it has and reports the rest.
 */
#include "instrument/core/presets/pack_export.h"

#include <algorithm>

#include "instrument/core/presets/pack_names.h"
#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/state/data_folders.h"
#include "support/files.h"
#include "support/preset_tree.h"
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

// "Bass/Deep.fxp" gives "Deep". This names the sample folder in the pack, so presets with one name
// in different folders share it.
std::string PresetName(const PackFile& preset) {
  return fs::path(preset.name).stem().string();
}

// What an archive will hold, and how much of it is written.
class Contents {
 public:
  Contents(const std::vector<PackFile>& files, Transfers::Progress& progress)
      : mFiles(files.size()), mProgress(progress) {
    for (const PackFile& file : files) {
      std::error_code error;
      const uintmax_t size = fs::file_size(file.source, error);
      mNames += file.name.size();
      // A file whose size can't be told adds nothing, instead of the huge value that file_size
      // returns on an error.
      mBytes += error ? 0 : size;
    }
  }
  bool Fit() const { return ZipWriter::Fits(mFiles, mNames, mBytes); }
  bool Took(size_t bytes) {  // false when nobody wants the archive any more
    mWritten += bytes;
    // With 50 of 200 bytes written this is 0.25. The total comes from the source files, and a
    // rewritten preset can be longer than its source, so the quotient is capped.
    mProgress = mBytes > 0 ? std::min(static_cast<float>(mWritten) / static_cast<float>(mBytes), 1.f) : 1;
    return !IsJobStopped();
  }

 private:
  const size_t mFiles;
  uint64_t mNames = 0, mBytes = 0, mWritten = 0;
  Transfers::Progress& mProgress;
};
constexpr const char* kTooMuch = "An archive can hold 65,535 files and 4 GB. This is more.";
const std::string kNoArchive = "The preset archive could not be exported. ";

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

// Samples that come with the program. The user can put others beside them, or call a folder like theirs.
bool PackExport::IsEverywhere(const std::string& path, const fs::path& file) const {
  // When the file isn't here, the stored path alone decides. A factory sample missing on this
  // computer is thus neither packed nor reported as left out.
  return IsFile(file) ? mFactory.HasUntouched(file) : IsFactorySamplePath(path, mFolders);
}

bool PackExport::AddSample(const std::string& path, const fs::path& file, const std::string& presetName) {
  // A preset may use one path several times; it is packed once. A factory sample gets no entry in
  // mNames, so NewPath leaves its path as it is.
  if (IsEverywhere(path, file) || mNames.contains({presetName, path})) return true;
  if (!file.is_absolute() || !IsFile(file) || !IsMediaFile(file)) return false;
  const std::string folder = std::string(kPackSamples) + presetName + "/";
  const fs::path wanted = FileNameOf(path);
  std::string name = wanted.string();
  // Names are compared in small letters, as some file systems don't tell "Kick.wav" from
  // "kick.wav". If a preset plays "a/kick.wav" and then "b/Kick.wav", the first stays "kick.wav"
  // and the second becomes "Kick_2.wav".
  for (int number = 2; !mTaken.insert(LowerAscii(folder + name)).second; ++number)
    name = wanted.stem().string() + "_" + std::to_string(number) + wanted.extension().string();
  mNames[{presetName, path}] = name;
  mSamples.push_back({file, folder + name});
  // A link lies beside its sample and adds its ending to the whole name: "clip.mp4" brings
  // "clip.mp4.ilink". It has to take on the sample's new name to stay with it.
  for (const char* ending : {".ilink", ".vlink"}) {
    if (IsFile(file.string() + ending)) mSamples.push_back({file.string() + ending, folder + name + ending});
  }
  return true;
}

std::string PackExport::NewPath(const std::string& path, const std::string& presetName) const {
  const auto found = mNames.find({presetName, path});
  return found == mNames.end() ? path : found->second;
}

bool PackExport::Write(const fs::path& archive, Transfers::Progress& progress) {
  std::vector<PackFile> all = mPresets;
  all.insert(all.end(), mSamples.begin(), mSamples.end());
  Contents contents(all, progress);
  const auto goesOn = [&](size_t bytes) { return contents.Took(bytes); };
  if (!contents.Fit()) return Fail(kTooMuch);
  std::error_code error;
  // Asked before the archive is opened for writing. equivalent compares the files themselves, so
  // another spelling of the same path is noticed; an archive that isn't there yet gives false.
  for (const PackFile& preset : mPresets) {
    if (fs::equivalent(preset.source, archive, error)) return Fail("It would replace the preset itself.");
  }

  ZipWriter zip;
  if (!zip.Open(archive)) return Fail(zip.Error());
  for (const PackFile& preset : mPresets) {
    const StoredPreset stored = ReadPreset(preset.source.string(), mPlugin);
    const auto packed =
        WithSamplePaths(stored, [&](const std::string& path) { return NewPath(path, PresetName(preset)); });
    // The file is read a second time and may have gone since Add. That problem is told first,
    // before a missing result is put down to size.
    if (stored.file.empty()) return Fail(stored.problem.text);
    if (!packed) return Fail("\"" + preset.name + "\" is too large for a pack.");
    if (!zip.Add(preset.name, *packed)) return Fail(zip.Error());
    if (!goesOn(packed->size())) return false;
  }
  for (const PackFile& sample : mSamples) {
    std::string link, problem;
    if (!IsMediaLink(sample.name)) {
      if (!zip.AddFile(sample.name, sample.source, goesOn)) return Fail(zip.Error());
      continue;
    }
    if (!ReadFile(sample.source, kLongestMediaLink, link, &problem)) return Fail(problem);
    // The folder in the pack is named after the preset, which is half of the key in mNames:
    // "clip.mp4.ilink" in a folder "Deep" gives "Deep".
    const std::string presetName = fs::path(sample.name).parent_path().filename().string();
    link = WithLinkedPath(link, [&](const std::string& path) { return NewPath(path, presetName); });
    if (!zip.Add(sample.name, link)) return Fail(zip.Error());
  }
  return zip.Close() || Fail(zip.Error());
}

TransferResult ExportPreset(const DataFolders& folders, const iplug::Plugin& plugin, const fs::path& preset,
                            const fs::path& archive, Transfers::Progress& progress) {
  PackExport pack(folders, plugin);
  pack.Add({preset, preset.filename()});
  if (!pack.LeftOut().empty()) return {false, {kNoArchive + pack.LeftOut().front()}};
  if (!pack.Write(archive, progress)) return {false, {kNoArchive + pack.Problem()}};
  return {};
}

TransferResult ExportUserPresets(const DataFolders& folders, const iplug::Plugin& plugin,
                                 const fs::path& archive, Transfers::Progress& progress) {
  std::vector<std::string> paths, leftOut;
  FlattenPresets(ScanPresetFolder(folders.userPresets), paths);
  PackExport pack(folders, plugin);
  bool isEmpty = true;
  for (const std::string& path : paths) {
    if (IsJobStopped()) return {false};
    if (ZipReader::IsZip(path)) {
      leftOut.push_back("\"" + fs::path(path).filename().string() + "\" is a pack already.");
      continue;
    }
    // The name keeps the subfolders below the user's presets, so two presets named alike in
    // different folders stay apart.
    pack.Add({path, fs::path(path).lexically_relative(folders.userPresets)});
    isEmpty = false;
  }
  if (isEmpty) {
    return {
        false,
        {"There are no presets of your own to export." + (leftOut.empty() ? "" : " " + FirstOf(leftOut))}};
  }
  if (!pack.Write(archive, progress)) return {false, {kNoArchive + pack.Problem()}};
  leftOut.insert(leftOut.end(), pack.LeftOut().begin(), pack.LeftOut().end());
  if (leftOut.empty()) return {};
  return {true, {"The presets were exported, but something is missing. " + FirstOf(leftOut)}};
}

TransferResult ExportUserSamples(const DataFolders& folders, const fs::path& archive,
                                 Transfers::Progress& progress) {
  std::vector<PackFile> files;
  TransferResult result;
  for (const fs::path& folder : {folders.userSamples, folders.recorded, folders.importedSamples}) {
    std::error_code error;
    fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, error), end;
    // If a folder doesn't exist, the constructor sets error and the loop is passed over, so the
    // other folders still get their turn.
    for (; !error && entry != end; entry.increment(error)) {
      std::error_code status;
      if (!IsMediaName(entry->path().native()) || !entry->is_regular_file(status)) continue;
      std::string problem;
      // Opened here only as a test. A failing AddFile below gives up the whole archive, so a file
      // that can't be read must be sorted out beforehand.
      if (InputFile file; file.Open(entry->path(), &problem)) {
        files.push_back(
            {entry->path(), WithSlashes(entry->path().lexically_relative(folders.root).string())});
      } else {
        result.problems = {problem};  // the others come all the same
      }
    }
  }
  const auto fail = [](const std::string& problem) { return TransferResult{false, {problem}}; };
  if (files.empty()) return fail("No user, recorded, or imported samples found to export.");
  Contents contents(files, progress);
  if (!contents.Fit()) return fail(kTooMuch);
  ZipWriter zip;
  if (!zip.Open(archive)) return fail(zip.Error());
  for (const PackFile& file : files) {
    if (!zip.AddFile(file.name, file.source, [&](size_t bytes) { return contents.Took(bytes); }))
      return fail(zip.Error());
  }
  return zip.Close() ? result : fail(zip.Error());
}
