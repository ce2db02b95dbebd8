/*
 * Copies presets, samples and one table file from a source folder into the data root, and keeps a
 * list of its copies to tell files the user changed from untouched ones. The constructor reads
 * that list into mInstalled. Install() walks the source and gathers work in mCopies, then
 * CopyAll() does it and Remember() writes the list. RemoveFormerPresets() relies on mOffered,
 * which grows over the calls of Install(), so it has to come after the last one.
 */
#include "instrument/core/state/factory_content.h"

#include <algorithm>
#include <sstream>
#include <utility>

#include "support/files.h"
#include "support/fnv.h"
#include "support/worker_queue.h"

namespace fs = std::filesystem;

namespace {

constexpr uint64_t kLargestFile = uint64_t{1} << 30;
constexpr uint64_t kLargestList = 16 << 20;
constexpr const char* kSums = "sums:\n";

// Gives the smallest time there is on failure, so a source whose time can't be read doesn't count
// as newer.
int64_t TimeOf(const fs::path& file) {
  std::error_code error;
  return fs::last_write_time(file, error).time_since_epoch().count();
}

uint64_t SumOf(const fs::path& file) {
  std::string bytes;
  return ReadFile(file, kLargestFile, bytes) ? Fnv(bytes.data(), bytes.size()) : 0;
}

bool AreEqual(const fs::path& a, const fs::path& b) {
  std::error_code error;
  std::string bytes[2];
  return fs::file_size(a, error) == fs::file_size(b, error) && ReadFile(a, kLargestFile, bytes[0]) &&
         ReadFile(b, kLargestFile, bytes[1]) && bytes[0] == bytes[1];
}

}  // namespace

// Each line of the list: size, two times, path. Behind them, where older versions read no further, the sums.
FactoryContent::FactoryContent(const fs::path& dataRoot, std::function<void()> beforeChanges)
    : mRoot(dataRoot), mList(dataRoot / "factory.list"), mBeforeChanges(std::move(beforeChanges)) {
  std::string text;
  if (!ReadFile(mList, kLargestList, text)) return;
  std::istringstream lines(text);
  Installed entry;
  std::string path;
  while (lines >> entry.size >> entry.time >> entry.sourceTime && lines.ignore() &&
         std::getline(lines, path)) {
    mInstalled[path] = entry;
  }
  // Reading a size from "sums:" failed without taking a character, and nothing more can be read
  // until the failure is cleared. In a list without sums the entries keep the sum 0.
  lines.clear();
  std::getline(lines, path);  // the rest of kSums
  for (uint64_t sum; lines >> sum && lines.ignore() && std::getline(lines, path);) {
    if (const auto known = mInstalled.find(path); known != mInstalled.end()) known->second.sum = sum;
  }
}

// The callback is taken out before it runs, so the first change, a copy or a removal, calls it and
// later ones don't.
void FactoryContent::Announce() {
  if (const auto announce = std::exchange(mBeforeChanges, nullptr)) announce();
}

std::string FactoryContent::Install(const fs::path& source) {
  mProblem.clear();
  InstallFolder(source / "Factory Presets", mRoot / "presets");
  InstallFolder(source / "Factory Samples", mRoot / "Samples");
  std::error_code error;
  if (const fs::path tables = source / "Velmora_AWTables.bin"; fs::is_regular_file(tables, error)) {
    InstallFile(tables, mRoot / tables.filename());
  }
  if (!mCopies.empty()) CopyAll();
  if (mHasNews) Remember();
  return mProblem;
}

void FactoryContent::RemoveFormerPresets() {
  const fs::path presets = mRoot / "presets";
  const auto isPreset = [&](const fs::path& file) {
    return *file.lexically_relative(presets).begin() != "..";
  };
  // If a source was read in part, or no preset was offered at all, presets that are still wanted
  // would look like former ones and be deleted.
  if (!mIsComplete || std::none_of(mOffered.begin(), mOffered.end(), isPreset)) return;
  const size_t before = mInstalled.size();
  for (auto known = mInstalled.begin(); known != mInstalled.end();) {
    const fs::path file = mRoot / known->first;
    std::error_code error;
    const bool goes = isPreset(file) && !mOffered.contains(file) && HasUntouched(file);
    if (goes) Announce();
    if (!goes || !fs::remove(file, error)) {
      ++known;
      continue;
    }
    known = mInstalled.erase(known);
    // Its folder goes with the last one, if nothing else lies there.
    for (fs::path folder = file.parent_path(); folder != presets && fs::remove(folder, error);)
      folder = folder.parent_path();
  }
  if (mInstalled.size() != before) Remember();
}

