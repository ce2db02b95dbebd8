/*
 * Fetches the picture of a film for the place last asked for on a thread of its own, while callers
 * leave wishes and take the latest view. Show, LookAt and Follow store film and place under the
 * mutex and raise mFilmWish or mPlaceWish; Run compares these counters with those it has heard and
 * calls Open or Read. Both are entered and left with the lock held but let go of it for slow work,
 * so they check the counters again before they publish into mView.
 */
#include "instrument/media/film_follower.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <system_error>
#include <utility>

#include "support/worker_queue.h"

namespace {

using VelmoraVideoMedia::Info;

double Clamped(double place) {
  return place > 0 ? std::min(place, 1.0) : 0;
}

// An end before the start counts as an empty part. With a part from 0.2 to 0.6, place 0.5 asks for
// 0.4 of the sound.
double SecondsAt(const Info& info, const FilmFollower::Film& film, double place) {
  return info.SourceSecondsForAudioNorm(film.start + place * std::max(film.end - film.start, 0.0));
}

double SecondsOfSound(const Info& info) {
  return std::isfinite(info.audioDuration) && info.audioDuration > 0 ? info.audioDuration : info.duration;
}

}  // namespace

FilmFollower::FilmFollower(std::chrono::milliseconds pause, std::function<void()> onChange)
    : mPause(pause), mOnChange(std::move(onChange)) {
  try {
    mThread = std::thread([this] { Run(); });
  } catch (const std::system_error&) {
    // Nothing clears this later, as Show returns at once without a thread.
    mView.error = "The system gives no more threads.";
  }
}

FilmFollower::~FilmFollower() {
  {
    const std::lock_guard lock(mMutex);
    mEnd = true;
    if (mReader) mReader->Stop();
  }
  mWake.notify_all();
  if (mThread.joinable()) mThread.join();
}

void FilmFollower::Show(const Film& film, double place) {
  if (!mThread.joinable()) return;
  {
    const std::lock_guard lock(mMutex);
    mPlace = Clamped(place);
    ++mPlaceWish;
    // After a failed opening mReader is null, so the same film raises mFilmWish again. Width and
    // height aren't compared: Read fits each picture to them anew.
    const bool isOpen = mReader && mReaderWish == mFilmWish && film.path == mFilm.path &&
                        film.longestSide == mFilm.longestSide && film.previews == mFilm.previews;
    const bool isOtherPart = film.start != mFilm.start || film.end != mFilm.end;
    mFilm = film;
    if (isOpen) {
      if (isOtherPart) mReader->PrewarmRange(film.start, film.end);
    } else {
      if (mReader) mReader->Stop();
      mView = {};
      ++mFilmWish;
      ++mChanges;
    }
  }
  mWake.notify_all();
}

void FilmFollower::LookAt(double place) {
  {
    const std::lock_guard lock(mMutex);
    if (Clamped(place) == mPlace) return;
    mPlace = Clamped(place);
    ++mPlaceWish;
  }
  mWake.notify_all();
}

void FilmFollower::Follow(const Film& film, double place) {
  bool isOther = false;
  {
    const std::lock_guard lock(mMutex);
    isOther = film != mFilm;
  }
  if (isOther) {
    Show(film, place);
  } else {
    LookAt(place);
  }
}

FilmFollower::View FilmFollower::Now() const {
  const std::lock_guard lock(mMutex);
  return mView;
}

void FilmFollower::Run() {
  NameThisThread("film follower");
  LowerThisThreadsPriority();   // and that of its decoders: the window needs the cores first
  int64_t film = 0, place = 0;  // the wishes that were heard
  Lock lock(mMutex);
  for (;;) {
    mWake.wait(lock, [&] { return mEnd || mFilmWish != film || mPlaceWish != place; });
    if (mEnd) return;
    if (mFilmWish != film) {
      film = mFilmWish;
      Open(lock);
    } else {
      // Without a reader the wish is dropped here; Open raises mPlaceWish again once it has a
      // reader.
      place = mPlaceWish;
      if (mReader) Read(lock);
    }
  }
}

