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
    const int height = std::max(kLeastStrip, all.H() / (4 * mCrew.Size()) + 1);
    std::vector<PixelRect> shared, own;
    for (int top = all.t; top < all.b; top += height) {
      const PixelRect strip{all.l, top, all.r, std::min(top + height, all.b)};
      const bool isOwn = std::any_of(mSteps.begin(), mSteps.end(), [&](const Step& step) {
        return step.staysHere && step.part.Meets(strip);
      });
      (isOwn ? own : shared).push_back(strip);
    }
    mCrew.Do(
        static_cast<int>(shared.size()), [&](int i) { PaintStrip(shared[static_cast<size_t>(i)]); },
        [&] {
          for (const PixelRect& strip : own) PaintStrip(strip);
        });
  }
  mSteps.clear();
  mValues.clear();
  mHeld.clear();
}

}  // namespace iplug::igraphics
