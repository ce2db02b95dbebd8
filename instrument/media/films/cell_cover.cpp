/*
 * Cuts the middle out of a picture, in the shape of the cell, and brings it to the cell's size
 * within the canvas. If the sizes nearly agree, the rows are copied directly; otherwise they go
 * through mSmall, the scaler and mLarge. Buffers and scaler are kept between calls. Rows of both
 * frames lie close together with 4 bytes a pixel, and the cell has to lie within the canvas.
 */
#include "instrument/media/films/cell_cover.h"

#include <algorithm>
#include <cmath>

extern "C" {
#include <libswscale/swscale.h>
}

using VelmoraVideoMedia::Frame;
using VelmoraVideoMedia::MatrixCell;

// The greater ratio wins, so neither side falls short. For 1920 x 1080 in a cell of 480 x 480 it
// is 0.444, and Put cuts out 1080 x 1080 from column 420 on.
double CoverScale(const MatrixCell& cell, int width, int height) {
  return std::max(static_cast<double>(cell.x1 - cell.x0) / width,
                  static_cast<double>(cell.y1 - cell.y0) / height);
}

CellCover::~CellCover() {
  sws_freeContext(mScaler);
}

bool CellCover::Put(const Frame& picture, Frame& canvas, const MatrixCell& cell) {
  const auto copy = [](const uint8_t* from, size_t fromStride, int width, int height, uint8_t* to,
                       size_t toStride) {
    for (int y = 0; y < height; ++y) std::copy_n(from + y * fromStride, size_t(width) * 4, to + y * toStride);
  };
  const int wide = cell.x1 - cell.x0, high = cell.y1 - cell.y0;
  uint8_t* const target = &canvas.pixels[(size_t(cell.y0) * canvas.width + cell.x0) * 4];
  const int spareWidth = picture.width - wide, spareHeight = picture.height - high;
  // What rounding leaves over isn't worth another scaling.
  const bool fits = spareWidth >= 0 && spareHeight >= 0 && std::min(spareWidth, spareHeight) <= 2;
  const double scale = fits ? 1 : CoverScale(cell, picture.width, picture.height);
  // Rounding must neither leave nothing nor reach beyond the picture.
  const int width = std::clamp(static_cast<int>(std::lround(wide / scale)), 1, picture.width);
  const int height = std::clamp(static_cast<int>(std::lround(high / scale)), 1, picture.height);
  const size_t left = (picture.width - width) / 2, top = (picture.height - height) / 2;
  const uint8_t* const source = &picture.pixels[(top * picture.width + left) * 4];
  if (fits) {
    copy(source, size_t(picture.width) * 4, wide, high, target, size_t(canvas.width) * 4);
    return true;
  }
  // The scaler reads and writes whole groups of pixels, beyond the ends of rows.
  const auto room = [](int pixels) { return (pixels + 31) / 16 * 64; };
  // In bytes: rounded up to 16 pixels, and 16 more. 100 pixels get 512 bytes, room for 128.
  const int strides[2] = {room(width), room(wide)};
  mSmall.resize(size_t(strides[0]) * (height + 1));
  mLarge.resize(size_t(strides[1]) * (high + 1));
  copy(source, size_t(picture.width) * 4, width, height, mSmall.data(), strides[0]);
  const int way = mQuality == Quality::kBest ? SWS_BICUBIC | SWS_FULL_CHR_H_INT | SWS_FULL_CHR_H_INP
                                             : SWS_BILINEAR | SWS_FULL_CHR_H_INT | SWS_FULL_CHR_H_INP;
  mScaler = sws_getCachedContext(mScaler, width, height, AV_PIX_FMT_RGB0, wide, high, AV_PIX_FMT_RGB0, way,
                                 nullptr, nullptr, nullptr);
  const uint8_t* const from[4] = {mSmall.data()};
  uint8_t* const to[4] = {mLarge.data()};
  // The canvas is still untouched when this fails.
  if (!mScaler || sws_scale(mScaler, from, strides, 0, height, to, strides + 1) != high) return false;
  for (int y = 0; y < high; ++y) {
    uint8_t* to = target + size_t(y) * canvas.width * 4;
    std::copy_n(&mLarge[size_t(y) * strides[1]], size_t(wide) * 4, to);
    for (int x = 0; x < wide; ++x) to[4 * x + 3] = 255;  // the scaler leaves it as it likes
  }
  return true;
}
