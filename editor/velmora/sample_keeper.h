#pragma once

#include <functional>
#include <memory>
#include <string>

#include "support/worker_queue.h"

struct DataFolders;

namespace editor {

// Sounds from anywhere are copied to the user's own, or they would be gone with the original. Films stay
// where they are: they are large, and only a part of them may be wanted. [UI thread]
class SampleKeeper {
 public:
  // The copy, or the file itself where nothing is to be copied; or else why that failed.
  using Then = std::function<void(const std::string& path, const std::string& problem)>;

  explicit SampleKeeper(const DataFolders& folders) : mFolders(folders) {}
  void Keep(const std::string& path, Then then);  // at once, or from OnIdle
  void OnIdle();

 private:
  struct Copy {
    std::atomic<bool> ready{false};
    std::string path, problem;
  };
  struct Wish {
    std::shared_ptr<Copy> copy;
    Then then;
  };

  const DataFolders& mFolders;
  std::vector<Wish> mWishes;
  WorkerQueue mWorker{"imports"};
};

}  // namespace editor
