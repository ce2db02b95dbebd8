/*
 * Lays the split lanes over a piano and shares out the pointer between them: the lanes are asked
 * first, and the keys get what they refuse. It also tells the lanes where keys lie, even keys
 * outside its range or scrolled out of sight.
 */
#include "editor/cards/split_keyboard.h"

#include <algorithm>

namespace editor {

SplitKeyboard::SplitKeyboard(Host& host, KeyServices& keys, const IRECT& box, int low, int high,
                             const Feel& feel)
    : LitKeyboard(keys, box, low, high, feel), mLanes(*this, host, *this) {}

void SplitKeyboard::OnMouseDown(float x, float y, const IMouseMod& mod) {
  // Silenced keys let no lane be grabbed, but drags and lifts aren't tested for it, so a hold
  // begun before still ends properly.
  if (mKeys.silenced || !mLanes.Press(x, y, mod.touch)) LitKeyboard::OnMouseDown(x, y, mod);
}
void SplitKeyboard::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  if (!mLanes.Drag(x, mod.touch)) LitKeyboard::OnMouseDrag(x, y, dX, dY, mod);
}
void SplitKeyboard::OnMouseUp(float x, float y, const IMouseMod& mod) {
  if (!mLanes.Lift(mod.touch)) LitKeyboard::OnMouseUp(x, y, mod);
}
void SplitKeyboard::OnMouseOver(float x, float y, const IMouseMod&) {
  if (!mKeys.silenced) mLanes.Hover(x, y);
}

void SplitKeyboard::ResetPressedKeys() {
  LitKeyboard::ResetPressedKeys();
  mLanes.LetGo();
}

int SplitKeyboard::KeyNear(float x) const {
  const IRECT& seen = GetTargetRECT();
  // Clamping to just inside the seen part makes a finger beyond the edge count as on the outermost
  // visible key.
  const int note = NoteAt(std::clamp(x, seen.L + 1, seen.R - 1), GetRECT().T + 1);
  return note >= 0 ? note : x < GetRECT().L ? GetMinNote() : GetMaxNote();
}

float SplitKeyboard::LeftOf(int key) const {
  // A key out of range shrinks to the nearer edge, so a lane reaching past the piano ends there.
  return key < GetMinNote() ? GetRECT().L : key > GetMaxNote() ? GetRECT().R : GetKeyRECT(key).L;
}
float SplitKeyboard::RightOf(int key) const {
  return key < GetMinNote() ? GetRECT().L : key > GetMaxNote() ? GetRECT().R : GetKeyRECT(key).R;
}

SplitKeyboard::Room SplitKeyboard::LaneRoom() const {
  constexpr float kLetters = 23;  // at the lower end of black keys
  const float keys = GetRECT().H();
  const float height = std::min({0.45f * keys - 2, kBlackHeightRatio * keys - kLetters, 200.f});
  return {height, 1, 3, 22};
}

bool SplitKeyboard::IsDirty() {
  // Asked before the base class, so that a changed lane is repainted in this same round.
  if (mLanes.Follow()) SetDirty(false);
  return LitKeyboard::IsDirty();
}

void SplitKeyboard::Draw(IGraphics& g) {
  LitKeyboard::Draw(g);
  mLanes.Draw(g);
}

}  // namespace editor
