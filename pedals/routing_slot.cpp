/*
 * Shows how much of one block goes into one pedal and lets the mouse change it, as a switch pulled
 * up and down or as a sideways fader. A press records the value, whether the send was on, and the
 * pedal's mix. A drag works from these three, so it needs the press before it. Letting go without
 * a pull switches the send instead, unless this is a fader.
 */
#include "pedals/routing_slot.h"

#include <cmath>

#include "controls/text.h"
#include "pedals/board.h"
#include "pedals/pedal_edits.h"
#include "pedals/pedal_table.h"

namespace pedals {

FXRoutingMatrixSlot::FXRoutingMatrixSlot(Host& host, FXOverlay& board, int slot, int block)
    : Control(host, {}, FXSendParamNumber(slot, block)),
      mBoard(board),
      mSlot(slot),
      mBlock(block),
      mIsFader(IsVolumeSlot(slot)) {
  SetDblAsSingleClick(true);
}

void FXRoutingMatrixSlot::OnMouseDown(float, float, const IMouseMod&) {
  mPulled = GetValue();
  mWasOn = mPulled >= kLeastSend;
  const iplug::IParam* mix = Delegate()->GetParam(MixParamOf(mSlot));
  mMix = mix ? mix->Value() : 0;
}

// A pull down ends just before the send goes out: only a click takes the block out of the pedal.
void FXRoutingMatrixSlot::OnMouseDrag(float, float, float dX, float dY, const IMouseMod& mod) {
  constexpr double kWay = 240, kFine = 10;
  // The pointer's way from 0 to 1. A fader 126 wide leaves 120 for its handle but takes 420 of
  // pull; a narrow one takes at least 360. With S or C held, ten times as much.
  const double way = mIsFader ? std::max((Box().W() - 6) * 3.5, 360.0) : kWay;
  const double moved = (mIsFader ? dX : -dY) / (mod.S || mod.C ? way * kFine : way);
  Graphics()->HoldPointer(mod);
  // The sum is kept here and not read back from the parameter, as the value written below may be
  // held at kLeastSend while the hand goes on.
  mPulled = std::clamp(mPulled + moved, 0.0, 1.0);
  const bool staysOn = !mIsFader && mWasOn;
  Change(staysOn ? std::max(mPulled, kLeastSend) : mPulled, {});
  // Only a send that was off at the press touches the mix: coming on opens it, and going off again
  // restores what the press found.
  if (mWasOn) return;
  const int mix = MixParamOf(mSlot);
  if (HasSend(*Delegate(), mSlot, mBlock)) {
    OpenMix(*Delegate(), mSlot);
  } else if (mix >= 0 && Delegate()->GetParam(mix)->Value() != mMix) {
    SetParam(*Delegate(), mix, mMix);  // pulled back again
  }
}

void FXRoutingMatrixSlot::OnMouseUp(float, float, const IMouseMod& mod) {
  if (!mIsFader && !Graphics()->IsPull(mod.touch)) SwitchSend(mBoard.Services(), *Delegate(), mSlot, mBlock);
}

std::string FXRoutingMatrixSlot::HintAt(float, float) const {
  const std::string block = "OSC " + std::to_string(mBlock + 1);
  return mIsFader ? block + ": Its level behind this pedal. Pull sideways."
                  : block + ": Click to send it through this pedal, pull up or down for a part of it.";
}

void FXRoutingMatrixSlot::Paint(IGraphics& g, const IRECT& box) {
  constexpr float kCorner = 3;
  const bool lit = GetMouseIsOver();
  const auto value = static_cast<float>(GetValue());
  g.FillRoundRect(look::kStrip, box, kCorner);
  if (value > 0.001f) {
    const IRECT bar = IRECT::Sized(box.L + 1, box.T + 1, (box.W() - 2) * value, box.H() - 2);
    g.FillRoundRect(look::Darker(BlockColor(mBlock), 0.25f), bar, kCorner - 1);
  }
  if (lit) g.FillRoundRect(look::kHover, box, kCorner);
  g.DrawRoundRect(COLOR_WHITE.WithAlpha(lit ? 255 : 120), box, kCorner, lit ? 1.5f : 1);
  const std::string number = std::to_string(mBlock + 1);
  if (!mIsFader) return DrawRaisedText(g, {11, COLOR_WHITE, kBoldFont}, "OSC" + number, box);
  const float x = box.L + 3 + value * (box.W() - 6);
  for (const float end : {box.T + 6, box.B - 6})  // above and below the writing
    g.FillRoundRect(COLOR_WHITE, IRECT::Around(x, end, 4, 8), 2);
  const IText text{13, COLOR_WHITE, kBoldFont, EAlign::Near};
  // Both step aside where the handle would cross them.
  constexpr float kGap = 7;
  const std::string name = "OSC " + number, level = std::to_string(std::lround(100 * value)) + "%";
  float left = box.L + 12, right = box.R - 12;
  // With left at 12, a name 40 wide and the handle at 20, the name would be crossed (5 < 20 < 59),
  // so it starts at 27.
  if (x > left - kGap && x < left + g.TextWidth(text, name) + kGap) left = x + kGap;
  if (x < right + kGap && x > right - g.TextWidth(text, level) - kGap) right = x - kGap;
  DrawRaisedText(g, text, name, {left, box.T, right, box.B});
  DrawRaisedText(g, text.WithAlign(EAlign::Far), level, {left, box.T, right, box.B});
}

}  // namespace pedals
