#pragma once

#include <vector>

#include "framework/graphics/geometry.h"
#include "instrument/effects/chain/fx_moves.h"

namespace pedals {

using iplug::igraphics::IRECT;

// The lengths of a board.
struct BoardMeasures {
  float pedalWidth = 225, pedalHeight = 500, gap = 15;
  float side = 40, top = 30, bottom = 100;  // free ground around all columns, at least
  // Pedals that aren't used lie at the lower edge, with only their upper part in sight. One that the pointer
  // rests on comes up.
  float shelfWidth = 112.5f, shelfHeight = 60, raised = 20;
  float shelfEnd = 0;  // kept free at its right end
  float near = 22.5f;  // so far from the line between two pedals, one that is carried still goes there
};

// Where the pedals of a chain stand: a column for each stage, those that play side by side below each other.
// Positions are those of the ground, which may be larger than what is seen of it.
class BoardPlaces {
 public:
  struct Pedal {
    int slot;
    IRECT box;
  };

  BoardPlaces() = default;
  // Where a carried pedal would go, its neighbours move aside a little.
  BoardPlaces(const BoardMeasures& measures, const FXStages& stages, float width, float height,
              const FXPlace& target = {});

  float Width() const { return mWidth; }
  float Height() const { return mHeight; }
  const std::vector<Pedal>& Pedals() const { return mPedals; }
  // A bar where the carried pedal would go; empty: nowhere. One for a new stage is as high as what is seen.
  IRECT Mark() const { return mMark; }

  // The place for a pedal that is carried to (x, y): between two columns a new one, above and below a column
  // with it, and nowhere on another pedal. It depends on nothing else, so everybody gets where he has aimed
  // before he took the pedal.
  FXPlace FindPlace(float x, float y) const;

 private:
  float ColumnLeft(int column) const;
  float ColumnTop(int pedals) const;
  float ColumnHeight(int pedals) const;
  int Columns() const { return static_cast<int>(mStages.size()); }
  int Rows(int stage) const { return static_cast<int>(mStages[static_cast<size_t>(stage)].size()); }
  // The middle of the ground before a column, and above a row.
  float ColumnLine(int column) const { return ColumnLeft(column) - mMeasures.gap / 2; }
  float RowLine(int stage, int row) const;
  IRECT MarkOf(const FXPlace& place) const;

  BoardMeasures mMeasures;
  FXStages mStages;
  float mSeenHeight = 0;
  float mWidth = 0, mHeight = 0, mLeft = 0;
  std::vector<Pedal> mPedals;
  IRECT mMark;
};

}  // namespace pedals
