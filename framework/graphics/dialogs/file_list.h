#pragma once

#include <string>
#include <vector>

namespace iplug::igraphics {

// A folder as the file chooser shows it. Names are bytes, as the disk has them; only `shown` is sure to be
// text.
struct FileEntry {
  std::string name;
  std::string shown;
  bool isFolder = false;
  int64_t size = 0;
};

// The endings that a caller asked for ("wav mp3"); without any, every file will do.
class FileEndings {
 public:
  explicit FileEndings(const char* list);
  bool Accept(const std::string& name) const;  // whatever the case of its letters
  // The name with one of the endings, spelled as asked: "Take.WAV" becomes "Take.wav".
  std::string Complete(const std::string& name) const;

 private:
  std::vector<std::string> mEndings;
};

// Folders first, then what has one of the endings; by name, with numbers in their order. Hidden ones are left
// out. False when the folder can't be read.
bool ListFolder(const std::string& folder, const FileEndings& endings, bool foldersOnly,
                std::vector<FileEntry>& entries);

bool IsFolder(const std::string& path);
bool FileExists(const std::string& path);
std::string ParentFolder(const std::string& folder);
std::string JoinPath(const std::string& folder, const std::string& name);
std::string HomeFolder();

// Comes before, when a person sorts: "Take 2" before "take 10".
bool NameComesBefore(const std::string& a, const std::string& b);

}  // namespace iplug::igraphics
