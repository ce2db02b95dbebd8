#include "instrument/media/pictures/picture.h"

#include <cstring>
#include <utility>

namespace {

constexpr PictureTurn kColumns = 1, kRows = 2, kExchange = 4;

}  // namespace

void TurnPicture(Picture& picture, PictureTurn turn) {
  if (turn == kUpright) return;
  const int width = picture.width, height = picture.height;
  // Steps through the old pixels while the new ones are written one after the other.
  int64_t x = 1, y = width, start = 0;
  if (turn & kColumns) start += width - 1, x = -x;
  if (turn & kRows) start += static_cast<int64_t>(height - 1) * width, y = -y;
  if (turn & kExchange) {
    std::swap(x, y);
    std::swap(picture.width, picture.height);
  }
  std::vector<uint8_t> turned(picture.pixels.size());
  uint8_t* to = turned.data();
  for (int row = 0; row < picture.height; ++row) {
    const uint8_t* from = picture.pixels.data() + (start + row * y) * 4;
    for (int column = 0; column < picture.width; ++column, to += 4, from += x * 4) std::memcpy(to, from, 4);
  }
  picture.pixels = std::move(turned);
}

PictureTurn TurnsTogether(PictureTurn first, PictureTurn second) {
  // What the second one reverses were columns before the first one exchanged them for rows.
  if (first & kExchange) second = (second & kExchange) | (second & kColumns) << 1 | (second & kRows) >> 1;
  return first ^ second;
}
