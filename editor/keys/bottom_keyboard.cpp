/*
 * Plays the keys along the bottom of the window, follows changes of the shared note range and
 * leaves the wheel to the host.
 */
#include "editor/keys/bottom_keyboard.h"

namespace editor {
namespace {

constexpr float kEdge = 5;  // of the window below the keys, which still plays them

}  // namespace

BottomKeyboard::BottomKeyboard(Host& host, KeyServices& keys, const IRECT& box)
    : SplitKeyboard(host, keys, box, keys.range.low, keys.range.high, {}), mHost(host), mRange(keys.range) {}

bool BottomKeyboard::IsHit(float x, float y) const {
  return IRECT{mRECT.L, mRECT.T, mRECT.R, mRECT.B + kEdge}.Contains(x, y);
}

void BottomKeyboard::OnMouseWheel(float x, float y, const IMouseMod& mod, float d) {
  mHost.TurnWheel(x, y, mod, d);
}

bool BottomKeyboard::IsDirty() {
  // Compares with the range last applied, so SetNoteRange() runs only on a change, before the base
  // class answers.
  if (mRange != mKeys.range) {
    mRange = mKeys.range;
    SetNoteRange(mRange.low, mRange.high);
  }
  return SplitKeyboard::IsDirty();
}

}  // namespace editor
