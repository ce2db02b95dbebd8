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
  // How far a pedal may be from a place where it would go: to find it, to keep it, and to keep it while there
  // is no better one.
  float near = 22.5f, keeps = 45, loses = 75;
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
  // While a pedal is carried over the board, there is room for one more column, and its neighbours make room
  // in the place where it would go.
  BoardPlaces(const BoardMeasures& measures, const FXStages& stages, float width, float height,
              bool carries = false, const FXPlace& gap = {});

  float Width() const { return mWidth; }
  float Height() const { return mHeight; }
  const std::vector<Pedal>& Pedals() const { return mPedals; }
  // A bar where the carried pedal would go; empty: nowhere. One for a new stage stands still, as high as what
  // is seen.
  IRECT Mark() const { return mMark; }

  // The place for a pedal that is carried to (x, y). The last one holds for a while, so that it doesn't
  // flicker.
  FXPlace FindPlace(float x, float y, const FXPlace& last) const;

 private:
  float ColumnLeft(int column) const;
  float ColumnTop(int pedals) const;
  float ColumnHeight(int pedals) const;
  int Rows(int stage) const { return static_cast<int>(mStages[static_cast<size_t>(stage)].size()); }
  float DistanceTo(const FXPlace& place, float x, float y) const;
  bool StaysIn(const FXPlace& place, float x, float y) const;
  FXPlace Nearest(float x, float y) const;
  FXPlace NearestRow(float x, float y) const;

  BoardMeasures mMeasures;
  FXStages mStages;
  float mSeenWidth = 0, mSeenHeight = 0;
  float mWidth = 0, mHeight = 0, mLeft = 0;
  std::vector<Pedal> mPedals;
  IRECT mRoom, mMark;
};

}  // namespace pedals
