/*
 * Turns a freshly painted path into a compact picture and lays it down again wherever it is
 * wanted. The constructor cuts the touched span out of each row of the shared sheet and leaves the
 * sheet empty for the next path. Keep files the result under its trace, and Find hands it out
 * again.
 */
#include "framework/graphics/path_picture.h"

#include <algorithm>
#include <utility>

#include "framework/graphics/blend.h"

#pragma GCC optimize("O3")  // large curves pass through here

namespace iplug::igraphics {

PathPicture::PathPicture(Surface& sheet, int width, int height) : mRows(static_cast<size_t>(height)) {
  const auto touched = [](uint32_t pixel) { return pixel != 0; };
  for (int y = 0; y < height; ++y) {
    uint32_t *const row = sheet.Row(y), *const end = row + width;
    uint32_t* const from = std::find_if(row, end, touched);
    if (from == end) continue;
    uint32_t* to = end;
    while (to[-1] == 0) --to;
    // Holes inside the span are kept: 0 0 7 0 9 0 gives from 2 and count 3. Untouched rows keep
    // count 0.
    mRows[static_cast<size_t>(y)] = {static_cast<int>(from - row), static_cast<int>(to - from),
                                     mPixels.size()};
    mPixels.insert(mPixels.end(), from, to);
    std::fill(from, to, 0);
  }
}

void PathPicture::Paint(const raster::Target& target, int x, int y) const {
  const PixelRect& clip = target.clip;
  const int end = std::min(clip.b, y + static_cast<int>(mRows.size()));
  for (int py = std::max(clip.t, y); py < end; ++py) {
    const Row& row = mRows[static_cast<size_t>(py - y)];
    const int from = std::max(clip.l, x + row.from), to = std::min(clip.r, x + row.from + row.count);
    if (from >= to) continue;
    // With x 10, row.from 2 and clip.l 14, the first 2 stored pixels are skipped.
    raster::BlendPixels(target.surface->Row(py) + from, &mPixels[row.first] + (from - x - row.from),
                        to - from, 255);
  }
}

PathPictures::Picture PathPictures::Find(uint64_t trace) {
  if (const auto found = mNew.find(trace); found != mNew.end()) return found->second;
  const auto found = mOld.find(trace);
  if (found == mOld.end()) return nullptr;
  // Copied first, since Keep may drop mOld and `found` with it.
  const Picture picture = found->second;
  Keep(trace, picture);
  return picture;
}

void PathPictures::Keep(uint64_t trace, const Picture& picture) {
  constexpr size_t kMost = size_t{2} << 20;  // pixels
  if (mPixels > kMost) {
    // What wasn't found since the last exchange goes away here.
    mOld = std::exchange(mNew, {});
    mPixels = 0;
  }
  mNew[trace] = picture;
  mPixels += picture->Size();
}

Surface& PathPictures::Sheet(int width, int height) {
  // Neither side shrinks: 400x100, then 100x300, makes 400x300.
  if (width > mSheet.Width() || height > mSheet.Height())
    mSheet = Surface(std::max(width, mSheet.Width()), std::max(height, mSheet.Height()));
  return mSheet;
}

}  // namespace iplug::igraphics
