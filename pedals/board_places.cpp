/*
 * Works out where each pedal of the chain lies on the board, and which place a pointer means. The
 * constructor lays out the columns once for a given order, size and target; afterwards FindPlace
 * and MarkOf work with the same lines between columns and rows. Coordinates are those of the
 * unscrolled board.
 */
#include "pedals/board_places.h"

#include <algorithm>
#include <cmath>

namespace pedals {

namespace {

constexpr float kMark = 4;    // the thickness of the bar
constexpr float kAside = 10;  // how far the neighbours of a place move for it

}  // namespace

BoardPlaces::BoardPlaces(const BoardMeasures& measures, const FXStages& stages, float width, float height,
                         const FXPlace& target)
    : mMeasures(measures), mStages(stages), mSeenHeight(height) {
  const float columnWidth = measures.pedalWidth + measures.gap;
  mWidth = std::max(static_cast<float>(Columns()) * columnWidth - measures.gap, 0.f) + 2 * measures.side;
  // A chain narrower than the view is centred: 600 in 1000 leaves 200 on the left, plus the side.
  mLeft = std::max((width - mWidth) / 2, 0.f) + measures.side;

  // For place 2, number 1 moves back by 10, number 2 forward by 10, and the others stay. Only the
  // boxes shift, not the row lines, so making room doesn't change which row is found.
  const auto aside = [](int at, int place) { return at == place ? kAside : at == place - 1 ? -kAside : 0; };
  float tallest = 0;
  for (int stage = 0; stage < Columns(); ++stage) {
    tallest = std::max(tallest, ColumnHeight(Rows(stage)));
    for (int row = 0; row < Rows(stage); ++row) {
      const float x = target.IsNewStage() ? aside(stage, target.stage) : 0;
      const float y = !target.IsNewStage() && target.stage == stage ? aside(row, target.row) : 0;
      mPedals.push_back({mStages[static_cast<size_t>(stage)][static_cast<size_t>(row)],
                         IRECT::Sized(ColumnLeft(stage) + x, RowLine(stage, row) + measures.gap / 2 + y,
                                      measures.pedalWidth, measures.pedalHeight)});
    }
  }
  mHeight = tallest + measures.top + measures.bottom;
  mMark = MarkOf(target);
}

float BoardPlaces::ColumnLeft(int column) const {
  return mLeft + static_cast<float>(column) * (mMeasures.pedalWidth + mMeasures.gap);
}
float BoardPlaces::ColumnHeight(int pedals) const {
  return std::max(static_cast<float>(pedals) * (mMeasures.pedalHeight + mMeasures.gap) - mMeasures.gap, 0.f);
}
// In the middle, as long as it doesn't reach the shelf.
float BoardPlaces::ColumnTop(int pedals) const {
  const float height = ColumnHeight(pedals);
  const bool fits = height < mSeenHeight - mMeasures.shelfHeight;
  return fits ? std::max((mSeenHeight - height) / 2, 0.f) : mMeasures.top;
}
// The middle of the gap above a row; the row after the last gives the line below the column. With
// pedals of 100, gaps of 20 and the top at 50, the lines lie at 40, 160 and so on.
float BoardPlaces::RowLine(int stage, int row) const {
  return ColumnTop(Rows(stage)) - mMeasures.gap / 2 +
         static_cast<float>(row) * (mMeasures.pedalHeight + mMeasures.gap);
}

IRECT BoardPlaces::MarkOf(const FXPlace& place) const {
  if (place.IsNewStage())
    return IRECT::Sized(ColumnLine(std::min(place.stage, Columns())) - kMark / 2, 0, kMark, mSeenHeight);
  if (!place.IsSomewhere() || place.stage >= Columns()) return {};
  const float line = RowLine(place.stage, std::min(place.row, Rows(place.stage)));
  return IRECT::Sized(ColumnLeft(place.stage), line - kMark / 2, mMeasures.pedalWidth, kMark);
}

FXPlace BoardPlaces::FindPlace(float x, float y) const {
  // An empty board always ends up with a new column 0, here or in the loop.
  if (x >= ColumnLine(Columns())) return {Columns(), -1};
  for (int stage = 0; stage <= Columns(); ++stage) {
    if (x < ColumnLine(stage) + mMeasures.near && (stage == 0 || x > ColumnLine(stage) - mMeasures.near))
      return {stage, -1};
  }
  // Ends at the last column at the latest, since x lies left of the final line.
  int stage = 0;
  while (x >= ColumnLine(stage + 1)) ++stage;
  const int rows = Rows(stage);
  if (y > RowLine(stage, rows)) return {stage, rows};
  for (int row = 0; row <= rows; ++row) {
    if (y < RowLine(stage, row) + mMeasures.near && (row == 0 || y > RowLine(stage, row) - mMeasures.near))
      return {stage, row};
  }
  // Over the middle of a pedal, away from the lines, there is no place to drop.
  return {};
}

}  // namespace pedals
