/*
 * Shrinks a picture by area: each old pixel is spread over the new ones it overlaps, with
 * whole-number weights worked out by the constructor. Add gathers a row in mLine, AddTo adds that
 * to one or two open rows, and Close turns a row into bytes once its full weight has come. If the
 * size stays the same, mOpen is empty and Add only copies. Finish moves the picture out, so it has
 * to be the last call.
 */
#include "instrument/media/pictures/shrinker.h"

#include <algorithm>
#include <cmath>
#include <cstring>

Shrinker::Shrinker(int width, int height) : mWidth(width), mHeight(height) {
  const double scale = std::min(1.0, static_cast<double>(kLongestSide) / std::max(width, height));
  // A very flat picture keeps at least one pixel: 10000 x 2 becomes 2048 x 1, not 2048 x 0.
  mPicture.width = std::max(static_cast<int>(std::lround(width * scale)), 1);
  mPicture.height = std::max(static_cast<int>(std::lround(height * scale)), 1);
  mPicture.pixels.resize(static_cast<size_t>(mPicture.width) * mPicture.height * 4);
  if (mPicture.width == width && mPicture.height == height) return;
  mColumns = Shares(width, mPicture.width);
  mRows = Shares(height, mPicture.height);
  mLine.resize(mPicture.width + 1);
  mOpen.resize(mPicture.height, {{}, static_cast<int64_t>(width) * height});
}

// From 5 to 2, old pixel 2 starts at 4 and has at = 0, here = 1, behind = 1. New pixel 0 thus gets
// 2 + 2 + 1 = 5.
std::vector<Shrinker::Share> Shrinker::Shares(int from, int to) {
  std::vector<Share> shares(from);
  for (int i = 0; i < from; ++i) {
    const int64_t start = static_cast<int64_t>(i) * to;
    const auto at = static_cast<int32_t>(start / from);
    const auto here = std::min<int64_t>(static_cast<int64_t>(at + 1) * from - start, to);
    shares[i] = {at, static_cast<float>(here), static_cast<float>(to - here)};
  }
  return shares;
}

namespace {

typedef uint8_t Pixel __attribute__((vector_size(4)));

// Colours are weighted by alpha before they are averaged, or transparent pixels would tint their
// neighbours.
inline Pixel Premultiplied(const uint8_t* rgba) {
  Pixel pixel;
  std::memcpy(&pixel, rgba, 4);
  if (pixel[3] != 255)
    for (int c = 0; c < 3; ++c) pixel[c] = static_cast<uint8_t>((pixel[c] * pixel[3] + 127) / 255);
  return pixel;
}

}  // namespace

void Shrinker::Add(const uint8_t* rgba, int count, int y, int x, int step) {
  if (mOpen.empty()) {
    uint8_t* to = &mPicture.pixels[(static_cast<size_t>(y) * mWidth + x) * 4];
    for (int i = 0; i < count; ++i, rgba += 4, to += step * 4) {
      const Pixel pixel = Premultiplied(rgba);
      std::memcpy(to, &pixel, 4);
    }
    return;
  }
  std::fill(mLine.begin(), mLine.end(), Colour{});
  const Share* column = &mColumns[x];
  for (int i = 0; i < count; ++i, rgba += 4, column += step) {
    const Colour colour = __builtin_convertvector(Premultiplied(rgba), Colour);
    mLine[column->at] += colour * column->here;
    mLine[column->at + 1] += colour * column->behind;
  }
  AddTo(mRows[y].at, mRows[y].here, count);
  // The last old row has nothing behind, so this test also keeps the index within mOpen.
  if (mRows[y].behind > 0) AddTo(mRows[y].at + 1, mRows[y].behind, count);
}

void Shrinker::AddTo(int y, float share, int count) {
  OpenRow& row = mOpen[y];
  const size_t size = static_cast<size_t>(mPicture.width) * 4;
  if (row.sums.empty()) {
    row.sums = std::move(mSpare);
    row.sums.assign(size, 0);
  }
  const auto* line = reinterpret_cast<const float*>(mLine.data());
  double* sums = row.sums.data();
  for (size_t i = 0; i < size; ++i) sums[i] += static_cast<double>(line[i]) * share;
  // Shares are whole numbers, so this reaches exactly 0 when the row is complete, in whatever
  // order its pixels came.
  row.missing -= static_cast<int64_t>(share) * count;
  if (row.missing == 0) Close(y);
}

void Shrinker::Close(int y) {
  std::vector<double>& sums = mOpen[y].sums;
  const double scale = 1.0 / (static_cast<double>(mWidth) * mHeight);
  uint8_t* to = &mPicture.pixels[y * sums.size()];
  for (size_t i = 0; i < sums.size(); ++i) to[i] = static_cast<uint8_t>(sums[i] * scale + 0.5);
  mSpare = std::move(sums);
  // Empty sums mark the row as closed, so Finish passes over it.
  sums.clear();
}

Picture Shrinker::Finish() {
  for (int y = 0; y < static_cast<int>(mOpen.size()); ++y)
    if (!mOpen[y].sums.empty()) Close(y);
  return std::move(mPicture);
}
