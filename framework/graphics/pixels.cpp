#include "framework/graphics/pixels.h"

#include <cairo.h>

#include <cstring>
#include <utility>

#pragma GCC optimize("O3")  // whole windows are filled here

namespace iplug::igraphics {

Surface::Surface(int width, int height) {
  constexpr int kMaxSide = 32000;
  constexpr int64_t kMaxPixels = int64_t{128} << 20;
  if (width <= 0 || height <= 0 || width > kMaxSide || height > kMaxSide ||
      int64_t{width} * height > kMaxPixels)
    return;
  mCairo = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height);
  if (cairo_surface_status(mCairo) != CAIRO_STATUS_SUCCESS) {
    cairo_surface_destroy(std::exchange(mCairo, nullptr));
    return;
  }
  cairo_surface_mark_dirty(mCairo);  // others write into it too: it must not be taken for empty
  mPixels = reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(mCairo));
  mStride = cairo_image_surface_get_stride(mCairo) / 4;
  mWidth = width;
  mHeight = height;
}

Surface::~Surface() {
  if (mCairo) cairo_surface_destroy(mCairo);
}

Surface::Surface(Surface&& other) noexcept {
  *this = std::move(other);
}

Surface& Surface::operator=(Surface&& other) noexcept {
  std::swap(mCairo, other.mCairo);
  std::swap(mPixels, other.mPixels);
  std::swap(mWidth, other.mWidth);
  std::swap(mHeight, other.mHeight);
  std::swap(mStride, other.mStride);
  return *this;
}

void Surface::Clear(const PixelRect& part, uint32_t pixel) {
  const PixelRect inside = part.Intersection(Bounds());
  for (int y = inside.t; y < inside.b; ++y) std::fill(Row(y) + inside.l, Row(y) + inside.r, pixel);
}

void Surface::Copy(const Surface& from, const PixelRect& part) {
  const PixelRect inside = part.Intersection(Bounds()).Intersection(from.Bounds());
  for (int y = inside.t; y < inside.b; ++y) {
    std::memcpy(Row(y) + inside.l, from.Row(y) + inside.l,
                static_cast<size_t>(inside.W()) * sizeof(uint32_t));
  }
}

void Surface::Move(const PixelRect& part, int dx, int dy) {
  const PixelRect area = part.Intersection(Bounds());
  const PixelRect to = area.Moved(dx, dy).Intersection(area);
  const auto row = [&](int y) {
    std::memmove(Row(y) + to.l, Row(y - dy) + to.l - dx, static_cast<size_t>(to.W()) * sizeof(uint32_t));
  };
  // Rows that are still to be read mustn't be written.
  for (int i = 0; i < to.H(); ++i) row(dy > 0 ? to.b - 1 - i : to.t + i);
}

bool Surface::WritePNG(const std::string& path) const {
  return mCairo && cairo_surface_write_to_png(mCairo, path.c_str()) == CAIRO_STATUS_SUCCESS;
}

}  // namespace iplug::igraphics
