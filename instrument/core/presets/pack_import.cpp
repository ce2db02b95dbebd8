/*
 * Imports a pack in three passes through the archive, driven by Run. The first writes nothing: it
 * counts the presets that can be read and, for each sample folder, strikes out the places where a
 * different file has one of the names. The second writes the samples to the first place that is
 * left, and the third writes the presets with their paths turned to it. mSamples carries the
 * choice from pass to pass, and mWritten lists new files, so that TakeBack can remove them when
 * the import fails.
 */
#include "instrument/core/presets/pack_import.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "instrument/core/presets/pack_names.h"
#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/state/data_folders.h"
#include "support/files.h"
#include "support/preset_file.h"
#include "support/text.h"

namespace fs = std::filesystem;

namespace {

constexpr uint64_t kLargestPreset = kLargestPresetChunk + 60;
constexpr const char* kStopped = "It was cancelled.";
constexpr const char* kTooLarge = "It would unpack to far more than it seems to hold.";

// What desktops put into archives by themselves.
bool IsClutter(const std::string& name) {
  const std::string file = name.substr(name.rfind('/') + 1);
  return name.find("__MACOSX/") != std::string::npos || file.starts_with("._") || file == ".DS_Store";
}

// Names that begin with a dot are never listed.
std::string PackName(const fs::path& pack) {
  const std::string name = pack.stem().string();
  return name.starts_with('.') ? "Pack" + name : name;
}
fs::path PresetName(const fs::path& inPack) {
  fs::path listed;
  for (const fs::path& part : inPack) {
    const std::string name = part.string();
    const size_t start = name == "." || name == ".." ? 0 : std::min(name.find_first_not_of('.'), name.size());
    listed /= start == 0 ? name : "Preset " + name.substr(start);
  }
  return listed.replace_extension(".fxp");
}

bool Exists(const fs::path& path) {
  // Asks about the link itself, so one that points nowhere still counts as a name that is taken.
  std::error_code error;
  return fs::exists(fs::symlink_status(path, error));
}

// A file that is there already, compared with one that comes in pieces.
class Comparison {
 public:
  explicit Comparison(const fs::path& path) : mIsSame(mFile.Open(path)) {}

  void Take(std::string_view piece) {
    if (!mIsSame) return;
    mBuffer.resize(piece.size());
    const int64_t count = mFile.ReadAt(mPosition, mBuffer.data(), piece.size());
    mIsSame = count == static_cast<int64_t>(piece.size()) && piece == mBuffer;
    mPosition += piece.size();
  }
  // Equal pieces aren't enough: if 8 bytes came and all match, but the file has 10, it is another
  // one. A file that couldn't be opened counts as different too.
  bool IsSame() const { return mIsSame && mPosition == mFile.Size(); }

 private:
  InputFile mFile;
  bool mIsSame;
  uint64_t mPosition = 0;
  std::string mBuffer;
};

std::string LinkIn(const fs::path& place, std::string_view link) {
  return WithLinkedPath(link, [&](const std::string& path) { return (place / FileNameOf(path)).string(); });
}

}  // namespace

PackImport::PackImport(const fs::path& pack, const DataFolders& folders, const iplug::Plugin& plugin,
                       Transfers::Progress& progress)
    : mPack(pack), mFolders(folders), mPlugin(plugin), mProgress(progress) {
  std::error_code error;
  const uintmax_t size = fs::file_size(pack, error);
  // A pack of 100 MB may unpack to 2,000 MB, but one of 10 MB to 1 GiB, which is the least bound
  // and also serves when the size can't be read.
  mMostUnpacked = std::max<uint64_t>(error ? 0 : 20 * size, 1 << 30);  // honest samples shrink by half
}

bool PackImport::Fail(const std::string& reason) {
  // The first reason stays. Run relies on this: its closing Fail is heard only if nothing has
  // failed before.
  if (mProblem.empty()) mProblem = "\"" + mPack.filename().string() + "\" can't be imported. " + reason;
  return false;
}

PackImport::Entry PackImport::Classify() const {
  const std::string name = WithSlashes(mZip.Name());
  if (mZip.IsFolder() || IsClutter(name)) return {};
  const std::string lower = LowerAscii(name);
  if (lower.ends_with(".fxp")) return {Entry::kPreset, PresetName(name), fs::path(name).stem().string()};
  if (!lower.starts_with(kPackSamples) || !IsMediaName(lower)) return {};
  const auto inside = PathInside(mFolders.importedSamples, name.substr(kPackSamples.size()));
  if (!inside) return {};
  // "Deep/kick.wav" becomes the sample "kick.wav" of folder "Deep". A preset "Deep.fxp" gets the
  // same folder from its stem, and that is how WritePreset joins them. A sample without a folder
  // goes under the pack's name.
  const fs::path way = inside->lexically_relative(mFolders.importedSamples);
  if (!way.has_parent_path()) return {Entry::kSample, way, PackName(mPack)};
  return {Entry::kSample, way.lexically_relative(*way.begin()), way.begin()->string()};
}

