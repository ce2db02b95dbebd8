#include "editor/velmora/sample_loader.h"

#include <utility>

namespace editor {

void SampleLoader::Load(const std::string& path, Then then) {
  if (mThen && path == mPath) {  // on its way
    mThen = std::move(then);
    return;
  }
  Forget();
  mPath = path;
  mThen = std::move(then);
  mWorkers.Post([this, path, wish = mWish.load()] {
    if (wish != mWish) return;
    Result result{wish, nullptr, {}};
    result.sample = mDecode(path, &result.problem);
    const std::lock_guard lock(mMutex);
    if (wish == mWish) mResult = std::move(result);
  });
}

void SampleLoader::Forget() {
  ++mWish;
  mThen = nullptr;
  mWorkers.Discard();
}

void SampleLoader::OnIdle() {
  if (!mThen) return;
  std::optional<Result> result;
  {
    const std::lock_guard lock(mMutex);
    result = std::exchange(mResult, std::nullopt);
  }
  if (!result || result->wish != mWish) return;
  const Then then = std::exchange(mThen, nullptr);
  then(result->problem);
}

}  // namespace editor
