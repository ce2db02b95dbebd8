/*
 * Lays an envelope out in a rectangle and draws it. The constructor of EnvelopeCurve shares out
 * the width among the stages and collects the points from left to right. DrawAdsrCurve then uses
 * the same stage ends for the vertical lines, the lit area and the handles, so these always agree
 * with the curve.
 */
#include "blocks/waves/envelope_curve.h"

#include <algorithm>
#include <cmath>

#include "framework/plugin/param.h"

namespace blocks {
namespace {

constexpr float kLeastPlot = 10;

// From 1 to 0, with the bend of a capacitor that runs empty.
float Fall(float at) {
  // An exponential never reaches 0, so what is left at the end is taken off and the rest stretched
  // to give exactly 1 at 0 and 0 at 1. Halfway down it is already at about 0.12.
  const float end = std::exp(-4.f);
  return (std::exp(-4 * at) - end) / (1 - end);
}

double Width(double time, double least) {
  // The power flattens the differences: a time 100 times as long gets only about 8 times the
  // width. `least` keeps a time of 0 from vanishing.
  return std::pow(std::max(time, least), 0.45);
}

}  // namespace

EnvelopeCurve::EnvelopeCurve(const Envelope& envelope, const IRECT& plot) {
  const float sustainWidth = std::clamp(0.16f * plot.W(), 14.f, 28.f);
  // Attack, decay and release are each sure of 3 units, 9 in all, and share `free` by their
  // widths. A plot 200 wide gives the sustain 28, leaving 172, of which 163 are free; three equal
  // widths then come to about 57.3 each. The release isn't computed, it takes what remains up to
  // the right edge.
  const float rest = std::max(plot.W() - sustainWidth, 10.f), free = rest - 9;
  float attack = rest / 3, decay = attack;
  if (free > 0) {
    const double a = Width(envelope.attack, 0.001), d = Width(envelope.decay, 0.1),
                 r = Width(envelope.release, 0.1), total = a + d + r;
    attack = free * static_cast<float>(a / total) + 3;
    decay = free * static_cast<float>(d / total) + 3;
  }
  attackEnd = plot.L + attack;
  decayEnd = attackEnd + decay;
  sustainEnd = decayEnd + sustainWidth;
  const auto sustain = static_cast<float>(std::clamp(envelope.sustain, 0.0, 1.0));
  level = plot.B - sustain * plot.H();

  points = {{plot.L, plot.B}, {attackEnd, plot.T}};
  const auto fall = [&](float from, float to, float high, float low) {
    // About one step per unit of width, but at least 8 so that a short stage still looks bent, and
    // at most 64.
    const int steps = std::clamp(static_cast<int>(to - from), 8, 64);
    // Starts at 1 because the point at `from` is already in the list.
    for (int i = 1; i <= steps; ++i) {
      const float at = static_cast<float>(i) / static_cast<float>(steps);
      points.push_back({from + at * (to - from), low + (high - low) * Fall(at)});
    }
  };
  fall(attackEnd, decayEnd, plot.T, level);
  points.push_back({sustainEnd, level});
  fall(sustainEnd, plot.R, level, plot.B);
}

std::string StageText(Envelope::Stage stage, double value) {
  using iplug::FormatFixed;
  // Indexed by Stage, so the order has to match the enum.
  constexpr const char* kNames[] = {"", "A: ", "D: ", "S: ", "R: "};
  if (stage == Envelope::kNone) return {};
  if (stage == Envelope::kSustain) return kNames[stage] + FormatFixed(value, 0) + "%";
  // 250 reads "250.0 ms" and 1500 reads "1.50 s".
  return kNames[stage] + (value < 1000 ? FormatFixed(value, 1) + " ms" : FormatFixed(value / 1000, 2) + " s");
}

void DrawAdsrCurve(Painter& g, const IRECT& box, const Envelope& envelope, std::string_view title,
                   Envelope::Stage lit, double value, IColor color) {
  const IRECT texts{box.L + 7, box.T + 2, box.R - 7, box.T + 17};
  g.DrawText({11, look::Lighter(color, 0.3f), kBoldFont, EAlign::Near}, title, texts);
  g.DrawText({11, look::kText, kBoldFont, EAlign::Far}, StageText(lit, value), texts);
  const IRECT plot{box.L + 8, box.T + 20, box.R - 8, box.B - 8};
  // The texts are drawn before this, so a box too small for the curve still shows title and value.
  if (plot.W() < kLeastPlot || plot.H() < kLeastPlot) return;

  const EnvelopeCurve curve(envelope, plot);
  const auto across = [&](float y, int alpha) {
    g.DrawLine(COLOR_WHITE.WithAlpha(alpha), plot.L, y, plot.R, y);
  };
  across(plot.B, 35);
  across(plot.T, 20);
  across(plot.MidY(), 15);
  for (const float x : {curve.attackEnd, curve.decayEnd, curve.sustainEnd})
    g.DrawLine(COLOR_WHITE.WithAlpha(18), x, plot.T, x, plot.B);

  // Stage n lies between ends[n - 1] and ends[n]: the decay, 2, runs from attackEnd to decayEnd.
  // kNone would reach before the array, hence the check below.
  const float ends[] = {plot.L, curve.attackEnd, curve.decayEnd, curve.sustainEnd, plot.R};
  if (lit != Envelope::kNone) {
    const float from = ends[lit - 1], to = ends[lit];
    g.PathClear();
    g.PathMoveTo(from, plot.B);
    for (const CurvePoint& point : curve.points) {
      if (point.x >= from && point.x <= to) g.PathLineTo(point.x, point.y);
    }
    g.PathLineTo(to, plot.B);
    g.PathClose();
    g.PathFill(COLOR_WHITE.WithAlpha(35));
  }
  DrawCurve(g, curve.points, plot, plot.B, color);

  // A handle between two stages can light up for either. The sustain lights both of its ends,
  // since its knob moves them together.
  const struct {
    float x, y;
    bool lit;
  } handles[] = {{curve.attackEnd, plot.T, lit == Envelope::kAttack},
                 {curve.decayEnd, curve.level, lit == Envelope::kDecay || lit == Envelope::kSustain},
                 {curve.sustainEnd, curve.level, lit == Envelope::kSustain || lit == Envelope::kRelease},
                 {plot.R, plot.B, lit == Envelope::kRelease}};
  if (lit == Envelope::kSustain)
    g.DrawLine(COLOR_WHITE, curve.decayEnd, curve.level, curve.sustainEnd, curve.level, 2.5f);
  for (const auto& handle : handles) {
    g.FillCircle(handle.lit ? COLOR_WHITE : look::Lighter(color, 0.25f), handle.x, handle.y,
                 handle.lit ? 3.5f : 2.25f);
    if (handle.lit) g.DrawCircle(color, handle.x, handle.y, 5.5f, 1.2f);
  }
}

}  // namespace blocks