bool PackImport::ForEach(const std::function<bool(const Entry&)>& visit) {
  std::string problem;
  if (!mZip.Open(mPack, mMostUnpacked, &problem)) return Fail(problem);
  ++mPasses;
  while (mZip.Next()) {
    if (!GoesOn()) return Fail(kStopped);
    const Entry entry = Classify();
    if (entry.kind != Entry::kOther && !visit(entry)) return false;
  }
  if (mZip.End() == ZipReader::Result::TooLarge) return Fail(kTooLarge);
  // Damage in the archive doesn't end the import: what came before it is used, and Run says that a
  // part is missing.
  mIsWhole &= mZip.End() == ZipReader::Result::Done;
  return true;
}

// Samples are read twice: once to be compared with those that are there. The presets come quickly.
bool PackImport::GoesOn() {
  // Halfway through the first pass this is 0.25, halfway through the second 0.75. The third would
  // go beyond 1 and is capped there.
  const double pass =
      static_cast<double>(mZip.Position()) / static_cast<double>(std::max<uint64_t>(mZip.FileSize(), 1));
  mProgress = static_cast<float>(std::min((mPasses - 1 + pass) / 2, 1.0));
  return !IsJobStopped();
}

bool PackImport::Run() {
  const auto look = [this](const Entry& entry) {
    return entry.kind == Entry::kPreset ? LookAtPreset() : LookAtSample(entry);
  };
  const auto writeSample = [this](const Entry& entry) {
    return entry.kind != Entry::kSample || WriteSample(entry);
  };
  const auto writePreset = [this](const Entry& entry) {
    return entry.kind != Entry::kPreset || WritePreset(entry);
  };
  if (!ForEach(look)) return false;
  if (mUsable == 0) return Fail(mRefusal.empty() ? "It holds no presets." : mRefusal);
  // Presets come last: none is ever there without its samples.
  if (ForEach(writeSample) && ForEach(writePreset) && !mPresets.empty()) {
    if (!mIsWhole)
      mProblem = "A part of \"" + mPack.filename().string() + "\" can't be used. The rest was imported.";
    for (const std::string& name : mLeftOut)
      mProblem += (name == *mLeftOut.begin() ? " Left out: " : ", ") + name;
    return true;
  }
  TakeBack();
  return Fail("None of its presets has a name that can be used.");
}

bool PackImport::LookAtPreset() {
  std::string bytes;
  const bool isWhole = mZip.Read(kLargestPreset, bytes) == ZipReader::Result::Done;
  const StoredPreset preset = ReadPresetBytes(isWhole ? std::move(bytes) : "", mZip.Name(), mPlugin);
  if (preset) {
    ++mUsable;
  } else {
    LeaveOutPreset();
    mRefusal = preset.problem.text;
  }
  return true;
}

void PackImport::LeaveOutPreset() {
  mIsWhole = false;
  mLeftOut.insert(fs::path(WithSlashes(mZip.Name())).stem().string());
}

PackImport::SampleFolder& PackImport::Folder(const std::string& name) {
  const auto [found, isNew] = mSamples.try_emplace(name);
  SampleFolder& folder = found->second;
  if (isNew) {
    // Notes the folders that have this name already and a place that is free; a plain file in the
    // way is passed over. A free place has no files to differ, so LookAtSample doesn't strike it
    // out.
    FreePath(mFolders.importedSamples / name, [&](const fs::path& place) {
      std::error_code error;
      const bool isTaken = Exists(place);
      if (!isTaken || fs::is_directory(place, error)) folder.places.push_back(place);
      return isTaken;
    });
  }
  return folder;
}

