/*
 * Keeps one wish for each place, decodes the files on worker threads and reports from OnIdle. A
 * newer Load for a place replaces its wish, and when the last wish that shares a decoding goes,
 * its Wanted stops it.
 */
#include "editor/velmora/sample_loader.h"

#include <algorithm>
#include <exception>
#include <utility>

namespace editor {

void SampleLoader::Load(int place, const std::string& path, Then then) {
  const auto same = std::find_if(mWishes.begin(), mWishes.end(),
                                 [&](const auto& wish) { return wish.second.path == path; });
  if (same != mWishes.end()) {
    // Two places that want the same file share one decoding. The shares are copied before the old
    // wish goes, so asking again for the same file at the same place doesn't stop it.
    mWishes[place] = {path, std::move(then), same->second.result, same->second.wanted};
    return;
  }
  const auto result = std::make_shared<Result>();
  const auto wanted = std::make_shared<Wanted>();
  mWishes[place] = {path, std::move(then), result, wanted};
  // `wanted` is not captured: a job that held it would keep itself from being stopped.
  const auto decode = [this, path, result] {
    if (IsJobStopped()) return;
    try {
      result->sample = mDecode(path, &result->problem);
    } catch (const std::exception&) {
      result->problem = "There isn't enough free memory for \"" + path + "\".";
    }
    result->ready = true;
  };
  mWorkers.Post(decode, wanted->stop.get_token());
}

void SampleLoader::OnIdle(int waitingPlace) {
  const auto isDue = [waitingPlace](const auto& wish) {
    return wish.first != waitingPlace && wish.second.result->ready;
  };
  // The search starts afresh each time, since `then` may add or remove wishes.
  for (;;) {
    const auto due = std::find_if(mWishes.begin(), mWishes.end(), isDue);
    if (due == mWishes.end()) return;
    const Wish wish = std::move(due->second);
    mWishes.erase(due);
    wish.then(wish.result->problem);  // it may want the next one
  }
}

}  // namespace editor
