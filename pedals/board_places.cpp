#include "pedals/board_places.h"

#include <cmath>

namespace pedals {

namespace {

constexpr float kMark = 4;  // the thickness of the bar

}  // namespace

BoardPlaces::BoardPlaces(const BoardMeasures& measures, const FXStages& stages, float width, float height,
                         bool carries, const FXPlace& gap)
    : mMeasures(measures), mStages(stages), mSeenWidth(width), mSeenHeight(height) {
  const auto columns = static_cast<float>(stages.size() + carries);
  const float columnWidth = measures.pedalWidth + measures.gap;
  mWidth = std::max(columns * columnWidth - measures.gap, 0.f) + 2 * measures.side;
  mLeft = std::max((width - mWidth) / 2, 0.f) + measures.side;

  float tallest = 0;
  int column = 0;
  const auto mark = [&](const IRECT& box) {
    mRoom = box;
    mMark = gap.IsNewStage() ? IRECT::Sized(box.L - measures.gap / 2 - kMark / 2, 0, kMark, mSeenHeight)
                             : IRECT::Around(box.MidX(), box.MidY(), box.W(), kMark);
  };
  const auto place = [&](std::vector<int> stage, int gapRow) {
    if (gapRow >= 0) stage.insert(stage.begin() + std::min<ptrdiff_t>(gapRow, std::ssize(stage)), -1);
    const int count = static_cast<int>(stage.size());
    tallest = std::max(tallest, ColumnHeight(count));
    float top = ColumnTop(count);
    for (const int slot : stage) {
      const IRECT box = IRECT::Sized(ColumnLeft(column), top, measures.pedalWidth, measures.pedalHeight);
      slot < 0 ? mark(box) : mPedals.push_back({slot, box});
      top += measures.pedalHeight + measures.gap;
    }
    ++column;
  };
  for (int i = 0; i <= std::ssize(stages); ++i) {
    if (carries && gap.IsNewStage() && gap.stage == i) place({}, 0);
    if (i < std::ssize(stages))
      place(stages[static_cast<size_t>(i)], carries && !gap.IsNewStage() && gap.stage == i ? gap.row : -1);
  }
  mHeight = tallest + measures.top + measures.bottom;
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

// --- Where a carried pedal goes. The lines lie between the pedals as they stand without it.

float BoardPlaces::DistanceTo(const FXPlace& place, float x, float y) const {
  const float half = mMeasures.gap / 2, left = ColumnLeft(place.stage);
  if (place.IsNewStage()) return std::fabs(x - (left - half));
  if (place.stage >= std::ssize(mStages)) return HUGE_VALF;
  const float line = ColumnTop(Rows(place.stage)) - half +
                     static_cast<float>(place.row) * (mMeasures.pedalHeight + mMeasures.gap);
  const float beside = std::max({x - (left + mMeasures.pedalWidth), left - x, 0.f});
  return std::hypot(beside, y - line);
}

FXPlace BoardPlaces::NearestRow(float x, float y) const {
  const float half = mMeasures.gap / 2;
  for (int stage = 0; stage < std::ssize(mStages); ++stage) {
    const float left = ColumnLeft(stage) - half;
    if (x <= left || x >= left + mMeasures.pedalWidth + mMeasures.gap) continue;
    const int rows = Rows(stage);
    for (int row = 0; row <= rows; ++row) {
      if (DistanceTo({stage, row}, ColumnLeft(stage), y) < mMeasures.near) return {stage, row};
    }
    const float top = ColumnTop(rows);
    if (y < top) return {stage, 0};
    if (y > top + ColumnHeight(rows)) return {stage, rows};
  }
  return {};
}

FXPlace BoardPlaces::Nearest(float x, float y) const {
  const int stages = static_cast<int>(mStages.size());
  if (stages == 0 || x <= ColumnLeft(0)) return {0, -1};
  if (x >= ColumnLeft(stages)) return {stages, -1};
  for (int stage = 0; stage <= stages; ++stage) {
    if (DistanceTo({stage, -1}, x, y) < mMeasures.near) return {stage, -1};
  }
  return NearestRow(x, y);
}

// Whether the room that has been made for the pedal is still below it. A new column ends a little earlier
// than it looks, or nobody would reach the next one: that has moved aside.
bool BoardPlaces::StaysIn(const FXPlace& place, float x, float y) const {
  constexpr float kOfColumn = 0.6f;
  if (!place.IsNewStage()) return place.IsSomewhere() && mRoom.Contains(x, y);
  const float part = place.stage == 0 ? 1 : kOfColumn;
  return x >= mRoom.L && x < mRoom.L + part * mRoom.W();
}

FXPlace BoardPlaces::FindPlace(float x, float y, const FXPlace& last) const {
  const float apart = last.IsSomewhere() ? DistanceTo(last, x, y) : HUGE_VALF;
  if (apart < mMeasures.keeps || StaysIn(last, x, y)) return last;
  const FXPlace found = Nearest(x, y);
  return !found.IsSomewhere() && apart < mMeasures.loses ? last : found;
}

}  // namespace pedals
