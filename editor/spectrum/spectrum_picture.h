#pragma once

#include <cstdint>
#include <vector>

#include "framework/graphics/graphics.h"
#include "framework/graphics/pixels.h"
#include "instrument/media/waterfall.h"

namespace editor {

using namespace iplug::igraphics;

// The waterfall on the screen. Each column is brought into the screen's pixels once; then the picture moves
// by whole pixels. So a click stays a thin line, equally bright all the way across.
class SpectrumPicture {
 public:
  SpectrumPicture() = default;
  ~SpectrumPicture();
  SpectrumPicture(const SpectrumPicture&) = delete;
  SpectrumPicture& operator=(const SpectrumPicture&) = delete;

  // In pixels, and how many columns are as wide. What was seen before is seen in the new size.
  void SetSize(int width, int height, int columns);
  bool HasSize() const { return mWidth > 0; }
  void Clear();
  // True when it looks different now.
  bool Add(const WaterfallColumns& columns);
  // From this corner on, which lies on a whole pixel.
  void Draw(IGraphics& g, float left, float top);

 private:
  void AddColumn(const uint32_t* colours, int rows);
  void FitRows(const uint32_t* colours, int rows);
  void PlaceFresh();

  int mWidth = 0, mHeight = 0, mColumns = 0;
  Surface mPixels;                   // a ring of pixel columns
  std::vector<uint32_t> mFresh;      // columns that aren't among them yet, one behind the other
  int mNext = 0;                     // the oldest of them
  int mChanged = 0;                  // since it was drawn
  double mPlace = 0;                 // of the newest column's end, in pixels, behind the last whole one
  std::vector<uint32_t> mFitted;     // a column in the screen's rows
  std::vector<uint32_t> mBrightest;  // of those that share a pixel
  bool mShares = false;

  WaterfallColumns mKept;  // for another size
  IGraphics* mGraphics = nullptr;
  int mImage = 0;
};

}  // namespace editor
