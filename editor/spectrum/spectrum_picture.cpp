/*
 * Turns columns of spectrum colours into a scrolling picture, held as a ring of pixel columns.
 * AddColumn fits each column to the screen's rows and to whole pixels, PlaceFresh writes the
 * finished ones over the oldest, and Draw sends the graphics only what changed. SetSize must come
 * first; it builds the ring anew from the colours that Add has kept.
 */
#include "editor/spectrum/spectrum_picture.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace editor {
namespace {

// The top byte counts twice. The sum is at most 5 * 255, so nothing overflows.
uint32_t Strength(uint32_t c) {
  return (c & 255) + (c >> 8 & 255) + (c >> 16 & 255) + 2 * (c >> 24);
}
uint32_t Brighter(uint32_t a, uint32_t b) {
  return Strength(a) >= Strength(b) ? a : b;
}
uint32_t Between(uint32_t a, uint32_t b, uint32_t part) {  // 0 to 256
  // Two bytes are mixed in one multiplication: each has 8 free bits above it, and 255 * 256 still
  // fits. For 100 and 200 with a part of 64, 19200 + 12800 over 256 gives 125.
  constexpr uint32_t kHalf = 0x00FF00FF;
  const uint32_t low = ((a & kHalf) * (256 - part) + (b & kHalf) * part) >> 8 & kHalf;
  const uint32_t high = ((a >> 8 & kHalf) * (256 - part) + (b >> 8 & kHalf) * part) & ~kHalf;
  return low | high;
}

}  // namespace

SpectrumPicture::~SpectrumPicture() {
  // An image exists only after Draw, which also set mGraphics; that object must still be alive
  // here.
  if (mImage > 0) mGraphics->DeleteImage(mImage);
}

void SpectrumPicture::SetSize(int width, int height, int columns) {
  if (width == mWidth && height == mHeight && columns == mColumns) return;
  mWidth = std::max(width, 1);
  mHeight = std::max(height, 1);
  mColumns = std::max(columns, 1);
  mPixels = Surface(mWidth, mHeight);
  mFitted.resize(mHeight);
  mBrightest.resize(mHeight);
  mFresh.clear();
  mNext = 0;
  mPlace = 0;
  mShares = false;
  if (mImage > 0) mGraphics->DeleteImage(std::exchange(mImage, 0));
  // Without a surface the width stays 0, and Add and Draw do nothing.
  if (!mPixels) mWidth = 0;
  if (mWidth == 0) return;
  const int count = mKept.Count();
  for (int i = std::max(count - mColumns, 0); i < count; ++i)
    AddColumn(&mKept.colours[size_t(i) * mKept.rows], mKept.rows);
  PlaceFresh();
}

void SpectrumPicture::Clear() {
  mKept = {};
  mPixels.Clear(mPixels.Bounds());
  mChanged = mWidth;
}

bool SpectrumPicture::Add(const WaterfallColumns& columns) {
  const int count = columns.Count();
  if (count == 0 || mWidth == 0) return false;
  // Kept columns are found by their row count, so those of another height can't stay beside the
  // new ones.
  if (mKept.rows != columns.rows) mKept.colours.clear();
  mKept.rows = columns.rows;
  // Twice as many as are needed, so that the older ones needn't go one by one.
  const size_t most = size_t(mColumns) * columns.rows;
  if (mKept.colours.size() > 2 * most)
    mKept.colours.erase(mKept.colours.begin(), mKept.colours.end() - static_cast<ptrdiff_t>(most));
  mKept.colours.reserve(3 * most);  // growing would copy all of it, in the middle of a frame
  mKept.colours.insert(mKept.colours.end(), columns.colours.begin(), columns.colours.end());
  for (int i = 0; i < count; ++i) AddColumn(&columns.colours[size_t(i) * columns.rows], columns.rows);
  PlaceFresh();
  return mChanged > 0;
}

