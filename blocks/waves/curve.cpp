/*
 * Turns lists of points into filled and stroked paths. DrawCurve first thins its points, fills
 * down to the ground and then strokes the line twice, wide and faint below, thin and light on top.
 * DrawBody fills the area between two lines with the points as they are.
 */
#include "blocks/waves/curve.h"

#include <algorithm>

namespace blocks {
namespace {

constexpr float kLine = 1.75f, kGlow = 5;
constexpr int kGlowAlpha = 38, kStrongFill = 130, kWeakFill = 14;

// The same curve to the eye with far fewer points, since each one costs the stroke a joint. From left to
// right.
Curve Simplified(const Curve& curve, float tolerance) {
  // Needs at least one point, which DrawCurve makes sure of.
  Curve kept{curve.front()};
  float least = -1e9f, most = 1e9f;  // slopes from the last one kept that pass all points since
  for (size_t i = 1; i < curve.size(); ++i) {
    const auto slope = [&](float off) {
      return (curve[i].y + off - kept.back().y) / std::max(curve[i].x - kept.back().x, 1e-6f);
    };
    // With a tolerance of 0.1 and (0, 0) kept, (1, 0) allows slopes of ±0.1 and (2, 0) narrows
    // them to ±0.05. A point at (3, 0.3) needs 0.1, so (2, 0) is kept and the search starts again
    // from there.
    if (slope(0) < least || slope(0) > most) {
      kept.push_back(curve[i - 1]);
      least = -1e9f;
      most = 1e9f;
    }
    least = std::max(least, slope(-tolerance));
    most = std::min(most, slope(tolerance));
  }
  kept.push_back(curve.back());
  return kept;
}

void Trace(Painter& g, const Curve& curve) {
  for (const CurvePoint& point : curve) g.PathLineTo(point.x, point.y);
}

}  // namespace

void DrawCurve(Painter& g, const Curve& points, const IRECT& area, float ground, IColor color) {
  if (points.size() < 2) return;
  // The tolerance shrinks as the scale grows, so that corners don't show when enlarged.
  const Curve curve = Simplified(points, 0.1f / g.Scale());
  const IColor strong = color.WithAlpha(kStrongFill), weak = color.WithAlpha(kWeakFill);
  g.PathClear();
  g.PathMoveTo(curve.front().x, ground);
  Trace(g, curve);
  g.PathLineTo(curve.back().x, ground);
  g.PathClose();
  g.PathFill(
      Gradient::Vertical(area.T, area.B, {{0, strong}, {(ground - area.T) / area.H(), weak}, {1, strong}}));
  // Traced again without the two corners on the ground, or the strokes would run along the ground
  // and up the sides too.
  Trace(g, curve);
  g.PathStroke(color.WithAlpha(kGlowAlpha), kGlow, EJoin::Round, true);
  g.PathStroke(look::Lighter(color, 0.25f), kLine, EJoin::Round);
}

void DrawBody(Painter& g, const Curve& top, const Curve& bottom, const IRECT& area, IColor color) {
  if (top.size() < 2 || bottom.empty()) return;
  const IColor edge = look::Lighter(color, 0.35f);
  g.PathClear();
  Trace(g, top);
  // Backwards, so that the outline runs round the body instead of crossing itself.
  for (auto point = bottom.rbegin(); point != bottom.rend(); ++point) g.PathLineTo(point->x, point->y);
  g.PathClose();
  g.PathFill(
      Gradient::Vertical(area.T, area.B, {{0.1f, edge}, {0.5f, look::Darker(color, 0.2f)}, {0.9f, edge}}),
      EFillRule::NonZero, true);
  g.PathStroke(color.WithAlpha(kGlowAlpha), 1.5f, EJoin::Round);
}

}  // namespace blocks
