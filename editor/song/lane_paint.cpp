/*
 * Paints the lanes in two passes. PaintLane draws what rests: header, grid, curve, points and the
 * delete button. PaintLaneValue draws what follows the song or the hand: the value at the
 * transport position, its dot on the curve and the label of a held point or handle. Both take
 * their geometry from LanePlaces, which the presses use too, so what is seen and what can be hit
 * stay together. Whether a lane is focused is told by comparing its address with the desk's lane.
 */
#include "editor/song/lane_paint.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "controls/text.h"
#include "editor/song/song_colors.h"
#include "editor/song/song_paint.h"
#include "support/text.h"

namespace editor {

using namespace song;
using namespace velmora_seq;
using controls::DrawFittedText;

namespace {

constexpr IColor kLaneHeader{255, 14, 18, 28}, kLaneBody{255, 10, 13, 20}, kMiddle{255, 25, 32, 45};
constexpr IColor kCursor{170, 255, 185, 70};
constexpr float kApart = 6;  // units between points that are drawn

void PaintButton(IGraphics& g, const IRECT& box, const std::string& text, bool isOn, float unit) {
  g.FillRoundRect(isOn ? song::kOn : song::kFace, box, 3 * unit);
  g.DrawRoundRect(isOn ? kOnLine : kFaceLine, box, 3 * unit);
  DrawFittedText(g, {12 * unit, isOn ? COLOR_WHITE : song::kText, kBoldFont}, text, box.Inset(4 * unit, 0));
}

std::string ShapeName(const AutomationPoint& point) {
  // Asked before the shape, so a point that leads straight reads LINEAR whatever shape it holds.
  // What is neither power nor Bezier after that falls through to INSTANT.
  if (point.LeadsStraight()) return "LINEAR";
  return point.shape == kShapePower ? "POWER" : point.shape == kShapeBezier ? "BEZIER" : "INSTANT";
}

std::string ShapeLabel(const LaneDesk& desk, const AutomationEnvelope& lane) {
  std::string shape;
  // The choice belongs to the focused lane, so another lane gets an empty one and reads plain
  // "CURVE". Two chosen POWER points give "CURVE: POWER", a POWER and a LINEAR one "CURVE: MIXED".
  // Indices past the last point are passed over, as the choice is kept apart from the points.
  for (const int i : &lane == desk.Lane() ? desk.Chosen() : PointChoice()) {
    if (i >= std::ssize(lane.points)) continue;
    const std::string its = ShapeName(lane.points[i]);
    if (!shape.empty() && shape != its) return "CURVE: MIXED";
    shape = its;
  }
  return shape.empty() ? "CURVE" : "CURVE: " + shape;
}

void PaintHeader(IGraphics& g, const LanePlaces& p, const LaneDesk& desk, const AutomationEnvelope* lane) {
  g.FillRect(kLaneHeader, p.header);
  g.FillRect(kLine, p.header.FromBottom(1));
  const float u = p.unit;
  PaintButton(g, p.Of(LaneButton::kAdd), "+", false, u);
  if (!lane) {
    DrawFittedText(g, {13 * u, kQuiet, kRegularFont, EAlign::Near}, "No envelopes",
                   p.Of(LaneButton::kTarget));
    return;
  }
  const bool isFocused = lane == desk.Lane();
  PaintButton(g, p.Of(LaneButton::kTarget), lane->name, isFocused, u);
  PaintButton(g, p.Of(LaneButton::kRemove), "\u00D7", false, u);
  std::string shape = ShapeLabel(desk, *lane);
  const IRECT& button = p.Of(LaneButton::kShape);
  // "CURVE: BEZIER" shrinks to "BEZIER" when it is wider than the button less the 4 units that
  // PaintButton leaves on either side. A plain "CURVE" has no prefix to lose.
  const size_t prefix = shape.find(": ");  // goes where there is no room for it
  if (prefix != std::string::npos &&
      g.TextWidth({12 * u, COLOR_WHITE, kBoldFont}, shape) > button.W() - 8 * u)
    shape.erase(0, prefix + 2);
  PaintButton(g, button, shape, isFocused && !desk.Chosen().empty(), u);
  PaintButton(g, p.Of(LaneButton::kDraw), "DRAW", isFocused && desk.Draws(), u);
}

void PaintCurve(IGraphics& g, const LanePlaces& p, const TimeAxis& time, const AutomationEnvelope& lane,
                IColor color) {
  // The range reaches one point beyond the view on either side, where there is one, so the lines
  // run on to the edges. It is empty for a lane without points, which must stop here before the
  // first and last are read.
  const auto [first, end] = LanePlaces::Seen(time, lane);
  if (end <= first) return;
  const AutomationPoint &from = lane.points[first], &last = lane.points[end - 1];
  // Before the first point the line runs flat from the beginning of the song, and after the last
  // one flat to its end. If more points lie outside the range, that flat run falls outside the
  // view and the clip of PaintLane hides it.
  g.PathMoveTo(std::min(time.XOf(0), time.XOf(from.beat)), p.YOf(from.value));
  g.PathLineTo(time.XOf(from.beat), p.YOf(from.value));
  for (int i = first; i + 1 < end; ++i) {
    const AutomationPoint &a = lane.points[i], &b = lane.points[i + 1];
    const float left = time.XOf(a.beat), right = time.XOf(b.beat);
    // An instant segment holds its value up to the next point; the line after the loop then makes
    // the upright step.
    if (a.shape == kShapeInstant) g.PathLineTo(right, p.YOf(a.value));
    const bool isBent = !a.LeadsStraight() && a.shape != kShapeInstant;
    // About one step for 4 units: a bent segment 100 units wide gets 25 at a unit of 1, and one of
    // 1000 stops at 64. A straight segment has one step, so the loop adds nothing and the closing
    // line alone draws it.
    const int steps = isBent ? std::clamp(static_cast<int>((right - left) / (4 * p.unit)), 1, 64) : 1;
    for (int j = 1; j < steps; ++j) {
      const float t = static_cast<float>(j) / static_cast<float>(steps);
      g.PathLineTo(left + t * (right - left), p.YOf(a.value + (b.value - a.value) * a.Interpolate(t)));
    }
    g.PathLineTo(right, p.YOf(b.value));
  }
  g.PathLineTo(std::max(time.XOf(time.Length()), time.XOf(last.beat)), p.YOf(last.value));
  g.PathStroke(color, 2.2f);
}

void PaintPoints(IGraphics& g, const LanePlaces& p, const TimeAxis& time, const LaneDesk& desk,
                 const AutomationEnvelope& lane, IColor color) {
  const bool isFocused = &lane == desk.Lane();
  const auto [first, end] = LanePlaces::Seen(time, lane);
  // Handles come before the points, so a point that overlaps one stays visible. Lanes without the
  // focus show none, just as SpotAt finds none there.
  for (int i = first; isFocused && i < end; ++i) {
    const IRECT handle = p.Handle(time, lane, i);
    if (handle.Empty()) continue;
    const bool isBent = std::fabs(lane.points[i].curve) > 0.01f;
    g.FillRoundRect(isBent ? IColor{255, 45, 65, 95} : IColor{255, 26, 32, 46}, handle, 3);
    g.DrawRoundRect(isBent ? IColor{255, 120, 190, 255} : IColor{255, 70, 85, 115}, handle, 3);
    g.DrawText({11 * p.unit, COLOR_WHITE, kBoldFont}, "~", handle);
  }
  float x = -100, y = -100;
  for (int i = first; i < end; ++i) {
    const bool isChosen = isFocused && desk.Chosen().contains(i);
    const float px = time.XOf(lane.points[i].beat), py = p.YOf(lane.points[i].value);
    // Measured from the last point drawn, not from the last one passed over. With points 4 units
    // apart on a level line, the first and third are drawn and the second is left out. Chosen
    // points are drawn however close they are.
    if (!isChosen && std::hypot(px - x, py - y) < kApart * p.unit) continue;  // one lies on the other
    std::tie(x, y) = std::pair(px, py);
    const float radius = (isFocused ? 5.5f : 4) * p.unit;
    g.FillCircle(isChosen ? COLOR_WHITE : kLaneBody, px, py, radius + 1.5f);
    g.FillCircle(isChosen ? look::Darker(color, 0.2f) : color, px, py, isChosen ? radius : radius - 1);
  }
}

void PaintZero(IGraphics& g, const LanePlaces& p, float zero) {
  const float y = p.YOf(zero);
  g.DrawLine({180, 110, 140, 170}, p.body.L, y, p.body.R, y, 1.2f);
  g.DrawText({10 * p.unit, kText, kRegularFont}, "0",
             IRECT::Sized(p.body.L + 3 * p.unit, y - 14 * p.unit, 12 * p.unit, 14 * p.unit));
}

// What is in the hand tells its value, above it or where there is room.
void PaintHeldValue(IGraphics& g, const LanePlaces& p, const TimeAxis& time, const LaneDesk& desk,
                    const AutomationEnvelope& lane) {
  const auto [i, isBent] = desk.InHand();
  // Nothing is in the hand, or the index no longer fits the lane.
  if (i < 0 || i >= std::ssize(lane.points)) return;
  const AutomationPoint& point = lane.points[i];
  const IRECT handle = isBent ? p.Handle(time, lane, i) : IRECT{};
  if (isBent && handle.Empty()) return;
  const float x = isBent ? handle.MidX() : time.XOf(point.beat),
              y = isBent ? handle.MidY() : p.YOf(point.value);
  const std::string text = isBent ? (point.curve > 0 ? "CRV: +" : "CRV: ") + FixedText(point.curve, 2)
                                  : desk.Services().TextOf(lane.target, point.value);
  const float u = p.unit, width = 92 * u, height = 20 * u, gap = 12 * u;
  // Clamp needs its upper bound at or above the lower one. In a body from 100 to 180 at a unit of
  // 1, the upper would be 86, so it is raised to 102 and the box sticks out on the right instead.
  const float left = std::clamp(x - width / 2, p.body.L + 2, std::max(p.body.R - width - 2, p.body.L + 2));
  // Above the point takes 32 units, the gap of 12 and the height of 20. Closer than that to the
  // top, the box goes below.
  const bool hasRoom = y - gap - height >= p.body.T;
  const IRECT box = IRECT::Sized(left, hasRoom ? y - gap - height : y + gap, width, height);
  g.FillRoundRect({245, 15, 20, 30}, box, 3 * u);
  g.DrawRoundRect(kOnLine, box, 3 * u);
  DrawFittedText(g, {12.5f * u, COLOR_WHITE, kMediumFont}, text, box.Inset(4 * u, 0));
}

}  // namespace

void PaintLane(IGraphics& g, const SongTools& tools, const LaneDesk& desk, const RowPlace& row, int number) {
  const LanePlaces p(tools.places, row, number);
  const TimeAxis& time = tools.model.view.time;
  const AutomationEnvelope* lane = desk.Find({row.row, number});
  const IColor color = ColorOfRow(tools.model, row.row);
  PaintHeader(g, p, desk, lane);
  // From here on drawing is held inside the body, since the curve and its points can reach past
  // the view. The call without an area at the end lifts this again.
  g.PathClipRegion(p.body);
  g.FillRect(kLaneBody, p.body);
  const BeatGrid grid = tools.model.Grid();
  for (double beat = std::ceil(time.Start() / grid.lines) * grid.lines; beat <= time.Length();
       beat += grid.lines) {
    if (time.XOf(beat) > p.body.R) break;
    g.DrawLine(grid.IsBar(beat) ? kLine : kMiddle, time.XOf(beat), p.body.T, time.XOf(beat), p.body.B);
  }
  g.DrawLine(kMiddle, p.body.L, p.YOf(0.5f), p.body.R, p.YOf(0.5f));
  if (lane) {
    if (const auto zero = desk.Services().ZeroOf(lane->target)) PaintZero(g, p, *zero);
    const IColor line = lane->bypass ? look::Mix(kLaneBody, color, 0.4f) : color;
    PaintCurve(g, p, time, *lane, line);
    PaintPoints(g, p, time, desk, *lane, line);
    if (lane == desk.Lane()) {
      const float x = time.XOf(desk.Cursor());
      g.DrawLine(kCursor, x, p.body.T, x, p.body.B);
      // Painted after the points and under the same condition that LanePart tests for a press, so
      // the button can be hit when it shows.
      if (!desk.ChosenInView().empty()) {
        const IRECT remove = p.DeleteButton(time, *lane);
        g.FillRoundRect(kRed, remove, 3 * p.unit);
        g.DrawRoundRect(kRedLine, remove, 3 * p.unit);
        DrawFittedText(g, {12 * p.unit, COLOR_WHITE, kBoldFont}, "DELETE", remove.Inset(4 * p.unit, 0));
      }
    }
  }
  g.FillRect(kLine, p.body.FromBottom(1));
  g.PathClipRegion();
}

void PaintLaneValue(IGraphics& g, const SongTools& tools, const LaneDesk& desk, const RowPlace& row,
                    int number) {
  const LanePlaces p(tools.places, row, number);
  const AutomationEnvelope* lane = desk.Find({row.row, number});
  if (!lane || lane->points.empty()) return;
  const IRECT& rows = tools.places.rows;
  const double position = tools.transport.Position();
  const float value = lane->Evaluate(static_cast<float>(position), tools.model.Song().length), u = p.unit;
  // Cut to the rows as well, so that a lane scrolled partly out of them does not paint its value
  // over the surroundings. The dot needs a second clip, as it lies in the body and not in the
  // header.
  g.PathClipRegion(p.header.Intersection(rows));
  const IRECT text{p.header.L + 8 * u, p.header.T + 25 * u, p.header.R - 8 * u, p.header.T + 46 * u};
  DrawFittedText(g, {11.5f * u, {255, 150, 180, 215}}, desk.Services().TextOf(lane->target, value), text);
  g.PathClipRegion(p.body.Intersection(rows));
  g.FillCircle(kPlayhead, tools.model.view.time.XOf(position), p.YOf(value), 4 * u);
  if (lane == desk.Lane()) PaintHeldValue(g, p, tools.model.view.time, desk, *lane);
  g.PathClipRegion();
}

}  // namespace editor
