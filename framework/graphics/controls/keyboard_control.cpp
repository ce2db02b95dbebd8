/*
 * Shows a piano keyboard and a wheel for pitch bend or a MIDI controller. The keyboard works out
 * the left edge of each key in PlaceKeys; Draw and NoteAt both start from GetKeyRECT, so what is
 * seen and what is hit agree. Held keys are kept in mPressed, one entry for each note of the
 * range. The wheel sends MIDI from Turn while it is held, and otherwise follows mPosition, which
 * it polls in IsDirty.
 */
#include "framework/graphics/controls/keyboard_control.h"

#include <cmath>
#include <utility>

#include "framework/graphics/faces.h"

namespace iplug::igraphics {
namespace {

// How much of a black key lies left of the line between its white neighbours.
float LeftPart(int note) {
  // Counted from C: note 61 is 61 % 12 = 1, so 7/12 of its width lies to the left and 5/12 to the
  // right. Of the black keys only 10 reaches the default.
  switch (note % 12) {
    case 1:
      return 7.f / 12;
    case 3:
      return 5.f / 12;
    case 6:
      return 2.f / 3;
    case 8:
      return 1.f / 2;
    default:
      return 1.f / 3;
  }
}

constexpr float kWheelTurn = 1.15f;  // radians to each side
constexpr float kRidgeAngle = 0.24f;
// Enough to each side for a full turn: 1.15 - 11 * 0.24 = -1.49, which is past the 1.45 where Draw
// stops showing them.
constexpr int kRidges = 11;

}  // namespace

IVKeyboardControl::IVKeyboardControl(const IRECT& bounds, int low, int high, bool roundedKeys,
                                     const KeyboardColors& colors)
    : IControl(bounds), mLow(0), mHigh(0), mRoundedKeys(roundedKeys), mColors(colors) {
  SetDblAsSingleClick(true);
  SetWantsMultiTouch(true);
  SetNoteRange(low, high);
}

void IVKeyboardControl::SetNoteRange(int low, int high) {
  mLow = std::clamp(low, 0, 127);
  // Bounded by mLow, so a reversed range leaves one key rather than none: 60 to 50 becomes 60 to
  // 60.
  mHigh = std::clamp(high, mLow, 127);
  mPressed.assign(static_cast<size_t>(mHigh - mLow + 1), 0);
  PlaceKeys();
  SetDirty(false);
}

void IVKeyboardControl::PlaceKeys() {
  int whites = 0;
  for (int note = mLow; note <= mHigh; ++note) whites += !IsBlack(note);
  // A range of a single black key has no white one, hence the 1. From 48 to 71 there are 14, so
  // 140 units make each 10 wide.
  mWhiteWidth = mRECT.W() / static_cast<float>(std::max(whites, 1));
  mLeft.clear();
  float x = mRECT.L;
  for (int note = mLow; note <= mHigh; ++note) {
    // For a black key x is already the right edge of the white key before it, the line that
    // LeftPart measures from.
    mLeft.push_back(IsBlack(note) ? x - kBlackWidthRatio * mWhiteWidth * LeftPart(note) : x);
    if (!IsBlack(note)) x += mWhiteWidth;
  }
}

IRECT IVKeyboardControl::GetKeyRECT(int note) const {
  if (!HasKey(note)) return {};
  const float x = GetKeyLeft(note);
  if (IsBlack(note))
    return {x, mRECT.T, x + kBlackWidthRatio * mWhiteWidth, mRECT.T + kBlackHeightRatio * mRECT.H()};
  return {x, mRECT.T, x + mWhiteWidth, mRECT.B};
}

int IVKeyboardControl::NoteAt(float x, float y) const {
  // Black keys first, since they lie over the upper part of the white ones.
  for (const bool black : {true, false}) {
    for (int note = mLow; note <= mHigh; ++note) {
      if (IsBlack(note) == black && GetKeyRECT(note).Contains(x, y)) return note;
    }
  }
  return -1;
}

void IVKeyboardControl::SetKeyPressed(int note, bool pressed) {
  if (!HasKey(note) || IsKeyPressed(note) == pressed) return;
  mPressed[static_cast<size_t>(note - mLow)] = pressed;
  SetDirty(false);
}

void IVKeyboardControl::ResetPressedKeys() {
  std::fill(mPressed.begin(), mPressed.end(), 0);
  SetDirty(false);
}

IColor IVKeyboardControl::ColorOf(int note) const {
  if (!IsKeyPressed(note)) return IsBlack(note) ? mColors.black : mColors.white;
  return IsBlack(note) ? look::Darker(mColors.pressed, 0.1f) : mColors.pressed;
}

void IVKeyboardControl::Draw(IGraphics& g) {
  g.PathClipRegion(mRECT);
  g.FillRect(mColors.frame, mRECT);
  const float corner = mRoundedKeys ? 3 : 1.5f, pixel = 1 / g.Scale();
  const auto edge = [&](float x) { return NearestPixel(x / pixel) * pixel; };  // or some lines would vanish
  for (int note = mLow; note <= mHigh; ++note) {
    if (IsBlack(note)) continue;
    // The top reaches above the clip so that only the lower corners look round, and the gap at the
    // right lets the frame show as a line at least one pixel wide.
    const IRECT key = GetKeyRECT(note),
                whole = {edge(key.L), key.T - corner, edge(key.R) - std::max(edge(1), pixel), key.B - 1};
    const IColor color = ColorOf(note);
    const bool pressed = IsKeyPressed(note);
    const IRECT top = {whole.L, whole.T, whole.R, whole.B - (pressed ? 1 : 3)};  // less of the front is seen
    g.FillRoundRect(look::Darker(color, 0.3f), whole, corner);
    g.FillRoundRect({look::Darker(color, pressed ? 0.34f : 0.16f), color}, top, corner);
    if (!pressed) continue;
    for (const IRECT& side : {top.FromLeft(2), top.FromRight(2)})  // the neighbours stand higher
      g.FillRect({COLOR_BLACK.WithAlpha(110), COLOR_BLACK.WithAlpha(40)}, side);
  }
  g.FillRect(COLOR_BLACK.WithAlpha(70), mRECT.FromTop(2));  // the lid's shadow
  // A second pass, because a black key overlaps both white neighbours and the right one would be
  // painted over it.
  for (int note = mLow; note <= mHigh; ++note) {
    if (!IsBlack(note)) continue;
    const IRECT key = GetKeyRECT(note);
    const bool pressed = IsKeyPressed(note);
    const IColor face = ColorOf(note);
    g.FillRoundRect(COLOR_BLACK.WithAlpha(90), {key.L, key.T, key.R + 1.5f, key.B + (pressed ? 1 : 2.5f)},
                    corner);
    g.FillRoundRect(look::Darker(face, 0.45f), key, corner);
    const IRECT top = {key.L + 1.5f, key.T, key.R - 1.5f, key.B - (pressed ? 2 : 5)};
    g.FillRoundRect({face, look::Lighter(face, 0.12f)}, top, corner);
    g.FillRect(COLOR_WHITE.WithAlpha(pressed ? 30 : 50), {top.L + 1, top.B - 1, top.R - 1, top.B});
  }
  if (IsDisabled()) DrawDisabled(g, mRECT, 0);
  g.PathClipRegion();
}

IWheelControl::IWheelControl(const IRECT& bounds, int controller, std::function<double()> position)
    : IControl(bounds), mController(controller), mPosition(std::move(position)), mSeen(Bends() ? 0.5 : 0) {
  SetDblAsSingleClick(true);
  if (mPosition) mSeen = mPosition();
  SetValue(mSeen);
}

void IWheelControl::Turn(double value) {
  if (!mHeld) return;
  SetValue(value);
  SetDirty(false);
  if (!Delegate()) return;
  // Read back since SetValue has clamped it. 0.75 gives a bend of 0.5, and 0.5 gives controller
  // value 64.
  const double v = GetValue();
  Delegate()->SendMidiMsgFromUI(Bends()
                                    ? IMidiMsg::PitchWheel(v * 2 - 1)
                                    : IMidiMsg::ControlChange(mController, static_cast<int>(v * 127 + 0.5)));
}

void IWheelControl::OnMouseDown(float, float, const IMouseMod&) {
  mHeld = true;
  SetDirty(false);
}

void IWheelControl::OnMouseDrag(float, float, float, float dY, const IMouseMod&) {
  // y grows downwards, so the way up is negative and raises the value. On a wheel 100 units high,
  // a dY of -25 takes 0.5 to 0.75.
  if (mRECT.H() > 0) Turn(GetValue() - static_cast<double>(dY) / mRECT.H());
}

void IWheelControl::OnMouseUp(float, float, const IMouseMod&) {
  // Before mHeld falls, or Turn would ignore it and the bend would stay.
  if (Bends()) Turn(0.5);
  mHeld = false;
  SetDirty(false);
}

// What it sent itself comes back a little later: only news count.
bool IWheelControl::IsDirty() {
  if (mPosition) {
    const double now = mPosition();
    // mSeen takes the new position even while the wheel is held, so what arrives during a drag
    // isn't applied after the release.
    if (std::exchange(mSeen, now) != now && !mHeld) SetValueFromDelegate(now);
  }
  return IControl::IsDirty();
}

void IWheelControl::Draw(IGraphics& g) {
  DrawWell(g, mRECT);
  const IRECT wheel = mRECT.Inset(3);
  // A cylinder: darker towards its ends, with ridges that turn with its notch.
  const IColor end = look::Darker(look::kWheel, 0.75f);
  g.PathRoundRect(wheel, 3);
  g.PathFill(Gradient::Vertical(wheel.T, wheel.B, {{0, end}, {0.5f, look::kWheel}, {1, end}}));
  const float reach = wheel.H() / 2 - 2, turn = (static_cast<float>(GetValue()) * 2 - 1) * kWheelTurn;
  const auto height = [&](float angle) { return wheel.MidY() - reach * std::sin(angle); };
  for (int ridge = -kRidges; ridge <= kRidges; ++ridge) {
    const float angle = turn + static_cast<float>(ridge) * kRidgeAngle, facing = std::cos(angle);
    // Ridge 0 is where the notch goes. Near 1.57 the surface turns edge-on; up to 1.45 the cosine
    // stays positive, and so do the alphas below.
    if (ridge == 0 || std::fabs(angle) > 1.45f) continue;
    const float y = height(angle);
    g.FillRect(COLOR_BLACK.WithAlpha(static_cast<int>(120 * facing)), {wheel.L + 2, y, wheel.R - 2, y + 1});
    g.FillRect(COLOR_WHITE.WithAlpha(static_cast<int>(34 * facing)),
               {wheel.L + 2, y + 1, wheel.R - 2, y + 2});
  }
  const float notch = height(turn);
  g.FillRoundRect(COLOR_BLACK.WithAlpha(130), IRECT::Around(wheel.MidX(), notch, wheel.W() - 4, 7), 2);
  g.FillRoundRect(mHeld || GetMouseIsOver() ? COLOR_WHITE : look::kPointer,
                  IRECT::Around(wheel.MidX(), notch, wheel.W() - 6, 3), 1.5f);
  if (IsDisabled()) DrawDisabled(g, mRECT);
}

}  // namespace iplug::igraphics
