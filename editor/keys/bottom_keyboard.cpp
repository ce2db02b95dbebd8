#include "editor/keys/bottom_keyboard.h"

#include <cmath>

#include "controls/text.h"
#include "framework/graphics/faces.h"

namespace editor {
namespace {

constexpr float kReach = 25;         // so far beside the keys a finger still means the nearest
constexpr float kEdge = 5;           // of the window below the keys, which still plays them
constexpr float kLeastForText = 10;  // a white key's width
constexpr IColor kLetterKey{255, 0, 170, 255}, kOutOfScale{255, 96, 98, 112};
constexpr IColor kChordRoot{255, 24, 126, 238}, kChordVoice{255, 84, 158, 232};

}  // namespace

BottomKeyboard::BottomKeyboard(Host& host, KeyServices& keys, const IRECT& box)
    : IVKeyboardControl(box, keys.range.low, keys.range.high), mHost(host), mKeys(keys), mRange(keys.range) {}

// --- Fingers

bool BottomKeyboard::IsHit(float x, float y) const {
  return IRECT{mRECT.L, mRECT.T, mRECT.R, mRECT.B + kEdge}.Contains(x, y);
}

int BottomKeyboard::KeyAt(float x, float y) const {
  if (!mRECT.Grown(kReach).Contains(x, y)) return -1;
  return NoteAt(std::clamp(x, mRECT.L, mRECT.R - 1), std::clamp(y, mRECT.T, mRECT.B - 1));
}

// What sounds at the top of a key is a whisper; from some way down on it is as loud as can be.
int BottomKeyboard::VelocityAt(int key, float y) const {
  const float loudest = mRECT.H() * (IsBlack(key) ? kBlackHeightRatio : 0.82f);
  const float depth = std::clamp((y - mRECT.T) / std::max(loudest, 1.f), 0.f, 1.f);
  return std::min(1 + static_cast<int>(std::lround(126 * (0.01f + 0.99f * depth))), 127);
}

void BottomKeyboard::Move(Finger& finger, int key) {
  const int note = key >= 0 ? mKeys.SnapToScale(key) : -1;
  if (note == finger.note) return;
  const int old = std::exchange(finger.note, note);
  if (old >= 0) mKeys.Release(old);
  if (note >= 0) mKeys.Press(note, finger.velocity);
}

void BottomKeyboard::OnMouseDown(float x, float y, const IMouseMod& mod) {
  const int key = KeyAt(x, y);
  if (key < 0 || mKeys.silenced) return;
  Finger& finger = mFingers[mod.touch];
  finger.velocity = VelocityAt(key, y);
  Move(finger, key);
}

void BottomKeyboard::OnMouseDrag(float x, float y, float, float, const IMouseMod& mod) {
  const auto at = mFingers.find(mod.touch);
  if (at != mFingers.end()) Move(at->second, KeyAt(x, y));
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

void BottomKeyboard::OnMouseWheel(float x, float y, const IMouseMod& mod, float d) {
  mHost.TurnWheel(x, y, mod, d);
}

// --- Picture

bool BottomKeyboard::IsDirty() {
  if (mRange != mKeys.range) {
    mRange = mKeys.range;
    SetNoteRange(mRange.low, mRange.high);
  }
  for (int note = mRange.low; note <= mRange.high; ++note) {
    KeyLook look = mKeys.LookOf(note);
    look.lit |= look.isRoot || look.isVoice || mKeys.IsHeld(note);
    SetKeyPressed(note, look.lit);
    if (look == LookOf(note)) continue;
    mLooks[static_cast<size_t>(note)] = look;
    SetDirty(false);
  }
  return IVKeyboardControl::IsDirty();
}

const char* BottomKeyboard::LetterOf(int note) const {
  static constexpr const char* kLetters[] = {"A", "W", "S", "E", "D", "F", "T", "G",
                                             "Y", "H", "U", "J", "K", "O", "L"};
  const int at = note - mRange.letters;
  return at >= 0 && at <= KeyRange::kLetterSpan ? kLetters[at] : nullptr;
}

IColor BottomKeyboard::ColorOf(int note) const {
  const KeyLook& look = LookOf(note);
  const IColor plain = IVKeyboardControl::ColorOf(note);
  if (look.isRoot) return kChordRoot;
  if (look.isVoice) return kChordVoice;
  if (look.lit) return plain;
  if (!look.inScale) return look::Mix(plain, kOutOfScale, IsBlack(note) ? 0.5f : 0.4f);
  return LetterOf(note) ? look::Mix(plain, kLetterKey, IsBlack(note) ? 0.22f : 0.14f) : plain;
}

void BottomKeyboard::Draw(IGraphics& g) {
  IVKeyboardControl::Draw(g);
  if (GetWhiteKeyWidth() < kLeastForText) return;
  const float blackEnd = mRECT.T + kBlackHeightRatio * mRECT.H();
  for (int note = mRange.low; note <= mRange.high; ++note) {
    const IRECT key = GetKeyRECT(note);
    const bool isLight = !IsBlack(note) && !LookOf(note).lit;
    const IColor color = isLight ? look::kTextOnFace : COLOR_WHITE;
    if (const char* letter = LetterOf(note)) {
      const IRECT place = IsBlack(note) ? IRECT{key.L, key.B - 24, key.R, key.B - 5}
                                        : IRECT{key.L, blackEnd + 1, key.R, blackEnd + 18};
      const float size = IsBlack(note) ? std::min(0.9f * key.W(), 10.f) : std::min(0.7f * key.W(), 12.f);
      g.DrawText({size, color, kBoldFont}, letter, place);
    }
    if (note % 12 == 0) {
      const std::string name = "C" + std::to_string(note / 12 - 1);
      DrawFittedText(g, {10, color, kBoldFont}, name, key.FromBottom(20).Inset(1, 0));
    }
  }
}

}  // namespace editor