void FilmFollower::Open(Lock& lock) {
  const int64_t wish = mFilmWish;
  std::unique_ptr<VelmoraVideoMedia::Reader> reader = std::move(mReader);
  lock.unlock();
  reader = nullptr;  // closing a film takes time
  lock.lock();
  const auto isOld = [&] { return mEnd || mFilmWish != wish; };
  // Another film ends the wait early, and Run comes back for it. With a pause of 200 ms and
  // choices at 0 and 150 ms, the first is never opened and the second not before 350 ms.
  if (mWake.wait_for(lock, mPause, isOld) || mFilm.path.empty()) return;

  const Film film = mFilm;
  std::string error;
  lock.unlock();
  reader = VelmoraVideoMedia::CreateReader(film.path, error, film.longestSide, film.previews);
  if (reader) reader->PrewarmRange(film.start, film.end);
  lock.lock();
  if (isOld()) {
    lock.unlock();
    reader = nullptr;
    lock.lock();
    return;
  }
  if (reader) mView.seconds = SecondsOfSound(reader->GetInfo());
  mView.error = error;
  mReader = std::move(reader);
  mReaderWish = wish;
  ++mPlaceWish;  // its first picture
  Change(lock);
}

void FilmFollower::Read(Lock& lock) {
  const int64_t film = mFilmWish, wish = mPlaceWish;
  const double place = mPlace;
  const int width = mFilm.width, height = mFilm.height;
  // Stays valid while unlocked, because only this thread replaces mReader.
  const Info& info = mReader->GetInfo();
  const double seconds = SecondsAt(info, mFilm, place);
  lock.unlock();
  std::shared_ptr<VelmoraVideoMedia::Frame> picture = mPool.Take();
  std::string error;
  bool isThere = mReader->ReadFrame(seconds, *picture, error) && picture->IsWellFormed();
  if (isThere && width > 0 && height > 0) {
    const std::shared_ptr<VelmoraVideoMedia::Frame> fitted = mFitted.Take();
    fitted->width = width;
    fitted->height = height;
    fitted->time = picture->time;
    fitted->pixels.resize(size_t{4} * width * height);
    isThere = mCover.Put(*picture, *fitted, {0, 0, width, height});
    picture = fitted;
  }
  lock.lock();
  if (mEnd || mFilmWish != film) return;
  if (!isThere) {
    // A failure at a place that nobody wants any more isn't shown; Run reads the newer one next.
    if (mPlaceWish != wish) return;
    mView.picture = nullptr;
    mView.error = error;
    Change(lock);
    return;
  }
  // They may have moved on meanwhile. What lies near, or nearer than what is shown, is still worth a look.
  const double wanted = SecondsAt(info, mFilm, mPlace), distance = std::fabs(wanted - seconds);
  const double near = 1.25 / std::clamp(info.frameRate, 1.0, 60.0);
  // At 25 pictures a second, near is 0.05 s. With 10 s shown, 10.5 s decoded and 11 s wanted by
  // now, the picture is taken; had the hand gone back to 10.1 s, it would be dropped.
  if (mView.picture && distance > near && distance >= std::fabs(wanted - mShown)) return;
  const bool isNew = !mView.picture || mView.picture->time != picture->time ||
                     mView.picture->width != picture->width || mView.picture->height != picture->height;
  mShown = seconds;
  mView.place = place;
  mView.error.clear();
  if (!isNew) return;
  mView.picture = picture;
  Change(lock);
}

// The callback runs without the lock, so it may call Now or Show. The state can differ afterwards,
// which is why callers do nothing more behind it.
void FilmFollower::Change(Lock& lock) {
  ++mChanges;
  if (!mOnChange) return;
  lock.unlock();
  mOnChange();
  lock.lock();
}
