/*
 * Finds the orientation in the first directory of a TIFF block and translates it into a
 * PictureTurn; whatever is malformed or absent counts as upright.
 */
#include "instrument/media/pictures/decoders.h"

PictureTurn ExifTurn(const uint8_t* tiff, size_t size) {
  if (size < 8 || tiff[0] != tiff[1] || (tiff[0] != 'I' && tiff[0] != 'M')) return kUpright;
  const auto number = [&](size_t at, int bytes) {
    uint32_t value = 0;
    for (int i = 0; i < bytes; ++i) value = value << 8 | tiff[at + (tiff[0] == 'I' ? bytes - 1 - i : i)];
    return value;
  };
  const size_t directory = number(4, 4);
  // At least 8 bytes are there, so `size - 2` can't wrap, and the two bytes of the count can be
  // read.
  if (directory > size - 2) return kUpright;
  const size_t entries = number(directory, 2);
  for (size_t i = 0, at = directory + 2; i < entries && at + 12 <= size; ++i, at += 12) {
    constexpr uint32_t kOrientation = 0x0112;
    constexpr PictureTurn kTurns[] = {0, 0, 1, 3, 2, 4, 6, 7, 5};
    if (number(at, 2) != kOrientation) continue;
    const uint32_t value = number(at + 8, 2);
    return value < sizeof(kTurns) ? kTurns[value] : kUpright;
  }
  return kUpright;
}
