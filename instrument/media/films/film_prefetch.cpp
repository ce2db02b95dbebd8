/*
 * Works ahead of the viewer on a thread of low priority, in small rounds: each calls the store's
 * StoreOne or else takes one step of Work, then looks at the situation afresh. Work tries Load,
 * WarmOne and FillOne in this order, and all three decode through Make. mMutex guards the news,
 * the idle flag and the warm range, and is free while work is done. The maker, mFilled and
 * mIsBroken are touched by this thread alone.
 */
#include "instrument/media/films/film_prefetch.h"

#include <algorithm>
#include <chrono>
#include <system_error>
#include <utility>

#include "support/worker_queue.h"

namespace {

constexpr int kThreads = 2;  // of the decoder
constexpr auto kUntilRest = std::chrono::seconds(2);

}  // namespace

FilmPrefetch::FilmPrefetch(std::filesystem::path path, const FilmGrid& grid,
                           const VelmoraVideoMedia::Info& info, PictureStore& store,
                           std::function<void()> atRest)
    : mPath(std::move(path)), mGrid(grid), mInfo(info), mStore(store), mAtRest(std::move(atRest)) {
  try {
    mThread = std::thread([this] { Run(); });
  } catch (const std::system_error&) {  // then everything is decoded when it is wanted
    mIsIdle = true;
    mHasNews = false;
  }
}

FilmPrefetch::~FilmPrefetch() {
  {
    const std::lock_guard lock(mMutex);
    mStop = true;
  }
  // Ends a search that is under way, so that join needn't wait for a distant picture. mStop was
  // set under the mutex, so the thread can't miss it between its test and its sleep.
  mDecoder.Stop();
  mWake.notify_all();
  if (mThread.joinable()) mThread.join();
}

void FilmPrefetch::Wake() {
  {
    const std::lock_guard lock(mMutex);
    mHasNews = true;
  }
  mWake.notify_one();
}

void FilmPrefetch::Warm(FilmSpan range) {
  {
    const std::lock_guard lock(mMutex);
    mWarm = range;
  }
  Wake();
}

void FilmPrefetch::Rest(bool rest) {
  // Takes effect at the next round; a step under way is finished. StoreOne goes on meanwhile, so
  // pictures from the viewer's decoder still get their turn. Ending the rest needs a wake, since
  // Run may have fallen asleep for lack of allowed work.
  mRest = rest;
  if (!rest) Wake();
}

void FilmPrefetch::WaitUntilDone() {
  std::unique_lock lock(mMutex);
  // The thread stays marked as idle until it really wakes, so news that it hasn't seen yet has to
  // be ruled out as well.
  mDone.wait(lock, [this] { return mIsIdle && !mHasNews; });
}

void FilmPrefetch::Run() {
  NameThisThread("film prefetch");
  LowerThisThreadsPriority();
  std::unique_lock lock(mMutex);
  while (!mStop) {
    // Cleared before the work, so that news arriving during it leads to another round and isn't
    // lost.
    mHasNews = false;
    lock.unlock();
    const bool worked = mStore.StoreOne() || (!mRest && Work());
    lock.lock();
    if (worked || mHasNews || mStop) continue;
    mIsIdle = true;
    mDone.notify_all();
    const auto hasNews = [this] { return mHasNews || mStop; };
    if (!mWake.wait_for(lock, kUntilRest, hasNews)) {
      // Both calls run without the mutex, so Wake and Warm needn't wait for them. The wait after
      // them tests for news first and thus notices what came in between.
      lock.unlock();
      mDecoder.Rest();
      mAtRest();
      lock.lock();
      mWake.wait(lock, hasNews);
    }
    mIsIdle = false;
  }
}

// A picture's worth of work; then things may look different. False when all is done.
bool FilmPrefetch::Work() {
  return Load() || WarmOne() || FillOne();
}

