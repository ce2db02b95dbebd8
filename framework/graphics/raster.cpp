/*
 * Draws antialiased shapes, masks and pictures into the clipped part of a Surface. A shape
 * function lets Reach turn its bounds into whole pixels, returns if none are left, and then goes
 * row by row: Cover computes a share from 0 to 1 for four pixels at a time, and CoverEvenly takes
 * over stretches where that share is the same throughout. For round and slanted shapes the share
 * comes from the signed distance d between a pixel's middle and the edge, as 0.5 - d kept within 0
 * and 1, so an edge through the middle covers half. Nothing is remembered between calls.
 */
#include "framework/graphics/raster.h"

#include <cmath>
#include <cstddef>

#include "framework/graphics/blend.h"

// These loops run over every pixel of every frame: worth the compiler's full effort in any build.
#pragma GCC optimize("O3")

namespace iplug::igraphics::raster {
namespace {

constexpr float kPi = 3.14159265f;

inline uint8_t Byte(float coverage) {
  return static_cast<uint8_t>(static_cast<int32_t>(coverage * 255 + 0.5f));
}

// Lays a colour over the pixels from `from` to `to`, each as far as coverage(middles of four pixels) says.
template <class Coverage>
inline void Cover(uint32_t* row, int from, int to, uint32_t pixel, Coverage coverage) {
  // Shares are computed in fours, so up to three bytes past count are written: 10 pixels fill 12.
  // The chunk has to stay a multiple of four for these to fit, and BlendColor gets just count of
  // them.
  constexpr int kChunk = 32;
  uint8_t alpha[kChunk];
  for (int x = from; x < to; x += kChunk) {
    const int count = std::min(kChunk, to - x);
    for (int i = 0; i < count; i += 4) {
      StoreBytes(alpha + i, coverage(Four{0.5f, 1.5f, 2.5f, 3.5f} + static_cast<float>(x + i)));
    }
    BlendColor(row + x, alpha, count, pixel);
  }
}

// The same for pixels that are all covered alike.
void CoverEvenly(uint32_t* row, int from, int to, uint32_t pixel, float coverage = 1) {
  // The share is worked into the colour first. If that is still opaque it can simply replace what
  // was there, and a pixel of 0 would change nothing.
  pixel = Scaled(pixel, Byte(coverage));
  if (pixel >> 24 == 255) {
    std::fill(row + from, row + std::max(from, to), pixel);
  } else if (pixel != 0 && from < to) {
    BlendPixel(row + from, to - from, pixel);
  }
}

int Whole(float x) {
  // Converting a float beyond the range of int is undefined, hence the limits. A fraction is cut
  // off towards zero, so callers that need one direction round first.
  return static_cast<int>(std::clamp(x, -1e6f, 1e6f));
}

// The pixels of the clip that a shape with these bounds may touch.
PixelRect Reach(const Target& target, float l, float t, float r, float b) {
  // Adding up the four shows an infinity or a NaN in one of them with a single test. Rows are
  // addressed straight from the result, so the clip has to lie within the surface.
  if (!target.surface || !std::isfinite(l + t + r + b)) return {};
  return target.clip.Intersection(
      {Whole(std::floor(l)), Whole(std::floor(t)), Whole(std::ceil(r)), Whole(std::ceil(b))});
}

// One colour a row.
class RowColors {
 public:
  RowColors(const Shade& shade, float top, float bottom)
      : mPlain(shade.top == shade.bottom),
        mPixel(Premultiplied(shade.top)),
        mShade(shade),
        mTop(top),
        mStep(1 / std::max(bottom - top, 1.f)) {}

  uint32_t At(int y) const {
    if (mPlain) return mPixel;
    // Taken at the middle of the row and held at the end colours outside. From 10 to 20, row 10
    // gets 0.05 and row 19 gets 0.95.
    const float f = std::clamp((static_cast<float>(y) + 0.5f - mTop) * mStep, 0.f, 1.f);
    const auto mix = [f](int a, int b) {
      return static_cast<int>(static_cast<float>(a) + f * static_cast<float>(b - a) + 0.5f);
    };
    const IColor &a = mShade.top, &b = mShade.bottom;
    return Premultiplied({mix(a.A, b.A), mix(a.R, b.R), mix(a.G, b.G), mix(a.B, b.B)});
  }

