/*
 * Turns a parameter by dragging and paints its dial, rings, caption and value. A press copies the
 * value into mDragValue, drags add to that copy and pass it on rounded to the parameter's steps,
 * and the release ends the hold. A double click resets the knob instead, and lets the rest of that
 * drag reset others it crosses. IsDirty fetches the rings that Paint draws, so new ones show only
 * after it has been asked.
 */
#include "controls/knob.h"

#include <cmath>

#include "controls/text.h"
#include "framework/graphics/faces.h"
#include "framework/plugin/param.h"
#include "instrument/links/link_model.h"

namespace controls {
namespace {

constexpr double kFullWay = 480, kSwitchWay = 150;  // units for the whole range
constexpr double kFineFactor = 5;
constexpr float kAngle = 135;

}  // namespace

ModulatableKnob::ModulatableKnob(Host& host, const IRECT& box, int param, std::string caption, IColor color)
    : Control(host, box, param), mCaption(std::move(caption)), mColor(color) {}

IRECT ModulatableKnob::Dial(const IRECT& box) {
  if (IsBare(box)) return box.CentredSquare();
  // Counted from the top, the dial reaches from 20 to 77.5, with the caption above it; the value's
  // box follows from 80 to 102, within the usual height of 104.
  return IRECT::Around(box.MidX(), box.T + 48.75f, 57.5f, 57.5f);
}
IRECT ModulatableKnob::ValueBox(const IRECT& box) {
  const float width = std::min(94.f, box.W() - 7);
  return IRECT::Sized(box.MidX() - width / 2, box.T + 80, width, 22);
}

bool ModulatableKnob::Hits(const IRECT& box, float x, float y) const {
  const IRECT dial = Dial(box);
  // Just the round dial catches the pointer, not the caption or the value.
  return std::hypot(x - dial.MidX(), y - dial.MidY()) <= dial.W() / 2 - 1;
}

// --- Turning

double ModulatableKnob::Quantized(double value) const {
  const IParam* param = GetParam();
  if (!param || param->GetStep() < 1) return value;
  return param->ToNormalized(param->Constrain(param->FromNormalized(value)));
}

void ModulatableKnob::OnMouseDown(float, float, const IMouseMod&) {
  mHeld = true;
  mDragValue = GetValue();
  SetDirty(false);
}

void ModulatableKnob::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  if (mResets) return ResetOthersAt(x, y, mod);
  const IParam* param = GetParam();
  if (!param || (dX == 0 && dY == 0)) return;
  Graphics()->HoldPointer(mod);
  const bool isSwitch = param->Type() == IParam::kTypeBool || param->TextCount() >= 2;
  const double way = (isSwitch ? kSwitchWay : kFullWay) * (mod.S ? kFineFactor : 1);
  // Right and up both raise the value, as y grows downwards: 48 units up add 0.1, or 0.02 with
  // Shift. The sum stays unrounded; if the rounded value were stored, small moves on a stepped
  // parameter would be lost one by one.
  mDragValue = std::clamp(mDragValue + static_cast<double>(dX - dY) / way, 0.0, 1.0);
  Change(Quantized(mDragValue), mod);
}

void ModulatableKnob::OnMouseUp(float, float, const IMouseMod&) {
  mHeld = mResets = false;
  SetDirty(false);
}

void ModulatableKnob::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  OnMouseUp(x, y, mod);
}

void ModulatableKnob::OnMouseDblClick(float, float, const IMouseMod& mod) {
  mHeld = mResets = true;
  ChangeToDefault(mod);
}

void ModulatableKnob::ResetOthersAt(float x, float y, const IMouseMod& mod) {
  for (int i = Graphics()->NControls() - 1; i >= 0; --i) {
    IControl* control = Graphics()->GetControl(i);
    if (control->IsHidden() || control->GetIgnoreMouse() || !control->IsHit(x, y)) continue;
    auto* knob = control->As<ModulatableKnob>();  // what lies below something else isn't meant
    // The double click has reset this knob already.
    if (knob && knob != this) knob->ChangeToDefault(mod);
    return;
  }
}

void ModulatableKnob::OnMouseOver(float x, float y, const IMouseMod& mod) {
  if (const int macro = MacroOfParam(GetParamIdx()); macro >= 0) mHost.link.Rest(LinkSource::Macro(macro));
  Control::OnMouseOver(x, y, mod);
}

void ModulatableKnob::OnMouseOut() {
  if (const int macro = MacroOfParam(GetParamIdx()); macro >= 0) mHost.link.Leave(LinkSource::Macro(macro));
  Control::OnMouseOut();
}

// --- Picture

bool ModulatableKnob::IsDirty() {
  if (GetParam()) {
    std::vector<Ring> rings = RingsOf(mHost, GetParamIdx());
    const bool same = std::equal(rings.begin(), rings.end(), mRings.begin(), mRings.end(),
                                 [](const Ring& a, const Ring& b) { return a.LooksLike(b); });
    if (!same) {
      // With as many rings as before, just the dial and its rings are marked for painting; another
      // number marks the whole control. The sizes have to be compared before the new rings are
      // moved into mRings.
      if (rings.size() == mRings.size()) {
        SetPartDirty(OnScreen(Dial(Box()).Grown(kRingsReach)));
      } else {
        SetDirty(false);
      }
      mRings = std::move(rings);
    }
    constexpr double kSoon = 0.1;  // seconds: texts cost more than numbers
    if (const double now = Graphics()->Now(); now - mTextSince >= kSoon) {
      mTextSince = now;
      Update(mText, ValueText());
    }
  }
  return Control::IsDirty();
}

std::string ModulatableKnob::ValueText() const {
  // Needs a parameter: both callers check for one first.
  const IParam& param = *GetParam();
  return *param.GetLabel() ? param.DisplayText() + " " + param.GetLabel() : param.DisplayText();
}

void ModulatableKnob::Paint(IGraphics& g, const IRECT& box) {
  const IRECT dial = g.Aligned(Dial(box)), valueBox = ValueBox(box);
  // The angle runs from -135 at a value of 0, through 0 at a half, to 135 at 1.
  DrawKnob(g, dial,
           {.color = mColor,
            .anchor = mAnchor,
            .angle = static_cast<float>(GetValue()) * 2 * kAngle - kAngle,
            .lit = mHeld || GetMouseIsOver(),
            .disabled = IsDisabled()});
  DrawRings(g, dial, mRings, static_cast<float>(GetValue()));
  if (IsBare(box)) return;
  const float light = IsDisabled() ? 0.4f : 1;
  DrawFittedText(g, {18, look::Faded({255, 200, 200, 200}, light), kBoldFont}, mCaption,
                 {box.L + 2, box.T, box.R - 2, Dial(box).T});  // over the rings
  DrawWell(g, valueBox);
  const IParam* param = GetParam();
  if (!param) return;
  // Compared with a tolerance, since a value and its default may differ by rounding after the
  // conversion.
  const bool changed = std::fabs(param->GetNormalized() - param->ToNormalized(param->GetDefault())) > 1e-6;
  DrawFittedText(g, {14, look::Faded(changed ? IColor{255, 255, 190, 130} : look::kText, light)}, ValueText(),
                 {valueBox.L + 4, valueBox.T, valueBox.R - 4 - mBesideValue, valueBox.B});
}

}  // namespace controls
