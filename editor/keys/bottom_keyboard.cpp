#include "editor/keys/bottom_keyboard.h"

#include <cmath>

namespace editor {

using namespace iplug::igraphics;

BottomKeyboard::BottomKeyboard(KeyServices& keys, const IRECT& box)
    : IVKeyboardControl(box, 24, 107), mKeys(keys) {
  SetWantsMultiTouch(true);
  SetDblAsSingleClick(true);
}

bool BottomKeyboard::IsHeld(int note) const {
  return std::any_of(mFingers.begin(), mFingers.end(),
                     [note](const auto& f) { return f.second.note == note; });
}

// What sounds at the top of a key is a whisper; from some way down on it is as loud as can be.
int BottomKeyboard::VelocityAt(int note, float y) const {
  const IRECT key = GetKeyRECT(note);
  const float loudest = key.H() * (IsBlack(note) ? 0.62f : 0.82f);
  const float depth = std::clamp((y - key.T) / std::max(loudest, 1.f), 0.f, 1.f);
  return std::min(1 + static_cast<int>(std::lround(126 * (0.01f + 0.99f * depth))), 127);
}

void BottomKeyboard::Move(Finger& finger, int note) {
  if (note >= 0) note = mKeys.SnapToScale(note);
  if (note == finger.note) return;
  const int old = std::exchange(finger.note, -1);
  if (old >= 0 && !IsHeld(old)) mKeys.PlayNote(old, 0);
  const bool sounds = IsHeld(note);
  finger.note = note;
  if (note >= 0 && !sounds) mKeys.PlayNote(note, finger.velocity);
}

void BottomKeyboard::OnMouseDown(float x, float y, const IMouseMod& mod) {
  const int note = NoteAt(x, y);
  if (note < 0) return;
  Finger& finger = mFingers[mod.touch];
  finger.velocity = VelocityAt(note, y);
  Move(finger, note);
}

void BottomKeyboard::OnMouseDrag(float x, float y, float, float, const IMouseMod& mod) {
  const auto at = mFingers.find(mod.touch);
  if (at != mFingers.end()) Move(at->second, NoteAt(x, y));
}

void BottomKeyboard::OnMouseUp(float, float, const IMouseMod& mod) {
  const auto at = mFingers.find(mod.touch);
  if (at == mFingers.end()) return;
  Move(at->second, -1);
  mFingers.erase(at);
}

void BottomKeyboard::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  OnMouseUp(x, y, mod);
}

void BottomKeyboard::ResetPressedKeys() {
  for (auto& [touch, finger] : mFingers) Move(finger, -1);
  mFingers.clear();
}

bool BottomKeyboard::IsDirty() {
  for (int note = GetMinNote(); note <= GetMaxNote(); ++note) {
    const bool lit = mKeys.IsLit(note) || IsHeld(note);
    if (lit != IsKeyPressed(note)) SetKeyPressed(note, lit);
  }
  return IVKeyboardControl::IsDirty();
}

}  // namespace editor
