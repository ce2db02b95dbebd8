#include "framework/graphics/held_pointer.h"

#include <cmath>

namespace iplug::igraphics {
namespace {

// Of the room. A fast hand neither runs into the edge before the pointer is put back, nor is its next move
// taken for a jump back.
constexpr int kNearEdge = 6;
constexpr int kMostLate = 50;  // then the desktop doesn't let pointers be moved

bool IsNearer(HeldPointer::Spot spot, HeldPointer::Spot to, HeldPointer::Spot than) {
  return std::hypot(spot.x - to.x, spot.y - to.y) < std::hypot(spot.x - than.x, spot.y - than.y);
}

}  // namespace

void HeldPointer::Begin(Spot at, const PixelRect& room) {
  *this = {};
  mLast = at;
  mRoom = room;
}

HeldPointer::Spot HeldPointer::Move(Spot to) {
  Spot from = mLast;
  if (mComes) {
    if (IsNearer(to, mPut, mLast)) {
      from = mPut;
      mComes = false;
      mHasCome = true;
    } else if (++mLate > kMostLate) {
      mComes = false;
      mStays = true;
    }
    if (!mHasCome) mBefore = to;
  } else if (mHasCome) {
    mHasCome = false;
    if (IsNearer(to, mBefore, mLast)) {  // it jumped back
      from = mBefore;
      mStays = true;
    }
  }
  mLast = to;
  return {to.x - from.x, to.y - from.y};
}

std::optional<HeldPointer::Spot> HeldPointer::WhereToPut() const {
  const int width = mRoom.W() / kNearEdge, height = mRoom.H() / kNearEdge;
  const bool isNear = mLast.x < mRoom.l + width || mLast.x >= mRoom.r - width || mLast.y < mRoom.t + height ||
                      mLast.y >= mRoom.b - height;
  if (mStays || mComes || !isNear) return std::nullopt;
  return Spot{(mRoom.l + mRoom.r) / 2, (mRoom.t + mRoom.b) / 2};
}

void HeldPointer::OnPut(Spot to) {
  mPut = to;
  mBefore = mLast;
  mComes = true;
  mLate = 0;
}

}  // namespace iplug::igraphics
