#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>

typedef struct _cairo_surface cairo_surface_t;

namespace iplug::igraphics {

struct PixelRect {
  int l = 0, t = 0, r = 0, b = 0;

  constexpr int W() const { return r - l; }
  constexpr int H() const { return b - t; }
  constexpr bool Empty() const { return r <= l || b <= t; }
  constexpr int64_t Area() const { return Empty() ? 0 : int64_t{W()} * H(); }
  constexpr PixelRect Intersection(const PixelRect& o) const {
    const PixelRect x{std::max(l, o.l), std::max(t, o.t), std::min(r, o.r), std::min(b, o.b)};
    return x.Empty() ? PixelRect{} : x;
  }
  constexpr PixelRect Union(const PixelRect& o) const {
    if (Empty()) return o;
    if (o.Empty()) return *this;
    return {std::min(l, o.l), std::min(t, o.t), std::max(r, o.r), std::max(b, o.b)};
  }
  constexpr bool Meets(const PixelRect& o) const { return l < o.r && o.l < r && t < o.b && o.t < b; }
  constexpr bool Contains(const PixelRect& o) const { return l <= o.l && t <= o.t && r >= o.r && b >= o.b; }
  constexpr PixelRect Moved(int dx, int dy) const { return {l + dx, t + dy, r + dx, b + dy}; }
  constexpr bool operator==(const PixelRect&) const = default;
};

// A picture in memory: 32 bits a pixel, alpha in the top byte, colours premultiplied by it. A new one is
// transparent.
class Surface {
 public:
  Surface() = default;
  Surface(int width, int height);  // stays empty when there is no such picture
  ~Surface();
  Surface(Surface&& other) noexcept;
  Surface& operator=(Surface&& other) noexcept;

  explicit operator bool() const { return mPixels != nullptr; }
  int Width() const { return mWidth; }
  int Height() const { return mHeight; }
  PixelRect Bounds() const { return {0, 0, mWidth, mHeight}; }
  uint32_t* Row(int y) { return mPixels + static_cast<ptrdiff_t>(y) * mStride; }
  const uint32_t* Row(int y) const { return mPixels + static_cast<ptrdiff_t>(y) * mStride; }
  uint32_t At(int x, int y) const { return Row(y)[x]; }
  cairo_surface_t* Cairo() const { return mCairo; }

  void Clear(const PixelRect& part, uint32_t pixel = 0);
  // Takes over pixels of another picture of the same size.
  void Copy(const Surface& from, const PixelRect& part);
  void Move(const PixelRect& part, int dx, int dy);  // what would leave the part is lost
  bool WritePNG(const std::string& path) const;

 private:
  cairo_surface_t* mCairo = nullptr;  // owns the pixels
  uint32_t* mPixels = nullptr;
  int mWidth = 0, mHeight = 0, mStride = 0;
};

}  // namespace iplug::igraphics