// The picture nearest to the viewer that isn't in memory.
bool FilmPrefetch::Load() {
  const FilmSpan around = mStore.Around();
  const int direction = mStore.Direction();
  const int64_t place = mStore.Number();
  const auto missing = [&](int64_t number, int way) {
    while (around.Holds(number) && mStore.FindInMemory(number)) number += way;
    return number;
  };
  // Looks ahead from the viewer's place, then behind it. With 90 to 120 around place 100 and 100
  // to 120 in memory, the way forwards ends at 121, outside, and the search turns to 99 and below.
  int64_t number = missing(place, direction);
  if (!around.Holds(number)) number = missing(place, -direction);
  return around.Holds(number) && (mStore.Find(number) || Make(number) != Made::Never);
}

bool FilmPrefetch::WarmOne() {
  std::unique_lock lock(mMutex);
  const FilmSpan range = mWarm;
  lock.unlock();
  int64_t number = range.first;
  while (number <= range.last) {
    // Skips what is secured in whole spans: if 0 brings back 0 to 9, the next question is for 10.
    const FilmSpan secured = mStore.Secure(number);
    if (!secured.Holds(number)) break;
    number = secured.last + 1;
  }
  bool goOn = number <= range.last && mStore.CanStore();
  if (goOn) {
    FilmSpan span;
    const Made made = Make(number, &span);
    if (made == Made::Yes) number = span.last + 1;
    goOn = made != Made::Never;
  }
  lock.lock();
  // Warm may have replaced the range while the mutex was free; its new one must not be overwritten
  // with progress on the old.
  if (mWarm.first != range.first || mWarm.last != range.last) return true;  // there is a new one
  // Setting the start behind the end empties the range, also when decoding failed or the store
  // can't take more, so it isn't tried again each round.
  mWarm.first = goOn ? number : mWarm.last + 1;
  return goOn;
}

// From the viewer's place outwards, the way they move first. Looking is cheap; after a picture that had to be
// made the viewer may want another one.
bool FilmPrefetch::FillOne() {
  constexpr int kMostLooks = 1000;  // at a time
  if (!mStore.CanStore()) return false;
  const int64_t place = mStore.Number(), last = mGrid.Count() - 1;
  // A viewer who left the filled stretch starts a new, empty one at their place. One number behind
  // its end still counts as connected.
  if (place < mFilled.first || place > mFilled.last + 1) mFilled = {place, place - 1};
  for (int i = 0; i < kMostLooks; ++i) {
    // With 40 to 60 filled of 0 to 99 and the viewer moving forwards, 61 to 99 come first, then 39
    // down to 0. After that the next number is 100, beyond the last, and all is done.
    const bool forwards = mFilled.first == 0 || (mStore.Direction() > 0 && mFilled.last < last);
    const int64_t number = forwards ? mFilled.last + 1 : mFilled.first - 1;
    if (number > last) return false;
    FilmSpan span = mStore.Secure(number);
    const bool isThere = span.Holds(number);
    if (!isThere) {
      const Made made = Make(number, &span);
      if (made != Made::Yes) return made == Made::OnTheWay;
    }
    mFilled = {std::min(mFilled.first, span.first), std::max(mFilled.last, span.last)};
    if (!isThere) return true;
  }
  return true;
}

FilmPrefetch::Made FilmPrefetch::Make(int64_t number, FilmSpan* span) {
  std::string error;
  // The film is opened at the first need. A failure here or in a step is remembered, and from then
  // on each call gives Never.
  if (!mMaker && !mIsBroken) {
    mIsBroken = !mDecoder.Open(mPath, kThreads, error);
    if (!mIsBroken) mMaker = std::make_unique<PictureMaker>(mDecoder, mGrid, mInfo, mStore);
  }
  if (mIsBroken) return Made::Never;
  const PictureMaker::Result result = mMaker->StepTo(number);
  mIsBroken = result.step == FilmDecoder::Step::Failed;
  if (mIsBroken) return Made::Never;
  if (span) *span = result.span;
  return result.picture ? Made::Yes : Made::OnTheWay;
}
