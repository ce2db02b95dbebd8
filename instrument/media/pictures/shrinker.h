#pragma once

#include <cstdint>
#include <vector>

#include "instrument/media/pictures/picture.h"

// Takes a picture of any size pixel by pixel and makes one whose sides have at most 2,048 pixels. Each of
// them is the mean of what it covers, so thin lines grow faint but don't vanish.
class Shrinker {
 public:
  static constexpr int kLongestSide = 2048;

  Shrinker(int width, int height);
  // Pixels of one row from column x on, each `step` columns behind the last one. Colours aren't premultiplied
  // yet. Rows come in any order.
  void Add(const uint8_t* rgba, int count, int y, int x = 0, int step = 1);
  // What never came is transparent black.
  Picture Finish();

 private:
  typedef float Colour __attribute__((vector_size(16)));
  // Where a pixel goes: its share of the new pixel `at` and of the one behind. The shares that a new pixel
  // gets add up to the old length.
  struct Share {
    int32_t at;
    float here, behind;
  };
  static std::vector<Share> Shares(int from, int to);

  // A new row while pixels are still missing: nearly always one or two at a time.
  struct OpenRow {
    std::vector<double> sums;
    int64_t missing;
  };
  void AddTo(int y, float share, int count);
  void Close(int y);

  int mWidth, mHeight;
  Picture mPicture;
  std::vector<Share> mColumns, mRows;
  std::vector<Colour> mLine;  // sums of what was just added, a pixel longer than needed
  std::vector<OpenRow> mOpen;
  std::vector<double> mSpare;  // sums of a row that was closed
};
