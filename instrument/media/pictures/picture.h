#pragma once

#include <cstdint>
#include <vector>

// A picture in memory: R, G, B, A with colours premultiplied, top row first, no gaps.
struct Picture {
  int width = 0;
  int height = 0;
  std::vector<uint8_t> pixels;
};

// One of the eight ways to lay a picture down, 0 to 7: bits 0 and 1 reverse its columns and its rows, then
// bit 2 exchanges the two.
using PictureTurn = uint8_t;
constexpr PictureTurn kUpright = 0;

void TurnPicture(Picture& picture, PictureTurn turn);
// The same from rows that are `stride` bytes apart; width and height are those before.
void TurnPixels(const uint8_t* from, int64_t stride, int width, int height, PictureTurn turn, uint8_t* to);
// Both as one.
PictureTurn TurnsTogether(PictureTurn first, PictureTurn second);
