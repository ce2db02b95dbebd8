/*
 * Runs jobs one after the other on a worker and hands their results back on the thread that calls
 * Follow. The worker and the list share each transfer, so a cancelled one can leave the list while
 * its job still runs.
 */
#include "instrument/core/presets/transfers.h"

#include <utility>

void Transfers::Begin(std::string name, Job job, Then then) {
  const auto transfer = std::make_shared<Transfer>();
  transfer->name = std::move(name);
  transfer->then = std::move(then);
  mRunning.push_back(transfer);
  mWorker.Post(
      [transfer, job = std::move(job)] {
        if (!IsJobStopped()) transfer->result = job(transfer->progress);
        // Set last: Follow takes the result as soon as it sees this.
        transfer->hasEnded = true;
      },
      transfer->stop.get_token());
}

void Transfers::Follow() {
  while (!mRunning.empty() && mRunning.front()->hasEnded) {
    const auto transfer = mRunning.front();
    // Out of the list before `then` runs, which may begin another transfer or cancel all.
    mRunning.erase(mRunning.begin());
    mLast = std::move(transfer->result);
    transfer->then(mLast);
  }
}

void Transfers::Cancel() {
  for (const auto& transfer : std::exchange(mRunning, {})) transfer->stop.request_stop();
}

TransferResult Transfers::Finish() {
  // With nothing left to follow, an empty result is given, not one from earlier.
  mLast = {};
  mWorker.Finish();
  Follow();
  return mLast;
}

Transfers::Shown Transfers::Now() const {
  return mRunning.empty() ? Shown{} : Shown{mRunning.front()->name, mRunning.front()->progress};
}
