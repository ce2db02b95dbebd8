/*
 * Shows the amount of a modulation on a small fader that slides out below its switch. The two
 * controls meet in mHost.hovered: the switch sets or clears it for a finger, and the fader reads
 * it in IsWanted. Each call of IsDirty asks IsWanted anew and lets SlideTo start the way in or
 * out, while mOpen, from 0 to 1, drives both the place and the opacity of the picture. Presses are
 * sorted by PlacesIn, the same layout that Paint uses.
 */
#include "blocks/blend/gain_fader.h"

#include <algorithm>
#include <cmath>

#include "blocks/routes/route_edits.h"
#include "controls/rings.h"
#include "framework/graphics/look.h"
#include "framework/plugin/param.h"

namespace blocks {
namespace {

constexpr float kWidth = 52, kHeight = 106, kGap = 3, kSlide = 8;
constexpr float kSwitchHeight = 26;
constexpr float kDepths = 24;                               // the dial of its links stands so far beside it
constexpr int kSlideTime = 110;                             // milliseconds
// About 455 units of dragging for the whole range, or 1667 when fine.
constexpr double kWay = 1 / 0.0022, kFineWay = 1 / 0.0006;  // units for the whole range

}  // namespace

void ModulationSwitch::OnMouseDown(float, float, const IMouseMod& mod) {
  const bool on = GetValue() > 0.5;
  if (mod.IsTouch()) {
    const Hovered own = WhatItIs(), gain{Hovered::kParam, mGain};
    const bool isOpen = mHost.hovered == own || mHost.hovered == gain;
    // A tap on a switch that is on only opens or closes the fader. One that is off gets switched
    // on below, and its fader opens with it.
    mHost.hovered = on && isOpen ? Hovered{} : own;
    if (on) return;  // the fader's cross switches off
  }
  const BlockRoutings routes = mBlocks.Routes();
  const uint32_t blocks = mHost.ReachesAllBlocks(mod) ? 0xFF : 1u << mBlock;
  EditRoutes(mHost, *Graphics(), routes, Switched(routes, blocks, mOwnParam, !on), WithName(mRECT));
}

ModulatorGainFader::ModulatorGainFader(Host& host, const IRECT& box, int block, const Modulation& modulation)
    : BlockControl(host, box, block), mModulation(modulation), mSwitch(host.NumberOf(block, modulation.on)) {
  SetParamIdx(host.NumberOf(block, modulation.gain));
}

// --- Places, in units of the layout tables

struct ModulatorGainFader::Places {
  IRECT card, text, track, cross;
  float x, thumb;
};

// The box begins above the anchor's lower edge, to leave room for the slide. With that edge at 100
// it begins at 95, and the open card at 103.
IRECT ModulatorGainFader::BoxBelow(const IRECT& anchor) {
  return IRECT::Sized(anchor.MidX() - kWidth / 2, anchor.B + kGap - kSlide, kWidth, kHeight + kSlide);
}

ModulatorGainFader::Places ModulatorGainFader::PlacesIn(const IRECT& box) const {
  const IRECT card = IRECT::Sized(box.L, box.T + kSlide * mOpen, box.W(), kHeight).Inset(1);
  Places places{card, {card.L, card.T + 2, card.R, card.T + 18}, {}, {}, card.MidX(), 0};
  places.track = {places.x - 3, card.T + 23, places.x + 3, card.B - 25};
  places.cross = IRECT::Around(places.x, card.B - 10.5f, 22, 17);
  // Zero is at the bottom of the track. It is 56 units high, so a value of 0.25 puts the thumb 14
  // above its end.
  places.thumb = places.track.B - places.track.H() * static_cast<float>(GetValue());
  return places;
}

// The way from the switch to the fader belongs to it.
bool ModulatorGainFader::Hits(const IRECT& box, float x, float y) const {
  // Goes by mEnd, not mOpen: a fader on its way in no longer takes the pointer, though it can
  // still be seen.
  return mEnd > 0 && IRECT{box.L - 2, box.T + kSlide - kGap, box.R + 2, box.B + 2}.Contains(x, y);
}

// --- When it is there

bool ModulatorGainFader::IsWanted() const {
  if (mHeld || mHost.link.openDepths == this) return true;
  const Hovered& there = mHost.hovered;
  const bool isHovered =
      there.kind == Hovered::kParam && (there.number == mSwitch || there.number == GetParamIdx());
  if (!isHovered && !mHost.link.InHand()) return false;
  // A finger leaves no control when it taps the next one, and a link hovers none.
  float x, y;
  Graphics()->GetMouseLocation(x, y);
  IRECT near = Box().Grown(2);
  // While closed, only the strip at the switch counts, so that a pointer further down doesn't open
  // the fader. Once it is open, the whole box does.
  if (mEnd == 0) near.B = near.T + kSlide;
  near.T -= kSwitchHeight;
  if (!mHost.LinksTo(GetParamIdx()).empty()) near.R += kDepths;
  return near.Contains(Unzoomed(x), Unzoomed(y));
}

void ModulatorGainFader::SlideTo(float end) {
  // IsDirty calls this again and again with the same end; without this line the slide would
  // restart each time.
  if (end == mEnd) return;
  // Starts from where the card is now, so turning round halfway makes no jump.
  mFrom = mOpen;
  mEnd = end;
  StartAnimation(kSlideTime);
  SetAnimation([this](IControl*) {
    const auto way = static_cast<float>(std::clamp(GetAnimationProgress(), 0.0, 1.0));
    // Fast at first, then slowing: after half the time, three quarters of the way are done.
    mOpen = mFrom + (mEnd - mFrom) * way * (2 - way);
    SetDirty(false);
    if (way >= 1) OnEndAnimation();
  });
}

bool ModulatorGainFader::IsDirty() {
  const bool wanted = IsWanted();
  // Stays set only while the fader would be wanted. Once it isn't, the next approach opens it
  // again.
  mDismissed = mDismissed && wanted;
  SlideTo(wanted && !mDismissed ? 1 : 0);
  if (mOpen > 0) {
    double moved = 0;
    for (const controls::Ring& ring : RingsOf(mHost, GetParamIdx())) moved += static_cast<double>(ring.live);
    Update(mMoved, std::round(moved * 100) / 100);
  }
  return Control::IsDirty();
}

// Sets the parameter to 0 directly, without EditRoutes. Both flags are needed: mHeld alone would
// keep the fader wanted, and without mDismissed it would stay open below the pointer.
void ModulatorGainFader::SwitchOff() {
  Delegate()->SendParameterValueFromUI(mSwitch, 0);
  Delegate()->SendParameterValueFromDelegate(mSwitch, 0, true);
  mHeld = false;
  mDismissed = true;
}

// --- The hand

void ModulatorGainFader::OnMouseOver(float x, float y, const IMouseMod& mod) {
  Update(mOverCross, PlacesIn(Box()).cross.Contains(Unzoomed(x), Unzoomed(y)));
  Control::OnMouseOver(x, y, mod);
}

void ModulatorGainFader::OnMouseDown(float x, float y, const IMouseMod& mod) {
  mHost.hovered = WhatItIs();
  x = Unzoomed(x);
  y = Unzoomed(y);
  const Places at = PlacesIn(Box());
  if (at.cross.Grown(4).Contains(x, y)) return SwitchOff();
  if (y < at.text.B || y >= at.cross.T) return;
  mHeld = true;
  // A press on the thumb leaves the value alone, so that taking hold doesn't shift it; one
  // elsewhere on the track brings the thumb there.
  if (!IRECT::Around(at.x, at.thumb, 28, 16).Contains(x, y))
    Change(std::clamp((at.track.B - y) / at.track.H(), 0.f, 1.f), mod);
  mDragValue = GetValue();
}

void ModulatorGainFader::OnMouseDrag(float, float, float, float dY, const IMouseMod& mod) {
  if (!mHeld) return;
  Graphics()->HoldPointer(mod);
  // Up is negative dY, hence the minus. The sum is clamped at each move, so after pulling past an
  // end the way back works at once. 100 units up add 0.22.
  mDragValue = std::clamp(mDragValue - static_cast<double>(dY) / Zoom() / (mod.S || mod.C ? kFineWay : kWay),
                          0.0, 1.0);
  Change(mDragValue, mod);
}

void ModulatorGainFader::OnMouseUp(float, float, const IMouseMod&) {
  mHeld = false;
  SetDirty(false);
}

void ModulatorGainFader::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  OnMouseUp(x, y, mod);
}

