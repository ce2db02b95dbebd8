/*
 * Turns decoded pictures into upright RGBA pixels of one size. Convert keeps the last scaler or,
 * when the kind of picture changes, makes a new one. Ordinary films are scaled straight to 8 bits;
 * HLG and PQ films go through planes of 16 bits, whose rows BrightColours converts on several
 * threads. Both ways end in mPixels, which is then turned into the caller's frame and
 * premultiplied if the decoded format has alpha.
 */
#include "instrument/media/films/frame_converter.h"

#include <algorithm>
#include <thread>

#include "instrument/media/films/colours.h"

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

namespace {

constexpr int kAlign = 16;  // pixels; the scaler writes whole groups

// Small pictures take less time than waking a thread.
int ThreadsFor(int width, int height) {
  constexpr int kPixelsForOne = 500'000, kMost = 4;
  // May be 0 when the number is unknown; the inner clamp makes that 1. With enough cores, 1920 x
  // 1080 gets 4 threads and 1280 x 720 gets 1.
  const int cores = static_cast<int>(std::thread::hardware_concurrency());
  return std::clamp(width * height / kPixelsForOne, 1, std::clamp(cores, 1, kMost));
}

// The YUVJ formats mean full range by themselves, whatever the frame's range field says.
bool HasFullRange(const AVFrame& frame) {
  switch (frame.format) {
    case AV_PIX_FMT_YUVJ420P:
    case AV_PIX_FMT_YUVJ422P:
    case AV_PIX_FMT_YUVJ444P:
    case AV_PIX_FMT_YUVJ440P:
    case AV_PIX_FMT_YUVJ411P:
      return true;
    default:
      return frame.color_range == AVCOL_RANGE_JPEG;
  }
}

int Matrix(const AVFrame& frame) {
  // The scaler's way from red, green and blue is the one that it takes back.
  const AVPixFmtDescriptor* format = av_pix_fmt_desc_get(static_cast<AVPixelFormat>(frame.format));
  if (format && (format->flags & AV_PIX_FMT_FLAG_RGB)) return SWS_CS_DEFAULT;
  // sws_getCoefficients takes these numbers as they are.
  if (frame.colorspace != AVCOL_SPC_UNSPECIFIED && frame.colorspace != AVCOL_SPC_RGB) return frame.colorspace;
  // Unmarked films are judged by their size.
  return IsHighDefinition(frame.width, frame.height) ? SWS_CS_ITU709 : SWS_CS_ITU601;
}

Brightness BrightnessOf(const AVFrame& frame) {
  switch (frame.color_trc) {
    case AVCOL_TRC_ARIB_STD_B67:
      return Brightness::kHlg;
    case AVCOL_TRC_SMPTE2084:
      return Brightness::kPq;
    default:
      return Brightness::kOfScreens;
  }
}

void Premultiply(std::vector<uint8_t>& pixels) {
  for (size_t i = 0; i + 3 < pixels.size(); i += 4) {
    const int alpha = pixels[i + 3];
    if (alpha == 255) continue;
    // Adding 127 rounds to the nearest: a colour of 200 with alpha 128 gives 25727 / 255 = 100.
    for (int c = 0; c < 3; ++c) pixels[i + c] = static_cast<uint8_t>((pixels[i + c] * alpha + 127) / 255);
  }
}

}  // namespace

// Bit 4 of the turn swaps the sides, so scaling aims at the size before the turn. The stride is
// rounded up to 16 pixels: a width of 1080 takes 1088 pixels, or 4352 bytes.
FrameConverter::FrameConverter(int width, int height, PictureTurn turn)
    : mWidth(turn & 4 ? height : width),
      mHeight(turn & 4 ? width : height),
      mTurn(turn),
      mStride((mWidth + kAlign - 1) / kAlign * kAlign * 4),
      mThreads(ThreadsFor(width, height)) {}

FrameConverter::~FrameConverter() {
  sws_freeContext(mScaler);
}

// Null when there is none. It writes planes: that is three times as fast as whole pixels of 16 bits.
SwsContext* FrameConverter::MakeBrightScaler(const AVFrame& decoded, int quality) {
  mFine.reset(av_frame_alloc());
  SwsContext* scaler = mFine ? sws_alloc_context() : nullptr;
  if (!scaler) return nullptr;
  mFine->width = mWidth;
  mFine->height = mHeight;
  mFine->format = AV_PIX_FMT_GBRP16;
  const std::pair<const char*, int> options[] = {
      {"srcw", decoded.width}, {"srch", decoded.height}, {"src_format", decoded.format},
      {"dstw", mWidth},        {"dsth", mHeight},        {"dst_format", mFine->format},
      {"sws_flags", quality},  {"threads", mThreads}};
  // Set by name because sws_getContext has no parameter for threads. They must be in place before
  // sws_init_context.
  for (const auto& [name, value] : options) av_opt_set_int(scaler, name, value, 0);
  if (av_frame_get_buffer(mFine.get(), 0) >= 0 && sws_init_context(scaler, nullptr, nullptr) >= 0)
    return scaler;
  sws_freeContext(scaler);
  return nullptr;
}

