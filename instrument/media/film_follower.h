#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

#include "instrument/media/films/cell_cover.h"
#include "instrument/media/films/frame_pool.h"
#include "instrument/media/video_media.h"

// Shows a film wherever somebody looks at it, as a note or a hand moves through it. Opening and decoding
// happen on a thread of its own, and only the newest place counts. So nobody who asks ever waits.
class FilmFollower {
 public:
  struct Film {
    std::filesystem::path path;  // empty for none
    double start = 0, end = 1;   // the part that is looked at, as places in the film's sound
    int longestSide = 640;       // of the pictures, in pixels
    bool previews = true;        // decodes ahead, and keeps the pictures on the disk
    int width = 0, height = 0;   // that each picture covers, in pixels; 0: it comes as it is
    bool operator==(const Film&) const = default;
  };
  struct View {
    std::shared_ptr<const VelmoraVideoMedia::Frame> picture;  // null until the first one is there
    double place = 0;                                         // that it belongs to
    double seconds = 0;  // that the film's sound lasts; 0 until it is open
    std::string error;   // why there is no picture
  };

  // Of films that are chosen within the pause only the last one is opened. `onChange` is called on the
  // follower's thread when there is something new to see.
  explicit FilmFollower(std::chrono::milliseconds pause = {}, std::function<void()> onChange = nullptr);
  ~FilmFollower();
  FilmFollower(const FilmFollower&) = delete;
  FilmFollower& operator=(const FilmFollower&) = delete;

  // Places are 0 to 1 of the part that is looked at. The same film once more, or another part of it, stays
  // open; one that couldn't be opened is tried again.
  void Show(const Film& film, double place);
  void LookAt(double place);
  // Both in one, for whoever looks again and again: nothing is tried twice.
  void Follow(const Film& film, double place);

  // The last picture stays until the next one is there.
  View Now() const;
  // Goes up with each change of the view.
  int64_t Changes() const { return mChanges; }

 private:
  using Lock = std::unique_lock<std::mutex>;

  void Run();
  void Open(Lock& lock);
  void Read(Lock& lock);
  void Change(Lock& lock);

  const std::chrono::milliseconds mPause;
  const std::function<void()> mOnChange;
  FramePool mPool, mFitted;  // one for each size: memory that has to grow is cleared first
  CellCover mCover{CellCover::Quality::kQuick};  // belongs to the thread

  mutable std::mutex mMutex;  // for all below
  std::condition_variable mWake;
  bool mEnd = false;
  Film mFilm;
  double mPlace = 0;
  int64_t mFilmWish = 0, mPlaceWish = 0;               // go up with each new wish
  std::unique_ptr<VelmoraVideoMedia::Reader> mReader;  // comes and goes on the follower's thread
  int64_t mReaderWish = 0;                             // that it answers
  View mView;
  double mShown = 0;  // the moment of the picture, in seconds
  std::atomic<int64_t> mChanges{0};

  std::thread mThread;
};
