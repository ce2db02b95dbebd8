#pragma once

#include <atomic>
#include <cstdint>
#include <semaphore>
#include <vector>

#include "instrument/media/films/film_output.h"
#include "instrument/media/video_media.h"
#include "support/worker_queue.h"

struct SwsContext;

// The H.264 pictures of a film that is being written. They are encoded on a thread of their own while the
// caller makes the next one.
class PictureEncoder {
 public:
  PictureEncoder() = default;
  ~PictureEncoder();
  PictureEncoder(const PictureEncoder&) = delete;
  PictureEncoder& operator=(const PictureEncoder&) = delete;

  // Even sides.
  bool Open(int width, int height, int fps, FilmOutput& output);
  // The upper left part of a larger picture; a smaller one gets black beside it. May fail for one before.
  bool Encode(const VelmoraVideoMedia::Frame& frame, int64_t index, FilmOutput& output);
  bool Finish(FilmOutput& output);
  // The output isn't used any more.
  void Stop();

 private:
  const uint8_t* Fit(const VelmoraVideoMedia::Frame& frame);

  OwnedCodec mCodec;
  static constexpr int kAtOnce = 2;
  OwnedFrame mFrames[kAtOnce];
  SwsContext* mColours = nullptr;
  int mStream = -1;
  int64_t mLastIndex = -1;
  int64_t mCount = 0;
  int mStride = 0;
  std::vector<uint8_t> mFitted;

  std::counting_semaphore<kAtOnce> mFree{kAtOnce};  // of the frames
  std::atomic<bool> mFailed{false};
  WorkerQueue mWorker{"film encoder"};  // ends before all else
};
