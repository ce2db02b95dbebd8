#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "framework/graphics/graphics.h"
#include "support/sample_buffer.h"

namespace blocks {

using namespace iplug;
using namespace iplug::igraphics;

// A stretch of a sample.
struct WavePiece {
  std::shared_ptr<const SampleBuffer> sample;
  double first = 0, frames = 0;  // may lie beyond its ends: nothing is drawn there
  bool reversed = false;
};

// Draws long samples, from an overview down to single hits. What was drawn is kept in tiles, so that
// scrolling costs only what comes into view. [UI thread]
class WavePicture {
 public:
  struct Peak {
    float low = 0, high = 0;
  };
  // The piece fills the box from left to right; of that only the visible part is drawn. Leaves its own clip.
  void Draw(IGraphics& g, const WavePiece& piece, const IRECT& box, const IRECT& visible, IColor color);
  // A whole sample in its playing time, as "PW" bends it.
  void DrawBent(IGraphics& g, const std::shared_ptr<const SampleBuffer>& sample, double pulseWidth,
                bool reversed, const IRECT& box, const IRECT& visible, IColor color);
  void Forget() {
    mTiles.clear();
    mCost = 0;
  }

 private:
  struct Key {
    const SampleBuffer* sample;
    int64_t first, frames;
    float width, height;
    int index;
    bool reversed;
    IColor color;
    bool operator==(const Key&) const = default;
  };
  struct Tile {
    Key key;
    std::weak_ptr<const SampleBuffer> sample;  // once it is gone, another one may get its address
    ILayerPtr layer;
    double cost = 0;
    uint64_t used = 0;
  };

  static Peak PeakOfColumn(const Key& key, const WavePiece& piece, double x, double step);
  void ForgetGone();
  const Tile& Find(IGraphics& g, const Key& key, const WavePiece& piece);

  std::vector<Tile> mTiles;
  uint64_t mUses = 0;
  double mCost = 0;  // in pixels
};

}  // namespace blocks
