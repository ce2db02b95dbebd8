/*
 * Draws a curve in three layers: a fill between the curve and its ground line, then a wide faint
 * glow, then a thin lighter line on top.
 */
#include "editor/waves/curve.h"

namespace editor {
namespace {

constexpr float kLine = 1.75f, kGlow = 5;
constexpr int kGlowAlpha = 38, kStrongFill = 130, kWeakFill = 14;

void Trace(Painter& g, const Curve& curve) {
  for (const CurvePoint& point : curve) g.PathLineTo(point.x, point.y);
}

}  // namespace

void DrawCurve(Painter& g, const Curve& curve, const IRECT& area, float ground, IColor color) {
  // One point makes no line, and front() and back() need a curve that isn't empty.
  if (curve.size() < 2) return;
  const IColor strong = color.WithAlpha(kStrongFill), weak = color.WithAlpha(kWeakFill);
  g.PathClear();
  g.PathMoveTo(curve.front().x, ground);
  Trace(g, curve);
  g.PathLineTo(curve.back().x, ground);
  g.PathClose();
  // Weakest at the ground and strong at both edges: with T = 0, a height of 100 and the ground at
  // 50, the weak stop lies at 0.5.
  g.PathFill(
      Gradient::Vertical(area.T, area.B, {{0, strong}, {(ground - area.T) / area.H(), weak}, {1, strong}}));
  // Traced anew without the ground line, so that only the curve itself is stroked. The first
  // stroke keeps the path for the second.
  Trace(g, curve);
  g.PathStroke(color.WithAlpha(kGlowAlpha), kGlow, EJoin::Round, true);
  g.PathStroke(look::Lighter(color, 0.25f), kLine, EJoin::Round);
}

}  // namespace editor
