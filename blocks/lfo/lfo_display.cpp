/*
 * Draws the next two seconds or beats of an LFO as a curve, with a line that runs over it. In both
 * controls IsDirty gathers what the picture depends on and keeps it through Update, and Paint
 * draws by what was kept. They share Cycles, so curve and line have the same time scale.
 */
#include "blocks/lfo/lfo_display.h"

#include <algorithm>
#include <cmath>

#include "blocks/waves/curve.h"
#include "blocks/waves/lfo_shape.h"
#include "blocks/waves/sample_marks.h"
#include "controls/text.h"
#include "framework/graphics/faces.h"
#include "instrument/links/palette.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/lfo.h"
#include "support/dsp/sync_steps.h"

namespace blocks {
namespace {

using P = BlockParam;

constexpr double kWindow = 2;  // seconds or beats
constexpr double kMostCycles = 16;
constexpr float kSwing = 0.45f;

}  // namespace

LfoDisplay::LfoDisplay(const Services& services, const IRECT& box, int block, int lfo)
    : LfoView(services, box, block, lfo) {
  KeepPicture();
}

// A rate of 3 gives 2 * 3 = 6 cycles; a step of half a beat gives 2 / 0.5 = 4. A rate of 0.1 would
// give 0.2 and is raised to 0.75, so a slow wave still shows three quarters of a cycle.
double LfoView::Cycles() const {
  const double rate = Knob(P::kLfoRate);
  const double position =
      Delegate()->GetParam(mHost.NumberOf(mBlock, P::Lfo(mLfo, P::kLfoRate)))->GetNormalized();
  const double cycles = Knob(P::kLfoSync) >= 0.5 ? kWindow / SyncStepAt(position).beats : kWindow * rate;
  return std::clamp(cycles, 0.75, kMostCycles);
}

LfoDisplay::Shown LfoDisplay::Now() const {
  Shown now;
  now.wave = static_cast<int>(Knob(P::kLfoWave));
  now.cycles = Cycles();
  now.gain = Knob(P::kLfoGain) / 100;
  now.start = Start();
  now.holds = Holds();
  now.mirrored = mWaves.IsMirrored(mBlock, mLfo);
  // Only a custom wave needs its points here: they are compared to notice an edit, while Paint
  // fetches the wave itself.
  if (now.wave == LfoSettings::kCustom) now.drawn = mWaves.DrawnPoints(mBlock, mLfo);
  return now;
}

bool LfoDisplay::IsDirty() {
  Update(mShown, Now());
  return Control::IsDirty();
}

void LfoDisplay::Paint(IGraphics& g, const IRECT& box) {
  DrawWell(g, box);
  const IRECT room = WaveRoom(box);
  g.DrawLine(COLOR_WHITE.WithAlpha(22), room.L, room.MidY(), room.R, room.MidY());
  const CustomWaveform drawn =
      mShown.wave == LfoSettings::kCustom ? mWaves.DrawnWave(mBlock, mLfo) : CustomWaveform();
  Curve curve;
  const int count = static_cast<int>(2 * room.W());
  for (int i = 0; i <= count; ++i) {
    const double way = static_cast<double>(i) / count;
    // "Hold" runs through one cycle and rests at its end.
    const double at =
        mShown.start + (mShown.holds ? std::min(way * mShown.cycles, 0.9999) : way * mShown.cycles);
    const double value = mShown.gain * LfoShape(mShown.wave, at, mShown.mirrored, drawn);
    curve.push_back({room.L + room.W() * static_cast<float>(way),
                     room.MidY() - kSwing * room.H() * static_cast<float>(value)});
  }
  DrawCurve(g, curve, room, room.MidY(), UIConstants::kLfoColors[mLfo]);
  const IText text{11, look::kTextQuiet, kMediumFont, EAlign::Near};
  const SampleMarks marks{.begin = mShown.start};
  DrawFittedText(g, text, ParamText(P::Lfo(mLfo, P::kLfoWave)), marks.NameRoom(box));
}

// How much of the display it has run through, 0 to 1. What is faster than the display can show has no place.
double LfoPlayLine::Way() {
  const double phase = mWaves.LfoPhase(mBlock, mLfo), cycles = Cycles();
  if (phase < 0 || cycles >= kMostCycles) return -1;
  // The fraction counted from the start phase: 0.1 with a start of 0.25 gives -0.15 + 1 = 0.85.
  const double inCycle = phase - Start() - std::floor(phase - Start());
  // A fraction that fell back means that a new cycle has begun.
  if (inCycle < std::exchange(mPhase, inCycle)) ++mCycle;
  // At least 1, as 0.75 cycles would otherwise be cut to a division by zero.
  mCycle = Holds() ? 0 : mCycle % std::max(static_cast<int>(cycles), 1);
  return (mCycle + inCycle) / cycles;
}

// Places are rounded to whole pixels of the screen, so the line asks for no new picture until it
// has moved by one.
bool LfoPlayLine::IsDirty() {
  const IRECT room = WaveRoom(Box());
  const float pixels = Zoom() * Graphics()->GetBackingPixelScale();
  const double way = Way();
  const double value = mHost.LiveValue(LinkSource::Lfo(mBlock, mLfo), mHost.NumberOf(mBlock, P::kVolume));
  Place now;
  // With 0.75 cycles in sight the way can reach 0.9 / 0.75 = 1.2; then x stays -1 and no upright
  // line is drawn.
  if (way >= 0 && way <= 1)
    now.x = static_cast<int>(std::lround(way * static_cast<double>(room.W() * pixels)));
  now.y = static_cast<int>(
      std::lround(std::clamp(value, -1.0, 1.0) * static_cast<double>(kSwing * room.H() * pixels)));
  Update(mPlace, now);
  return Control::IsDirty();
}

void LfoPlayLine::Paint(IGraphics& g, const IRECT& box) {
  const IRECT room = WaveRoom(box);
  const float y = room.MidY() - static_cast<float>(mPlace.y) / g.Scale();
  if (mPlace.x >= 0) {
    const float x = room.L + static_cast<float>(mPlace.x) / g.Scale();
    g.DrawLine(COLOR_WHITE.WithAlpha(120), x, room.T, x, room.B);
    g.FillCircle(COLOR_WHITE, x, y, 3);
  } else if (mPlace.y != 0) {
    // Without a place in time, the level alone is shown across the whole width.
    g.DrawLine(COLOR_WHITE.WithAlpha(170), room.L, y, room.R, y, 1.5f);
  }
}

}  // namespace blocks
