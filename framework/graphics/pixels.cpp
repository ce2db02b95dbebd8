#include "framework/graphics/pixels.h"

#include <cairo.h>
#include <sys/mman.h>

#include <array>
#include <cstring>
#include <system_error>
#include <thread>
#include <utility>

#pragma GCC optimize("O3")  // whole windows are filled here

namespace iplug::igraphics {
namespace {

constexpr size_t kLargePage = size_t{2} << 20;

struct Memory {
  void* start;
  size_t size;
};

void GiveBack(void* memory) {
  const std::unique_ptr<Memory> all(static_cast<Memory*>(memory));
  munmap(all->start, all->size);
}

// The system clears memory when it is first touched. For a whole window that takes longer than to paint it,
// so several threads touch it at once, each its part.
void TouchAll(unsigned char* memory, size_t size) {
#ifdef MADV_POPULATE_WRITE  // where the system doesn't know it, memory is cleared later
  constexpr size_t kMostHelpers = 3;
  const size_t pages = size / kLargePage;
  const size_t parts =
      std::min({kMostHelpers + 1, pages, size_t{std::thread::hardware_concurrency() / 2} + 1});
  const auto touch = [=](size_t part) {
    const size_t from = pages * part / parts, to = pages * (part + 1) / parts;
    madvise(memory + from * kLargePage, (to - from) * kLargePage, MADV_POPULATE_WRITE);
  };
  std::array<std::thread, kMostHelpers> helpers;
  size_t begun = 1;
  try {
    for (; begun < parts; ++begun) helpers[begun - 1] = std::thread(touch, begun);
  } catch (const std::system_error&) {  // what nobody helps with is touched when it is painted
  }
  touch(0);
  for (size_t i = 1; i < begun; ++i) helpers[i - 1].join();
#endif
}

// A large picture gets its memory in large pages: waiting for thousands of small ones takes longer than all
// the painting. Null when that isn't possible.
cairo_surface_t* MakeLarge(int width, int height) {
  const size_t stride = size_t{4} * static_cast<size_t>(width), size = stride * static_cast<size_t>(height);
  if (size < kLargePage / 2) return nullptr;  // it would leave most of the page unused
  const size_t whole = (size + kLargePage - 1) / kLargePage * kLargePage;
  auto memory = std::make_unique<Memory>(Memory{nullptr, whole + kLargePage});
  memory->start = mmap(nullptr, memory->size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (memory->start == MAP_FAILED) return nullptr;
  const auto first = reinterpret_cast<uintptr_t>(memory->start);
  auto* pixels = static_cast<unsigned char*>(memory->start) + (kLargePage - first % kLargePage) % kLargePage;
  madvise(pixels, whole, MADV_HUGEPAGE);
  TouchAll(pixels, whole);
  cairo_surface_t* surface = cairo_image_surface_create_for_data(pixels, CAIRO_FORMAT_ARGB32, width, height,
                                                                 static_cast<int>(stride));
  static const cairo_user_data_key_t kMemory{};
  if (cairo_surface_set_user_data(surface, &kMemory, memory.get(), GiveBack) == CAIRO_STATUS_SUCCESS) {
    memory.release();
    return surface;
  }
  cairo_surface_destroy(surface);
  GiveBack(memory.release());
  return nullptr;
}

}  // namespace

Surface::Surface(int width, int height) {
  constexpr int kMaxSide = 32000;
  constexpr int64_t kMaxPixels = int64_t{128} << 20;
  if (width <= 0 || height <= 0 || width > kMaxSide || height > kMaxSide ||
      int64_t{width} * height > kMaxPixels)
    return;
  mCairo = MakeLarge(width, height);
  if (!mCairo) mCairo = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height);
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
