#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "instrument/core/state/sample_finder.h"
#include "instrument/media/image_sample_parameters.h"
#include "instrument/media/pictures/picture.h"

// The film or picture that a sample was made from. A small text file beside the sample remembers it
// ("kick.wav.vlink", "kick.wav.ilink"), so that it is found again whoever loads the sample. Without one, a
// file of the sample's name counts. Paths are UTF-8. [any thread but the audio thread]

// Of a sample, film or picture that is made or copied here: a number, an ending and that of a link still fit.
inline constexpr size_t kLongestStem = 220;  // bytes

struct VideoLink {
  std::string path;
  double start = 0, end = 1;  // the part that the sample covers
};
struct ImageLink {
  std::string path;
  ImageSampleParameters parameters;
  PictureTurn turn = kUpright;  // that the picture got
};

std::optional<VideoLink> FindVideoOfSample(const std::string& samplePath, const DataFolders& folders);
std::optional<ImageLink> FindImageOfSample(const std::string& samplePath, const DataFolders& folders);

// The same question for many samples: whether they have any. Each folder is read once.
class MediaFinder {
 public:
  explicit MediaFinder(const DataFolders& folders) : mFolders(folders) {}
  enum class Media { kVideo, kImage };
  bool Has(const std::string& samplePath, Media media);
  // The file of this name, whatever the letters of its ending; empty when there is none.
  std::string FileIn(const std::filesystem::path& folder, const std::string& name);
  // All films and pictures that may belong to samples in other folders, without their endings.
  const std::set<std::string>& Imported();
  // Whether there can be one for a sample in this folder that has one of these names. Mostly not.
  bool MayHave(const std::filesystem::path& folder, const std::vector<std::string>& names);

 private:
  const std::map<std::string, std::string>& NamesIn(const std::filesystem::path& folder);

  const DataFolders& mFolders;
  std::map<std::string, std::map<std::string, std::string>> mNames;  // by folder; found with a small ending
  std::optional<std::set<std::string>> mImported;
};

// Gives the first thing that went wrong, empty for none.
std::string RememberVideo(const std::string& samplePath, const VideoLink& link);
// Without parameters for a picture that the sample wasn't made from.
std::string RememberImage(const std::string& samplePath, const std::string& imagePath,
                          const ImageSampleParameters* parameters, PictureTurn turn = kUpright);

// Keeps a copy among the imported samples, in "Videos" or "Images", and gives its path. What lies there
// already is its own copy, and so is a file with the same content; a name that is taken gets a number.
std::optional<std::string> CopyToMediaLibrary(const std::filesystem::path& source,
                                              const std::filesystem::path& library, const char* namelessStem,
                                              std::string* error = nullptr);
