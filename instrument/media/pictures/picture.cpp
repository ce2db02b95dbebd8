#include "instrument/media/pictures/picture.h"

#include <cstring>
#include <utility>

namespace {

constexpr PictureTurn kColumns = 1, kRows = 2, kExchange = 4;

}  // namespace

void TurnPixels(const uint8_t* from, int64_t stride, int width, int height, PictureTurn turn, uint8_t* to) {
  // Steps through the old pixels while the new ones are written one after the other.
  int64_t x = 4, y = stride;
  if (turn & kColumns) from += (width - 1) * x, x = -x;
  if (turn & kRows) from += (height - 1) * y, y = -y;
  if (turn & kExchange) std::swap(x, y), std::swap(width, height);
  for (int row = 0; row < height; ++row, from += y) {
    if (x == 4) {
      std::memcpy(to, from, static_cast<size_t>(width) * 4);
      to += static_cast<size_t>(width) * 4;
      continue;
    }
    const uint8_t* pixel = from;
    for (int column = 0; column < width; ++column, to += 4, pixel += x) std::memcpy(to, pixel, 4);
  }
}

void TurnPicture(Picture& picture, PictureTurn turn) {
  if (turn == kUpright) return;
  std::vector<uint8_t> turned(picture.pixels.size());
  TurnPixels(picture.pixels.data(), int64_t{picture.width} * 4, picture.width, picture.height, turn,
             turned.data());
  if (turn & kExchange) std::swap(picture.width, picture.height);
  picture.pixels = std::move(turned);
}

PictureTurn TurnsTogether(PictureTurn first, PictureTurn second) {
  // What the second one reverses were columns before the first one exchanged them for rows.
  if (first & kExchange) second = (second & kExchange) | (second & kColumns) << 1 | (second & kRows) >> 1;
  return first ^ second;
}
