#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "support/sample_buffer.h"
#include "support/worker_queue.h"

namespace editor {

// Decodes sound files while the window goes on. Only the newest wish is fulfilled. [UI thread]
class SampleLoader {
 public:
  // The file's sound, or null and what went wrong. Runs on other threads.
  using Decode =
      std::function<std::shared_ptr<const SampleBuffer>(const std::string& path, std::string* problem)>;
  // Empty for no problem. The decoded file is kept until it returns.
  using Then = std::function<void(const std::string& problem)>;

  explicit SampleLoader(Decode decode) : mDecode(std::move(decode)) {}
  ~SampleLoader() { Forget(); }

  void Load(const std::string& path, Then then);
  void Forget();
  void OnIdle();  // this is where `then` runs

 private:
  struct Result {
    int wish;
    std::shared_ptr<const SampleBuffer> sample;
    std::string problem;
  };

  const Decode mDecode;
  std::string mPath;
  Then mThen;
  std::atomic<int> mWish{0};
  std::mutex mMutex;
  std::optional<Result> mResult;
  WorkerQueue mWorkers{"samples", 2};  // a long file that isn't wanted any more holds up no other
};

}  // namespace editor
