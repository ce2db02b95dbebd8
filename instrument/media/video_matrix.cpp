/*
 * Divides the picture into fields, fills the ground and draws waveforms with soft edges. A trace
 * goes through TracePainter in a fixed order: FindSpans turns the wave into vertical spans in
 * mSpans, Widen thickens these into mWide, and DrawStrip turns mWide into shares of cover and
 * blends the colour by them. A share of 256 replaces the pixel, 0 leaves it. Nothing here compares
 * a cell with the canvas, so the caller has to pass cells that lie inside it.
 */
#include "instrument/media/video_matrix.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using VelmoraVideoMedia::Frame;
using VelmoraVideoMedia::MatrixCell;

std::vector<MatrixCell> MatrixCells(int count, int width, int height) {
  // A count of 0 gives no columns, no rows and an empty list, so nothing is divided by 0.
  int columns = count < 3 ? count : count < 5 ? 2 : count < 7 ? 3 : 4;
  if (height > 1.2 * width) columns = std::min(columns, 2);
  std::vector<MatrixCell> cells;
  const int rows = columns > 0 ? (count + columns - 1) / columns : 0;
  for (int i = 0; i < count; ++i) {
    // With 5 fields at 1280 pixels, 3 columns give 2 rows: the first is cut at 426 and 853, the
    // second holds 5 - 3 = 2 fields and is cut at 640. A right edge is computed just as the next
    // left one, so rounding leaves no gaps.
    const int row = i / columns, column = i % columns, inRow = std::min(count - columns * row, columns);
    cells.push_back({width * column / inRow, height * row / rows, width * (column + 1) / inRow,
                     height * (row + 1) / rows});
  }
  return cells;
}

void ClearMatrix(Frame& canvas) {
  constexpr uint8_t kGround[4] = {kMatrixGround.red, kMatrixGround.green, kMatrixGround.blue, 255};
  auto& pixels = canvas.pixels;
  if (pixels.size() < sizeof(kGround)) return;
  std::copy(std::begin(kGround), std::end(kGround), pixels.begin());
  // What is filled already is copied behind itself, 4 bytes, then 8, then 16; the last copy is cut
  // to what is left.
  for (size_t done = sizeof(kGround); done < pixels.size(); done *= 2)
    std::copy_n(pixels.begin(), std::min(done, pixels.size() - done),
                pixels.begin() + static_cast<ptrdiff_t>(done));
}

namespace {

constexpr int kSteps = 4;  // that a column of pixels is looked at in
constexpr int kWhole = 256;

void Blend(uint8_t* pixel, MatrixColour colour, int share) {
  const auto blend = [share](uint8_t& value, int wanted) {
    value = static_cast<uint8_t>(value + (wanted - value) * share / kWhole);
  };
  blend(pixel[0], colour.red);
  blend(pixel[1], colour.green);
  blend(pixel[2], colour.blue);
}

// The same for neighbours, many at once.
template <size_t N>
void BlendStrip(uint8_t* pixels, MatrixColour colour, const std::array<float, N>& cover) {
  std::array<int, N> shares;
  for (size_t i = 0; i < N; ++i) shares[i] = static_cast<int>(cover[i] + 0.5f);
  std::array<uint32_t, N> all;
  std::memcpy(all.data(), pixels, sizeof(all));
  const uint32_t outer = colour.red | uint32_t{colour.blue} << 16, inner = colour.green | 255u << 16;
  for (size_t i = 0; i < N; ++i) {
    // Two values of 8 bits at a time, each with room for its product.
    constexpr uint32_t kPair = 0x00FF00FF;
    // Both weights add up to 256, so a sum is at most 255 * 256 = 65280 and doesn't spill into the
    // value above it. Alpha is blended towards 255 and so stays 255 on an opaque canvas.
    const uint32_t share = shares[i], rest = kWhole - share;
    const uint32_t redBlue = (all[i] & kPair) * rest + outer * share;
    const uint32_t greenAlpha = (all[i] >> 8 & kPair) * rest + inner * share;
    all[i] = (redBlue >> 8 & kPair) | (greenAlpha & ~kPair);
  }
  std::memcpy(pixels, all.data(), sizeof(all));
}

void DrawCentre(Frame& canvas, const MatrixCell& cell, float lineWidth) {
  const float middle = 0.5f * static_cast<float>(cell.y0 + cell.y1);
  const float top = middle - 0.5f * lineWidth, bottom = middle + 0.5f * lineWidth;
  for (int y = std::max(cell.y0, static_cast<int>(top)); y < cell.y1 && static_cast<float>(y) < bottom; ++y) {
    const float row = static_cast<float>(y), covered = std::min(bottom, row + 1) - std::max(top, row);
    uint8_t* pixel = &canvas.pixels[(size_t(y) * canvas.width + cell.x0) * 4];
    for (int x = cell.x0; x < cell.x1; ++x, pixel += 4) {
      Blend(pixel, kMatrixCentre, static_cast<int>(covered * kWhole));
    }
  }
}

}  // namespace

