#pragma once

#include <algorithm>
#include <cmath>

namespace iplug::igraphics {

// The nearest whole pixel. Halves go up, also those that rounding errors have made a little smaller: what
// moves by whole pixels keeps its shape.
inline float NearestPixel(float x) {
  return std::floor(x + 0.502f);
}

// A rectangle in UI units; y grows downwards. The left and top edge belong to it, the right and bottom don't,
// so neighbours share no point.
struct IRECT {
  float L = 0, T = 0, R = 0, B = 0;

  constexpr IRECT() = default;
  constexpr IRECT(float l, float t, float r, float b) : L(l), T(t), R(r), B(b) {}
  static constexpr IRECT Sized(float l, float t, float w, float h) { return {l, t, l + w, t + h}; }
  static constexpr IRECT Around(float midX, float midY, float w, float h) {
    return {midX - w / 2, midY - h / 2, midX + w / 2, midY + h / 2};
  }

  constexpr float W() const { return R - L; }
  constexpr float H() const { return B - T; }
  constexpr float MidX() const { return (L + R) / 2; }
  constexpr float MidY() const { return (T + B) / 2; }
  constexpr bool Empty() const { return !(R > L && B > T); }  // also when an edge isn't a number

  constexpr bool Contains(float x, float y) const { return x >= L && x < R && y >= T && y < B; }
  constexpr bool Contains(const IRECT& o) const { return o.L >= L && o.T >= T && o.R <= R && o.B <= B; }
  // Rectangles that touch with their left or bottom edge count as meeting.
  constexpr bool Intersects(const IRECT& o) const {
    return !Empty() && !o.Empty() && L < o.R && R >= o.L && T < o.B && B >= o.T;
  }

  constexpr IRECT Inset(float d) const { return Inset(d, d); }
  constexpr IRECT Inset(float dx, float dy) const { return {L + dx, T + dy, R - dx, B - dy}; }
  constexpr IRECT Grown(float d) const { return Inset(-d, -d); }
  constexpr IRECT Moved(float dx, float dy) const { return {L + dx, T + dy, R + dx, B + dy}; }
  // Empty when they have nothing in common, but never all zero: as a clip, that would let everything through.
  constexpr IRECT Intersection(const IRECT& o) const {
    const IRECT r{std::max(L, o.L), std::max(T, o.T), std::min(R, o.R), std::min(B, o.B)};
    return r.Empty() ? IRECT{-1, -1, -1, -1} : r;
  }
  constexpr IRECT Union(const IRECT& o) const {  // an empty one adds nothing
    if (Empty()) return o;
    if (o.Empty()) return *this;
    return {std::min(L, o.L), std::min(T, o.T), std::max(R, o.R), std::max(B, o.B)};
  }
  constexpr IRECT CentredSquare() const {
    const float side = std::min(W(), H());
    return Around(MidX(), MidY(), side, side);
  }
  // The largest rectangle of these proportions that fits, in the middle.
  constexpr IRECT Fitted(float w, float h) const {
    if (!(w > 0 && h > 0) || Empty()) return {};
    const float scale = std::min(W() / w, H() / h);
    return Around(MidX(), MidY(), w * scale, h * scale);
  }

  // Slices, for layouts.
  constexpr IRECT FromLeft(float w) const { return {L, T, L + w, B}; }
  constexpr IRECT FromRight(float w) const { return {R - w, T, R, B}; }
  constexpr IRECT FromTop(float h) const { return {L, T, R, T + h}; }
  constexpr IRECT FromBottom(float h) const { return {L, B - h, R, B}; }

  constexpr bool operator==(const IRECT&) const = default;
};

}  // namespace iplug::igraphics
