/*
 * Turns stored or dropped path texts into paths of files on this machine. A text is first stripped
 * to one or two meanings, as it stands and with its escapes decoded, and the searches try these in
 * order. Find tries the path itself, then its tail below our folders, then a bare name;
 * FindNamesake goes by the file name alone, and FindAny combines the two. The name index is built
 * by the first search that needs it and is kept without a lock, so a finder must not be shared
 * between threads.
 */
#include "instrument/core/state/sample_finder.h"

#include <algorithm>

#include "instrument/core/state/data_folders.h"
#include "support/text.h"

namespace fs = std::filesystem;

namespace {

// The overload with an error code doesn't throw: a path that can't be examined counts as absent.
bool Exists(const fs::path& path) {
  std::error_code error;
  return !path.empty() && fs::exists(path, error);
}
bool IsFile(const fs::path& path) {
  std::error_code error;
  return fs::is_regular_file(path, error);
}

std::optional<int> HexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return std::nullopt;
}

// Decodes a percent sign with two hex digits behind it: in "My%20Kick.wav" 2 * 16 + 0 = 32 gives a
// space. Anything else stays as it is, such as the sign in "100% wet", and also "%00", since a
// byte of 0 stands for "not decoded" here.
std::string Unescape(std::string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    const auto high = text[i] == '%' && i + 2 < text.size() ? HexDigit(text[i + 1]) : std::nullopt;
    const auto low = high ? HexDigit(text[i + 2]) : std::nullopt;
    const int byte = low ? *high * 16 + *low : 0;
    result += byte ? static_cast<char>(byte) : text[i];
    if (byte) i += 2;
  }
  return std::string(Trim(result));
}

// Only the first line counts, so a list of several files gives its first. Then one matching pair
// of quotes or angle brackets goes; a single character can't be a pair and is left.
std::string_view WithoutQuotes(std::string_view text) {
  text = Trim(text);
  text = Trim(text.substr(0, text.find_first_of("\r\n")));
  if (text.size() < 2) return text;
  const char first = text.front(), last = text.back();
  const bool quoted = (first == last && (first == '"' || first == '\'')) || (first == '<' && last == '>');
  return quoted ? Trim(text.substr(1, text.size() - 2)) : text;
}

bool TakeScheme(std::string_view& text) {
  constexpr std::string_view kScheme = "file://";
  if (!text.starts_with(kScheme)) return false;
  text.remove_prefix(kScheme.size());
  const bool drive = text.size() >= 3 && text[0] == '/' && text[2] == ':' && std::isalpha(uint8_t(text[1]));
  if (drive) text.remove_prefix(1);
  return true;
}

// What a stored path may mean, the most likely first.
std::vector<std::string> Meanings(std::string_view text) {
  text = WithoutQuotes(text);
  std::vector<std::string> meanings;
  // An address is escaped, so only its decoded form counts. Other text may hold a real percent
  // sign and is tried as it stands first. Either way there is at least one entry, on which
  // CleanFilePath relies.
  if (!TakeScheme(text)) meanings.emplace_back(text);
  if (std::string plain = Unescape(text); meanings.empty() || plain != meanings[0]) {
    meanings.push_back(std::move(plain));
  }
  return meanings;
}

}  // namespace

std::string CleanFilePath(std::string_view text) {
  const std::vector<std::string> meanings = Meanings(text);
  return Exists(meanings.front()) ? meanings.front() : meanings.back();
}

std::string SampleFinder::Find(const std::string& stored) {
  std::vector<std::string> meanings = Meanings(stored);
  for (const std::string& text : meanings) {
    if (text.starts_with('/') && Exists(text)) return text;  // never what lies in the working folder
  }
  for (std::string& text : meanings) {
    // FindMoved needs slashes to see the folders of a Windows path. The change is made in place
    // because the next loop also tells a bare name by its lack of slashes.
    std::replace(text.begin(), text.end(), '\\', '/');
    if (const auto found = FindMoved(text)) return found->string();
  }
  for (const std::string& text : meanings) {  // some never said where
    const auto found = text.find('/') == std::string::npos ? FindByName(text) : std::nullopt;
    if (found) return found->string();
  }
  return stored;
}

