#pragma once

#include <cstring>
#include <memory>
#include <type_traits>
#include <vector>

#include "framework/graphics/crew.h"
#include "framework/graphics/raster.h"

namespace iplug::igraphics {

// What is to be painted on a surface, put down in order. It is then painted strip by strip: several threads
// share the work, and what is painted over is still at hand.
class PaintList {
 public:
  // Paints whatever waits, then turns to this surface.
  void SetSurface(Surface* surface);

  // paint(target) draws inside `reach` and the target's clip. It is a plain value, and all that it points to
  // stays as it is until Run.
  template <class Paint>
  void Add(const PixelRect& reach, const PixelRect& clip, const Paint& paint) {
    static_assert(std::is_trivially_copyable_v<Paint> && alignof(Paint) <= alignof(uint64_t));
    const PixelRect part = clip.Intersection(reach);
    if (part.Empty()) return;
    const size_t at = mValues.size();
    mValues.resize(at + (sizeof(Paint) + sizeof(uint64_t) - 1) / sizeof(uint64_t));
    std::memcpy(&mValues[at], &paint, sizeof(Paint));
    mSteps.push_back({part, at, [](const void* value, const raster::Target& target) {
                        (*static_cast<const Paint*>(value))(target);
                      }});
  }
  // Keeps it alive until Run.
  void Hold(std::shared_ptr<const void> thing) { mHeld.push_back(std::move(thing)); }

  void Run();

 private:
  struct Step {
    PixelRect part;
    size_t value;  // where it begins
    void (*paint)(const void* value, const raster::Target& target);
  };
  void PaintStrip(const PixelRect& strip) const;

  Surface* mSurface = nullptr;
  std::vector<Step> mSteps;
  std::vector<uint64_t> mValues;
  std::vector<std::shared_ptr<const void>> mHeld;
  Crew mCrew;
};

}  // namespace iplug::igraphics
