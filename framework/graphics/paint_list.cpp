/*
 * Holds back painting steps and plays them in the order they were added, at once for small areas
 * or cut into strips that a crew shares. Each strip goes through the steps in order, so later ones
 * still cover earlier ones. Steps, values and held objects are dropped together, since steps point
 * into the others.
 */
#include "framework/graphics/paint_list.h"

namespace iplug::igraphics {
namespace {

constexpr int64_t kWorthHelp = 150'000;  // pixels; for less, waking others takes longer
constexpr int kLeastStrip = 48;          // rows: what crosses an edge is begun twice

}  // namespace

void PaintList::SetSurface(Surface* surface) {
  if (surface == mSurface) return;
  Run();
  mSurface = surface;
}

void PaintList::PaintStrip(const PixelRect& strip) const {
  for (const Step& step : mSteps) {
    if (!step.part.Meets(strip)) continue;
    step.paint(&mValues[step.value], {mSurface, step.part.Intersection(strip)});
  }
}

void PaintList::Run() {
  if (mSteps.empty()) return;
  PixelRect all;
  int64_t pixels = 0;
  for (const Step& step : mSteps) {
    all = all.Union(step.part);
    pixels += step.part.Area();
  }
  if (pixels < kWorthHelp) {
    PaintStrip(all);
  } else {
    // About four strips per worker: 1000 rows and a crew of 4 give 1000 / 16 + 1 = 63 rows each.
    const int height = std::max(kLeastStrip, all.H() / (4 * mCrew.Size()) + 1);
    std::vector<PixelRect> strips;
    for (int top = all.t; top < all.b; top += height) {
      strips.push_back({all.l, top, all.r, std::min(top + height, all.b)});
    }
    mCrew.Do(static_cast<int>(strips.size()), [&](int i) { PaintStrip(strips[static_cast<size_t>(i)]); });
  }
  mSteps.clear();
  mValues.clear();
  mHeld.clear();
}

}  // namespace iplug::igraphics
