/*
 * Computes a grid of energies from a picture in layers, one row at a time. Begin compares new
 * settings with the former ones and goes back to the first layer they touch; Continue then makes
 * rows until the deadline or the end. Base holds what stands out from the background, Raw turns it
 * into energy smoothed across, Smooth smooths down and finds the maximum, and Levels applies a
 * curve in place. mLayer and mRow carry the state between calls, so Begin has to come first.
 */
#include "instrument/media/pictures/energy_field.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "support/steady_clock.h"

namespace {

using Layer = EnergyField::Layer;

// The first layer that looks different.
Layer FirstDifference(const ImageSampleParameters& a, const ImageSampleParameters& b) {
  // These enter the colours in Base. Contrast also shapes the later layers, but they are made
  // again anyway after Base.
  if (a.exposureEV != b.exposureEV || a.contrast != b.contrast || a.hueDegrees != b.hueDegrees ||
      a.interpretation != b.interpretation)
    return Layer::Base;
  // Depth and negative are first used by CellMath::Energy, so Base can stay.
  return a.depth != b.depth || a.negativeGamma != b.negativeGamma ? Layer::Raw : Layer::Done;
}

// A cell's middle in the picture, from 0 for the first point to size - 1 for the last.
struct Place {
  int32_t before, behind;
  float part;
};
// With 4 cells on 8 points, cell 0 lies at 0.5: halfway between points 0 and 1. With 4 cells on 2
// points it would lie at -0.25 and is held at 0, while cell 3 is held at 1 with both neighbours
// the same. The size must be at least 1.
Place PlaceOf(int cell, int cells, int size) {
  const double x = std::clamp((cell + 0.5) / cells * size - 0.5, 0.0, size - 1.0);
  const auto before = static_cast<int32_t>(x);
  return {before, std::min(before + 1, size - 1), static_cast<float>(x - before)};
}

uint32_t PixelAt(const Picture& picture, int x, int y) {
  uint32_t pixel;
  std::memcpy(&pixel, &picture.pixels[(static_cast<size_t>(y) * picture.width + x) * 4], 4);
  return pixel;
}

}  // namespace

bool EnergyField::IsOf(const ImageSampleParameters& settings, int columns, int rows) const {
  return columns == mColumns && rows == mRows && FirstDifference(mSettings, settings) == Layer::Done;
}

Layer EnergyField::Begin(const ImageSampleParameters& settings, int columns, int rows) {
  const bool sameGrid = columns == mColumns && rows == mRows;
  const Layer first = sameGrid ? FirstDifference(mSettings, settings) : Layer::Base;
  // A layer that is made or half made with old settings starts again; a later one is still to come
  // and needs nothing. If depth changes at row 40 of Base, Base goes on at row 40; if it changes
  // during Smooth, work returns to row 0 of Raw.
  if (first <= mLayer && first != Layer::Done) {
    mLayer = first;
    mRow = 0;
  }
  mSettings = settings;
  mColumns = columns;
  mRows = rows;
  return mLayer;
}

bool EnergyField::Continue(const Picture& picture, int64_t deadline) {
  while (mLayer != Layer::Done) {
    switch (mLayer) {
      case Layer::Base:
        if (mRow == 0) {
          PlaceColumns(picture);
          FindBackground(picture);
          mBase.Resize(mColumns, mRows);
        }
        MakeBase(picture, mRow);
        break;
      case Layer::Raw:
        if (mRow == 0) {
          // New, because depth may have changed since Base. This drops the background, which
          // Energy doesn't use.
          mMath = CellMath(mSettings);
          mAcross.Resize(mColumns, mRows);
          mMaximum = 0;
        }
        MakeRaw(mRow);
        break;
      case Layer::Smooth:
        if (mRow == 0) mEnergy.Resize(mColumns, mRows);
        // The first and last row stand in for their missing neighbours. Reading mAcross and
        // writing mEnergy keeps the row above unsmoothed for the next round.
        mMaximum = std::max(
            mMaximum, SmoothDown(mAcross.Row(std::max(mRow - 1, 0)), mAcross.Row(mRow),
                                 mAcross.Row(std::min(mRow + 1, mRows - 1)), mEnergy.Row(mRow), mColumns));
        break;
      case Layer::Levels:
        // A maximum near zero would be a divisor here. As peak and scale are the same, the loudest
        // place keeps its value and mMaximum stays right. Begin never goes back to Levels alone,
        // so no row gets the curve twice.
        if (!IsEmpty())
          ApplyLevelCurve(LevelCurve::For(mSettings.contrast), mEnergy.Row(mRow), mMaximum, mMaximum,
                          mEnergy.Row(mRow), mColumns);
        break;
      case Layer::Done:
        break;
    }
    if (++mRow == mRows) {
      mRow = 0;
      // Relies on the order of the enum.
      mLayer = static_cast<Layer>(static_cast<int>(mLayer) + 1);
    }
    // Looked at after the row, so that even a deadline in the past brings one row of progress.
    if (deadline != kNever && SteadyNanoseconds() >= deadline) break;
  }
  return mLayer == Layer::Done;
}