void ModulatorGainFader::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const Places at = PlacesIn(Box());
  // The cross switches off here as well, so that two quick presses on it don't reset the gain.
  if (at.cross.Grown(4).Contains(Unzoomed(x), Unzoomed(y))) return SwitchOff();
  ChangeToDefault(mod);
}

void ModulatorGainFader::OnMouseWheel(float, float, const IMouseMod& mod, float d) {
  ChangeByWheel(std::clamp(GetValue() + static_cast<double>(d) * (mod.S ? 0.005 : 0.02), 0.0, 1.0), mod);
}

// --- Picture

void ModulatorGainFader::Paint(IGraphics& g, const IRECT& box) {
  if (mOpen <= 0.005f) return;
  const auto faded = [this](IColor color, float alpha) {
    // An alpha of 200 is 100 at half the slide.
    return color.WithAlpha(static_cast<int>(alpha * mOpen));
  };
  const Places at = PlacesIn(box);
  g.FillRoundRect(faded({255, 18, 25, 45}, 245), at.card, 6);
  g.DrawRoundRect(faded(COLOR_WHITE, 80), at.card, 6);
  if (const IParam* param = GetParam()) {
    const IText text{12, faded({255, 220, 220, 230}, 235), kBoldFont};
    g.DrawText(text, std::to_string(std::lround(param->Value())) + "%", at.text);
  }
  g.FillRoundRect(faded({255, 10, 14, 24}, 255), at.track, 3);
  g.DrawRoundRect(faded(COLOR_WHITE, 50), at.track, 3, 0.5f);
  const IColor color = mModulation.color;
  if (at.track.B - at.thumb > 0.5f)
    g.FillRoundRect(faded(color, 190), {at.track.L, at.thumb, at.track.R, at.track.B}, 2.5f);
  if (mMoved != 0) {
    const float live =
        at.track.B - at.track.H() * static_cast<float>(std::clamp(GetValue() + mMoved, 0.0, 1.0));
    // Spans from the thumb to the live value. Links may move it either way, so the upper edge is
    // whichever y is smaller.
    g.FillRoundRect(
        faded(color, 130),
        {at.track.L - 1.5f, std::min(live, at.thumb), at.track.R + 1.5f, std::max(live, at.thumb)}, 2);
  }
  const IRECT thumb = IRECT::Around(at.x, at.thumb, 24, 7);
  g.FillRoundRect(faded({255, 225, 230, 240}, 245), thumb, 3);
  g.DrawRoundRect(faded(color, 255), thumb, 3);
  g.DrawLine(faded({255, 40, 50, 70}, 160), at.x - 3, at.thumb, at.x + 3, at.thumb);
  const float r = 4.5f * mOpen, y = at.cross.MidY();
  const IColor cross = mOverCross ? faded({255, 255, 80, 80}, 255) : faded(COLOR_WHITE, 180);
  g.DrawLine(cross, at.x - r, y - r, at.x + r, y + r, 1.5f);
  g.DrawLine(cross, at.x - r, y + r, at.x + r, y - r, 1.5f);
}

}  // namespace blocks
