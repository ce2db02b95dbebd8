/*
 * Reads folders and works on names and paths for the file chooser. ListFolder leaves out what
 * FileEndings doesn't accept and sorts the rest with NameComesBefore. The path functions work on
 * plain strings with '/' between folders, and questions to the disk take an error code, so that a
 * missing file gives an answer and no exception.
 */
#include "framework/graphics/dialogs/file_list.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <sstream>

#include "framework/graphics/utf8.h"

namespace iplug::igraphics {
namespace {

namespace fs = std::filesystem;

bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}

char Lower(char c) {
  // Only ASCII letters change; the bytes of other UTF-8 characters stay whole.
  return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
}

std::string Lower(std::string text) {
  for (char& c : text) c = Lower(c);
  return text;
}

}  // namespace

FileEndings::FileEndings(const char* list) {
  std::istringstream words(list ? list : "");
  // "wav .mp3" gives ".wav" and ".mp3". A null list gives no endings.
  for (std::string word; words >> word;) mEndings.push_back(word[0] == '.' ? word : "." + word);
}

bool FileEndings::Accept(const std::string& name) const {
  const std::string lower = Lower(name);
  return mEndings.empty() || std::any_of(mEndings.begin(), mEndings.end(), [&](const std::string& ending) {
           // The name must be longer than its ending, so ".wav" alone doesn't count.
           return lower.size() > ending.size() && lower.ends_with(Lower(ending));
         });
}

std::string FileEndings::Complete(const std::string& name) const {
  if (mEndings.empty() || name.empty()) return name;
  const std::string lower = Lower(name);
  for (const std::string& ending : mEndings) {
    if (lower.size() > ending.size() && lower.ends_with(Lower(ending))) {
      return name.substr(0, name.size() - ending.size()) + ending;
    }
  }
  // Another ending is kept and added to: with "wav" asked for, "take.txt" becomes "take.txt.wav".
  return name + mEndings.front();
}

bool NameComesBefore(const std::string& a, const std::string& b) {
  size_t i = 0, j = 0;
  while (i < a.size() && j < b.size()) {
    if (IsDigit(a[i]) && IsDigit(b[j])) {
      const auto number = [](const std::string& text, size_t& at) {
        while (at < text.size() && text[at] == '0') ++at;
        const size_t from = at;
        while (at < text.size() && IsDigit(text[at])) ++at;
        return text.substr(from, at - from);
      };
      const std::string x = number(a, i), y = number(b, j);
      // Without leading zeros the longer number is the larger, so digits of any length compare
      // without overflow: "2" comes before "10".
      if (x.size() != y.size()) return x.size() < y.size();
      if (x != y) return x < y;
      continue;
    }
    const char x = Lower(a[i++]), y = Lower(b[j++]);
    if (x != y) return static_cast<unsigned char>(x) < static_cast<unsigned char>(y);
  }
  // When one name is the beginning of the other, the shorter comes first.
  if ((i < a.size()) != (j < b.size())) return j < b.size();
  // "a1" and "A01" are equal up to here. The bytes decide, so that only identical names tie and
  // the sorted order is definite.
  return a < b;
}

bool ListFolder(const std::string& folder, const FileEndings& endings, bool foldersOnly,
                std::vector<FileEntry>& entries) {
  entries.clear();
  std::error_code error;
  fs::directory_iterator at(folder, fs::directory_options::skip_permission_denied, error);
  if (error) return false;
  for (; at != fs::directory_iterator(); at.increment(error)) {
    // A folder that fails midway still counts as read, with the entries found so far.
    if (error) break;
    FileEntry entry;
    entry.name = at->path().filename().string();
    if (entry.name.empty() || entry.name[0] == '.') continue;
    std::error_code ignored;
    entry.isFolder = at->is_directory(ignored);
    // Links are followed, so one that leads nowhere is neither folder nor file and is left out.
    if (!entry.isFolder && (foldersOnly || !at->is_regular_file(ignored) || !endings.Accept(entry.name)))
      continue;
    if (!entry.isFolder) {
      const auto size = at->file_size(ignored);
      entry.size = ignored ? 0 : static_cast<int64_t>(size);
    }
    entry.shown = ValidText(entry.name);
    entries.push_back(std::move(entry));
  }
  std::sort(entries.begin(), entries.end(), [](const FileEntry& a, const FileEntry& b) {
    if (a.isFolder != b.isFolder) return a.isFolder;
    return NameComesBefore(a.name, b.name);
  });
  return true;
}

bool IsFolder(const std::string& path) {
  std::error_code error;
  return fs::is_directory(path, error);
}

bool FileExists(const std::string& path) {
  std::error_code error;
  // This looks at a link itself, so even one that leads nowhere exists and isn't replaced without
  // a question.
  return fs::exists(fs::symlink_status(path, error));
}

std::string ParentFolder(const std::string& folder) {
  std::string path = folder;
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  const size_t slash = path.rfind('/');
  // The result is never empty: "/a/b/" gives "/a", while "/a", "/" and "a" give "/". Loops that
  // climb can rely on ending there.
  return slash == std::string::npos || slash == 0 ? "/" : path.substr(0, slash);
}

std::string JoinPath(const std::string& folder, const std::string& name) {
  // The root already ends in a slash: "/" and "a" give "/a".
  return folder.empty() || folder.back() == '/' ? folder + name : folder + "/" + name;
}

std::string HomeFolder() {
  const char* home = std::getenv("HOME");
  return home && IsFolder(home) ? home : "/";
}

}  // namespace iplug::igraphics