// Sorts out the places where another file has this name.
bool PackImport::LookAtSample(const Entry& entry) {
  SampleFolder& folder = Folder(entry.folder);
  std::map<fs::path, Comparison> there;
  for (const fs::path& place : folder.places) {
    if (Exists(place / entry.name)) there.try_emplace(place, place / entry.name);
  }
  ZipReader::Result result;
  // The path in a link depends on where the link lies, so it is compared with the text that would
  // be written in that place.
  if (IsMediaLink(entry.name.native())) {
    std::string link;
    result = mZip.Read(kLongestMediaLink, link);
    for (auto& [place, comparison] : there) comparison.Take(LinkIn(place, link));
  } else {
    result = mZip.Read(mMostUnpacked, [&](std::string_view piece) {
      for (auto& [place, comparison] : there) comparison.Take(piece);
      return GoesOn();
    });
    if (result == ZipReader::Result::Stopped) return Fail(kStopped);
    if (result == ZipReader::Result::TooLarge) return Fail(kTooLarge);
  }
  // Without an entry in files, WriteSample passes the sample over and WritePreset leaves its path
  // as stored.
  if (result != ZipReader::Result::Done) {
    mIsWhole = false;
    return true;
  }
  folder.files.insert(entry.name);
  for (const auto& [place, comparison] : there) {
    // One different file costs the place for the whole folder: if it holds another "kick.wav", all
    // samples of "Deep" move on to the next place and so stay together.
    if (!comparison.IsSame()) std::erase(folder.places, place);
  }
  return true;
}

bool PackImport::WriteSample(const Entry& entry) {
  const SampleFolder& folder = Folder(entry.folder);
  const fs::path place = folder.places.front(), target = place / entry.name;
  // A target that exists was found to be the same in the first pass, or has just come from this
  // pack. What was there before stays out of mWritten, so TakeBack doesn't touch it.
  if (!folder.files.contains(entry.name) || Exists(target)) return true;
  SafeFile file;
  if (!file.Open(target)) return Fail(file.Error());
  ZipReader::Result result;
  if (IsMediaLink(entry.name.native())) {
    std::string link;
    result = mZip.Read(kLongestMediaLink, link);
    file.Write(LinkIn(place, link));
  } else {
    result = mZip.Read(mMostUnpacked, [&](std::string_view piece) { return file.Write(piece) && GoesOn(); });
  }
  if (IsJobStopped()) return Fail(kStopped);
  if (result == ZipReader::Result::Damaged) return true;
  if (!file.Commit()) return Fail(file.Error());
  mWritten.push_back(target);
  return true;
}

bool PackImport::WritePreset(const Entry& entry) {
  std::string bytes;
  if (mZip.Read(kLargestPreset, bytes) != ZipReader::Result::Done) return true;  // as was seen before
  const StoredPreset preset = ReadPresetBytes(std::move(bytes), mZip.Name(), mPlugin);
  // mUsable is final since the first pass. "Bass.zip" with two usable presets puts them in a
  // folder "Bass"; a single one lies directly among the imported presets, without the folders it
  // had in the pack.
  const bool hasFolder = mUsable > 1 && LowerAscii(mPack.extension().string()) != ".fxp";
  const fs::path& imported = mFolders.importedPresets;
  const auto target = hasFolder ? PathInside(imported / PackName(mPack), entry.name.native())
                                : PathInside(imported, entry.name.filename().native());
  const auto samples = mSamples.find(entry.folder);
  const auto moved = WithSamplePaths(preset, [&](const std::string& path) {
    const std::string name = FileNameOf(path);
    // Only a sample that the first pass could read whole gets a new path: "old/kick.wav" then
    // means "kick.wav" in the chosen place. A factory path stays, even if the pack has a file of
    // that name.
    const bool isInPack = samples != mSamples.end() && samples->second.files.contains(name) &&
                          !IsFactorySamplePath(path, mFolders);
    return isInPack ? (samples->second.places.front() / name).string() : path;
  });
  if (!preset || !target || !moved) {
    LeaveOutPreset();
    return true;
  }
  std::string problem;
  bool isNew = false;
  const auto file = AddFile(*target, *moved, &problem, &isNew);
  if (!file) return Fail(problem);
  // A file that was there already counts as a preset of the pack, but TakeBack must not remove it.
  if (isNew) mWritten.push_back(*file);
  mPresets.push_back(file->string());
  return true;
}

void PackImport::TakeBack() {
  mPresets.clear();
  std::error_code error;
  for (const fs::path& file : mWritten) {
    fs::remove(file, error);
    // Folders go too, as far as they are empty now.
    fs::path folder = file.parent_path();
    // remove fails on a folder that still holds something, which ends the climb. The two import
    // folders themselves stay even when empty.
    while (folder != mFolders.importedPresets && folder != mFolders.importedSamples &&
           fs::remove(folder, error))
      folder = folder.parent_path();
  }
}
