#pragma once

#include <functional>
#include <mutex>
#include <vector>

namespace iplug {

// Brings results of worker threads to the UI thread. Workers hold it by shared pointer and may outlive the
// plug-in: after Close, what they post is dropped.
class UIQueue {
 public:
  void Post(std::function<void()> function) {
    std::lock_guard lock(mMutex);
    if (mOpen) mFunctions.push_back(std::move(function));
  }
  // [UI thread] Functions posted meanwhile wait for the next call.
  void Run() {
    std::vector<std::function<void()>> functions;
    {
      std::lock_guard lock(mMutex);
      functions.swap(mFunctions);
    }
    for (auto& function : functions) function();
  }
  void Close() {
    std::vector<std::function<void()>> dropped;
    std::lock_guard lock(mMutex);
    mOpen = false;
    dropped.swap(mFunctions);
  }

 private:
  std::mutex mMutex;
  std::vector<std::function<void()>> mFunctions;
  bool mOpen = true;
};

}  // namespace iplug
