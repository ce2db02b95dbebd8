/*
 * Draws an arrow button that shifts the piano's range or changes how many octaves it shows. The
 * range belongs to KeyServices, so other controls can change it too; IsDirty therefore polls it
 * for the disabled state and the octave count. A click changes the range and starts a short flash,
 * which an animation ends.
 */
#include "editor/keys/octave_button.h"

#include "controls/text.h"
#include "editor/services.h"
#include "framework/graphics/faces.h"

namespace editor {
namespace {

constexpr int kFlashMilliseconds = 220;
constexpr IColor kFlashFace{255, 0, 155, 215};

}  // namespace

BottomKeyboardOctaveButton::BottomKeyboardOctaveButton(Host& host, KeyServices& keys, const IRECT& box,
                                                       Mode mode, int direction)
    : Control(host, box), mKeys(keys), mMode(mode), mDirection(direction) {
  SetDblAsSingleClick(true);
}

bool BottomKeyboardOctaveButton::CanActivate() const {
  return mMode == kShift ? mKeys.range.CanShift(mDirection) : mKeys.range.CanResize(mDirection);
}

bool BottomKeyboardOctaveButton::IsDirty() {
  // Equal means out of step: it can act but is disabled, or the reverse. Only then is the state
  // flipped.
  if (CanActivate() == IsDisabled()) SetDisabled(!IsDisabled());
  Update(mOctaves, mKeys.range.Octaves());
  return Control::IsDirty();
}

void BottomKeyboardOctaveButton::OnMouseDown(float, float, const IMouseMod&) {
  // The disabled state is only as fresh as the last IsDirty, so the range itself is asked again.
  if (!CanActivate()) return;
  // Notes end before the keys move, while the range is still the one they were started in.
  mKeys.ReleaseAll();
  if (mMode == kShift) {
    mKeys.range.Shift(mDirection);
  } else {
    mKeys.range.Resize(mDirection);
  }
  mFlash = true;
  // Progress reaches 1 after 220 ms; until then the face stays lit.
  SetAnimation([this](IControl*) {
    if (GetAnimationProgress() < 1) return;
    mFlash = false;
    OnEndAnimation();
  });
  StartAnimation(kFlashMilliseconds);
}

void BottomKeyboardOctaveButton::Paint(IGraphics& g, const IRECT& box) {
  const IColor face = mFlash ? kFlashFace : look::kFaceQuiet;
  DrawFace(g, box.Inset(1), face,
           {.hovered = GetMouseIsOver(), .pressed = mFlash, .disabled = IsDisabled(), .shadow = false});
  const IColor color = TextOnFace(face, mFlash || GetMouseIsOver() ? COLOR_WHITE : look::kText, IsDisabled());
  const bool counts = mMode == kCount;
  const float x = box.MidX(), y = counts ? box.B - 0.27f * box.H() : box.MidY();
  // At a width of 20, dy is 5.4 and dx 4.3. The sign of dx turns the arrow: its tip is at x + dx,
  // so -1 points left.
  const float dy = std::clamp(0.27f * box.W(), 3.f, 6.f);
  const float dx = 0.8f * dy * static_cast<float>(mDirection);
  g.DrawLine(color, x - dx, y - dy, x + dx, y, 2.2f, EEnds::Round);
  g.DrawLine(color, x + dx, y, x - dx, y + dy, 2.2f, EEnds::Round);
  if (!counts) return;
  // "11 OCT", one below the other.
  const IRECT label{box.L + 1, box.T + 0.08f * box.H(), box.R - 1, box.T + 0.52f * box.H()};
  const IText small = IText{LeastText(g), color, kBoldFont};
  const std::string count = std::to_string(mOctaves);
  // A box 40 high gives a label of 17.6, so each line has 8.8. If the smallest legible text is
  // higher, or OCT is too wide, the number stands alone in the whole label.
  if (small.size > label.H() / 2 || g.TextWidth(small, "OCT") > label.W())
    return DrawFittedText(g, {11, color, kBoldFont}, count, label);
  DrawFittedText(g, {10, color, kBoldFont}, count, label.FromTop(label.H() / 2));
  DrawFittedText(g, small, "OCT", label.FromBottom(label.H() / 2));
}

Row OctaveButton(BottomKeyboardOctaveButton::Mode mode, int direction, int tag) {
  static constexpr auto kMake = [](const Making& m) -> IControl* {
    const auto its =
        m.row.option >= 2 ? BottomKeyboardOctaveButton::kCount : BottomKeyboardOctaveButton::kShift;
    return new BottomKeyboardOctaveButton(m.services.host, All(m).keys, m.box, its,
                                          m.row.option % 2 ? 1 : -1);
  };
  const Row row{kMake, {0, 0, 20, 40}};
  // Packs both choices into one number, which kMake unpacks: kCount with direction 1 gives 3, and
  // 3 >= 2 means kCount, 3 % 2 means upwards. kShift must stay 0 and kCount 1.
  return row.Tagged(tag).Option(2 * mode + (direction > 0));
}

}  // namespace editor
