#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "framework/graphics/raster.h"

namespace iplug::igraphics {

// A path that was painted once: the pixels that it touches, row by row. Any thread may lay it down.
class PathPicture {
 public:
  // Takes them from the left top of a sheet, which is empty again afterwards.
  PathPicture(Surface& sheet, int width, int height);
  void Paint(const raster::Target& target, int x, int y) const;
  size_t Size() const { return mPixels.size(); }

 private:
  struct Row {
    int from = 0, count = 0;
    size_t first = 0;
  };
  std::vector<Row> mRows;
  std::vector<uint32_t> mPixels;
};

// The paths of the last frames. Most of them come again.
class PathPictures {
 public:
  using Picture = std::shared_ptr<const PathPicture>;

  Picture Find(uint64_t trace);  // null for a new one
  void Keep(uint64_t trace, const Picture& picture);
  // An empty one, at least as large.
  Surface& Sheet(int width, int height);

 private:
  std::unordered_map<uint64_t, Picture> mNew, mOld;  // what is used stays among the new ones
  size_t mPixels = 0;                                // of the new ones
  Surface mSheet;
};

}  // namespace iplug::igraphics
