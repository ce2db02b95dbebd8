#pragma once

#include <atomic>
#include <condition_variable>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

#include "instrument/media/films/picture_maker.h"

// A thread that decodes what the viewer will want: first what lies around their place, then a range that was
// asked for, then the whole film for the disk. It has a decoder of its own, so that nobody waits for it, and
// runs only when others leave time.
class FilmPrefetch {
 public:
  // `atRest` is called [its thread] when nobody has looked at a picture for a while and nothing is left to
  // do.
  FilmPrefetch(std::filesystem::path path, const FilmGrid& grid, const VelmoraVideoMedia::Info& info,
               PictureStore& store, std::function<void()> atRest);
  // Waits for one picture at most.
  ~FilmPrefetch();
  FilmPrefetch(const FilmPrefetch&) = delete;
  FilmPrefetch& operator=(const FilmPrefetch&) = delete;

  // Something changed in the store.
  void Wake();
  // Replaces an earlier range.
  void Warm(FilmSpan range);
  // While the viewer's own decoder is at work, this one rests.
  void Rest(bool rest);

  // Until there is nothing left to do.
  void WaitUntilDone();
  int64_t Decoded() const { return mDecoder.Decoded(); }

 private:
  void Run();
  bool Work();
  bool Load();
  bool WarmOne();
  bool FillOne();
  enum class Made { Yes, OnTheWay, Never };
  Made Make(int64_t number, FilmSpan* span = nullptr);

  const std::filesystem::path mPath;
  const FilmGrid mGrid;
  const VelmoraVideoMedia::Info mInfo;
  PictureStore& mStore;
  const std::function<void()> mAtRest;

  FilmDecoder mDecoder;
  std::unique_ptr<PictureMaker> mMaker;  // once it was needed
  bool mIsBroken = false;
  FilmSpan mFilled;  // around the viewer, all of it is on the disk

  std::mutex mMutex;
  std::condition_variable mWake, mDone;
  bool mHasNews = true, mIsIdle = false;
  FilmSpan mWarm;
  std::atomic<bool> mStop{false}, mRest{false};
  std::thread mThread;
};
