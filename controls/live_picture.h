#pragma once

#include <cstdint>
#include <memory>

#include "framework/graphics/graphics.h"

namespace controls {

using namespace iplug;
using namespace iplug::igraphics;

// A picture that changes again and again, like that of a film, kept where the window can draw it.
class LivePicture {
 public:
  LivePicture() = default;
  ~LivePicture();
  LivePicture(const LivePicture&) = delete;
  LivePicture& operator=(const LivePicture&) = delete;

  // Rows of premultiplied R, G, B, A that belong to `source`: the same one costs nothing. Null for none.
  void Show(IGraphics& g, std::shared_ptr<const void> source, int width, int height, const void* rgba);
  // The same for pixels that are new each time.
  void Update(IGraphics& g, int width, int height, const void* rgba);
  bool IsEmpty() const { return mId <= 0; }
  // Stretched over `spans`; what lies inside `fill` is seen.
  void Draw(IGraphics& g, const IRECT& spans, const IRECT& fill) const { g.DrawImage(mId, spans, fill); }
  void DrawFitted(IGraphics& g, const IRECT& box) const;  // all of it, in the middle

 private:
  IGraphics* mGraphics = nullptr;
  std::shared_ptr<const void> mSource;
  int mId = 0, mWidth = 0, mHeight = 0;
};

}  // namespace controls
