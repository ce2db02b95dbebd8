#include "instrument/media/films/frame_converter.h"

#include "instrument/media/films/colours.h"

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

namespace {

constexpr int kAlign = 16;  // pixels; the scaler writes whole groups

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
  if (frame.colorspace != AVCOL_SPC_UNSPECIFIED && frame.colorspace != AVCOL_SPC_RGB) return frame.colorspace;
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
    for (int c = 0; c < 3; ++c) pixels[i + c] = static_cast<uint8_t>((pixels[i + c] * alpha + 127) / 255);
  }
}

}  // namespace

FrameConverter::FrameConverter(int width, int height, PictureTurn turn)
    : mWidth(turn & 4 ? height : width),
      mHeight(turn & 4 ? width : height),
      mTurn(turn),
      mStride((mWidth + kAlign - 1) / kAlign * kAlign * 4) {}

FrameConverter::~FrameConverter() {
  sws_freeContext(mScaler);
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
  const bool shrinks = kind.width > mWidth || kind.height > mHeight;
  const bool isBright = kind.brightness != Brightness::kOfScreens;
  mBright = isBright ? std::make_unique<BrightColours>(kind.brightness, kind.wide) : nullptr;
  sws_freeContext(mScaler);
  mScaler = sws_getContext(kind.width, kind.height, static_cast<AVPixelFormat>(kind.format), mWidth, mHeight,
                           isBright ? AV_PIX_FMT_RGBA64 : AV_PIX_FMT_RGBA, shrinks ? SWS_AREA : SWS_BICUBIC,
                           nullptr, nullptr, nullptr);
  if (!mScaler) return false;
  sws_setColorspaceDetails(mScaler, sws_getCoefficients(kind.matrix), kind.fullRange,
                           sws_getCoefficients(SWS_CS_DEFAULT), 1, 0, 1 << 16, 1 << 16);
  mKind = kind;
  return true;
}

bool FrameConverter::Convert(const AVFrame& decoded, VelmoraVideoMedia::Frame& frame) {
  if (!PrepareFor(decoded)) return false;
  const size_t size = static_cast<size_t>(mStride) * (mHeight + 1);  // the scaler may write a little more
  mPixels.resize(size);
  if (mBright) mFinePixels.resize(size);
  uint8_t* const target[4] = {mBright ? reinterpret_cast<uint8_t*>(mFinePixels.data()) : mPixels.data()};
  const int strides[4] = {mBright ? 2 * mStride : mStride};
  if (sws_scale(mScaler, decoded.data, decoded.linesize, 0, decoded.height, target, strides) != mHeight)
    return false;
  if (mBright) mBright->Convert(mFinePixels.data(), mStride / 4 * mHeight, mPixels.data());
  frame.width = mTurn & 4 ? mHeight : mWidth;
  frame.height = mTurn & 4 ? mWidth : mHeight;
  frame.pixels.resize(static_cast<size_t>(mWidth) * mHeight * 4);
  TurnPixels(mPixels.data(), mStride, mWidth, mHeight, mTurn, frame.pixels.data());
  const AVPixFmtDescriptor* format = av_pix_fmt_desc_get(static_cast<AVPixelFormat>(decoded.format));
  if (format && (format->flags & AV_PIX_FMT_FLAG_ALPHA)) Premultiply(frame.pixels);
  return true;
}
