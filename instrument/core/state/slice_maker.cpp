/*
 * Makes the cropped film and then the sample on a worker thread, and removes both if the job fails
 * or is stopped. The flag for the end is set after the result, so a reader that has seen HasEnded
 * may read Result without a lock.
 */
#include "instrument/core/state/slice_maker.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "instrument/media/film_copy.h"

namespace fs = std::filesystem;

SliceMaker::SliceMaker(SoundSlice slice, fs::path film, const DataFolders& folders)
    : mSlice(std::move(slice)), mFilm(std::move(film)), mFolders(folders) {
  mWorker.Post(
      [this] {
        Make();
        mHasEnded = true;
      },
      mStop.get_token());
}

void SliceMaker::Make() {
  const fs::path film = mFilm.empty() ? fs::path() : PathForCroppedFilm(mFilm, mFolders);
  if (!film.empty()) mResult.error = CropFilm(film);
  if (mResult.error.empty() && !IsJobStopped()) mResult = KeepSlice(mSlice, film, mFolders);
  if (mResult.error.empty() && !IsJobStopped()) return;
  // What was half done leaves nothing; the sample goes first, so that none is ever seen without its film.
  std::error_code ignored;
  // Without a path nothing may be removed: the second ending alone would name a file .vlink in the
  // working directory.
  if (!mResult.path.empty()) {
    for (const char* ending : {"", ".vlink"}) fs::remove(mResult.path + ending, ignored);
    mResult.path.clear();
  }
  if (!film.empty()) fs::remove(film, ignored);
}

std::string SliceMaker::CropFilm(const fs::path& target) {
  const double all = mSlice.sound->frameCount, rate = mSlice.sound->sampleRate;
  // The share of the whole sound at which a second of the slice lies. With 480000 frames at 48000
  // per second and first at 96000, second 1 is at 144000 / 480000 = 0.3.
  const auto placeAt = [=, first = static_cast<double>(mSlice.first)](double seconds) {
    return std::min((first + seconds * rate) / all, 1.0);
  };
  const auto sound = [this](int64_t first, int count, float* samples) {
    mSlice.Read(first, count, samples);
    return true;
  };
  FilmCopy copy({mFilm, target, rate, mSlice.Channels(), mSlice.frames, placeAt, sound});
  while (!copy.HasEnded()) {
    if (IsJobStopped()) {
      copy.Cancel();
      return "";
    }
    mProgress = copy.Progress();
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return copy.Error();
}
