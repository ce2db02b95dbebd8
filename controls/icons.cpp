/*
 * Draws small one-colour pictures from paths, lines, arcs and triangles, straight onto the
 * Painter. Measures are fractions of the box's shorter side, so a picture keeps its proportions as
 * the box grows. Nothing is kept between calls except the Painter's current path, which is cleared
 * before a new outline begins. Undo and redo are one drawing mirrored, and both keyboards come
 * from one routine with other numbers.
 */
#include "controls/icons.h"

#include <cmath>

namespace controls {
namespace {

constexpr float kTurn = 2 * 3.14159265f;

}  // namespace

void DrawGear(Painter& g, const IRECT& box, IColor color) {
  // Each tooth has 1/8 of a turn, 0.125. Its root takes 2 * 0.045 = 0.09 of that, which leaves a
  // valley of 0.035.
  constexpr int kTeeth = 8;
  constexpr float kRoot = 0.045f, kTip = 0.028f;  // half a tooth's width, as parts of a turn
  const float outer = 0.42f * std::min(box.W(), box.H());
  const auto corner = [&](float turn, float radius, bool first) {
    const float x = box.MidX() + radius * std::cos(turn * kTurn);
    const float y = box.MidY() + radius * std::sin(turn * kTurn);
    if (first) {
      g.PathMoveTo(x, y);
    } else {
      g.PathLineTo(x, y);
    }
  };
  g.PathClear();
  for (int tooth = 0; tooth < kTeeth; ++tooth) {
    // The quarter turn taken off puts the first tooth at the top: there the cosine is 0 and the
    // sine -1, and y grows downwards.
    const float turn = static_cast<float>(tooth) / kTeeth - 0.25f;
    corner(turn - kRoot, 0.74f * outer, tooth == 0);
    corner(turn - kTip, outer, false);
    corner(turn + kTip, outer, false);
    corner(turn + kRoot, 0.74f * outer, false);
  }
  g.PathClose();
  g.PathCircle(box.MidX(), box.MidY(), 0.32f * outer);
  // The circle is in the same path as the teeth, so the even-odd rule leaves it open as a hole.
  g.PathFill(color, EFillRule::EvenOdd);
}

void DrawWarningSign(Painter& g, const IRECT& box, IColor color) {
  const float x = box.MidX(), y = box.MidY(), size = 0.42f * std::min(box.W(), box.H());
  g.PathClear();
  g.PathMoveTo(x, y - 0.95f * size);
  g.PathLineTo(x + size, y + 0.8f * size);
  g.PathLineTo(x - size, y + 0.8f * size);
  g.PathClose();
  g.PathStroke(color, 0.19f * size, EJoin::Round);
  g.DrawLine(color, x, y - 0.3f * size, x, y + 0.22f * size, 0.22f * size, EEnds::Round);
  g.FillCircle(color, x, y + 0.52f * size, 0.14f * size);
}

void DrawSpectrum(Painter& g, const IRECT& box, IColor color) {
  constexpr float kHeights[] = {0.35f, 0.75f, 1, 0.6f, 0.4f};
  // The divisor is the number of heights, so both have to change together. A bar fills 0.7 of its
  // pitch, with 0.15 free on either side.
  const float side = 0.8f * std::min(box.W(), box.H()), pitch = side / 5;
  float x = box.MidX() - side / 2 + 0.15f * pitch;
  for (const float height : kHeights) {
    g.FillRoundRect(color,
                    IRECT::Sized(x, box.MidY() + side / 2 - height * side, 0.7f * pitch, height * side),
                    0.2f * pitch);
    x += pitch;
  }
}

// An arrow that bends back. `way` is -1 to the left, 1 to the right.
static void DrawBentArrow(Painter& g, const IRECT& box, IColor color, float way) {
  const float side = std::min(box.W(), box.H()), x = box.MidX(), y = box.MidY(), line = 0.1f * side;
  const float top = y - 0.16f * side, radius = 0.21f * side, head = 0.19f * side;
  const float bend = x - way * 0.12f * side, neck = x + way * 0.14f * side;
  g.DrawLine(color, bend, top, neck, top, line);
  g.DrawLine(color, bend, top + 2 * radius, x + way * 0.2f * side, top + 2 * radius, line, EEnds::Round);
  // The arc has to bulge away from the head and join the ends of both lines. Degrees run clockwise
  // from the top, so 0 to 180 is the right half and 180 to 360 the left.
  if (way < 0) {
    g.StrokeArc(color, bend, top + radius, radius, 0, 180, line);
  } else {
    g.StrokeArc(color, bend, top + radius, radius, 180, 360, line);
  }
  g.FillTriangle(color, neck + way * 0.27f * side, top, neck, top - head, neck, top + head);
}

void DrawUndo(Painter& g, const IRECT& box, IColor color) {
  DrawBentArrow(g, box, color, -1);
}

void DrawRedo(Painter& g, const IRECT& box, IColor color) {
  DrawBentArrow(g, box, color, 1);
}

void DrawUpArrow(Painter& g, const IRECT& box, IColor color) {
  const float x = box.MidX(), y = box.MidY(), size = 0.34f * std::min(box.W(), box.H());
  g.FillTriangle(color, x, y - 0.85f * size, x - size, y + 0.6f * size, x + size, y + 0.6f * size);
}

void DrawDownArrow(Painter& g, const IRECT& box, IColor color) {
  const float x = box.MidX(), y = box.MidY(), size = 0.34f * std::min(box.W(), box.H());
  g.FillTriangle(color, x, y + 0.85f * size, x - size, y - 0.6f * size, x + size, y - 0.6f * size);
}

void DrawTwoUpArrows(Painter& g, const IRECT& box, IColor color) {
  // Measured on the whole box, before the arrows shrink: in a square of 100 they stand 34 apart.
  const float shift = 0.17f * std::min(box.W(), box.H());
  const IRECT one = box.Inset(0.12f * box.W(), 0.12f * box.H());
  DrawUpArrow(g, one.Moved(0, -shift), color);
  DrawUpArrow(g, one.Moved(0, shift), color);
}

// White keys with black ones between them.
static void DrawPiano(Painter& g, const IRECT& box, IColor color, int keys, float height) {
  const float side = 0.92f * std::min(box.W(), box.H());
  const IRECT body = IRECT::Around(box.MidX(), box.MidY(), side, height * side);
  // With 4 keys the pitch is 0.25 of the side and 0.2 of that is 0.05, so the minimum of 0.07
  // counts. The upper part of an inner key is 0.48 of the pitch less the gap, which leaves no
  // width from 7 keys on.
  const float pitch = body.W() / static_cast<float>(keys), gap = std::max(0.07f * side, 0.2f * pitch);
  for (int key = 0; key < keys; ++key) {
    const float left = body.L + pitch * static_cast<float>(key);
    g.PathClear();
    g.PathRect({left + gap / 2, body.T + 0.55f * body.H(), left + pitch - gap / 2, body.B});
    // A black key is the room that two neighbours leave free, so the outermost keys keep their
    // outer edge straight.
    const float leftGap = key > 0 ? 0.26f * pitch : 0, rightGap = key < keys - 1 ? 0.26f * pitch : 0;
    g.PathRect(
        {left + gap / 2 + leftGap, body.T, left + pitch - gap / 2 - rightGap, body.T + 0.55f * body.H()});
    g.PathFill(color);
  }
}

void DrawKeys(Painter& g, const IRECT& box, IColor color) {
  DrawPiano(g, box, color, 4, 0.62f);
}

void DrawBigKeys(Painter& g, const IRECT& box, IColor color) {
  DrawPiano(g, box, color, 3, 0.92f);
}

void DrawKnobs(Painter& g, const IRECT& box, IColor color) {
  constexpr float kAngles[] = {-60, 10, 70};
  const float side = std::min(box.W(), box.H()), radius = 0.19f * side;
  const float xs[] = {-0.26f, 0.26f, 0}, ys[] = {-0.2f, -0.2f, 0.26f};
  for (int i = 0; i < 3; ++i) {
    const float x = box.MidX() + xs[i] * side, y = box.MidY() + ys[i] * side;
    const float turn = kAngles[i] / 360 * kTurn;
    g.DrawCircle(color, x, y, radius, 0.08f * side);
    // The angle counts clockwise from the top, hence the sine for x and minus the cosine for y:
    // -60 points up and to the left.
    g.DrawLine(color, x, y, x + std::sin(turn) * radius, y - std::cos(turn) * radius, 0.08f * side);
  }
}

void DrawRenew(Painter& g, const IRECT& box, IColor color, float turned) {
  const float x = box.MidX(), y = box.MidY(), side = std::min(box.W(), box.H()), radius = 0.32f * side;
  // Two arcs of 120 degrees, half a turn apart, leave gaps of 60 for the heads: unturned, they run
  // from 20 to 140 and from 200 to 320.
  for (const float start : {turned + 20, turned + 200}) {
    constexpr float kArc = 120;
    g.StrokeArc(color, x, y, radius, start, start + kArc, 0.09f * side);
    const float turn = (start + kArc) / 360 * kTurn, dx = std::sin(turn), dy = -std::cos(turn);
    const float size = 0.17f * side, ahead = 0.2f * side;
    // The base lies across the ring where the arc ends. (-dy, dx) is the clockwise direction along
    // the ring there, so the tip points onwards.
    g.FillTriangle(color, x + dx * (radius + size), y + dy * (radius + size), x + dx * (radius - size),
                   y + dy * (radius - size), x + dx * radius - dy * ahead, y + dy * radius + dx * ahead);
  }
}

}  // namespace controls
