#include "editor/velmora/sample_loader.h"

#include <algorithm>
#include <utility>

namespace editor {

void SampleLoader::Load(int place, const std::string& path, Then then) {
  const auto same = std::find_if(mWishes.begin(), mWishes.end(),
                                 [&](const auto& wish) { return wish.second.path == path; });
  if (same != mWishes.end()) {
    mWishes[place] = {path, std::move(then), same->second.result};
    return;
  }
  const auto result = std::make_shared<Result>();
  mWishes[place] = {path, std::move(then), result};
  mWorkers.Post([this, path, result] {
    if (result.use_count() == 1) return;  // nobody waits for it any more
    result->sample = mDecode(path, &result->problem);
    result->ready = true;
  });
}

void SampleLoader::OnIdle(int waitingPlace) {
  const auto isDue = [waitingPlace](const auto& wish) {
    return wish.first != waitingPlace && wish.second.result->ready;
  };
  for (;;) {
    const auto due = std::find_if(mWishes.begin(), mWishes.end(), isDue);
    if (due == mWishes.end()) return;
    const Wish wish = std::move(due->second);
    mWishes.erase(due);
    wish.then(wish.result->problem);  // it may want the next one
  }
}

}  // namespace editor
