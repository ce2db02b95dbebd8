/*
 * Draws the pills and lets a parameter be changed through one. Drag and wheel both go through
 * ValuePill::Add, which sums movement in mDragged and sends a change only once the sum reaches
 * another value of the parameter. A Kind tells each pill its caption, its speeds and whether it
 * lights up; the rows at the end pair a Kind with a parameter.
 */
#include "editor/keys/pill.h"

#include <cmath>

#include "controls/text.h"
#include "editor/services.h"
#include "editor/services/tags.h"
#include "framework/plugin/param.h"
#include "instrument/numbers/param_ids.h"
#include "support/text.h"

namespace editor {
namespace {

constexpr float kCorner = 10;
constexpr double kFine = 5;  // with Shift

}  // namespace

IRECT DrawPill(IGraphics& g, const IRECT& box, const PillLook& look) {
  const IRECT face = box.Inset(1);
  // Half the height is the limit, so a low pill gets full half circles: a box 18 high has a face
  // of 16 and a corner of 8.
  const float corner = std::min(kCorner, face.H() / 2);
  DrawFace(g, face, look.face, {.hovered = look.hovered, .pressed = look.pressed, .radius = corner});
  if (look.frame.A > 0) g.DrawRoundRect(look.frame, face, corner, 1.2f);
  return face.Inset(6, 0);
}

void DrawPillText(IGraphics& g, const IRECT& room, const PillLook& look, std::string_view text, float size) {
  const bool bright = look.hovered || look.frame.A > 0;
  const IColor color = ReadableOn(look.face, bright ? COLOR_WHITE : look::kText);
  DrawFittedText(g, {size, color, kBoldFont}, text, room);
}

ValuePill::ValuePill(Host& host, const IRECT& box, int param, const Kind& kind)
    : Control(host, box, param), mKind(kind) {
  SetDblAsSingleClick(true);
  SetTextEntryLength(8);
}

void ValuePill::Add(double change, const IMouseMod& mod) {
  const IParam* param = GetParam();
  if (!param) return;
  // Clamping the sum, not just the result, makes a pull back from beyond the end act at once.
  mDragged = std::clamp(mDragged + change, param->GetMin(), param->GetMax());
  const double value = param->Constrain(mDragged);
  // Steps too small to reach another value stay in mDragged and send nothing.
  if (value != param->Value()) Change(param->ToNormalized(value), mod);
}

void ValuePill::OnMouseDown(float, float, const IMouseMod&) {
  mHeld = true;
  if (GetParam()) mDragged = GetParam()->Value();
  SetDirty(false);
}

void ValuePill::OnMouseDrag(float, float, float, float dY, const IMouseMod& mod) {
  if (!mHeld || mKind.drag == 0) return;
  Graphics()->HoldPointer(mod);
  // Up is negative in y, hence the sign. For swing, at 0.5 a unit, 10 units upwards add 5, or 1
  // with Shift.
  Add(static_cast<double>(-dY) * mKind.drag / (mod.S ? kFine : 1), mod);
}

void ValuePill::OnMouseUp(float x, float y, const IMouseMod& mod) {
  // The exchange ends the press in every case. It is a click only if it wasn't cancelled, didn't
  // become a pull and ended on the pill.
  const bool clicked = std::exchange(mHeld, false) && !Graphics()->IsPull(mod.touch) && IsHit(x, y);
  SetDirty(false);
  const IParam* param = GetParam();
  if (!clicked || !param) return;
  Graphics()->CreateTextEntry(*this, {14}, mRECT, param->DisplayText().c_str());
}

void ValuePill::OnTouchCancelled(float, float, const IMouseMod&) {
  mHeld = false;
  SetDirty(false);
}

void ValuePill::OnMouseWheel(float, float, const IMouseMod& mod, float d) {
  const IParam* param = GetParam();
  if (mHeld || !param) return;
  // A mismatch means that the value was changed elsewhere, so the old sum no longer counts.
  if (param->Constrain(mDragged) != param->Value()) mDragged = param->Value();  // else it sums up small steps
  Add(static_cast<double>(d) * mKind.notch, mod);
}

void ValuePill::Paint(IGraphics& g, const IRECT& box) {
  const IParam* param = GetParam();
  if (!param) return;
  PillLook look{.hovered = GetMouseIsOver(), .pressed = mHeld};
  if (mKind.lights && param->Value() > 0.05) {
    look.face = kPillOn;
    look.frame = kPillOnFrame;
  }
  DrawPillText(g, DrawPill(g, box, look), look, mKind.text(param->Value(), box.W()));
}

// --- Rows

namespace {

std::string Rounded(double value) {
  return std::to_string(std::lround(value));
}

// The Kind is a template argument because the lambda captures nothing. ValuePill keeps a reference
// to it, so it must outlive the control, as the constants below do.
template <const ValuePill::Kind& kKind>
Row Pill(int param) {
  return {[](const Making& m) -> IControl* { return new ValuePill(m.services.host, m.box, m.param, kKind); },
          {0, 0, 90, 24},
          param};
}

// A value of 54.6 reads "SWING 55%", or "SW 55%" in a pill narrower than 68.
constexpr ValuePill::Kind kSwing{
    [](double value, float width) { return (width < 68 ? "SW " : "SWING ") + Rounded(value) + "%"; }, 1, 0.5,
    true};
constexpr ValuePill::Kind kPolyphony{[](double value, float) { return Rounded(value) + " VOICES"; }, 1};
constexpr ValuePill::Kind kTune{[](double value, float) { return FixedText(value, 1) + " Hz"; }, 0.1};

}  // namespace

Row SwingPill() {
  return Pill<kSwing>(GlobalParam::kMasterSwing).Tagged(Tag::kSwing);
}
Row PolyphonyPill() {
  return Pill<kPolyphony>(GlobalParam::kPolyphony).Tagged(Tag::kPolyphony);
}
Row TunePill() {
  return Pill<kTune>(GlobalParam::kTune).Tagged(Tag::kTune);
}

}  // namespace editor
