/*
 * Paints a block's wave or sample with its name, and the lines of the sounding notes in a control
 * of their own above it. In both controls IsDirty gathers the current state and compares it with
 * the kept one, and Paint then works from what was kept. The data of a drawn wave or a sample is
 * fetched again from the wave services while painting.
 */
#include "blocks/waves/wave_display.h"

#include <cmath>
#include <filesystem>

#include "blocks/layout/colors.h"
#include "blocks/waves/curve.h"
#include "blocks/waves/markers.h"
#include "blocks/waves/wave_picture.h"
#include "blocks/waves/wave_shape.h"
#include "controls/text.h"
#include "framework/graphics/faces.h"
#include "framework/graphics/utf8.h"
#include "instrument/numbers/block_params.h"

namespace blocks {
namespace {

using P = BlockParam;

constexpr float kSwing = 0.45f;
constexpr int kLongestName = 26;
constexpr IColor kMissing{255, 240, 120, 110};

void DrawMiddle(Painter& g, const IRECT& area) {
  g.DrawLine(COLOR_WHITE.WithAlpha(22), area.L, area.MidY(), area.R, area.MidY());
}

}  // namespace

WaveDisplay::WaveDisplay(Host& host, const WaveServices& waves, const IRECT& box, int block)
    : BlockControl(host, box, block), mWaves(waves) {
  SetIgnoreMouse(true);
  KeepPicture();
}

// Fields that the chosen wave doesn't use keep their defaults. So a change of the sample or its
// direction can't make the picture of another wave differ.
WaveDisplay::Shown WaveDisplay::Now() const {
  Shown now;
  now.wave = static_cast<int>(std::lround(ParamValue(P::kWaveform)));
  now.pulseWidth = ParamValue(P::kPulseWidth) / 100;
  now.dropping = Graphics()->mDragHovering;
  now.marks = MarksOf(mHost, *Delegate(), mBlock);
  if (static_cast<Wave>(now.wave) == Wave::kCustom)
    now.drawn = mWaves.DrawnPoints(mBlock, WaveServices::kOscillator);
  if (static_cast<Wave>(now.wave) != Wave::kSample) return now;
  const BlockSample& sample = mWaves.Sample(mBlock);
  now.reversed = ParamValue(P::kSampleReverse) >= 0.5;
  // The address serves for comparing only. PaintSample asks for the buffer itself.
  now.sample = sample.sampleBuffer.Newest().get();
  now.path = sample.samplePath;
  now.missing = sample.sampleMissing;
  return now;
}

bool WaveDisplay::IsDirty() {
  Update(mShown, Now());
  return Control::IsDirty();
}

void WaveDisplay::Paint(IGraphics& g, const IRECT& box) {
  DrawWell(g, box);
  const IRECT room = WaveRoom(box);
  // A file that hovers over the window hides everything else: this path returns before the wave
  // and the name.
  if (mShown.dropping) {
    g.FillRoundRect(look::kAccent.WithAlpha(40), box);
    g.DrawRoundRect(look::kAccent, box, look::kCorner, 2);
    return DrawFittedText(g, {13, look::kText, kMediumFont}, "Drop sample here", box.Inset(8));
  }
  if (static_cast<Wave>(mShown.wave) == Wave::kSample) {
    PaintSample(g, room);
  } else {
    PaintWave(g, room);
  }
  const IText text{11, look::kTextQuiet, kMediumFont, EAlign::Near};
  DrawFittedText(g, text, Name(), mShown.marks.NameRoom(box));
}

// That of a sample is its file's. Of a lost one the ending counts too.
std::string WaveDisplay::Name() const {
  const std::filesystem::path path(mShown.path);
  if (path.empty()) return ParamText(P::kWaveform);
  if (!mShown.missing) return GetTruncatedItemText(path.stem().string(), kLongestName);
  const std::string file = ValidText(path.filename().string());
  // Counts in characters, with room for the three dots. Of 30 characters the first 7 go, and 23
  // plus the dots make 26 again. With 26 characters `cut` is 3 and the name stays whole.
  const int cut = CountCharacters(file) - kLongestName + 3;
  return cut <= 3 ? file : "..." + file.substr(BytePosition(file, cut));
}

void WaveDisplay::PaintWave(IGraphics& g, const IRECT& area) const {
  const auto wave = static_cast<Wave>(mShown.wave);
  const CustomWaveform drawn =
      wave == Wave::kCustom ? mWaves.DrawnWave(mBlock, WaveServices::kOscillator) : CustomWaveform();
  // Two values for each unit of width, so 100 units get 200 points.
  const std::vector<float> shape = WaveShape(wave, mShown.pulseWidth, static_cast<int>(2 * area.W()), &drawn);
  Curve curve;
  for (size_t i = 0; i < shape.size(); ++i) {
    const float x = area.L + area.W() * static_cast<float>(i) / static_cast<float>(shape.size() - 1);
    // Screen coordinates grow downwards, hence the minus. A value of 1 ends 0.45 of the height
    // above the middle, which leaves a twentieth free at the edge.
    curve.push_back({x, area.MidY() - kSwing * area.H() * shape[i]});
  }
  DrawMiddle(g, area);
  DrawCurve(g, curve, area, area.MidY(), kSectionColors[0]);
}

void WaveDisplay::PaintSample(IGraphics& g, const IRECT& area) const {
  // This pointer keeps the buffer alive until painting is done, even if a newer one replaces it
  // meanwhile.
  const std::shared_ptr<const SampleBuffer> sample = mWaves.Sample(mBlock).sampleBuffer.Newest();
  const IText quiet{13, look::kTextQuiet};
  if (mShown.missing) return DrawFittedText(g, quiet.WithColor(kMissing), "Missing File", area);
  if (!sample) return DrawFittedText(g, quiet, "Drop file here", area);
  DrawMiddle(g, area);
  // The picture lets a full-scale sample fill its box, so a box of 0.9 of the height gives samples
  // the same swing as waves.
  const float swing = 2 * kSwing * area.H();
  WavePicture().DrawBent(g, sample, mShown.pulseWidth, mShown.reversed,
                         {area.L, area.MidY() - swing / 2, area.R, area.MidY() + swing / 2}, area,
                         kSectionColors[0]);
  // DrawBent leaves its clip set. Without this reset the name, which Paint draws next, would be
  // cut to it.
  g.PathClipRegion();
}

PlayLines::PlayLines(Host& host, const WaveServices& waves, const IRECT& box, int block)
    : BlockControl(host, box, block), mWaves(waves) {
  SetIgnoreMouse(true);
}

bool PlayLines::IsDirty() {
  const bool reversed = ParamValue(P::kSampleReverse) >= 0.5;
  const float pixels = WaveRoom(Box()).W() * Zoom() * Graphics()->GetBackingPixelScale();
  std::vector<int> lines;
  // Whole pixels are kept, so a note that moves by less than one leaves the list as it was. At 400
  // pixels a place of 0.25 becomes 100, or 300 when the sample is reversed.
  for (const float place : mWaves.PlayPlaces(mBlock))
    lines.push_back(static_cast<int>((reversed ? 1 - place : place) * pixels));
  Update(mLines, std::move(lines));
  return Control::IsDirty();
}

void PlayLines::Paint(IGraphics& g, const IRECT& box) {
  const IRECT room = WaveRoom(box);
  for (const int line : mLines) {
    // From pixels back to the units in which the painter draws.
    const float x = room.L + static_cast<float>(line) / g.Scale();
    g.DrawLine(COLOR_WHITE, x, room.T, x, room.B, 1.5f);
  }
}

}  // namespace blocks
