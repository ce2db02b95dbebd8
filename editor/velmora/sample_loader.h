#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <stop_token>
#include <string>

#include "support/sample_buffer.h"
#include "support/worker_queue.h"

namespace editor {

// Decodes sound files while the window goes on. Each place that wants one gets the newest that it asked for.
// [UI thread]
class SampleLoader {
 public:
  // The file's sound, or null and what went wrong. Runs on other threads.
  using Decode =
      std::function<std::shared_ptr<const SampleBuffer>(const std::string& path, std::string* problem)>;
  // Empty for no problem. The decoded file is kept until it returns.
  using Then = std::function<void(const std::string& problem)>;

  explicit SampleLoader(Decode decode) : mDecode(std::move(decode)) {}

  void Load(int place, const std::string& path, Then then);
  void Forget(int place) { mWishes.erase(place); }
  void ForgetAll() { mWishes.clear(); }
  // This is where `then` runs. What is ready for one place may have to wait there.
  void OnIdle(int waitingPlace = -1);

 private:
  struct Result {
    std::atomic<bool> ready{false};
    std::shared_ptr<const SampleBuffer> sample;
    std::string problem;
  };
  // Ends the decoding with the last wish for it.
  struct Wanted {
    ~Wanted() { stop.request_stop(); }
    std::stop_source stop;
  };
  struct Wish {
    std::string path;
    Then then;
    std::shared_ptr<Result> result;
    std::shared_ptr<Wanted> wanted;
  };

  const Decode mDecode;
  WorkerQueue mWorkers{"samples", 2};  // a long file that isn't wanted any more holds up no other
  std::map<int, Wish> mWishes;         // gone first, so that nothing is decoded at the end
};

}  // namespace editor
