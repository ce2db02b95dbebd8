#pragma once

#include <filesystem>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "support/sample_library.h"
#include "support/worker_queue.h"

class MediaFinder;
struct DataFolders;

// By its name alone: sounds, and films for their sound.
bool IsSampleName(std::string_view name);

// The samples as menus offer them. What was read is kept: only folders that have changed since are read
// again, so that a menu is there at once, however many files there are.
class SampleShelf {
 public:
  struct Entries {
    std::vector<std::filesystem::path> files, folders;  // by name
  };

  explicit SampleShelf(const DataFolders& folders) : mFolders(folders) {}
  ~SampleShelf();

  void ReadAhead();  // beside the window, before the first menu wants it
  SampleLibrary List();

 private:
  struct Folder {
    std::filesystem::file_time_type changed;
    bool isSure = false;  // else it may have changed once more in the same moment
    Entries entries;
    bool isMarked = false;                  // the files know what they were made from
    std::vector<SampleFolder::File> files;  // then
    bool isWanted = false;                  // by the list that is being made
  };
  SampleFolder Read(const std::filesystem::path& path, std::string name, MediaFinder& media, int levels = 5);
  const Folder& Look(const std::filesystem::path& path, MediaFinder& media);

  const DataFolders& mFolders;
  std::mutex mMutex;  // for what follows
  std::map<std::string, Folder> mRead;
  std::set<std::string> mMediaNames;
  WorkerQueue mWorker{"samples"};
};

// The samples right in a folder.
std::vector<std::string> SamplesIn(const std::string& folder, const DataFolders& folders);

// Removes a sample, and what remembers its film or picture. Gives what went wrong, empty for nothing: then
// the sample is still there.
std::string RemoveSample(const std::string& path);
