#pragma once

#include "framework/graphics/painter.h"

// The few surfaces that all controls are made of.
namespace iplug::igraphics {

struct FaceState {
  bool hovered = false, pressed = false, disabled = false;
  bool shadow = true;
  float radius = look::kCorner;
};

// A raised surface to press, lit from above. Held down, it lies flat in the panel.
void DrawFace(Painter& g, const IRECT& r, IColor c, const FaceState& state);

// A sunken field that shows or takes something.
void DrawWell(Painter& g, const IRECT& r, IColor ground = look::kStrip, IColor frame = look::kStripFrame,
              float radius = look::kCorner);

struct KnobState {
  IColor color;  // of the value's arc
  float from = -135, to = 135, anchor = -135, angle = -135;
  float track = 2;
  bool shadow = true, lit = false, disabled = false;
};
void DrawKnob(Painter& g, const IRECT& bounds, const KnobState& state);

// A small lamp in its socket. Lit, it glows.
void DrawLamp(Painter& g, float x, float y, float radius, IColor color, bool lit);

// `wanted`, or what can be read on this ground when that can't.
IColor ReadableOn(IColor ground, IColor wanted);
// The same for writing on what DrawFace drew.
IColor TextOnFace(IColor face, IColor wanted, bool disabled);

// Dims what can't be used now.
inline void DrawDisabled(Painter& g, const IRECT& r, float radius = look::kCorner) {
  g.FillRoundRect(look::kVeil, r, radius);
}

// A surface that floats above all others.
void DrawCard(Painter& g, const IRECT& r, IColor c = look::kCard);

}  // namespace iplug::igraphics
