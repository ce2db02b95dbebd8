#pragma once

#include <string>
#include <string_view>
#include <vector>

struct DataFolders;

// A folder of sounds, as menus offer it. Paths are UTF-8.
struct SampleFolder {
  enum class Media { kNone, kFilm, kPicture };
  struct File {
    std::string path;
    Media media = Media::kNone;  // that the sample was made from
  };
  std::string name;
  bool isFactory = false;  // what comes with the instrument isn't exported or deleted
  std::vector<File> files;
  std::vector<SampleFolder> folders;

  bool Empty() const { return files.empty() && folders.empty(); }
};

// By its name alone: sounds, and films for their sound.
bool IsSampleName(std::string_view name);

struct SampleLibrary {
  std::vector<SampleFolder> folders;  // the user's, recorded, factory and imported samples, if there are any
  SampleFolder renders;
};
// Reads each folder once, however many files there are. [UI thread]
SampleLibrary ListSamples(const DataFolders& folders);
// The samples right in a folder.
std::vector<std::string> SamplesIn(const std::string& folder);

// Removes a sample, and what remembers its film or picture. Gives what went wrong, empty for nothing: then
// the sample is still there.
std::string RemoveSample(const std::string& path);
