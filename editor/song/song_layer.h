#pragma once

#include <functional>

#include "framework/graphics/graphics.h"

namespace editor {

using namespace iplug;
using namespace iplug::igraphics;

// A part of the picture that is painted only when what it shows has changed. It hears of no pointer: the
// editor below does.
class SongLayer final : public IControl {
 public:
  // A number that differs whenever the picture may.
  using Watch = std::function<uint64_t()>;
  using Paint = std::function<void(IGraphics&)>;

  SongLayer(Watch watch, Paint paint) : IControl({}), mWatch(std::move(watch)), mPaint(std::move(paint)) {
    SetIgnoreMouse(true);
  }
  void Draw(IGraphics& g) override { mPaint(g); }
  bool IsDirty() override {
    if (const uint64_t now = mWatch(); std::exchange(mShown, now) != now) SetDirty(false);
    return IControl::IsDirty();
  }

 private:
  const Watch mWatch;
  const Paint mPaint;
  uint64_t mShown = 0;
};

}  // namespace editor