std::string SampleFinder::FindNamesake(const std::string& stored) {
  for (std::string& text : Meanings(stored)) {
    std::replace(text.begin(), text.end(), '\\', '/');
    if (const auto found = FindByName(text)) return found->string();
  }
  return {};
}

std::string SampleFinder::FindAny(const std::string& stored) {
  std::string own = Find(stored);
  // Find may give a folder, or the stored path of a file that is gone. Neither is a file, so a
  // namesake is looked for.
  if (own.empty() || IsFile(own)) return own;
  const std::string other = FindNamesake(stored);
  return other.empty() ? own : other;
}

// In "/old/User Samples/Drums/kick.wav" the second folder is a known name, so its tail
// "Drums/kick.wav" is looked up in our own folder of that kind. Tails without a file there are
// kept for a second pass through the other folders.
std::optional<fs::path> SampleFinder::FindMoved(const Path& path) const {
  const std::pair<const char*, Path> known[] = {{"User Samples", mFolders.userSamples},
                                                {"Recorded", mFolders.recorded},
                                                {"Samples", mFolders.samples},
                                                {"Factory Samples", mFolders.samples},
                                                {"Imported Samples", mFolders.importedSamples},
                                                {"imported samples", mFolders.importedSamples},
                                                {"Render", mFolders.root / "Render"}};
  std::vector<Path> tails;
  Path before;
  // The step runs after the body, so "before" holds just what lies in front of this part.
  for (auto part = path.begin(); part != path.end(); before /= *part++) {
    for (const auto& [name, folder] : known) {
      if (*part != name) continue;
      // The user may call a folder like that of the factory's. It wasn't one if what it lay in is still
      // there.
      if (folder == mFolders.samples && (!tails.empty() || Exists(before))) continue;
      Path tail;
      for (auto behind = std::next(part); behind != path.end(); ++behind) tail /= *behind;
      if (tail.empty()) continue;
      if (IsFile(folder / tail)) return folder / tail;
      tails.push_back(std::move(tail));
    }
  }
  // In another one of our folders. The factory has its own Kick.wav, which is another sound.
  for (const Path& tail : tails) {
    for (const auto& [name, folder] : known) {
      if (folder != mFolders.samples && IsFile(folder / tail)) return folder / tail;
    }
    if (IsFile(mFolders.root / tail)) return mFolders.root / tail;
  }
  return std::nullopt;
}

std::optional<fs::path> SampleFinder::FindByName(const Path& path) {
  if (!path.has_filename()) return std::nullopt;
  if (!mIndexed) {
    for (const Path& folder : {mFolders.userSamples, mFolders.recorded, mFolders.samples,
                               mFolders.importedSamples, mFolders.root}) {
      Index(folder);
    }
    mIndexed = true;
  }
  const auto found = mByName.find(path.filename().string());
  if (found == mByName.end()) return std::nullopt;
  const auto shared = [&](const Path& file) {
    const Path folders = file.lexically_relative(mFolders.root).parent_path(), wanted = path.parent_path();
    return std::count_if(folders.begin(), folders.end(), [&](const Path& folder) {
      return std::find(wanted.begin(), wanted.end(), folder) != wanted.end();
    });
  };
  // Of equals max_element gives the first, so the order in which Index added them decides. For
  // "Drums/kick.wav" a file in a folder Drums scores 1 and wins over one without it, which scores
  // 0.
  return *std::max_element(found->second.begin(), found->second.end(),
                           [&](const Path& a, const Path& b) { return shared(a) < shared(b); });
}

// Of several files with a name, the one that shares most folders with the path counts. Then that in the first
// of our folders, there the one nearest to its top.
void SampleFinder::Index(const Path& folder) {
  std::vector<std::pair<int, Path>> files;
  std::error_code error;
  // A folder that doesn't exist sets the error, and the loop is never entered.
  fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, error), end;
  for (; !error && entry != end; entry.increment(error)) {
    std::error_code status;
    if (entry->is_regular_file(status)) files.emplace_back(entry.depth(), entry->path());
  }
  // Pairs compare by depth first and then by path, so the order in which the disk lists files
  // doesn't matter.
  std::sort(files.begin(), files.end());
  for (auto& [depth, path] : files) mByName[path.filename().string()].push_back(path);
}