// Rows that share a pixel give it the brightest colour, or thin lines would fade.
void SpectrumPicture::FitRows(const uint32_t* colours, int rows) {
  const double step = static_cast<double>(rows) / mHeight;
  for (int y = 0; y < mHeight; ++y) {
    if (step > 1) {
      // Each pixel starts where the last one ended: 1024 rows on 400 pixels make a step of 2.56,
      // so pixel 1 takes rows 2 to 4.
      const int first = static_cast<int>(y * step), end = std::min(static_cast<int>((y + 1) * step), rows);
      uint32_t colour = colours[first];
      for (int row = first + 1; row < end; ++row) colour = Brighter(colour, colours[row]);
      mFitted[y] = colour;
    } else {
      const double at = std::clamp((y + 0.5) * step - 0.5, 0.0, rows - 1.0);
      const int row = static_cast<int>(at);
      mFitted[y] = Between(colours[row], colours[std::min(row + 1, rows - 1)],
                           static_cast<uint32_t>((at - row) * 256));
    }
  }
}

void SpectrumPicture::AddColumn(const uint32_t* colours, int rows) {
  FitRows(colours, rows);
  if (mShares) std::transform(mFitted.begin(), mFitted.end(), mBrightest.begin(), mFitted.begin(), Brighter);
  // What is left below a whole pixel is carried over: 400 columns on 300 pixels add 0.75 each, so
  // of the first four, one waits in mBrightest and the other three fill a pixel each.
  mPlace += static_cast<double>(mWidth) / mColumns;
  const int whole = static_cast<int>(mPlace);
  mPlace -= whole;
  mShares = whole == 0;
  if (mShares) return mBrightest.swap(mFitted);
  for (int i = 0; i < whole; ++i) mFresh.insert(mFresh.end(), mFitted.begin(), mFitted.end());
  constexpr size_t kTogether = 32;
  if (mFresh.size() >= kTogether * mFitted.size()) PlaceFresh();
}

// Several at once: after a change of size there are thousands, and each pixel lies in another row.
void SpectrumPicture::PlaceFresh() {
  const int count = static_cast<int>(mFresh.size()) / mHeight;
  for (int y = 0; y < mHeight; ++y) {
    uint32_t* row = mPixels.Row(y);
    for (int i = 0, x = mNext; i < count; ++i, x = x + 1 < mWidth ? x + 1 : 0)
      row[x] = mFresh[size_t(i) * mHeight + y];
  }
  mNext = (mNext + count) % mWidth;
  mChanged = std::min(mChanged + count, mWidth);
  mFresh.clear();
}

void SpectrumPicture::Draw(IGraphics& g, float left, float top) {
  if (mWidth == 0) return;
  const auto* pixels = reinterpret_cast<const uint8_t*>(mPixels.Row(0));
  mGraphics = &g;
  if (mImage <= 0) {
    mImage = g.CreateImage(mWidth, mHeight, pixels);
  } else if (mChanged > 0) {
    // The changed columns end just before mNext and may wrap: with mNext at 3 in a ring of 300,
    // five of them are 298 and 299, then 0 to 2.
    const int first = mNext - mChanged;
    if (first < 0) g.UpdateImageColumns(mImage, first + mWidth, -first, pixels);
    g.UpdateImageColumns(mImage, std::max(first, 0), mNext - std::max(first, 0), pixels);
  }
  mChanged = 0;
  // The oldest columns lie in the middle of the ring.
  const float unit = 1 / g.Scale(), height = static_cast<float>(mHeight) * unit;
  const float old = static_cast<float>(mWidth - mNext) * unit, all = static_cast<float>(mWidth) * unit;
  // The image is drawn twice, shifted and cut: with 300 columns and mNext at 100, columns 100 to
  // 299 come first and 0 to 99 follow on their right.
  if (mNext < mWidth)
    g.DrawImage(mImage, IRECT::Sized(left + old - all, top, all, height),
                IRECT::Sized(left, top, old, height));
  if (mNext > 0)
    g.DrawImage(mImage, IRECT::Sized(left + old, top, all, height),
                IRECT::Sized(left + old, top, all - old, height));
}

}  // namespace editor
