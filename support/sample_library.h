#pragma once

#include <string>
#include <vector>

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

struct SampleLibrary {
  std::vector<SampleFolder> folders;  // the user's, recorded, factory and imported samples, if there are any
  SampleFolder renders;
};
