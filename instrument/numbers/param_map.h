#pragma once

#include <array>

#include "instrument/numbers/blocks.h"

// Where a parameter lies.
struct ParamPlace {
  int block = -1;  // -1: it belongs to no block
  int param = -1;  // its BlockParam; of one without a block, its number in the product's list

  bool operator==(const ParamPlace&) const = default;
};

// Parameters of the blocks that lie behind all of these.
struct LaterParams {
  int param = 0;   // the first BlockParam
  int count = 0;   // for each block
  int number = 0;  // of the first block's first one
};

// How a product numbers its parameters. Each block has most of its own in one piece; those that came later
// lie behind all blocks, a few for each.
class ParamMap {
 public:
  constexpr explicit ParamMap(int perBlock, std::array<LaterParams, 4> later = {})
      : mPerBlock(perBlock), mLater(later) {}

  constexpr ParamPlace PlaceOf(int number) const {
    if (number < 0) return {};
    if (number < kNumBlocks * mPerBlock) return {number / mPerBlock, number % mPerBlock};
    for (const LaterParams& later : mLater) {
      const int at = number - later.number;
      if (at >= 0 && at < kNumBlocks * later.count) return {at / later.count, later.param + at % later.count};
    }
    return {-1, number};
  }
  // -1: the product has no such parameter.
  constexpr int NumberOf(int block, int param) const {
    if (param < mPerBlock) return block * mPerBlock + param;
    for (const LaterParams& later : mLater) {
      const int at = param - later.param;
      if (at >= 0 && at < later.count) return later.number + block * later.count + at;
    }
    return -1;
  }

 private:
  int mPerBlock;
  std::array<LaterParams, 4> mLater;
};
