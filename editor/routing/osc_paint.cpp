/*
 * Paints the oscillators' cards, the lines and swap buttons between them, and the card in the hand
 * during a drag. Paint goes from back to front and gives each visible card to PaintCard, which
 * draws the header and then one of three bodies: drop zones during a drag, the rows of an open
 * card, or the summary of a closed one. PaintCarried draws what is in the hand, with a text from
 * WhatDropDoes. Everything is read from the places, routes, hover and drag state of OscPart and
 * from the parameters; nothing here changes them.
 */
#include <cmath>

#include "blocks/blend/gain_fader.h"
#include "controls/text.h"
#include "editor/routing/osc_part.h"
#include "framework/graphics/faces.h"
#include "instrument/numbers/blend_names.h"

namespace editor {
namespace {

using P = BlockParam;
using blocks::kModulations;
using controls::DrawFittedText;

// Which entry of kModulations each row of an open card shows: the first row has entry 3, then 0, 1
// and 2 follow. The summary goes through the table in its own order instead.
constexpr int kModulationOfRow[] = {3, 0, 1, 2};
// Indexed by the waveform's number, 0 to 10; PaintSummary clamps to that range, so both must
// change together when a waveform is added.
constexpr const char* kWaveNames[] = {"Sine",  "Tri",    "SawUp", "SawDn", "Square", "RampU",
                                      "RampD", "Custom", "Noise", "RndSq", "Sample"};

constexpr IColor kCarrierColor{255, 230, 80, 120}, kModulatorColor{255, 215, 135, 45},
    kSingleColor{255, 78, 90, 120};
constexpr IColor kSlot{255, 24, 28, 38}, kSlotFrame{255, 55, 65, 85}, kQuiet{255, 160, 172, 196};
constexpr IColor kCarriedColor{255, 0, 225, 255};
// Colours of the drop zones: a further route, a route in place of the present ones, and a drop
// that would close a circle.
constexpr IColor kAdds{255, 60, 205, 120}, kReplaces{255, 0, 175, 235}, kRefuses{255, 225, 75, 85};

std::string OscName(int block) {
  return "OSC " + std::to_string(block + 1);
}

IText Letters(float size, IColor color, EAlign align = EAlign::Center) {
  return {size, color, kBoldFont, align};
}

// A closed card has room for one line. An open one shows a sign, the name, and what that means.
struct DropTexts {
  // A closed card shows just the first text; an open one shows the other three below each other.
  const char *line, *sign, *name, *meaning;
};
constexpr DropTexts kNeither{"LOOP UNAVAILABLE", "X", "LOOP UNAVAILABLE", "Carrier in Chain"},
    kFirstRoute{"-> STACK", "->", "STACK WITH OSC", "Route as Modulator"},
    kAddRoute{"+ MULT", "+", "MULT", "Add Route"}, kMoveRoute{"-> STACK", "->", "STACK", "Move Route"},
    kLoop{"LOOP", "X", "LOOP", "Carrier in Chain"}, kKeep{"KEEP", "=", "KEEP", "Feeds it already"};

}  // namespace

void OscPart::Paint(IGraphics& g, const IRECT& seen) {
  for (const OscPlaces::Line& line : mPlaces.lines)
    g.DrawLine(line.toCarrier ? kCarrierColor : kModulatorColor, line.x1, line.y1, line.x2, line.y2, 2);
  for (const OscPlaces::Swap& swap : mPlaces.swaps) {
    // The kind alone would light all swap buttons at once, so the box tells which of them is
    // meant.
    const bool lit = mHovered.kind == OscTarget::kSwap && mHovered.box == swap.box;
    const IColor color = lit ? kCarriedColor : COLOR_WHITE;
    g.FillRoundRect({255, 20, 24, 34}, swap.box);
    g.DrawRoundRect(lit ? kCarriedColor : IColor{255, 90, 104, 134}, swap.box, look::kCorner, 1.5f);
    // The tip lies 5 from the middle, upward for a way of 1 and downward for -1, as y grows
    // downward.
    const auto arrow = [&](float x, float way) {
      const float y = swap.box.MidY();
      g.DrawLine(color, x, y + 4 * way, x, y - 2 * way, 1.8f);
      g.FillTriangle(color, x - 3, y - 0.5f * way, x + 3, y - 0.5f * way, x, y - 5 * way);
    };
    arrow(swap.box.MidX() - 5, 1);
    arrow(swap.box.MidX() + 5, -1);
  }
  for (const OscCard& card : mPlaces.cards) {
    // Frames reach a little beyond the box, so a card just outside the seen area may still have a
    // part in it.
    if (card.box.Grown(4).Intersects(seen)) PaintCard(g, card);
  }
}

void OscPart::PaintCard(IGraphics& g, const OscCard& card) {
  const Role role = RoleOf(card.block);
  const IColor color = role == kCarrier ? kCarrierColor : role == kModulator ? kModulatorColor : kSingleColor;
  const bool isCarried = mCarried.isMoving && mCarried.block == card.block;
  const bool isTarget = mCarried.isMoving && mCarried.target == card.block;
  // The hover holds an index into the cards, which is checked against their number before CardOf
  // is asked with it.
  const bool isLit = mHovered.card >= 0 && mPlaces.cards.size() > static_cast<size_t>(mHovered.card) &&
                     CardOf(mHovered).block == card.block;
  g.FillRoundRect(look::Mix({255, 20, 24, 35}, color, isLit ? 0.14f : 0.08f), card.box, 6);
  g.FillRoundRect(look::Mix({255, 30, 35, 48}, color, isLit ? 0.32f : 0.22f), card.Header(), 6);
  // The drag's colour goes before the hover's, and the hover's before that of the role.
  const IColor frame = isCarried || isTarget ? kCarriedColor : isLit ? look::Lighter(color, 0.35f) : color;
  g.DrawRoundRect(frame, card.box, 6, isLit || isTarget || isCarried ? 2.5f : 1.5f);
  PaintHeader(g, card);
  // During a drag the other cards, open or closed, give up their content for the zones. The
  // carried one keeps its own under the shade added below.
  if (mCarried.isMoving && !isCarried) {
    PaintDropZones(g, card);
  } else if (card.isOpen) {
    PaintRows(g, card);
  } else {
    PaintSummary(g, card);
  }
  // One bit per block; the shift binds more tightly than the &. With focused blocks 0 and 2 the
  // mask is 101 in binary, so block 1 yields 0 and is darkened.
  const bool isAside = !(mHost.FocusedBlocks() >> card.block & 1);
  // Must come last, since it shades all that was painted before.
  if (isCarried || isAside) g.FillRoundRect({130, 0, 0, 0}, card.box, 6);
}

void OscPart::PaintHeader(IGraphics& g, const OscCard& card) {
  const IRECT header = card.Header();
  DrawLamp(g, card.Lamp().MidX(), header.MidY(), 4, {255, 45, 235, 110}, Param(card.block, P::kOscOn).Bool());
  DrawFittedText(g, Letters(12, COLOR_WHITE, EAlign::Near), OscName(card.block),
                 {header.L + 21, header.T, header.L + 57, header.B});
  const IRECT badge = card.Badge();
  // The triangle points down on a closed card and up on an open one.
  const float x = badge.MidX(), y = badge.MidY(), way = card.isOpen ? -1.f : 1.f;
  g.FillTriangle(mHovered.kind == OscTarget::kBadge && mHovered.box == badge ? COLOR_WHITE : kQuiet, x - 4.5f,
                 y - 2.5f * way, x + 4.5f, y - 2.5f * way, x, y + 3 * way);
  const Role role = RoleOf(card.block);
  if (role == kSingle) return;
  // The targets are a set of bits, one for each block fed, so counting the bits counts the routes.
  const int targets = std::popcount(TargetsOf(mRoutes, card.block));
  const IRECT tag{badge.L - 74, header.T + 5, badge.L, header.B - 5};
  g.FillRoundRect(look::Darker(role == kCarrier ? kCarrierColor : kModulatorColor, 0.25f), tag, 3);
  DrawFittedText(g, Letters(9.5f, COLOR_WHITE),
                 role == kCarrier ? "CARRIER"
                 : targets > 1    ? "MULT (" + std::to_string(targets) + ")"
                                  : "MODULATOR",
                 tag.Inset(1, 0));
}

void OscPart::PaintSummary(IGraphics& g, const OscCard& card) {
  const auto wave = static_cast<size_t>(std::clamp(Param(card.block, P::kWaveform).Int(), 0, 10));
  const float top = card.box.T + 33;
  DrawFittedText(g, Letters(11, kQuiet, EAlign::Near), kWaveNames[wave],
                 {card.box.L + 9, top, card.box.L + 60, top + 16});
  constexpr const char* kSigns[] = {"D", "A", "M", "B"};
  for (int i = 0; i < 4; ++i) {
    // These values act as switches from 0.5 on; PaintRows uses the same threshold.
    const bool on = Param(card.block, kModulations[i].on).Value() >= 0.5;
    // Four signs, 17 wide in steps of 19, start 84 before the right edge, so the last ends 84 - 57
    // - 17 = 10 before it.
    const IRECT sign = IRECT::Sized(card.box.R - 84 + 19 * static_cast<float>(i), top, 17, 16);
    g.FillRoundRect(on ? look::Darker(kModulations[i].color, 0.25f) : IColor{255, 30, 35, 47}, sign, 3);
    DrawFittedText(g, Letters(10, on ? COLOR_WHITE : IColor{255, 100, 110, 128}), kSigns[i], sign);
  }
}

void OscPart::PaintRows(IGraphics& g, const OscCard& card) {
  const int block = card.block;
  const auto label = [&](const IRECT& row, const char* text) {
    DrawFittedText(g, Letters(10.5f, kQuiet, EAlign::Near), text, {row.L, row.T, row.L + 34, row.B});
  };
  // The hover is recognised by an equal box, so the boxes made here have to match those of the hit
  // test exactly.
  const auto slot = [&](const IRECT& box) {
    g.FillRoundRect(kSlot, box, 3);
    g.DrawRoundRect(mHovered.box == box ? look::Lighter(kSlotFrame, 0.4f) : kSlotFrame, box, 3);
  };
  // Fills between two shares of the width, given in either order: from 0.5 to 0.3 it covers 0.3 to
  // 0.5. Less than half a unit is left out, so a value at its origin shows no bar.
  const auto bar = [&](const IRECT& box, float from, float to, IColor color) {
    const IRECT inner = box.Inset(2);
    const float left = inner.L + inner.W() * std::min(from, to),
                right = inner.L + inner.W() * std::max(from, to);
    if (right - left > 0.5f) g.FillRoundRect(color, {left, inner.T, right, inner.B}, 2);
  };

  const IRECT wave = card.Row(kWaveRow), menu{wave.L + 36, wave.T, wave.R, wave.B};
  label(wave, "WAVE");
  slot(menu);
  DrawFittedText(g, Letters(11, COLOR_WHITE), Param(block, P::kWaveform).DisplayText(), menu.Inset(14, 0));
  g.FillTriangle(kQuiet, menu.R - 14, menu.MidY() - 2, menu.R - 7, menu.MidY() - 2, menu.R - 10.5f,
                 menu.MidY() + 2.5f);

  for (int i = 0; i < static_cast<int>(std::size(kOscSliders)); ++i) {
    const OscSlider& slider = kOscSliders[i];
    const IRECT row = card.Row(kSliderRows + i), box{row.L + 36, row.T, row.R, row.B};
    const IParam& param = Param(block, slider.param);
    label(row, slider.name);
    slot(box);
    // Sliders that go both ways start at the middle, the others at the left end.
    bar(box, slider.bothWays ? 0.5f : 0, static_cast<float>(param.GetNormalized()),
        slider.bothWays ? IColor{255, 70, 118, 190} : IColor{255, 146, 90, 182});
    for (const float end : {box.T + 3, box.B - 3})  // the middle is marked above and below the value
      if (slider.bothWays) g.DrawLine({255, 120, 130, 150}, box.MidX(), end - 2, box.MidX(), end + 2);
    // Only values above 0 get a plus, so 0 stands without a sign.
    const bool isRaised = slider.bothWays && param.Value() > 0;
    DrawFittedText(g, Letters(11, COLOR_WHITE),
                   (isRaised ? "+" : "") + param.DisplayText() + " " + slider.unit, box.Inset(3, 0));
  }

  for (int i = 0; i < 4; ++i) {
    const blocks::Modulation& way = kModulations[kModulationOfRow[i]];
    const IRECT row = card.Row(kModulationRows + i);
    const IRECT button{row.L, row.T, row.L + 50, row.B}, gain{row.L + 55, row.T, row.R, row.B};
    // Kept as a number and not just as on or off, because for the blend it also tells which one is
    // chosen.
    const double set = Param(block, way.on).Value();
    const bool on = set >= 0.5;
    g.FillRoundRect(on ? look::Darker(way.color, 0.2f) : IColor{255, 34, 40, 55}, button, 3);
    g.DrawRoundRect(mHovered.box == button ? COLOR_WHITE
                    : on                   ? look::Lighter(way.color, 0.3f)
                                           : IColor{255, 70, 80, 105},
                    button, 3, 1.2f);
    // Three ways have a fixed name. The blend's row names the chosen blend while it is on and
    // falls back to "BLD" when off.
    const std::string name = way.on != P::kBlend ? way.name
                             : on ? blocks::BlendName(set, Param(block, P::kSpectralBlend).Int())
                                  : "BLD";
    DrawFittedText(g, Letters(11, on ? COLOR_WHITE : kQuiet), name, button.Inset(2, 0));
    const IParam& amount = Param(block, way.gain);
    slot(gain);
    // The gain stays visible when its way is off, in a fainter colour.
    bar(gain, 0, static_cast<float>(amount.GetNormalized()), look::Mix(kSlot, way.color, on ? 0.6f : 0.25f));
    DrawFittedText(g, Letters(11, on ? COLOR_WHITE : kQuiet),
                   std::to_string(std::lround(amount.Value())) + "%", gain);
  }
}

// --- A drag

// What a release would do on either half of the card.
void OscPart::PaintDropZones(IGraphics& g, const OscCard& card) {
  const IRECT body = card.Body();
  // Draws one zone. The early return leaves a closed card with a single line, while an open one
  // gets its texts at 32 above, on and 22 below the middle.
  const auto zone = [&](const IRECT& box, IColor color, bool lit, const DropTexts& texts) {
    g.FillRoundRect(look::Mix({255, 16, 22, 32}, color, lit ? 0.75f : 0.16f), box, 4);
    g.DrawRoundRect(lit ? look::Lighter(color, 0.5f) : look::Darker(color, 0.2f), box, 4, lit ? 2 : 1.2f);
    const IColor ink = lit ? COLOR_WHITE : look::Lighter(color, 0.35f);
    const IRECT row = box.Inset(4, 0);
    if (!card.isOpen) return DrawFittedText(g, Letters(12, ink), texts.line, row);
    DrawFittedText(g, Letters(28, ink), texts.sign, row.Moved(0, -32));
    DrawFittedText(g, Letters(14, ink), texts.name, row);
    DrawFittedText(g, Letters(10.5f, ink), texts.meaning, row.Moved(0, 22));
  };
  const bool isTarget = mCarried.target == card.block;
  const IRECT left{body.L, body.T, body.MidX() - 2, body.B}, right{body.MidX() + 2, body.T, body.R, body.B};
  // Asks for both halves what a release there would do: true stands for the left one, which adds a
  // route, false for the right one, which moves it.
  const RouteDrop ofLeft = DropOnto(mRoutes, mCarried.block, card.block, true);
  const RouteDrop ofRight = DropOnto(mRoutes, mCarried.block, card.block, false);
  // If neither half can take the card, one zone over the whole body says so.
  if (ofLeft == RouteDrop::kCircle && ofRight == RouteDrop::kCircle)
    return zone(body, kRefuses, isTarget, kNeither);
  // Without a route so far, adding and moving come to the same, so the body isn't split.
  if (!TargetsOf(mRoutes, mCarried.block)) return zone(body, kReplaces, isTarget, kFirstRoute);
  // Measured at the middle of the card, so the gap of 4 between the halves belongs to one of them
  // as well.
  const bool onLeft = mCarried.x < card.box.MidX();
  // A half that would close a circle or change nothing shows that instead of the texts and colour
  // given.
  const auto half = [&](const IRECT& box, RouteDrop drop, IColor color, bool lit, const DropTexts& texts) {
    if (drop == RouteDrop::kCircle) return zone(box, kRefuses, lit, kLoop);
    if (drop == RouteDrop::kNothing) return zone(box, kSingleColor, lit, kKeep);
    zone(box, color, lit, texts);
  };
  half(left, ofLeft, kAdds, isTarget && onLeft, kAddRoute);
  half(right, ofRight, kReplaces, isTarget && !onLeft, kMoveRoute);
}

// Puts into words what letting go now would do. The order matters: being back on the own slot
// comes first, then having no target, and mCarried.drop is looked at only when there is a target.
std::string OscPart::WhatDropDoes() const {
  const bool feeds = TargetsOf(mRoutes, mCarried.block);
  if (mCarried.isHome) return "Back on Slot - Keep in Place";
  if (mCarried.target < 0) {
    if (!feeds)
      return ModulatorsOf(mRoutes, mCarried.block) ? "Drop onto OSC to Merge" : "Drop onto + or -> to Route";
    // Names the block it is detached from if the drag has a parent; a negative one means that
    // there is none to name.
    return mCarried.parent < 0 ? "Release to Detach" : "Release to Detach from " + OscName(mCarried.parent);
  }
  switch (mCarried.drop) {
    case RouteDrop::kCircle:
      return "Cannot Loop: " + OscName(mCarried.block) + " and " + OscName(mCarried.target);
    case RouteDrop::kNothing:
      return "Keep in Place";
    case RouteDrop::kAdds:
      return "+ MULT to " + OscName(mCarried.target);
    default:
      return "-> STACK with " + OscName(mCarried.target);
  }
}

void OscPart::PaintCarried(IGraphics& g, const IRECT& seen) {
  if (!mCarried.isMoving) return;
  const IRECT card = BoxInHand(mCarried.x, mCarried.y, 168, 48, seen);
  const Role role = RoleOf(mCarried.block);
  DrawCard(g, card, {240, 36, 44, 68});
  g.DrawRoundRect(kCarriedColor, card, look::kCardCorner, 2);
  const std::string name = OscName(mCarried.block);
  DrawFittedText(g, Letters(13, COLOR_WHITE),
                 role == kCarrier     ? "GROUP (" + name + " Carrier)"
                 : role == kModulator ? name + " (Modulator)"
                                      : name,
                 {card.L + 6, card.T + 4, card.R - 6, card.T + 25});
  // A refusal needs a target: without one the text doesn't come from the drop, and the colour
  // mustn't either.
  const bool refused = mCarried.drop == RouteDrop::kCircle && mCarried.target >= 0;
  DrawFittedText(g, Letters(11, refused ? look::Lighter(kRefuses, 0.2f) : kCarriedColor), WhatDropDoes(),
                 {card.L + 6, card.T + 24, card.R - 6, card.B - 4});
}

}  // namespace editor
