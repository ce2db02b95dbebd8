/*
 * Keeps two positions for each axis, where the view is and where it is heading. Wheel, thumb,
 * dragged content and Reveal change just the target, clamped to what the content allows, and
 * Advance then closes part of the gap frame by frame. What is carried near an edge is remembered
 * by Carry and becomes steps of the target inside Advance, so frames have to keep coming while
 * IsMoving. SetArea comes first: without lengths there is no range, and all targets clamp to 0.
 */
#include "framework/graphics/scroll_view.h"

#include <cmath>
#include <utility>

#include "framework/graphics/look.h"
#include "framework/graphics/painter.h"

namespace iplug::igraphics {
namespace {

constexpr double kFrame = 1.0 / 60;
// Two frames leave 0.7 * 0.7 = 0.49 of the way.
constexpr double kGlide = 0.7;                      // of the way is left after a frame
constexpr float kLeastThumb = 30;                   // in units
constexpr float kThumbWidth = 8, kThumbMargin = 3;  // of slim ones

// Carried this near to an edge, things make the view scroll. Where they came from there, they have to be
// brought nearer, or away from the edge first.
constexpr float kEdge = 44, kAway = 30, kNearer = 10, kStillThere = 28;
constexpr double kEdgeWait = 0.25, kEdgeGathers = 0.35;  // seconds
constexpr double kSlowest = 300, kGains = 500;           // units in a second

}  // namespace

void ScrollView::SetArea(const IRECT& area, float width, float height, float scale) {
  mArea = area;
  mScale = scale;
  mLines[kX].content = width;
  mLines[kX].shown = area.W();
  mLines[kY].content = height;
  mLines[kY].shown = area.H();
  const float strip = kThumbWidth + kThumbMargin;
  mLines[kX].track = {area.L + kThumbMargin, area.B - strip, area.R - kThumbMargin, area.B - kThumbMargin};
  mLines[kY].track = {area.R - strip, area.T + kThumbMargin, area.R - kThumbMargin, area.B - kThumbMargin};
  // A larger area or shorter content lowers Max, so both positions are clamped again: with Max
  // down from 600 to 300, a view at 500 lands at 300.
  for (Line& line : mLines) {
    line.at = std::clamp(line.at, 0.f, line.Max());
    line.Aim(line.target);
  }
}

IRECT ScrollView::ToWindow(const IRECT& box) const {
  // Uses the rounded pixels rather than X() and Y(), so that a box lies exactly where the picture
  // was drawn. At 10.3 units and a scale of 1.5, 15.45 becomes 15 pixels, or 10 units.
  return box.Moved(mArea.L - static_cast<float>(PixelsX()) / mScale,
                   mArea.T - static_cast<float>(PixelsY()) / mScale);
}

// --- On its own

void ScrollView::JumpTo(float x, float y) {
  GlideTo(x, y);
  for (Line& line : mLines) line.at = line.target;
}

void ScrollView::GlideTo(float x, float y) {
  mLines[kX].Aim(x);
  mLines[kY].Aim(y);
}

void ScrollView::Reveal(const IRECT& box) {
  const auto reveal = [](Line& line, float from, float to) {
    // With 100 units shown from 0, a box from 150 to 180 moves the target to 80. One from 150 to
    // 300 doesn't fit; the outer min then prefers its start, 150, to its end.
    line.Aim(std::min(from, std::max(line.target, to - line.shown)));
  };
  reveal(mLines[kX], box.L, box.R);
  reveal(mLines[kY], box.T, box.B);
}

// Something carried counts as movement even while the view rests, since the wait at the edge is
// measured in Advance.
bool ScrollView::IsMoving() const {
  return mCarried.on || X() != mLines[kX].target || Y() != mLines[kY].target;
}

// A part of the way that is left, the same in a second whatever the number of frames.
bool ScrollView::Advance(double now) {
  // After a rest the time since the last movement means nothing, so one frame is assumed.
  const double passed = mLast < 0 ? kFrame : std::max(now - mLast, 0.0);
  // Capped at a tenth of a second, so that a late frame doesn't throw the view far ahead.
  if (mCarried.on) ScrollAtEdge(now, std::min(passed, 0.1));
  const int pixelsX = PixelsX(), pixelsY = PixelsY();
  const auto part = static_cast<float>(1 - std::pow(kGlide, passed / kFrame));
  for (Line& line : mLines) {
    line.at += part * (line.target - line.at);
    // The glide alone would approach the target without end; the last half pixel is skipped so
    // that IsMoving can turn false.
    if (std::fabs(line.target - line.at) * mScale < 0.5f) line.at = line.target;
  }
  mLast = IsMoving() ? now : -1;
  // May be false while the view still moves, by less than a whole pixel.
  return PixelsX() != pixelsX || PixelsY() != pixelsY;
}

// --- The hand

bool ScrollView::Wheel(const IMouseMod& mod, float d) {
  const Axis axis = mod.S || Max(kY) <= 0 ? kX : kY;
  if (Max(axis) <= 0) return false;
  // Counted from the target, not from where the view is, so quick notches add up.
  mLines[axis].Aim(mLines[axis].target - d * kNotch);
  return true;
}

IRECT ScrollView::Thumb(Axis axis) const {
  const Line& line = mLines[axis];
  const IRECT& track = line.track;
  if (line.Max() <= 0.01f || track.Empty()) return {};
  const float way = axis == kX ? track.W() : track.H();
  // Showing 100 of 1000 on a track of 94 gives 9.4, raised to 30. The start then runs over the
  // remaining 64, so the thumb still ends flush with the track.
  const float length = std::min(std::max(line.shown / line.content * way, kLeastThumb), way);
  const float start = line.at / line.Max() * (way - length);
  return axis == kX ? IRECT::Sized(track.L + start, track.T, length, track.H())
                    : IRECT::Sized(track.L, track.T + start, track.W(), length);
}

bool ScrollView::GrabThumb(float x, float y) {
  for (const Axis axis : {kX, kY}) {
    const IRECT thumb = Thumb(axis);
    if (thumb.Empty() || !thumb.Grown(kThumbMargin).Contains(x, y)) continue;
    GrabThumb(axis, x, y);
    return true;
  }
  return false;
}

// Measured from where the grip began, so calls don't accumulate errors. Content follows the
// pointer, hence the minus; a thumb's way is scaled up: with Max 900 and 64 units of room, 10
// units of pointer scroll about 141.
void ScrollView::Pull(float x, float y) {
  if (!mGrip.held) return;
  const float wayX = x - mGrip.x, wayY = y - mGrip.y;
  if (!mGrip.thumb) return GlideTo(mGrip.fromX - wayX, mGrip.fromY - wayY);
  const bool across = mGrip.axis == kX;
  const IRECT thumb = Thumb(mGrip.axis);
  Line& line = mLines[mGrip.axis];
  const float room = across ? line.track.W() - thumb.W() : line.track.H() - thumb.H();
  if (thumb.Empty() || room <= 0) return;
  line.Aim((across ? mGrip.fromX + wayX * line.Max() / room : mGrip.fromY + wayY * line.Max() / room));
}

// --- The edge

void ScrollView::Carry(float x, float y) {
  // Edges the thing starts near are marked once and stay marked until EndCarry.
  if (!mCarried.on) {
    mCarried = {};
    mCarried.on = true;
    mCarried.startX = x;
    mCarried.startY = y;
    const IRECT inner = mArea.Inset(kEdge);
    mCarried.edges[kX][0].startedHere = x < inner.L;
    mCarried.edges[kX][1].startedHere = x > inner.R;
    mCarried.edges[kY][0].startedHere = y < inner.T;
    mCarried.edges[kY][1].startedHere = y > inner.B;
  }
  mCarried.x = x;
  mCarried.y = y;
}

// How strongly what is held there pulls: negative towards the start, 0 not at all.
float ScrollView::EdgePull(Axis axis, float at, float start) {
  // Also notes in wasLeft that the pointer got more than 74 units from an edge, which frees that
  // edge for good during this carry. Strength grows with nearness: 22 units away gives 0.5, 40
  // away is raised to 0.2, and beyond the area it stops at 1.2.
  const Line& line = mLines[axis];
  const float low = axis == kX ? mArea.L : mArea.T, high = axis == kX ? mArea.R : mArea.B;
  const auto pull = [&](Edge& edge, float distance, float gain, bool more) {
    if (distance > kEdge + kAway) edge.wasLeft = true;
    const bool counts = !edge.startedHere || edge.wasLeft || gain > kNearer;
    return more && counts && distance < kEdge ? std::clamp((kEdge - distance) / kEdge, 0.2f, 1.2f) : 0;
  };
  auto& [first, last] = mCarried.edges[axis];
  const float back = pull(first, at - low, start - at, line.target > 0.5f);
  const float on = pull(last, high - at, at - start, line.target < line.Max() - 0.5f);
  return back > 0 ? -back : on;
}

void ScrollView::ScrollAtEdge(double now, double passed) {
  const float x = EdgePull(kX, mCarried.x, mCarried.startX), y = EdgePull(kY, mCarried.y, mCarried.startY);
  const bool stillThere =
      std::hypot(mCarried.x - mCarried.startX, mCarried.y - mCarried.startY) < kStillThere;
  const auto sign = [](float pull) { return (pull > 0) - (pull < 0); };
  // Each pair of signs gets its own number, from -4 to 4; any change of direction starts the wait
  // again.
  const int direction = stillThere ? 0 : 3 * sign(x) + sign(y);
  if (std::exchange(mCarried.direction, direction) != direction) mCarried.since = now;
  const double held = now - mCarried.since - kEdgeWait;
  if (direction == 0 || held < 0) return;
  // After the wait the speed rises from 300 to 800 units a second within 0.35 seconds, then is
  // scaled by each axis's pull.
  const auto way = static_cast<float>((kSlowest + kGains * std::min(held / kEdgeGathers, 1.0)) * passed);
  GlideBy(way * x, way * y);
}

// --- Picture

void ScrollView::DrawThumbs(Painter& g, float pointerX, float pointerY) const {
  for (const Axis axis : {kX, kY}) {
    const IRECT thumb = Thumb(axis);
    if (thumb.Empty()) continue;
    // The same grown box as in GrabThumb, so what lights up is what can be grabbed.
    const bool lit = IsThumbHeld(axis) || thumb.Grown(kThumbMargin).Contains(pointerX, pointerY);
    g.FillRoundRect(lit ? look::kCardTextQuiet : look::kCardFrame, thumb, kThumbWidth / 2);
  }
}

}  // namespace iplug::igraphics
