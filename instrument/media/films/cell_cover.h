#pragma once

#include <cstdint>
#include <vector>

#include "instrument/media/video_media.h"

struct SwsContext;

// How much a picture has to grow to cover the cell.
double CoverScale(const VelmoraVideoMedia::MatrixCell& cell, int width, int height);

// Puts pictures into cells, so that their middle covers the whole cell. One thread at a time.
class CellCover {
 public:
  enum class Quality { kBest, kQuick };
  explicit CellCover(Quality quality = Quality::kBest) : mQuality(quality) {}
  ~CellCover();
  CellCover(const CellCover&) = delete;
  CellCover& operator=(const CellCover&) = delete;

  // False when there is no way to do it.
  bool Put(const VelmoraVideoMedia::Frame& picture, VelmoraVideoMedia::Frame& canvas,
           const VelmoraVideoMedia::MatrixCell& cell);

 private:
  const Quality mQuality;
  SwsContext* mScaler = nullptr;
  std::vector<uint8_t> mSmall, mLarge;
};