 private:
  bool mPlain;
  uint32_t mPixel;
  Shade mShade;
  float mTop, mStep;
};

// Distance to the edge of a box with round corners: negative inside.
class RoundBox {
 public:
  // The radius is limited to half the shorter side, and the half sizes are those of the box
  // between the corner centres. A box of 40 by 20 with radius 30 gets radius 10 and half sizes 10
  // and 0.
  RoundBox(const Box& box, float radius)
      : mRadius(std::clamp(radius, 0.f, std::max(0.f, std::min(box.r - box.l, box.b - box.t) / 2))),
        mMidX((box.l + box.r) / 2),
        mMidY((box.t + box.b) / 2),
        mHalfW((box.r - box.l) / 2 - mRadius),
        mHalfH((box.b - box.t) / 2 - mRadius) {}

  float Radius() const { return mRadius; }
  // Along one row of pixels.
  auto Row(int y) const {
    // dx and dy are measured from that inner box. Beyond it in both directions the distance runs
    // to a corner's centre, within it the larger of the two counts; taking off the radius moves
    // the zero to the real edge.
    const float dy = std::abs(static_cast<float>(y) + 0.5f - mMidY) - mHalfH, below = std::max(dy, 0.f);
    return [dy, square = below * below, midX = mMidX, halfW = mHalfW, radius = mRadius](Four x) {
      const Four dx = Abs(x - midX) - halfW, beside = Max(dx, 0);
      return Sqrt(beside * beside + square) + Min(Max(dx, dy), 0) - radius;
    };
  }
  // Half the width of the part of this row that lies wholly inside; 0 or less: none.
  float SolidHalf(int y) const {
    // Stays a pixel inside the edge. With mHalfW 10 and radius 10, a row in the straight part
    // gives 10 + 9 = 19 of 20. Rows near or in the corners use a circle of the smaller radius.
    const float dy = std::abs(static_cast<float>(y) + 0.5f - mMidY) - mHalfH, inner = mRadius - 1;
    if (dy <= -1) return mHalfW + inner;
    const float square = inner * inner - std::max(dy, 0.f) * std::max(dy, 0.f);
    return inner > 0 && square > 0 ? mHalfW + std::sqrt(square) - 1 : 0;
  }
  float MidX() const { return mMidX; }