// The time is compared first, as that needs no reading. With the same size but time 900 instead of
// 500, the bytes decide, if their sum is known.
bool FactoryContent::HasUntouched(const fs::path& file) const {
  const auto known = mInstalled.find(file.lexically_relative(mRoot).string());
  std::error_code error;
  return known != mInstalled.end() && fs::file_size(file, error) == known->second.size &&
         (TimeOf(file) == known->second.time || (known->second.sum && SumOf(file) == known->second.sum));
}

bool FactoryContent::HasFolder(const fs::path& folder) const {
  const fs::path inside = folder.lexically_relative(mRoot);
  if (inside.empty()) return false;  // or everything would be in it
  // The separator at the end keeps "presets/Bass" from matching "presets/Bassline/a". Paths below
  // a folder lie together in the sorted map, so a look at the first one is enough.
  const std::string start = (inside / "").string();
  const auto first = mInstalled.lower_bound(start);
  return first != mInstalled.end() && first->first.starts_with(start);
}

void FactoryContent::InstallFolder(const fs::path& source, const fs::path& target) {
  std::error_code error;
  fs::recursive_directory_iterator entry(source, fs::directory_options::skip_permission_denied, error);
  if (error == std::errc::no_such_file_or_directory) return;
  while (!error && entry != fs::recursive_directory_iterator()) {
    std::error_code status;
    if (entry->is_regular_file(status)) {
      const fs::path file = target / entry->path().lexically_relative(source);
      // Noted even if nothing is copied, or RemoveFormerPresets() would take it for a former one.
      mOffered.insert(file);
      InstallFile(entry->path(), file);
    }
    entry.increment(error);
  }
  if (error) mIsComplete = false;
}

void FactoryContent::InstallFile(const fs::path& source, const fs::path& target) {
  std::error_code error;
  if (fs::exists(fs::symlink_status(target, error))) {
    const auto known = mInstalled.find(target.lexically_relative(mRoot).string());
    // A file that is there but not known is left as it is. If its bytes equal the source's, it is
    // queued as done: CopyAll() then writes nothing, but enters it in mInstalled.
    if (known == mInstalled.end()) {
      // The user's own, unless the program was ended before it could remember its copy.
      if (AreEqual(source, target)) mCopies.push_back({source, target, true});
      return;
    }
    if (!HasUntouched(target)) return;
    Installed& entry = known->second;
    // After a move the new time is stored, so that the next check needn't read the bytes. A sum of
    // 0 gets this far only with a matching time, so it can be filled in from the file.
    if (entry.sum == 0 || entry.time != TimeOf(target)) {
      if (entry.sum == 0) entry.sum = SumOf(target);
      entry.time = TimeOf(target);
      mHasNews = true;
    }
    // With a remembered source time of 700, a source of 700 is left alone and one of 701 is
    // copied.
    if (TimeOf(source) <= entry.sourceTime) return;
  }
  mCopies.push_back({source, target});
}

// Side by side: the disk takes as long for many files as for one.
void FactoryContent::CopyAll() {
  constexpr size_t kMostThreads = 16;
  Announce();
  {
    WorkerQueue workers("factory", static_cast<int>(std::min(mCopies.size(), kMostThreads)));
    // Each job writes to its own Copy alone. The jobs hold references into mCopies, so it mustn't
    // grow while they run.
    for (Copy& copy : mCopies) {
      if (copy.isDone) continue;
      workers.Post([&copy] {
        std::string bytes;
        if (ReadFile(copy.source, kLargestFile, bytes, &copy.problem))
          copy.isDone = WriteFile(copy.target, bytes, &copy.problem);
        copy.sum = Fnv(bytes.data(), bytes.size());
      });
    }
  }
  // mInstalled is changed here and not in the jobs, so it needs no lock. A failed copy leaves the
  // former entry as it was.
  for (const Copy& copy : mCopies) {
    if (copy.isDone) {
      std::error_code error;
      mInstalled[copy.target.lexically_relative(mRoot).string()] = {
          fs::file_size(copy.target, error), TimeOf(copy.target), TimeOf(copy.source), copy.sum};
    } else if (mProblem.empty()) {
      mProblem = copy.problem;
    }
  }
  mCopies.clear();
  mHasNews = true;
}

void FactoryContent::Remember() {
  std::string text;
  for (const auto& [path, entry] : mInstalled) {
    text += std::to_string(entry.size) + " " + std::to_string(entry.time) + " " +
            std::to_string(entry.sourceTime) + " " + path + "\n";
  }
  text += kSums;
  for (const auto& [path, entry] : mInstalled) {
    if (entry.sum) text += std::to_string(entry.sum) + " " + path + "\n";
  }
  mHasNews = false;
  std::string problem;
  if (!WriteFile(mList, text, &problem) && mProblem.empty()) mProblem = problem;
}