void EnergyField::PlaceColumns(const Picture& picture) {
  // Rounded up to a multiple of 8, as the row functions work on whole lanes: 10 columns get 16
  // places. The 16 extra in mScratch leave MakeRaw room on both sides of its row.
  const size_t padded = (static_cast<size_t>(mColumns) + 7) / 8 * 8;
  mLeft.assign(padded, 0);
  mRight.assign(padded, 0);
  mPart.assign(padded, 0);
  mCorners.assign(padded * 4, 0);
  mScratch.assign(padded * 3 + 16, 0);
  for (int i = 0; i < mColumns; ++i) {
    const Place place = PlaceOf(i, mColumns, picture.width);
    mLeft[i] = place.before, mRight[i] = place.behind, mPart[i] = place.part;
  }
}

// What most of the border looks like: sixteen points, and of each colour the mean of the middle four.
void EnergyField::FindBackground(const Picture& picture) {
  constexpr int kPoints = 16;
  const int right = picture.width - 1, bottom = picture.height - 1;
  const int x = std::min(picture.width / 16, right), y = std::min(picture.height / 16, bottom);
  const int points[kPoints][2] = {{0, 0},
                                  {right, 0},
                                  {0, bottom},
                                  {right, bottom},
                                  {x, y},
                                  {right - x, y},
                                  {x, bottom - y},
                                  {right - x, bottom - y},
                                  {right / 4, 0},
                                  {right / 2, 0},
                                  {right * 3 / 4, 0},
                                  {right / 4, bottom},
                                  {right / 2, bottom},
                                  {right * 3 / 4, bottom},
                                  {0, bottom / 2},
                                  {right, bottom / 2}};
  uint32_t pixels[kPoints];
  for (int i = 0; i < kPoints; ++i) pixels[i] = PixelAt(picture, points[i][0], points[i][1]);
  float rows[3][kPoints];
  const float none[kPoints] = {};
  const Colours colours{rows[0], rows[1], rows[2]};
  mMath = CellMath(mSettings);
  // The same pixel at all four corners with weights of 0 gives that pixel's own colour. It is
  // tinted like the cells it will be compared with.
  CellMath::Blend({pixels, pixels, pixels, pixels, none, 0}, colours, kPoints);
  mMath.Tint(colours, kPoints);
  float background[3];
  for (int c = 0; c < 3; ++c) {
    std::sort(rows[c], rows[c] + kPoints);
    // Six values on either side are ignored. With 6 black and 10 white points, places 6 to 9 are
    // white, and so is the background.
    background[c] = (rows[c][6] + rows[c][7] + rows[c][8] + rows[c][9]) / 4;
  }
  mMath.SetBackground(background);
}

void EnergyField::MakeBase(const Picture& picture, int row) {
  const Place place = PlaceOf(row, mRows, picture.height);
  const size_t length = mPart.size();
  uint32_t* corners = mCorners.data();
  // Fills four rows in the order above left, above right, below left, below right, which Blend is
  // given below.
  for (const int32_t y : {place.before, place.behind}) {
    const uint8_t* line = &picture.pixels[static_cast<size_t>(y) * picture.width * 4];
    for (int i = 0; i < mColumns; ++i) std::memcpy(corners + i, line + mLeft[i] * 4, 4);
    corners += length;
    for (int i = 0; i < mColumns; ++i) std::memcpy(corners + i, line + mRight[i] * 4, 4);
    corners += length;
  }
  const uint32_t* all = mCorners.data();
  const Colours colours{mScratch.data(), &mScratch[length], &mScratch[2 * length]};
  CellMath::Blend({all, all + length, all + 2 * length, all + 3 * length, mPart.data(), place.part}, colours,
                  mColumns);
  mMath.Tint(colours, mColumns);
  mMath.Foreground(colours, mBase.Row(row), mColumns);
  // Comes after the whole row is written: Energy also reads one value before the first column and
  // one after the last.
  Plane::CloseRow(mBase.Row(row), mColumns);
}

void EnergyField::MakeRaw(int row) {
  // Starts 8 places in, because SmoothAcross reads the value before the first. Row + 1 of Base is
  // read as well, so that layer has to be complete.
  float* energy = mScratch.data() + 8;
  mMath.Energy(mBase.Row(std::max(row - 1, 0)), mBase.Row(row), mBase.Row(std::min(row + 1, mRows - 1)),
               energy, mColumns);
  Plane::CloseRow(energy, mColumns);
  SmoothAcross(energy, mAcross.Row(row), mColumns);
}