 private:
  float mRadius, mMidX, mMidY, mHalfW, mHalfH;
};

// Covers a box row by row: coverage(distance to its edge) near the left and right edge, and its value in the
// middle for all that lies between.
template <class Coverage>
void CoverBox(const Target& target, const Shade& shade, const Box& box, const PixelRect& reach,
              const RoundBox& shape, float border, Coverage coverage) {
  const RowColors colors(shade, box.t, box.b);
  // Columns farther in than the corners and the border have the same share along a row, so one
  // sample does for them.
  const int edge = static_cast<int>(std::ceil(std::max(shape.Radius(), border))) + 1;
  const int innerL = std::clamp(Whole(std::floor(box.l)) + edge, reach.l, reach.r);
  const int innerR = std::clamp(Whole(std::ceil(box.r)) - edge, innerL, reach.r);
  for (int y = reach.t; y < reach.b; ++y) {
    uint32_t* row = target.surface->Row(y);
    const uint32_t pixel = colors.At(y);
    const auto distance = shape.Row(y);
    const auto at = [&](Four x) { return coverage(distance(x)); };
    Cover(row, reach.l, innerL, pixel, at);
    if (innerL < innerR) CoverEvenly(row, innerL, innerR, pixel, at(Four{} + shape.MidX())[0]);
    Cover(row, innerR, reach.r, pixel, at);
  }
}

}  // namespace

uint32_t Premultiplied(IColor c) {
  const uint32_t pixel = uint32_t{c.R} << 16 | uint32_t{c.G} << 8 | c.B;
  return c.A == 255 ? pixel | 0xff000000 : Scaled(pixel | 0xff000000, c.A);
}

// --- Boxes

void FillBox(const Target& target, const Shade& shade, const Box& box) {
  const PixelRect reach = Reach(target, box.l, box.t, box.r, box.b);
  if (reach.Empty()) return;
  const RowColors colors(shade, box.t, box.b);
  // Between these all pixels of a row are covered to the same degree.
  const int solidL = std::clamp(Whole(std::ceil(box.l)), reach.l, reach.r);
  // From 2.25 to 7.5 the solid part is 3 to 7; pixel 2 gets 0.75 and pixel 7 gets 0.5 of the row's
  // height share.
  const int solidR = std::clamp(Whole(std::floor(box.r)), solidL, reach.r);
  const auto overlap = [](Four middle, float from, float to) {
    return Max(Min(middle + 0.5f, to) - Max(middle - 0.5f, from), 0);
  };
  for (int y = reach.t; y < reach.b; ++y) {
    const float high = overlap(Four{} + static_cast<float>(y) + 0.5f, box.t, box.b)[0];
    const auto at = [&](Four x) { return high * overlap(x, box.l, box.r); };
    uint32_t* row = target.surface->Row(y);
    const uint32_t pixel = colors.At(y);
    if (reach.l < solidL) Cover(row, reach.l, solidL, pixel, at);
    CoverEvenly(row, solidL, solidR, pixel, high);
    if (solidR < reach.r) Cover(row, solidR, reach.r, pixel, at);
  }
}

void FillRoundBox(const Target& target, const Shade& shade, const Box& box, float radius) {
  if (!(radius > 0.25f)) return FillBox(target, shade, box);
  const PixelRect reach = Reach(target, box.l, box.t, box.r, box.b);
  if (reach.Empty()) return;
  const RoundBox shape(box, radius);
  const auto cover = [&](int top, int bottom) {
    const PixelRect part = reach.Intersection({reach.l, top, reach.r, bottom});
    if (!part.Empty()) CoverBox(target, shade, box, part, shape, 0, [](Four d) { return Clamp01(0.5f - d); });
  };
  // Between the corners a box on whole pixels is simply full.
  const auto whole = [](float x) { return std::abs(x - std::round(x)) < 1e-3f; };
  const int corner = static_cast<int>(std::ceil(shape.Radius())) + 1;
  // With the sides on whole pixels, the rows clear of the corners need no distances: from 0 to 100
  // with radius 8, corner is 9 and rows 9 to 90 are filled evenly.
  const int top = Whole(box.t) + corner, bottom = Whole(box.b) - corner;
  if (bottom <= top || !whole(box.l) || !whole(box.t) || !whole(box.r) || !whole(box.b))
    return cover(reach.t, reach.b);
  cover(reach.t, top);
  const RowColors colors(shade, box.t, box.b);
  for (int y = std::max(top, reach.t); y < std::min(bottom, reach.b); ++y)
    CoverEvenly(target.surface->Row(y), reach.l, reach.r, colors.At(y));
  cover(bottom, reach.b);
}

void StrokeRoundBox(const Target& target, const Shade& shade, const Box& box, float radius, float width) {
  const PixelRect reach = Reach(target, box.l, box.t, box.r, box.b);
  if (reach.Empty() || !(width > 0)) return;
  // The line lies inside the box, from its edge to width further in. For width 2, d = -1 gives 1 +
  // 1 - 1 = 1 and d = -4 gives 1 + 0 - 1 = 0. As the border, width keeps the side lines out of the
  // even middle.
  CoverBox(target, shade, box, reach, RoundBox(box, radius), width,
           [width](Four d) { return Max(Clamp01(0.5f - d) + Clamp01(d + width + 0.5f) - 1, 0); });
}

void FillShadow(const Target& target, IColor color, const Box& body, float radius, float drop, float blur) {
  const Box box{body.l, body.t + drop, body.r, body.b + drop};
  const PixelRect reach = Reach(target, box.l - blur, box.t - blur, box.r + blur, box.b + blur);
  if (reach.Empty() || !(blur > 0)) return;
  const RoundBox shape(box, radius + blur / 2);  // the softer the edge, the rounder the corner
  const RoundBox caster(body, radius);
  const uint32_t pixel = Premultiplied(color);
  const auto soft = [perBlur = 0.5f / blur](Four distance) {
    // Full at blur inside the edge, half on it and nothing at blur outside, with x * x * (3 - 2 *
    // x) flattening both ends of the slope.
    const Four x = Clamp01(0.5f - distance * perBlur);
    return x * x * (3 - 2 * x);
  };
  for (int y = reach.t; y < reach.b; ++y) {
    uint32_t* row = target.surface->Row(y);
    const auto distance = shape.Row(y);
    const auto at = [&](Four x) { return soft(distance(x)); };
    // The body itself has not moved by drop, so caster and not shape tells what it hides.
    const float hidden = caster.SolidHalf(y);  // beneath the body
    const int hiddenL =
        hidden > 0 ? std::clamp(Whole(std::ceil(caster.MidX() - hidden)), reach.l, reach.r) : reach.r;
    const int hiddenR =
        hidden > 0 ? std::clamp(Whole(std::floor(caster.MidX() + hidden)), hiddenL, reach.r) : reach.r;
    Cover(row, reach.l, hiddenL, pixel, at);
    Cover(row, hiddenR, reach.r, pixel, at);
  }
}

// --- Rings

namespace {

// Half the width of a circle at this height; 0 above and below it.
inline float HalfChord(float radius, float dy) {
  // Squaring loses the sign, so a negative radius has to be caught apart.
  const float square = radius * radius - dy * dy;
  return radius > 0 && square > 0 ? std::sqrt(square) : 0;
}

// Covers the pixels of a ring in rows. Those well inside the hole are skipped, those well inside a disc
// (whose inner radius is below 0) are left to solid(row, from, to, pixel).
template <class Coverage, class Solid>
void CoverRing(const Target& target, const RowColors& colors, const PixelRect& reach, float cx, float cy,
               float inner, float outer, Coverage coverage, Solid solid) {
  const auto toPixel = [&](float x) { return std::clamp(Whole(std::floor(x)), reach.l, reach.r); };
  for (int y = reach.t; y < reach.b; ++y) {
    const float dy = static_cast<float>(y) + 0.5f - cy;
    const float half = HalfChord(outer + 0.75f, dy);
    if (half <= 0) continue;
    uint32_t* row = target.surface->Row(y);
    const uint32_t pixel = colors.At(y);
    const auto at = [=](Four x) {
      const Four dx = x - cx, d = Sqrt(dx * dx + dy * dy);
      // Inside outer and outside inner at once. For a disc inner is -1, which makes the second
      // part 1 everywhere.
      return Max(Clamp01(outer - d + 0.5f) + Clamp01(d - inner + 0.5f) - 1, 0) * coverage(dx, dy);
    };
    const int l = toPixel(cx - half), r = toPixel(cx + half + 1);
    // With inner 20, the row through the centre skips 19.25 - 1 = 18.25 to each side. A disc
    // measures from outer instead and hands that stretch to solid.
    const float middle = HalfChord(inner < 0 ? outer - 0.75f : inner - 0.75f, dy) - 1;
    if (middle <= 0) {
      Cover(row, l, r, pixel, at);
      continue;
    }
    const int middleL = std::max(l, toPixel(cx - middle)), middleR = std::max(middleL, toPixel(cx + middle));
    Cover(row, l, middleL, pixel, at);
    if (inner < 0) solid(row, middleL, middleR, pixel);
    Cover(row, middleR, r, pixel, at);
  }
}

}  // namespace

void FillRing(const Target& target, const Shade& shade, float cx, float cy, float inner, float outer) {
  if (!(outer > 0)) return;
  const PixelRect reach = Reach(target, cx - outer - 1, cy - outer - 1, cx + outer + 1, cy + outer + 1);
  if (reach.Empty()) return;
  CoverRing(
      target, RowColors(shade, cy - outer, cy + outer), reach, cx, cy, inner < 0 ? -1 : inner, outer,
      [](Four, float) { return 1.f; },
      [](uint32_t* row, int from, int to, uint32_t pixel) { CoverEvenly(row, from, to, pixel); });
}

void FillArc(const Target& target, IColor color, float cx, float cy, float inner, float outer, float a1,
             float a2) {
  if (!(outer > 0) || !(a2 > a1) || !std::isfinite(a1 + a2)) return;
  inner = std::max(inner, 0.f);
  if (a2 - a1 >= 360) return FillRing(target, color, cx, cy, inner, outer);
  // Angles are degrees clockwise from the top, so an angle points to (sin, -cos) with y growing
  // downwards.
  const float s1 = std::sin(a1 * kPi / 180), c1 = std::cos(a1 * kPi / 180);
  const float s2 = std::sin(a2 * kPi / 180), c2 = std::cos(a2 * kPi / 180);
  // Only the rows and columns between the ends, and past each quarter that the arc runs through.
  float l = std::min({s1 * inner, s1 * outer, s2 * inner, s2 * outer});
  float r = std::max({s1 * inner, s1 * outer, s2 * inner, s2 * outer});
  float t = std::min({-c1 * inner, -c1 * outer, -c2 * inner, -c2 * outer});
  float b = std::max({-c1 * inner, -c1 * outer, -c2 * inner, -c2 * outer});
  // The outline reaches furthest where it crosses a quarter. From -45 to 45 only quarter 0 lies
  // between, so the top becomes -outer and the ends set the rest.
  for (int quarter = Whole(std::ceil(a1 / 90)); static_cast<float>(quarter) * 90 <= a2; ++quarter) {
    // The remainder of a negative number is negative or 0 in C++; adding 4 turns -1 into 3, the
    // left.
    switch (((quarter % 4) + 4) % 4) {
      case 0:
        t = -outer;
        break;
      case 1:
        r = outer;
        break;
      case 2:
        b = outer;
        break;
      default:
        l = -outer;
    }
  }
  const PixelRect reach = Reach(target, cx + l - 1, cy + t - 1, cx + r + 1, cy + b + 1);
  if (reach.Empty()) return;
  const RowColors colors(color, 0, 0);
  const auto nothing = [](uint32_t*, int, int, uint32_t) {};
  // Distances to the two ends, positive on the arc's side.
  const auto after = [=](Four dx, float dy) { return Clamp01(dx * c1 + dy * s1 + 0.5f); };
  const auto before = [=](Four dx, float dy) { return Clamp01(-dx * c2 - dy * s2 + 0.5f); };
  // Beyond half a turn it is enough for a pixel to be on the arc's side of one end; up to half a
  // turn it must be so for both. From 0 to 270 that leaves out just the top left quarter.
  if (a2 - a1 > 180) {
    CoverRing(
        target, colors, reach, cx, cy, inner, outer,
        [=](Four dx, float dy) { return Min(after(dx, dy) + before(dx, dy), 1); }, nothing);
  } else {
    CoverRing(
        target, colors, reach, cx, cy, inner, outer,
        [=](Four dx, float dy) { return Max(after(dx, dy) + before(dx, dy) - 1, 0); }, nothing);
  }
}

// --- Lines

void FillLine(const Target& target, IColor color, float x1, float y1, float x2, float y2, float width,
              bool roundEnds) {
  const float half = width / 2;
  const float dx = x2 - x1, dy = y2 - y1, length = std::sqrt(dx * dx + dy * dy);
  // Without length there is no direction, so a point draws nothing, even with round ends.
  if (!(width > 0) || !(length > 0) || !std::isfinite(length)) return;
  const PixelRect reach = Reach(target, std::min(x1, x2) - half - 1, std::min(y1, y2) - half - 1,
                                std::max(x1, x2) + half + 1, std::max(y1, y2) + half + 1);
  if (reach.Empty()) return;
  const float ux = dx / length, uy = dy / length;
  const uint32_t pixel = Premultiplied(color);
  for (int y = reach.t; y < reach.b; ++y) {
    const float py = static_cast<float>(y) + 0.5f - y1;
    int from = reach.l, to = reach.r;
    if (std::abs(uy) > 0.01f) {  // where this row crosses the line
      // Half the width as this row cuts it, plus a margin: at 45 degrees and width 4 it is 3 /
      // 0.707 + 1, about 5.2. Nearly level lines use all of reach, since uy would be close to 0.
      const float middle = x1 + py * ux / uy, spread = (half + 1) / std::abs(uy) + 1;
      from = std::max(from, Whole(middle - spread));
      to = std::min(to, Whole(middle + spread + 1));
    }
    uint32_t* row = target.surface->Row(y);
    const auto across = [=](Four x) { return (x - x1) * uy - py * ux; };
    const auto along = [=](Four x) { return (x - x1) * ux + py * uy; };
    if (roundEnds) {
      Cover(row, from, to, pixel, [=](Four x) {
        const Four a = across(x), b = along(x), beyond = b - Min(Max(b, 0), length);
        return Clamp01(half - Sqrt(a * a + beyond * beyond) + 0.5f);
      });
    } else {
      Cover(row, from, to, pixel, [=](Four x) {
        const Four a = across(x), b = along(x);
        return Max(Clamp01(half - a + 0.5f) + Clamp01(half + a + 0.5f) - 1, 0) *
               Max(Clamp01(b + 0.5f) + Clamp01(length - b + 0.5f) - 1, 0);
      });
    }
  }
}

void FillTriangle(const Target& target, IColor color, float x1, float y1, float x2, float y2, float x3,
                  float y3) {
  const PixelRect reach = Reach(target, std::min({x1, x2, x3}) - 1, std::min({y1, y2, y3}) - 1,
                                std::max({x1, x2, x3}) + 1, std::max({y1, y2, y3}) + 1);
  // Twice the area, signed by the direction in which the corners go round. Near 0 a side might
  // have no length to divide by.
  const float turn = (x2 - x1) * (y3 - y1) - (y2 - y1) * (x3 - x1);
  if (reach.Empty() || !(std::abs(turn) > 1e-6f)) return;
  // The distance to each side, positive inside.
  struct Side {
    float nx, ny, d;
    Side(float ax, float ay, float bx, float by, float sign) {
      const float dx = bx - ax, dy = by - ay, k = sign / std::sqrt(dx * dx + dy * dy);
      nx = -dy * k;
      ny = dx * k;
      d = -(nx * ax + ny * ay);
    }
  };
  // Turns the normals inwards for either direction. For (0, 0), (10, 0), (0, 10) turn is 100, and
  // side a puts the point (2, 3) at distance 3.
  const float sign = turn > 0 ? 1 : -1;
  const Side a(x1, y1, x2, y2, sign), b(x2, y2, x3, y3, sign), c(x3, y3, x1, y1, sign);
  const uint32_t pixel = Premultiplied(color);
  for (int y = reach.t; y < reach.b; ++y) {
    const float py = static_cast<float>(y) + 0.5f;
    const auto to = [py](const Side& side, Four x) { return x * side.nx + (py * side.ny + side.d); };
    Cover(target.surface->Row(y), reach.l, reach.r, pixel,
          [&](Four x) { return Clamp01(Min(to(a, x), Min(to(b, x), to(c, x))) + 0.5f); });
  }
}

// --- What was drawn before

void FillMask(const Target& target, uint32_t pixel, const uint8_t* mask, int width, int height, int x,
              int y) {
  const PixelRect part = target.clip.Intersection({x, y, x + width, y + height});
  if (!target.surface || part.Empty()) return;
  for (int py = part.t; py < part.b; ++py) {
    // The mask has width bytes a row without gaps. Where the clip cuts its left side, part.l - x
    // skips those columns: at x = -3 and a clip from 0, three.
    const uint8_t* from = mask + static_cast<ptrdiff_t>(py - y) * width + (part.l - x);
    BlendColor(target.surface->Row(py) + part.l, from, part.W(), pixel);
  }
}

void Overlay(const Target& target, const Surface& from, int x, int y, float opacity) {
  const PixelRect part = target.clip.Intersection(from.Bounds().Moved(x, y));
  // Opacity becomes one byte for the whole picture, so what rounds to 0 draws nothing.
  const uint32_t alpha = Byte(std::clamp(opacity, 0.f, 1.f));
  if (!target.surface || part.Empty() || alpha == 0) return;
  for (int py = part.t; py < part.b; ++py) {
    BlendPixels(target.surface->Row(py) + part.l, from.Row(py - y) + (part.l - x), part.W(), alpha);
  }
}

}  // namespace iplug::igraphics::raster
