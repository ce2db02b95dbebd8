/*
 * Paints the surfaces of controls on a Painter as layers, back to front, and keeps no state
 * between calls. Shades of two colours run from top to bottom, which makes a surface look raised
 * or sunken. A knob comes in two steps: the body goes through DrawShared, then the arcs and the
 * pointer are drawn over it. Text colours are picked separately, by their contrast with the
 * ground.
 */
#include "framework/graphics/faces.h"

#include <cmath>

namespace iplug::igraphics {

// The hover tint goes on last, over fill and edge. A disabled face returns after one flat fill, so
// shadow, edge, hover and press don't show on it.
void DrawFace(Painter& g, const IRECT& r, IColor c, const FaceState& state) {
  if (state.disabled) {
    g.FillRoundRect(look::Faded(c, look::kDisabledAlpha), r, state.radius);
    return;
  }
  if (state.shadow && !state.pressed) g.DrawShadow(r, state.radius);
  if (state.pressed) {
    g.FillRoundRect({look::Darker(c, 0.28f), look::Darker(c, 0.12f)}, r, state.radius);
  } else {
    g.FillRoundRect({look::Lighter(c, 0.14f), look::Darker(c, 0.10f)}, r, state.radius);
  }
  // The edge catches the light at the top and loses it at the bottom.
  g.DrawRoundRect({COLOR_WHITE.WithAlpha(state.pressed ? 0 : 70), COLOR_BLACK.WithAlpha(60)}, r,
                  state.radius);
  if (state.hovered) g.FillRoundRect(look::kHover, r, state.radius);
}

void DrawWell(Painter& g, const IRECT& r, IColor ground, IColor frame, float radius) {
  g.FillRoundRect(ground, r, radius);
  g.DrawRoundRect({look::Darker(frame, 0.35f), frame}, r, radius);
}

namespace {

// How a knob's parts lie in a square of this half width.
struct KnobParts {
  explicit KnobParts(const IRECT& r) : edge(std::min(r.W(), r.H()) / 2) {}
  // Worked out from `edge`, which must therefore stay the first member. A rectangle of 60 by 40
  // gives edge 20, arc 17.5, face 15.5 and cap 8.
  float edge, arc = edge - 2.5f, face = edge - 4.5f, cap = edge * 0.40f;
};

enum KnobBody { kDisabledBody = 1, kBodyWithShadow = 2 };

// All that doesn't turn.
void PaintKnobBody(Painter& g, const IRECT& r, int variant) {
  const KnobParts parts(r);
  const float x = r.MidX(), y = r.MidY(), face = parts.face;
  const float fade = variant & kDisabledBody ? look::kDisabledAlpha : 1;
  if (variant & kBodyWithShadow) {
    g.DrawShadow(IRECT::Around(x, y, 2 * face, 2 * face), face, parts.edge * 0.12f, parts.edge * 0.26f,
                 {170, 0, 0, 0});
  }
  g.FillCircle({look::Faded(look::kKnobTop, fade), look::Faded(look::kKnobBottom, fade)}, x, y, face);
  g.DrawCircle({look::Faded(look::kKnobRim, fade), COLOR_BLACK.WithAlpha(0)}, x, y, face - 0.5f, 1);
  g.FillCircle({look::Faded(look::kKnobCapTop, fade), look::Faded(look::kKnobCapBottom, fade)}, x, y,
               parts.cap);
}

}  // namespace

void DrawKnob(Painter& g, const IRECT& bounds, const KnobState& state) {
  if (bounds.Empty()) return;
  // Body and moving parts must share this rectangle, or the pointer could turn about another
  // centre than the cap's.
  const IRECT r = g.Aligned(bounds);
  const KnobParts parts(r);
  const float x = r.MidX(), y = r.MidY();
  const float fade = state.disabled ? look::kDisabledAlpha : 1;
  const bool shadow = state.shadow && !state.disabled;
  g.DrawShared(PaintKnobBody, (state.disabled ? kDisabledBody : 0) | (shadow ? kBodyWithShadow : 0), r,
               parts.edge * 0.4f);
  // The track shows where the value's arc doesn't lie on it.
  const float low = std::min(state.anchor, state.angle), high = std::max(state.anchor, state.angle);
  // With from -135, to 135, anchor 0 and angle -60, the track covers -135 to -60 and 0 to 135, and
  // the value's arc lies between 0 and -60.
  g.StrokeArc(look::Faded(look::kKnobTrack, fade), x, y, parts.arc, state.from, low, state.track);
  g.StrokeArc(look::Faded(look::kKnobTrack, fade), x, y, parts.arc, high, state.to, state.track);
  g.StrokeArc(look::Faded(state.color, fade), x, y, parts.arc, state.anchor, state.angle, state.track);

  // Degrees count clockwise from straight up: 0 gives (0, -1) and 90 gives (1, 0), since y grows
  // downwards.
  const float turn = state.angle * 3.14159265f / 180, dx = std::sin(turn), dy = -std::cos(turn);
  const float from = parts.cap * 0.55f, to = parts.face - 2.5f;
  g.DrawLine(look::Faded(state.lit ? COLOR_WHITE : look::kPointer, fade), x + dx * from, y + dy * from,
             x + dx * to, y + dy * to, std::max(1.5f, parts.edge * 0.085f), EEnds::Round);
}

void DrawLamp(Painter& g, float x, float y, float radius, IColor color, bool lit) {
  if (lit)
    g.DrawShadow(IRECT::Around(x, y, 2 * radius, 2 * radius), radius, 0, radius, look::Faded(color, 0.5f));
  g.FillCircle(COLOR_BLACK.WithAlpha(150), x, y, radius + 1);
  const IColor off = look::Mix(look::kTrack, color, 0.22f);
  g.FillCircle(lit ? Shade{look::Lighter(color, 0.45f), color} : Shade{off, look::Lighter(off, 0.08f)}, x, y,
               radius);
}

IColor TextOnFace(IColor face, IColor wanted, bool disabled) {
  return disabled ? look::kTextQuiet.WithAlpha(150) : ReadableOn(face, wanted);
}

IColor ReadableOn(IColor ground, IColor wanted) {
  const auto light = [](IColor c) {
    const auto part = [](int v) { return std::pow(static_cast<float>(v) / 255, 2.2f); };
    return 0.2126f * part(c.R) + 0.7152f * part(c.G) + 0.0722f * part(c.B);
  };
  const auto contrast = [&](IColor c) {
    // Runs from 1 for equal brightness to 21 for black and white. White on grey 128 gives 1.05 /
    // 0.27, about 3.9, and stays; on grey 140 it gives about 3.3 and the choice below decides.
    const float a = light(c) + 0.05f, b = light(ground) + 0.05f;
    return std::max(a, b) / std::min(a, b);
  };
  // A ground that is more than half transparent tells little about what the text will stand on.
  if (ground.A < 128 || contrast(wanted) >= 3.5f) return wanted;
  return contrast(look::kTextOnFace) > contrast(COLOR_WHITE) ? look::kTextOnFace : COLOR_WHITE;
}

void DrawCard(Painter& g, const IRECT& r, IColor c) {
  g.DrawShadow(r, look::kCardCorner, look::kCardShadowDrop, look::kCardShadowBlur, look::kCardShadow);
  if (c.A < 255)
    g.FillRoundRect(COLOR_BLACK.WithAlpha(210), r,
                    look::kCardCorner);  // or what lies below disturbs the text
  g.FillRoundRect(c, r, look::kCardCorner);
  g.DrawRoundRect({look::Lighter(look::kCardFrame, 0.12f), look::kCardFrame}, r, look::kCardCorner);
}

}  // namespace iplug::igraphics
