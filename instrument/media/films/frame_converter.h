#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "instrument/media/films/bright_colours.h"
#include "instrument/media/films/libav.h"
#include "instrument/media/pictures/picture.h"
#include "instrument/media/video_media.h"
#include "support/worker_queue.h"

struct SwsContext;

// Makes upright pictures of one size from decoded ones of any kind. One thread at a time.
class FrameConverter {
 public:
  // The size of upright pictures.
  FrameConverter(int width, int height, PictureTurn turn);
  ~FrameConverter();
  FrameConverter(const FrameConverter&) = delete;
  FrameConverter& operator=(const FrameConverter&) = delete;

  // False when there is no way to do it.
  bool Convert(const AVFrame& decoded, VelmoraVideoMedia::Frame& frame);

 private:
  bool PrepareFor(const AVFrame& decoded);
  SwsContext* MakeBrightScaler(const AVFrame& decoded, int quality);
  // Into mPixels.
  bool Scale(const AVFrame& decoded);
  bool ScaleBright(const AVFrame& decoded);

  const int mWidth, mHeight;  // before the turn
  const PictureTurn mTurn;
  const int mStride;
  std::vector<uint8_t> mPixels;
  const int mThreads;  // that share the work of a bright film, which is several times as much
  std::unique_ptr<WorkerQueue> mHelpers;
  OwnedFrame mFine;  // before their colours are bent: with 8 bits, skies would show steps
  std::unique_ptr<BrightColours> mBright;
  SwsContext* mScaler = nullptr;
  struct Kind {
    int width, height, format, matrix;
    bool fullRange;
    Brightness brightness;
    bool wide;
    bool operator==(const Kind&) const = default;
  } mKind{};  // that the scaler was made for
};
