/*
 * Converts RGBA frames to YUV 4:2:0 on the caller's thread and encodes them as H.264 on a worker.
 * Open sets up the codec, the conversion and two reusable frames, then adds the stream. Encode
 * uses these frames in turn and waits on a semaphore while both are queued. An error on the worker
 * sets mFailed, which makes later calls fail.
 */
#include "instrument/media/films/picture_encoder.h"

#include <algorithm>
#include <cstring>

#include "instrument/media/films/colours.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

PictureEncoder::~PictureEncoder() {
  sws_freeContext(mColours);
}

bool PictureEncoder::Open(int width, int height, int fps, FilmOutput& output) {
  const AVCodec* encoder = avcodec_find_encoder(AV_CODEC_ID_H264);
  mCodec.reset(encoder ? avcodec_alloc_context3(encoder) : nullptr);
  if (!mCodec) return false;
  constexpr int64_t kFewestBits = 2'000'000;
  mCodec->width = width;
  mCodec->height = height;
  mCodec->pix_fmt = AV_PIX_FMT_YUV420P;
  // One tick is one frame, so a frame's index serves as its time stamp.
  mCodec->time_base = {1, fps};
  mCodec->framerate = {fps, 1};
  // 1920 x 1080 gets 12,441,600 bits per second; 640 x 360 would get 1,382,400 and is raised to
  // the least.
  mCodec->bit_rate = std::max(int64_t{6} * width * height, kFewestBits);
  mCodec->gop_size = 2 * fps;  // so that players, this one too, find their way quickly
  mCodec->profile = FF_PROFILE_H264_HIGH;
  mCodec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
  const bool high = IsHighDefinition(width, height);
  mCodec->color_range = AVCOL_RANGE_MPEG;
  mCodec->colorspace = high ? AVCOL_SPC_BT709 : AVCOL_SPC_SMPTE170M;
  mCodec->color_primaries = high ? AVCOL_PRI_BT709 : AVCOL_PRI_SMPTE170M;
  mCodec->color_trc = high ? AVCOL_TRC_BT709 : AVCOL_TRC_SMPTE170M;
  // At this many bits nobody sees a difference to slower ones, and music may be playing meanwhile.
  av_opt_set(mCodec->priv_data, "preset", "superfast", 0);
  // Their number changes the bytes: so the film says it, not the machine.
  constexpr int kPixelsForOne = 100'000, kMostThreads = 12;
  // 640 x 360 gets 2 threads; 1920 x 1080 would get 20 and is held at 12.
  mCodec->thread_count = std::clamp(width * height / kPixelsForOne, 1, kMostThreads);
  if (avcodec_open2(mCodec.get(), encoder, nullptr) < 0) return false;

  mColours = sws_getContext(width, height, AV_PIX_FMT_RGB0, width, height, AV_PIX_FMT_YUV420P,
                            SWS_BILINEAR | SWS_FULL_CHR_H_INP, nullptr, nullptr, nullptr);
  if (!mColours) return false;
  // From full range to limited range, as color_range above tells players.
  sws_setColorspaceDetails(mColours, sws_getCoefficients(SWS_CS_DEFAULT), 1,
                           sws_getCoefficients(mCodec->colorspace), 0, 0, 1 << 16, 1 << 16);
  constexpr int kAlign = 64;  // bytes; the conversion reads whole groups
  mStride = (width * 4 + kAlign - 1) / kAlign * kAlign;
  for (OwnedFrame& frame : mFrames) {
    frame.reset(av_frame_alloc());
    if (!frame) return false;
    frame->width = width;
    frame->height = height;
    frame->format = mCodec->pix_fmt;
    if (av_frame_get_buffer(frame.get(), 0) < 0) return false;
  }
  mStream = output.AddStream(*mCodec);
  return mStream >= 0;
}

const uint8_t* PictureEncoder::Fit(const VelmoraVideoMedia::Frame& frame) {
  // A width of 1920 fills its 7680 bytes exactly and needs no copy. A width of 1080 needs 4352
  // instead of 4320, so it is copied even at the right size.
  if (frame.width == mCodec->width && frame.height == mCodec->height && mStride == frame.width * 4)
    return frame.pixels.data();
  mFitted.assign(static_cast<size_t>(mStride) * mCodec->height, 0);
  const size_t length = size_t{4} * std::min(frame.width, mCodec->width);
  for (int y = 0; y < std::min(frame.height, mCodec->height); ++y)
    std::memcpy(&mFitted[size_t(y) * mStride], &frame.pixels[size_t(y) * frame.width * 4], length);
  return mFitted.data();
}

bool PictureEncoder::Encode(const VelmoraVideoMedia::Frame& frame, int64_t index, FilmOutput& output) {
  // Indexes must grow, but may leave gaps.
  if (index <= mLastIndex || mFailed) return false;
  mLastIndex = index;
  // Waits until the worker is done with a frame; as it takes them in order, that is the one used
  // longest ago.
  mFree.acquire();
  AVFrame* next = mFrames[mCount++ % kAtOnce].get();
  // Gives it other memory if the encoder still needs what is there.
  if (av_frame_make_writable(next) < 0) {
    // Without this, a later call could wait forever.
    mFree.release();
    return false;
  }
  next->pts = index;
  const uint8_t* const from[4] = {Fit(frame)};
  const int strides[4] = {mStride};
  // Done before the return, so the queued job doesn't need the caller's pixels.
  sws_scale(mColours, from, strides, 0, mCodec->height, next->data, next->linesize);
  mWorker.Post([this, next, &output] {
    // After a failure the remaining jobs only give their frames back, so that the caller doesn't
    // hang.
    if (!mFailed && !output.Encode(*mCodec, mStream, next)) mFailed = true;
    mFree.release();
  });
  return true;
}

bool PictureEncoder::Finish(FilmOutput& output) {
  // The codec must be idle before the null frame, which makes it give out the pictures it still
  // holds.
  mWorker.Finish();
  return !mFailed && output.Encode(*mCodec, mStream, nullptr);
}

void PictureEncoder::Stop() {
  // Set first, so that pictures still queued are skipped.
  mFailed = true;
  mWorker.Finish();
}
