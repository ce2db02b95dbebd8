#include "blocks/waves/wave_picture.h"

#include <algorithm>
#include <cmath>

#include "blocks/waves/curve.h"
#include "framework/graphics/blend.h"
#include "instrument/synth/waves/sample_loop.h"

#pragma GCC optimize("O3")  // while one zooms, millions of pixels are new in each frame

namespace blocks {
namespace {

constexpr int kTile = 256;                       // units from one to the next
constexpr float kFullScale = 30 / 64.f;          // of a tile's height
constexpr float kThinnest = 0.3f;                // silence is a line, so many units to both sides
constexpr double kMostPixels = 8 * 1024 * 1024;  // in all tiles
constexpr int64_t kLooks = 16;                   // frames of the right channel that a column looks at

using Peak = WavePicture::Peak;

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

// Low tiles are stretched to their place: lanes change their height all the time. High ones would get soft,
// and copying is quicker.
constexpr float kLowest = 64;

float Swing(float value, const IRECT& all) {
  return all.H() * kFullScale * std::clamp(value, -1.f, 1.f);
}

void PaintCurve(IGraphics& g, const std::vector<Peak>& peaks, float step, const IRECT& all, IColor color) {
  Curve high, low;
  for (size_t i = 0; i < peaks.size(); ++i) {
    const float x = (static_cast<float>(i) + 0.5f) * step;
    high.push_back({x, all.MidY() - std::max(Swing(peaks[i].high, all), kThinnest)});
    low.push_back({x, all.MidY() - std::min(Swing(peaks[i].low, all), -kThinnest)});
  }
  DrawBody(g, high, low, all, color);
}

// The same where waves are too dense to be an outline: pixel by pixel, which is many times quicker. While one
// zooms, all of it is new in each frame.
void PaintColumns(IGraphics& g, const std::vector<Peak>& peaks, const IRECT& all, IColor color) {
  const float scale = g.GetBackingPixelScale();
  const size_t width = peaks.size();
  const int height = static_cast<int>(std::lround(all.H() * scale));
  const IColor edge = look::Lighter(color, 0.35f), middle = look::Darker(color, 0.2f);
  std::vector<uint32_t> colours;  // of the rows: R, G, B, A, premultiplied
  for (int y = 0; y < height; ++y) {
    const float way = std::fabs(2 * static_cast<float>(y) / static_cast<float>(height) - 1) / 0.8f;
    const IColor own = look::Mix(middle, edge, std::min(way, 1.f));
    const auto c = [&own](int value) { return static_cast<uint32_t>(value * own.A / 255); };
    colours.push_back(c(own.R) | c(own.G) << 8 | c(own.B) << 16 | c(255) << 24);
  }

  // First the pixels that are covered whole, row by row, then what reaches into one above and below.
  std::vector<float> tops, bottoms;
  std::vector<int> firsts, ends;
  for (const Peak& peak : peaks) {
    const auto at = [&](float swing) {
      return std::clamp(scale * (all.MidY() - swing), 0.f, static_cast<float>(height));
    };
    tops.push_back(at(std::max(Swing(peak.high, all), kThinnest)));
    bottoms.push_back(at(std::min(Swing(peak.low, all), -kThinnest)));
    firsts.push_back(static_cast<int>(std::ceil(tops.back())));
    ends.push_back(static_cast<int>(bottoms.back()));
  }
  std::vector<uint32_t> pixels(width * static_cast<size_t>(height));
  const int *first = firsts.data(), *end = ends.data();
  for (int y = 0; y < height; ++y) {
    uint32_t* row = &pixels[static_cast<size_t>(y) * width];
    const uint32_t colour = colours[static_cast<size_t>(y)];
    for (size_t x = 0; x < width; ++x) row[x] = (y >= first[x]) & (y < end[x]) ? colour : 0;
  }
  for (size_t x = 0; x < width; ++x) {
    const auto cover = [&](int y) {
      const float top = static_cast<float>(y), part = std::min(top + 1, bottoms[x]) - std::max(top, tops[x]);
      if (y >= 0 && y < height && part > 0)
        pixels[static_cast<size_t>(y) * width + x] =
            raster::Scaled(colours[static_cast<size_t>(y)], static_cast<uint32_t>(255 * part));
    };
    cover(first[x] - 1);
    cover(end[x]);
  }
  const int image = g.CreateImage(static_cast<int>(width), height,
                                  reinterpret_cast<const uint8_t*>(pixels.data()), IGraphics::kPremultiplied);
  const IRECT pixelByPixel{all.L, all.T, all.L + static_cast<float>(width) / scale,
                           all.T + static_cast<float>(height) / scale};
  g.DrawImage(image, pixelByPixel, pixelByPixel);
  g.DeleteImage(image);
}

}  // namespace

WavePicture::Peak WavePicture::PeakOfColumn(const Key& key, const WavePiece& piece, double x, double step) {
  double from = x / key.width, to = (x + step) / key.width;
  if (key.reversed) std::tie(from, to) = std::pair(1 - to, 1 - from);
  if (from < 0 || to > 1 + 1 / key.width) return {};
  const auto frame = [&](double part) { return piece.first + part * piece.frames; };
  if (piece.frames * step < key.width) return ValueAt(*piece.sample, frame((from + to) / 2));
  return PeakOf(*piece.sample, static_cast<int64_t>(frame(from)), static_cast<int64_t>(frame(to)));
}

void WavePicture::ForgetGone() {
  std::erase_if(mTiles, [this](const Tile& tile) {
    if (tile.sample.expired()) mCost -= tile.cost;
    return tile.sample.expired();
  });
}

const WavePicture::Tile& WavePicture::Find(IGraphics& g, const Key& key, const WavePiece& piece) {
  ForgetGone();
  const auto found = std::find_if(mTiles.begin(), mTiles.end(), [&](const Tile& t) { return t.key == key; });
  if (found != mTiles.end() && g.CheckLayer(found->layer)) {
    found->used = ++mUses;
    return *found;
  }
  if (found != mTiles.end()) {
    mCost -= found->cost;
    mTiles.erase(found);
  }
  // Who zooms doesn't come back to the same width, and new memory costs more than the painting: the new tile
  // takes over that of an old one.
  const auto isOld = [&key](const Tile& t) {
    Key same = t.key;
    same.width = key.width;
    same.index = key.index;
    return t.key.width != key.width && same == key;
  };
  if (const auto old = std::find_if(mTiles.begin(), mTiles.end(), isOld);
      key.height > kLowest && old != mTiles.end()) {
    mCost -= old->cost;
    mTiles.erase(old);
  }
  const double scale = g.GetBackingPixelScale(), cost = kTile * scale * key.height * scale;
  while (!mTiles.empty() && mCost + cost > kMostPixels) {
    const auto oldest = std::min_element(mTiles.begin(), mTiles.end(),
                                         [](const Tile& a, const Tile& b) { return a.used < b.used; });
    mCost -= oldest->cost;
    mTiles.erase(oldest);
  }

  // Neighbours join without a seam: a tile reaches a unit further on both sides. Low ones, of which there are
  // many, have a column for each unit, the others one for each pixel.
  const double columns = key.height > kLowest ? scale : 1, step = 1 / columns;
  std::vector<Peak> peaks;
  for (int i = 0; i < std::lround((kTile + 2) * columns); ++i)
    peaks.push_back(PeakOfColumn(key, piece, key.index * kTile - 1 + i * step, step));
  const IRECT all{0, 0, kTile + 2, key.height};
  g.StartLayer(nullptr, all, true);
  const bool isCurve = piece.frames * step < key.width;
  if (key.height > kLowest && !isCurve) {
    PaintColumns(g, peaks, all, key.color);
  } else {
    PaintCurve(g, peaks, static_cast<float>(step), all, key.color);
  }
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
  const float half = box.H() / 4 / kFullScale, height = std::max(2 * half, kLowest);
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
