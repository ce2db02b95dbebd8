#include "blocks/waves/wave_picture.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "instrument/synth/waves/sample_loop.h"

namespace blocks {
namespace {

constexpr int kTile = 256;                       // units from one to the next
constexpr float kFullScale = 30 / 64.f;          // of a tile's height
constexpr float kThinnest = 0.01f;               // silence is a line
constexpr double kMostPixels = 8 * 1024 * 1024;  // in all tiles
constexpr int64_t kLooks = 16;                   // frames of the right channel that a column looks at

struct Peak {
  float low = 0, high = 0;
};

Peak PeakOf(const SampleBuffer& sample, int64_t first, int64_t end) {
  first = std::max<int64_t>(first, 0);
  end = std::min<int64_t>(std::max(end, first + 1), sample.frameCount);
  Peak peak;
  if (first >= end) return peak;
  sample.peaks.Range(sample.left, static_cast<int>(first), static_cast<int>(end), peak.low, peak.high);
  const int64_t step = std::max<int64_t>((end - first) / kLooks, 1);
  for (int64_t i = first; i < end && !sample.right.empty(); i += step) {
    peak.low = std::min(peak.low, sample.right[static_cast<size_t>(i)]);
    peak.high = std::max(peak.high, sample.right[static_cast<size_t>(i)]);
  }
  return peak;
}

// Where the samples stand apart, the way from one to the next is straight.
Peak ValueAt(const SampleBuffer& sample, double frame) {
  const auto& s = sample.left;
  if (!(frame >= 0) || frame > static_cast<double>(s.size()) - 1) return {};
  const auto i = static_cast<size_t>(frame), next = std::min(i + 1, s.size() - 1);
  const float value = s[i] + static_cast<float>(frame - static_cast<double>(i)) * (s[next] - s[i]);
  return {value, value};
}

// A tile is stretched to its place, but not so far that its edge gets soft.
float TileHeight(float height) {
  return static_cast<float>(std::bit_ceil(static_cast<unsigned>(std::clamp(height, 64.f, 512.f))));
}

}  // namespace

const WavePicture::Tile& WavePicture::Find(IGraphics& g, const Key& key, const WavePiece& piece) {
  const auto found = std::find_if(mTiles.begin(), mTiles.end(), [&](const Tile& t) { return t.key == key; });
  if (found != mTiles.end() && g.CheckLayer(found->layer)) {
    found->used = ++mUses;
    return *found;
  }
  if (found != mTiles.end()) {
    mCost -= found->cost;
    mTiles.erase(found);
  }
  const double scale = g.GetBackingPixelScale(), cost = kTile * scale * key.height * scale;
  while (!mTiles.empty() && mCost + cost > kMostPixels) {
    const auto oldest = std::min_element(mTiles.begin(), mTiles.end(),
                                         [](const Tile& a, const Tile& b) { return a.used < b.used; });
    mCost -= oldest->cost;
    mTiles.erase(oldest);
  }

  // One column for each unit, and one more on both sides: neighbours join without a seam.
  std::vector<Peak> peaks;
  for (int column = -1; column <= kTile; ++column) {
    const double x = key.index * kTile + column;
    double from = x / key.width, to = (x + 1) / key.width;
    if (key.reversed) std::tie(from, to) = std::pair(1 - to, 1 - from);
    const auto frame = [&](double part) { return piece.first + part * piece.frames; };
    if (from < 0 || to > 1 + 1 / key.width) {
      peaks.emplace_back();
    } else if (piece.frames < key.width) {
      peaks.push_back(ValueAt(*piece.sample, frame((from + to) / 2)));
    } else {
      peaks.push_back(
          PeakOf(*piece.sample, static_cast<int64_t>(frame(from)), static_cast<int64_t>(frame(to))));
    }
  }
  g.StartLayer(nullptr, {0, 0, kTile + 2, key.height}, true);
  g.PathClear();
  const auto y = [&](float value) {
    return key.height * (0.5f - kFullScale * std::clamp(value, -1.f, 1.f));
  };
  for (size_t i = 0; i < peaks.size(); ++i)
    g.PathLineTo(static_cast<float>(i) + 0.5f, y(std::max(peaks[i].high, kThinnest)));
  for (size_t i = peaks.size(); i-- > 0;)
    g.PathLineTo(static_cast<float>(i) + 0.5f, y(std::min(peaks[i].low, -kThinnest)));
  g.PathClose();
  g.PathFill(key.color);
  mTiles.push_back({key, piece.sample, g.EndLayer(), cost, ++mUses});
  mCost += cost;
  return mTiles.back();
}

void WavePicture::Draw(IGraphics& g, const WavePiece& piece, const IRECT& box, const IRECT& visible,
                       IColor color) {
  const IRECT seen = box.Intersection(visible);
  if (!piece.sample || piece.sample->frameCount == 0 || !(piece.frames >= 1) || seen.Empty()) return;
  const int first = static_cast<int>((seen.L - box.L) / kTile);
  const int last = static_cast<int>((seen.R - box.L) / kTile);
  const float half = box.H() / 4 / kFullScale, height = TileHeight(box.H());
  for (int i = first; i <= last; ++i) {
    const Tile& tile = Find(g,
                            {piece.sample.get(), std::llround(piece.first), std::llround(piece.frames),
                             box.W(), height, i, piece.reversed, color},
                            piece);
    const float left = box.L + static_cast<float>(i) * kTile;
    const IRECT part = IRECT{left, seen.T, left + kTile, seen.B}.Intersection(seen);
    if (part.Empty()) continue;
    g.PathClipRegion(part);
    g.DrawFittedLayer(tile.layer, {left - 1, box.MidY() - half, left + kTile + 1, box.MidY() + half});
  }
}

void WavePicture::DrawBent(IGraphics& g, const std::shared_ptr<const SampleBuffer>& sample, double pulseWidth,
                           bool reversed, const IRECT& box, const IRECT& visible, IColor color) {
  if (!sample || sample->frameCount < 2) return;
  const double last = sample->frameCount - 1;
  if (pulseWidth == 0.5) return Draw(g, {sample, 0, last, reversed}, box, visible, color);
  const float bend = static_cast<float>(UnbendSampleTime(0.5, pulseWidth));
  const float middle = box.L + box.W() * (reversed ? 1 - bend : bend);
  const IRECT left{box.L, box.T, middle, box.B}, right{middle, box.T, box.R, box.B};
  Draw(g, {sample, 0, last / 2, reversed}, reversed ? right : left, visible, color);
  Draw(g, {sample, last / 2, last / 2, reversed}, reversed ? left : right, visible, color);
}

}  // namespace blocks
