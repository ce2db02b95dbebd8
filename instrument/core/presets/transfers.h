#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

#include "support/worker_queue.h"

// What became of an export or import.
struct TransferResult {
  bool isDone = true;
  std::vector<std::string> problems;  // for the user: why not, or what is missing
  std::vector<std::string> presets;   // that were imported, all there now
};

// Exports and imports of presets, packs and samples, one after the other beside the window: a slow disk makes
// nobody wait. One that is cancelled leaves nothing behind. [UI thread]
class Transfers {
 public:
  using Progress = std::atomic<float>;  // from 0 to 1
  // On the worker. A long one asks IsJobStopped now and then.
  using Job = std::function<TransferResult(Progress& progress)>;
  using Then = std::function<void(const TransferResult& result)>;  // not when it was cancelled

  ~Transfers() { Cancel(); }

  void Begin(std::string name, Job job, Then then);
  void Follow();            // once a tick: this is where `then` runs
  void Cancel();            // all of them
  TransferResult Finish();  // waits for all, and gives what became of the last one

  // The one that goes on; an empty name for none.
  struct Shown {
    std::string name;
    float progress = 0;
  };
  Shown Now() const;

 private:
  struct Transfer {
    std::string name;
    Then then;
    std::stop_source stop;
    Progress progress{0};
    TransferResult result;
    std::atomic<bool> hasEnded{false};
  };

  std::vector<std::shared_ptr<Transfer>> mRunning;
  TransferResult mLast;
  WorkerQueue mWorker{"transfers"};
};
