#include "framework/graphics/raster.h"

#include <cmath>

// These loops run over every pixel of every frame: worth the compiler's full effort in any build.
#pragma GCC optimize("O3")

namespace iplug::igraphics::raster {
namespace {

constexpr float kPi = 3.14159265f;

inline uint32_t Scaled(uint32_t pixel, uint32_t a) {
  uint32_t rb = (pixel & 0xff00ff) * a + 0x800080;
  uint32_t ag = (pixel >> 8 & 0xff00ff) * a + 0x800080;
  rb = (rb + (rb >> 8 & 0xff00ff)) >> 8 & 0xff00ff;
  ag = (ag + (ag >> 8 & 0xff00ff)) & 0xff00ff00;
  return rb | ag;
}

inline uint32_t Over(uint32_t below, uint32_t pixel) {
  return pixel + Scaled(below, 255 - (pixel >> 24));
}

inline float Clamp01(float x) {
  return x < 0 ? 0 : x > 1 ? 1 : x;
}

void FillSpan(uint32_t* row, int from, int to, uint32_t pixel) {
  if (pixel >> 24 == 255) {
    for (int x = from; x < to; ++x) row[x] = pixel;
  } else if (pixel != 0) {
    const uint32_t keep = 255 - (pixel >> 24);
    for (int x = from; x < to; ++x) row[x] = pixel + Scaled(row[x], keep);
  }
}

inline void Cover(uint32_t* at, uint32_t pixel, float coverage) {
  const auto a = static_cast<uint32_t>(coverage * 255 + 0.5f);
  if (a != 0) *at = Over(*at, Scaled(pixel, a));
}

bool Finite(float a, float b, float c, float d) {
  return std::isfinite(a + b + c + d);
}

// The pixels of the clip that a shape with these bounds may touch.
PixelRect Reach(const Target& target, float l, float t, float r, float b) {
  if (!target.surface || !Finite(l, t, r, b)) return {};
  const auto whole = [](float x) { return static_cast<int>(std::clamp(x, -1e6f, 1e6f)); };
  return target.clip.Intersection(
      {whole(std::floor(l)), whole(std::floor(t)), whole(std::ceil(r)), whole(std::ceil(b))});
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
    const float f = Clamp01((static_cast<float>(y) + 0.5f - mTop) * mStep);
    const auto mix = [f](int a, int b) {
      return static_cast<int>(std::lround(static_cast<float>(a) + f * static_cast<float>(b - a)));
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

// How much of the pixel from `at` to `at` + 1 lies between `from` and `to`.
inline float Overlap(int at, float from, float to) {
  const auto x = static_cast<float>(at);
  return std::max(0.f, std::min(x + 1, to) - std::max(x, from));
}

// Smooth step from 1 inside to 0 outside, `blur` to both sides of the edge at 0.
inline float Soft(float distance, float perBlur) {
  const float x = Clamp01(0.5f - 0.5f * distance * perBlur);
  return x * x * (3 - 2 * x);
}

}  // namespace

uint32_t Premultiplied(IColor c) {
  const uint32_t pixel = uint32_t{c.R} << 16 | uint32_t{c.G} << 8 | c.B;
  return c.A == 255 ? pixel | 0xff000000 : Scaled(pixel | 0xff000000, c.A);
}

void FillBox(const Target& target, const Shade& shade, const Box& box) {
  const PixelRect reach = Reach(target, box.l, box.t, box.r, box.b);
  if (reach.Empty()) return;
  const RowColors colors(shade, box.t, box.b);
  // Between these all pixels of a row are covered to the same degree.
  const int solidL = std::clamp(static_cast<int>(std::ceil(std::max(box.l, -1e6f))), reach.l, reach.r);
  const int solidR = std::clamp(static_cast<int>(std::floor(std::min(box.r, 1e6f))), solidL, reach.r);
  for (int y = reach.t; y < reach.b; ++y) {
    const float high = Overlap(y, box.t, box.b);
    uint32_t* row = target.surface->Row(y);
    const uint32_t pixel = colors.At(y);
    for (int x = reach.l; x < solidL; ++x) Cover(row + x, pixel, high * Overlap(x, box.l, box.r));
    FillSpan(row, solidL, solidR, Scaled(pixel, static_cast<uint32_t>(high * 255 + 0.5f)));
    for (int x = solidR; x < reach.r; ++x) Cover(row + x, pixel, high * Overlap(x, box.l, box.r));
  }
}

namespace {

// Coverage of a box with round corners, worked out from the distance to its edge.
class RoundBox {
 public:
  RoundBox(const Box& box, float radius)
      : mRadius(std::clamp(radius, 0.f, std::min(box.r - box.l, box.b - box.t) / 2)),
        mMidX((box.l + box.r) / 2),
        mMidY((box.t + box.b) / 2),
        mHalfW((box.r - box.l) / 2 - mRadius),
        mHalfH((box.b - box.t) / 2 - mRadius) {}

  float Distance(int x, int y) const {
    const float dx = std::abs(static_cast<float>(x) + 0.5f - mMidX) - mHalfW;
    const float dy = std::abs(static_cast<float>(y) + 0.5f - mMidY) - mHalfH;
    if (dx <= 0 || dy <= 0) return std::max(dx, dy) - mRadius;
    return std::sqrt(dx * dx + dy * dy) - mRadius;
  }
  float Coverage(int x, int y) const { return Clamp01(0.5f - Distance(x, y)); }
  float Radius() const { return mRadius; }

 private:
  float mRadius, mMidX, mMidY, mHalfW, mHalfH;
};

}  // namespace

void FillRoundBox(const Target& target, const Shade& shade, const Box& box, float radius) {
  if (!(radius > 0.25f)) return FillBox(target, shade, box);
  const PixelRect reach = Reach(target, box.l, box.t, box.r, box.b);
  if (reach.Empty()) return;
  const RowColors colors(shade, box.t, box.b);
  const RoundBox shape(box, radius);
  const int edge = static_cast<int>(std::ceil(shape.Radius())) + 1;
  const int innerL = std::clamp(static_cast<int>(std::floor(box.l)) + edge, reach.l, reach.r);
  const int innerR = std::clamp(static_cast<int>(std::ceil(box.r)) - edge, innerL, reach.r);
  for (int y = reach.t; y < reach.b; ++y) {
    uint32_t* row = target.surface->Row(y);
    const uint32_t pixel = colors.At(y);
    for (int x = reach.l; x < innerL; ++x) Cover(row + x, pixel, shape.Coverage(x, y));
    if (innerL < innerR) {
      const float high = shape.Coverage((innerL + innerR) / 2, y);
      FillSpan(row, innerL, innerR, Scaled(pixel, static_cast<uint32_t>(high * 255 + 0.5f)));
    }
    for (int x = innerR; x < reach.r; ++x) Cover(row + x, pixel, shape.Coverage(x, y));
  }
}

void StrokeRoundBox(const Target& target, const Shade& shade, const Box& box, float radius, float width) {
  const PixelRect reach = Reach(target, box.l, box.t, box.r, box.b);
  if (reach.Empty() || !(width > 0)) return;
  const RowColors colors(shade, box.t, box.b);
  const RoundBox shape(box, radius);
  const auto coverage = [&](int x, int y) {
    const float distance = shape.Distance(x, y);
    return std::max(0.f, Clamp01(0.5f - distance) + Clamp01(distance + width + 0.5f) - 1);
  };
  const int edge = static_cast<int>(std::ceil(std::max(shape.Radius(), width))) + 1;
  const int innerL = std::clamp(static_cast<int>(std::floor(box.l)) + edge, reach.l, reach.r);
  const int innerR = std::clamp(static_cast<int>(std::ceil(box.r)) - edge, innerL, reach.r);
  const float innerT = box.t + width + 1, innerB = box.b - width - 1;
  for (int y = reach.t; y < reach.b; ++y) {
    uint32_t* row = target.surface->Row(y);
    const uint32_t pixel = colors.At(y);
    for (int x = reach.l; x < innerL; ++x) Cover(row + x, pixel, coverage(x, y));
    const auto middle = static_cast<float>(y) + 0.5f;
    if (innerL < innerR && !(middle > innerT && middle < innerB)) {
      const float high = coverage((innerL + innerR) / 2, y);
      FillSpan(row, innerL, innerR, Scaled(pixel, static_cast<uint32_t>(high * 255 + 0.5f)));
    }
    for (int x = innerR; x < reach.r; ++x) Cover(row + x, pixel, coverage(x, y));
  }
}

namespace {

// Half the width of a circle at this height; 0 above and below it.
inline float HalfChord(float radius, float dy) {
  const float square = radius * radius - dy * dy;
  return radius > 0 && square > 0 ? std::sqrt(square) : 0;
}

// Calls visit(x, y, dx, dy, coverage) for the pixels at the edges of a ring and solid(y, from, to) for those
// between them.
template <class Visit, class Solid>
void ForRing(const PixelRect& reach, float cx, float cy, float inner, float outer, Visit visit, Solid solid) {
  const auto toPixel = [&](float x) {
    return std::clamp(static_cast<int>(std::clamp(std::floor(x), -1e6f, 1e6f)), reach.l, reach.r);
  };
  for (int y = reach.t; y < reach.b; ++y) {
    const float dy = static_cast<float>(y) + 0.5f - cy;
    const float far = HalfChord(outer + 0.75f, dy);
    if (far <= 0) continue;
    const auto edge = [&](int from, int to) {
      for (int x = from; x < to; ++x) {
        const float dx = static_cast<float>(x) + 0.5f - cx;
        const float d = std::sqrt(dx * dx + dy * dy);
        const float coverage = Clamp01(outer - d + 0.5f) + (inner < 0 ? 1 : Clamp01(d - inner + 0.5f)) - 1;
        if (coverage > 0) visit(x, y, dx, dy, coverage);
      }
    };
    const int l = toPixel(cx - far), r = toPixel(cx + far + 1);
    if (inner < 0) {
      const float full = HalfChord(outer - 0.75f, dy) - 1;
      if (full > 0) {
        const int solidL = std::max(l, toPixel(cx - full)), solidR = std::max(solidL, toPixel(cx + full));
        edge(l, solidL);
        solid(y, solidL, solidR);
        edge(solidR, r);
        continue;
      }
    } else {
      const float hole = HalfChord(inner - 0.75f, dy) - 1;
      if (hole > 0) {
        const int holeL = std::max(l, toPixel(cx - hole)), holeR = std::max(holeL, toPixel(cx + hole));
        edge(l, holeL);
        edge(holeR, r);
        continue;
      }
    }
    edge(l, r);
  }
}

}  // namespace

void FillRing(const Target& target, const Shade& shade, float cx, float cy, float inner, float outer) {
  if (!(outer > 0)) return;
  const PixelRect reach = Reach(target, cx - outer - 1, cy - outer - 1, cx + outer + 1, cy + outer + 1);
  if (reach.Empty()) return;
  const RowColors colors(shade, cy - outer, cy + outer);
  int colorRow = -1;
  uint32_t pixel = 0;
  const auto rowPixel = [&](int y) {
    if (y != colorRow) pixel = colors.At(colorRow = y);
    return pixel;
  };
  ForRing(
      reach, cx, cy, inner, outer,
      [&](int x, int y, float, float, float coverage) {
        Cover(target.surface->Row(y) + x, rowPixel(y), coverage);
      },
      [&](int y, int from, int to) { FillSpan(target.surface->Row(y), from, to, rowPixel(y)); });
}

void FillArc(const Target& target, IColor color, float cx, float cy, float inner, float outer, float a1,
             float a2) {
  if (!(outer > 0) || !(a2 > a1) || !std::isfinite(a1 + a2)) return;
  if (a2 - a1 >= 360) return FillRing(target, color, cx, cy, inner, outer);
  const float s1 = std::sin(a1 * kPi / 180), c1 = std::cos(a1 * kPi / 180);
  const float s2 = std::sin(a2 * kPi / 180), c2 = std::cos(a2 * kPi / 180);
  // Only the rows and columns between the ends, and past each quarter that the arc runs through.
  const float hub = std::max(inner, 0.f);
  float l = std::min({s1 * hub, s1 * outer, s2 * hub, s2 * outer}),
        r = std::max({s1 * hub, s1 * outer, s2 * hub, s2 * outer});
  float t = std::min({-c1 * hub, -c1 * outer, -c2 * hub, -c2 * outer});
  float b = std::max({-c1 * hub, -c1 * outer, -c2 * hub, -c2 * outer});
  for (int quarter = static_cast<int>(std::ceil(a1 / 90)); static_cast<float>(quarter) * 90 <= a2;
       ++quarter) {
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
  const uint32_t pixel = Premultiplied(color);
  const bool wide = a2 - a1 > 180;
  ForRing(
      reach, cx, cy, std::max(inner, 0.f), outer,
      [&](int x, int y, float dx, float dy, float coverage) {
        // Distances to the two ends, positive on the arc's side.
        const float after = Clamp01(dx * c1 + dy * s1 + 0.5f);
        const float before = Clamp01(-dx * c2 - dy * s2 + 0.5f);
        const float part = wide ? std::min(1.f, after + before) : after + before - 1;
        if (part > 0) Cover(target.surface->Row(y) + x, pixel, coverage * part);
      },
      [](int, int, int) {});
}

void FillLine(const Target& target, IColor color, float x1, float y1, float x2, float y2, float width) {
  const float half = width / 2;
  const float dx = x2 - x1, dy = y2 - y1, length = std::sqrt(dx * dx + dy * dy);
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
      const float middle = x1 + py * ux / uy, spread = (half + 1) / std::abs(uy) + 1;
      from = std::max(from, static_cast<int>(std::clamp(middle - spread, -1e6f, 1e6f)));
      to = std::min(to, static_cast<int>(std::clamp(middle + spread + 1, -1e6f, 1e6f)));
    }
    uint32_t* row = target.surface->Row(y);
    for (int x = from; x < to; ++x) {
      const float px = static_cast<float>(x) + 0.5f - x1;
      const float across = px * uy - py * ux, along = px * ux + py * uy;
      const float coverage = (Clamp01(half - across + 0.5f) + Clamp01(half + across + 0.5f) - 1) *
                             (Clamp01(along + 0.5f) + Clamp01(length - along + 0.5f) - 1);
      if (coverage > 0) Cover(row + x, pixel, coverage);
    }
  }
}

void FillSoftBox(const Target& target, IColor color, const Box& box, float radius, float blur) {
  if (!(blur > 0)) return FillRoundBox(target, color, box, radius);
  const PixelRect reach = Reach(target, box.l - blur, box.t - blur, box.r + blur, box.b + blur);
  if (reach.Empty()) return;
  // The softer the edge, the rounder the corner.
  const RoundBox shape(box, radius + blur / 2);
  const uint32_t pixel = Premultiplied(color);
  const float perBlur = 1 / blur;
  const int edge = static_cast<int>(std::ceil(std::max(shape.Radius(), blur))) + 1;
  const int innerL = std::clamp(static_cast<int>(std::floor(box.l)) + edge, reach.l, reach.r);
  const int innerR = std::clamp(static_cast<int>(std::ceil(box.r)) - edge, innerL, reach.r);
  for (int y = reach.t; y < reach.b; ++y) {
    uint32_t* row = target.surface->Row(y);
    for (int x = reach.l; x < innerL; ++x) Cover(row + x, pixel, Soft(shape.Distance(x, y), perBlur));
    if (innerL < innerR) {
      const float high = Soft(shape.Distance((innerL + innerR) / 2, y), perBlur);
      FillSpan(row, innerL, innerR, Scaled(pixel, static_cast<uint32_t>(high * 255 + 0.5f)));
    }
    for (int x = innerR; x < reach.r; ++x) Cover(row + x, pixel, Soft(shape.Distance(x, y), perBlur));
  }
}

void FillMask(const Target& target, uint32_t pixel, const uint8_t* mask, int width, int height, int x,
              int y) {
  const PixelRect part = target.clip.Intersection({x, y, x + width, y + height});
  if (!target.surface || part.Empty()) return;
  for (int py = part.t; py < part.b; ++py) {
    const uint8_t* from = mask + static_cast<ptrdiff_t>(py - y) * width - x;
    uint32_t* row = target.surface->Row(py);
    for (int px = part.l; px < part.r; ++px) {
      if (from[px] != 0) row[px] = Over(row[px], Scaled(pixel, from[px]));
    }
  }
}

void Overlay(const Target& target, const Surface& from, int x, int y, float opacity) {
  const PixelRect part = target.clip.Intersection(from.Bounds().Moved(x, y));
  const auto a = static_cast<uint32_t>(Clamp01(opacity) * 255 + 0.5f);
  if (!target.surface || part.Empty() || a == 0) return;
  for (int py = part.t; py < part.b; ++py) {
    const uint32_t* above = from.Row(py - y) - x;
    uint32_t* row = target.surface->Row(py);
    if (a == 255) {
      for (int px = part.l; px < part.r; ++px) row[px] = Over(row[px], above[px]);
    } else {
      for (int px = part.l; px < part.r; ++px) row[px] = Over(row[px], Scaled(above[px], a));
    }
  }
}

}  // namespace iplug::igraphics::raster
