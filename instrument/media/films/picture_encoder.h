#pragma once

#include <cstdint>
#include <vector>

#include "instrument/media/films/film_output.h"
#include "instrument/media/video_media.h"

struct SwsContext;

// The H.264 pictures of a film that is being written.
class PictureEncoder {
 public:
  PictureEncoder() = default;
  ~PictureEncoder();
  PictureEncoder(const PictureEncoder&) = delete;
  PictureEncoder& operator=(const PictureEncoder&) = delete;

  // Even sides.
  bool Open(int width, int height, int fps, FilmOutput& output);
  // The upper left part of a larger picture; a smaller one gets black beside it.
  bool Encode(const VelmoraVideoMedia::Frame& frame, int64_t index, FilmOutput& output);
  bool Finish(FilmOutput& output) { return output.Encode(*mCodec, mStream, nullptr); }

 private:
  const uint8_t* Fit(const VelmoraVideoMedia::Frame& frame);

  OwnedCodec mCodec;
  OwnedFrame mFrame;
  SwsContext* mColours = nullptr;
  int mStream = -1;
  int64_t mLastIndex = -1;
  int mStride = 0;
  std::vector<uint8_t> mFitted;
};
