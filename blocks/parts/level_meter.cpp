/*
 * Draws a bar for each of two channels on a decibel scale. IsDirty() fetches the block's levels,
 * turns them into shares of the bar and keeps a share in mShown once it has moved enough to be
 * seen; Paint() draws from mShown and does not ask again.
 */
#include "blocks/parts/level_meter.h"

#include <cmath>

#include "framework/graphics/faces.h"

namespace blocks {
namespace {

constexpr float kLowest = -60, kHighest = 3;  // dB
// 0 dB lies at 60 / 63, about 0.952 of the bar.
constexpr float kZero = -kLowest / (kHighest - kLowest);
constexpr float kSmallestStep = 1.f / 400;  // nobody sees less

// Green while there is room, over yellow to red, and pale where it is too loud.
IColor ColorOf(float share) {
  // Shares, not decibels: 0.75 is -12.75 dB, and 0.94 is about -0.8 dB.
  constexpr float kLoud = 0.75f, kFull = 0.94f;
  constexpr IColor kGreen{255, 70, 190, 70}, kYellow{255, 230, 200, 50}, kRedEnd{255, 255, 90, 50};
  if (share < kLoud) return look::Mix(kGreen, kYellow, share / kLoud);
  if (share < kFull) return look::Mix(kYellow, kRedEnd, (share - kLoud) / (kFull - kLoud));
  return look::Mix(kRedEnd, COLOR_WHITE, (share - kFull) / (1 - kFull));
}

}  // namespace

LevelMeterControl::LevelMeterControl(Host& host, const BlockServices& blocks, const IRECT& box, int block)
    : Control(host, box), mBlocks(blocks), mBlock(block) {
  SetIgnoreMouse(true);
}

float LevelMeterControl::Share(float level) {
  // Anything below -120 dB is silence, which spares the logarithm a 0. Written with `!`, the test
  // stops NaN, too.
  if (!(level >= 1e-6f)) return 0;
  // A level of 0.5 is about -6 dB and gives 54 / 63, or 0.857.
  return std::clamp((20 * std::log10(level) - kLowest) / (kHighest - kLowest), 0.f, 1.f);
}

bool LevelMeterControl::IsDirty() {
  const std::array<float, 2> levels = mBlocks.Levels(mBlock);
  for (size_t c = 0; c < 2; ++c) {
    const float share = Share(levels[c]);
    // Compared with what is shown, so a slow drift adds up until it is drawn. Reaching or leaving
    // 0 counts however small the step, or a last sliver could stay lit.
    if (std::fabs(share - mShown[c]) < kSmallestStep && (share == 0) == (mShown[c] == 0)) continue;
    mShown[c] = share;
    SetDirty(false);
  }
  return Control::IsDirty();
}

void LevelMeterControl::Paint(IGraphics& g, const IRECT& box) {
  DrawWell(g, box, look::kStrip, look::kStripFrame, 3);
  const IRECT room = box.Inset(3);
  const float height = (room.H() - 2) / 2;
  for (int c = 0; c < 2; ++c) {
    const IRECT track = IRECT::Sized(room.L, room.T + static_cast<float>(c) * (height + 2), room.W(), height);
    const float share = mShown[static_cast<size_t>(c)];
    const IColor color = ColorOf(share);
    g.FillRect(COLOR_WHITE.WithAlpha(14), track);
    if (share > 0) g.FillRect({look::Lighter(color, 0.2f), color}, track.FromLeft(share * track.W()));
    const float zero = track.L + kZero * track.W();
    g.DrawLine(COLOR_WHITE.WithAlpha(90), zero, track.T, zero, track.B);
  }
}

}  // namespace blocks
