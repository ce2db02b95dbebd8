#include "editor/song/song_hand.h"

#include <algorithm>
#include <cmath>

namespace editor {
namespace {

constexpr double kFreeAfter = 0.35;  // seconds that it was held before it moved
constexpr float kEdge = 28, kBackFromEdge = 15, kIntoEdge = 4;
constexpr double kLongestStep = 0.05;
constexpr float kSideways = 1.8f, kUpwards = 0.7f;  // widths and heights of a second

}  // namespace

void SongHand::Press(SongGesturePtr gesture, const SongPointer& at, double seconds) {
  mGesture = std::move(gesture);
  mAt = at;
  mAt.pressX = at.x;
  mAt.pressY = at.y;
  mTicked = seconds;
  mHeld = 0;
  mHasMoved = mWasHeld = false;
  std::fill(std::begin(mMayScroll), std::end(mMayScroll), false);
}

void SongHand::Move(float x, float y, const IMouseMod& mod) {
  mAt.x = x;
  mAt.y = y;
  mAt.mod = mod;
  mHasMoved = true;
}

// Another gesture may take its place. What it does to the song doesn't end it: it isn't there meanwhile.
template <class Act>
void SongHand::Let(Act act) {
  SongGesturePtr acting = std::move(mGesture);
  SongGesturePtr next = act(*acting);
  mGesture = next ? std::move(next) : std::move(acting);
}

void SongHand::Apply() {
  if (!mGesture || !std::exchange(mHasMoved, false)) return;
  if (!mAt.isDrag && std::hypot(mAt.x - mAt.pressX, mAt.y - mAt.pressY) >= mAt.Slack()) {
    mAt.isDrag = true;
    mAt.isFree = mHeld >= kFreeAfter;
  }
  if (mAt.isDrag) Let([this](SongGesture& its) { return its.Move(mAt); });
}

void SongHand::Release(float x, float y, const IMouseMod& mod) {
  if (!mGesture) return;
  Move(x, y, mod);
  Apply();
  const SongGesturePtr last = std::move(mGesture);  // whatever it does, the hand is free
  last->Release(mAt);
}

void SongHand::Cancel() {
  Apply();
  if (const SongGesturePtr last = std::move(mGesture)) last->Cancel();
}

void SongHand::Tick(double seconds, const SongPlaces& places, const Scroll& scroll) {
  if (!mGesture) return;
  mHeld += std::min(seconds - mTicked, kLongestStep);
  Apply();
  const double hold = mGesture->HoldSeconds();
  if (!mAt.isDrag && !mWasHeld && hold > 0 && mHeld >= hold) {
    mWasHeld = true;
    Let([this](SongGesture& its) { return its.Hold(mAt); });
  }
  ScrollAtEdge(seconds, places, scroll);
  mTicked = seconds;
}

// A drag that begins near an edge scrolls there only when it moves on towards it, or comes back.
void SongHand::ScrollAtEdge(double seconds, const SongPlaces& places, const Scroll& scroll) {
  const SongGesture::Scrolls wanted = mGesture->ScrollsAtEdge();
  if (wanted == SongGesture::Scrolls::kNot || !mAt.isDrag) return;
  const float zone = kEdge * places.unit;
  const IRECT inner = places.lanes.Inset(zone);
  const float depths[] = {inner.L - mAt.x, mAt.x - inner.R, inner.T - mAt.y, mAt.y - inner.B};
  const float ways[] = {mAt.pressX - mAt.x, mAt.x - mAt.pressX, mAt.pressY - mAt.y, mAt.y - mAt.pressY};
  float speeds[4] = {};
  for (int i = 0; i < 4; ++i) {
    if (depths[i] < -kBackFromEdge * places.unit) mMayScroll[i] = true;
    if (depths[i] >= 0 && (mMayScroll[i] || ways[i] > kIntoEdge * places.unit))
      speeds[i] = std::clamp(depths[i] / zone, 0.25f, 2.5f);
  }
  const auto step = static_cast<float>(std::min(seconds - mTicked, kLongestStep));
  const float x = (speeds[1] - speeds[0]) * kSideways * step;
  const float y = wanted == SongGesture::Scrolls::kBothWays ? (speeds[3] - speeds[2]) * kUpwards * step : 0;
  if ((x != 0 || y != 0) && scroll(x, y)) Let([this](SongGesture& its) { return its.Move(mAt); });
}

}  // namespace editor