// Films may change their kind anywhere.
bool FrameConverter::PrepareFor(const AVFrame& decoded) {
  const Kind kind{decoded.width,
                  decoded.height,
                  decoded.format,
                  Matrix(decoded),
                  HasFullRange(decoded),
                  BrightnessOf(decoded),
                  decoded.color_primaries == AVCOL_PRI_BT2020};
  if (mScaler && kind == mKind) return true;
  // One side that shrinks is enough for averaging over areas, which leaves out no source pixels;
  // otherwise bicubic gives smoother enlargements.
  const bool shrinks = kind.width > mWidth || kind.height > mHeight;
  const int quality = shrinks ? SWS_AREA : SWS_BICUBIC;
  // Both branches set mScaler anew, to null on failure. So the freed one isn't used again, and the
  // next picture makes another attempt.
  sws_freeContext(mScaler);
  if (kind.brightness == Brightness::kOfScreens) {
    mBright = nullptr;
    mScaler = sws_getContext(kind.width, kind.height, static_cast<AVPixelFormat>(kind.format), mWidth,
                             mHeight, AV_PIX_FMT_RGBA, quality, nullptr, nullptr, nullptr);
  } else {
    mBright = std::make_unique<BrightColours>(kind.brightness, kind.wide);
    mScaler = MakeBrightScaler(decoded, quality);
  }
  if (!mScaler) return false;
  // The result has full range. 1 << 16 is 1.0 in fixed point, which leaves contrast and saturation
  // alone.
  sws_setColorspaceDetails(mScaler, sws_getCoefficients(kind.matrix), kind.fullRange,
                           sws_getCoefficients(SWS_CS_DEFAULT), 1, 0, 1 << 16, 1 << 16);
  mKind = kind;
  return true;
}

bool FrameConverter::Scale(const AVFrame& decoded) {
  uint8_t* const target[4] = {mPixels.data()};
  const int strides[4] = {mStride};
  // The scaler returns the number of rows it wrote; fewer than all is a failure.
  return sws_scale(mScaler, decoded.data, decoded.linesize, 0, decoded.height, target, strides) == mHeight;
}

bool FrameConverter::ScaleBright(const AVFrame& decoded) {
  if (sws_scale_frame(mScaler, mFine.get(), &decoded) < 0) return false;
  const auto bend = [this](int part) {
    // Multiplying before dividing leaves no gaps or overlaps: 1082 rows on 4 threads split at 270,
    // 541 and 811.
    for (int y = mHeight * part / mThreads; y < mHeight * (part + 1) / mThreads; ++y) {
      const auto row = [&](int plane) {
        return reinterpret_cast<const uint16_t*>(mFine->data[plane] + ptrdiff_t{y} * mFine->linesize[plane]);
      };
      // The planes of GBRP lie in the order green, blue, red; this passes red, green, blue.
      mBright->Convert({row(2), row(0), row(1)}, mWidth, &mPixels[static_cast<size_t>(y) * mStride]);
    }
  };
  // Made for the first bright picture only. One fewer than mThreads, as this thread does part 0
  // itself.
  if (mThreads > 1 && !mHelpers) mHelpers = std::make_unique<WorkerQueue>("film colours", mThreads - 1);
  for (int part = 1; part < mThreads; ++part) mHelpers->Post([&bend, part] { bend(part); });
  bend(0);
  // The jobs refer to bend on this stack, so they must be done before the return.
  if (mHelpers) mHelpers->Finish();
  return true;
}

bool FrameConverter::Convert(const AVFrame& decoded, VelmoraVideoMedia::Frame& frame) {
  if (!PrepareFor(decoded)) return false;
  mPixels.resize(static_cast<size_t>(mStride) * (mHeight + 1));  // the scaler may write a little more
  if (!(mBright ? ScaleBright(decoded) : Scale(decoded))) return false;
  frame.width = mTurn & 4 ? mHeight : mWidth;
  frame.height = mTurn & 4 ? mWidth : mHeight;
  // Without padding, unlike mPixels, so Premultiply can run straight through it.
  frame.pixels.resize(static_cast<size_t>(mWidth) * mHeight * 4);
  TurnPixels(mPixels.data(), mStride, mWidth, mHeight, mTurn, frame.pixels.data());
  const AVPixFmtDescriptor* format = av_pix_fmt_desc_get(static_cast<AVPixelFormat>(decoded.format));
  if (format && (format->flags & AV_PIX_FMT_FLAG_ALPHA)) Premultiply(frame.pixels);
  return true;
}