// Where the line is highest and lowest in each step. It goes from column to column of the wave, and in each
// of these from the lowest to the highest value.
void TracePainter::FindSpans(const VideoSynthWaveformBuffer::Snapshot& wave, int width, int height) {
  constexpr int kColumns = VideoSynthWaveformBuffer::kColumns;
  const int steps = width * kSteps;
  const double columnsPerStep = static_cast<double>(kColumns - 1) / steps;
  const auto at = [&](float value) {
    return static_cast<float>(height) * (0.5f - 0.45f * std::clamp(value, -1.f, 1.f));
  };
  // Between two columns the line joins the middles of their values.
  const auto between = [&](double place) {
    const int k = std::min(static_cast<int>(place), kColumns - 2);
    const auto middle = [&](int i) { return 0.5f * (wave.columns[i].min + wave.columns[i].max); };
    return at(middle(k) + (middle(k + 1) - middle(k)) * static_cast<float>(place - k));
  };
  mSpans.resize(steps);
  float last = between(0);
  for (int i = 0; i < steps; ++i) {
    const double from = i * columnsPerStep, to = from + columnsPerStep;
    const float next = between(to);
    // A step begins at the height where the one before ended, so the line has no gaps even where
    // no column of the wave falls into a step.
    Span span{std::min(last, next), std::max(last, next)};
    for (int k = static_cast<int>(std::ceil(from)); k < kColumns && k < to; ++k) {
      span.top = std::min(span.top, at(wave.columns[k].max));
      span.bottom = std::max(span.bottom, at(wave.columns[k].min));
    }
    mSpans[i] = span;
    last = next;
  }
}

// A round pen is led along the line.
void TracePainter::Widen(float lineWidth) {
  const float radius = 0.5f * lineWidth;
  const int count = static_cast<int>(mSpans.size()), reach = static_cast<int>(radius * kSteps);
  // Spans are read from mSpans and grown in mWide; growing them in place would pass the width of
  // one step on to the next.
  mWide = mSpans;
  for (int d = -reach; d <= reach; ++d) {
    const float aside = static_cast<float>(d) / kSteps;
    // For a width of 1.5 the reach is 3 steps: the pen adds 0.75 above and below at d = 0, and
    // nothing at d = 3.
    const float pen = std::sqrt(std::max(0.f, radius * radius - aside * aside));
    for (int i = std::max(0, -d); i < std::min(count, count - d); ++i) {
      mWide[i].top = std::min(mWide[i].top, mSpans[i + d].top - pen);
      mWide[i].bottom = std::max(mWide[i].bottom, mSpans[i + d].bottom + pen);
    }
  }
}

void TracePainter::Draw(Frame& canvas, const MatrixCell& cell, const VideoSynthWaveformBuffer::Snapshot& wave,
                        MatrixColour colour, float lineWidth) {
  const int width = cell.x1 - cell.x0, height = cell.y1 - cell.y0;
  if (width < 2 || height < 2) return;
  DrawCentre(canvas, cell, lineWidth);
  FindSpans(wave, width, height);
  Widen(lineWidth);
  // Strip by strip, each from the top down: as pixels lie in memory.
  for (int x = 0; x < width; x += kStrip) DrawStrip(canvas, cell, x, colour);
}

void TracePainter::DrawStrip(Frame& canvas, const MatrixCell& cell, int left, MatrixColour colour) {
  const int height = cell.y1 - cell.y0, columns = std::min(cell.x1 - cell.x0 - left, kStrip);
  mCover.resize(static_cast<size_t>(height) + 2);
  // What covers a row from `y` on counts from there in full, and in the first row in part.
  int first = height, last = 0;
  const auto add = [&](int column, float y, float amount) {
    y = std::clamp(y, 0.f, static_cast<float>(height));
    const int row = static_cast<int>(y);
    // An edge at 10.25 with an amount of 64 adds 48 to row 10 and 16 to row 11: summed up, that is
    // three quarters in row 10 and all of it below.
    const float part = amount * (y - static_cast<float>(row));
    mCover[row][column] += amount - part;
    mCover[row + 1][column] += part;
    first = std::min(first, row);
    last = std::max(last, row + 1);
  };
  for (int i = 0; i < columns * kSteps; ++i) {
    const Span& span = mWide[static_cast<size_t>(left) * kSteps + i];
    add(i / kSteps, span.top, static_cast<float>(kWhole) / kSteps);
    add(i / kSteps, span.bottom, -static_cast<float>(kWhole) / kSteps);
  }
  Covers cover{};
  for (int y = first; y <= last; ++y) {
    for (int i = 0; i < kStrip; ++i) cover[i] += mCover[y][i];
    // Also for rows below the cell, or their leftovers would show in the next strip.
    mCover[y] = {};
    if (y >= height) continue;
    uint8_t* pixels = &canvas.pixels[(size_t(cell.y0 + y) * canvas.width + cell.x0 + left) * 4];
    if (columns == kStrip) {
      BlendStrip(pixels, colour, cover);
    } else {
      for (int i = 0; i < columns; ++i) Blend(pixels + 4 * i, colour, static_cast<int>(cover[i] + 0.5f));
    }
  }
}
