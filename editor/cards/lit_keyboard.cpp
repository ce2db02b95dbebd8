/*
 * Turns touches into notes and draws the keys by the state of the key services. Touches become a
 * key and a velocity here, and KeyFingers does the pressing and releasing. IsDirty() gathers the
 * look of each key into mLooks and the letters into mPrinted; ColorOf() and Draw() then read those
 * copies, so the picture is as fresh as the last call of IsDirty().
 */
#include "editor/cards/lit_keyboard.h"

#include <cmath>
#include <utility>

#include "controls/text.h"
#include "framework/graphics/faces.h"

namespace editor {
namespace {

constexpr float kReach = 25;         // so far beside the keys a finger still means the nearest
constexpr float kLeastForText = 10;  // a white key's width
constexpr IColor kLetterKey{255, 0, 170, 255}, kOutOfScale{255, 96, 98, 112};
constexpr IColor kChordRoot{255, 24, 126, 238}, kChordVoice{255, 84, 158, 232};

}  // namespace

LitKeyboard::LitKeyboard(KeyServices& keys, const IRECT& box, int low, int high, const Feel& feel)
    : IVKeyboardControl(box, low, high),
      mKeys(keys),
      mFeel(feel),
      mFingers(keys, feel.late),
      mLetters(keys.range.letters) {}

// --- Fingers

int LitKeyboard::KeyAt(float x, float y) const {
  // With keys from 100 to 500 across, a touch at 510 is within reach and is moved to 499, just
  // inside the last key.
  const IRECT& seen = GetTargetRECT();
  if (!seen.Grown(kReach).Contains(x, y)) return -1;
  return NoteAt(std::clamp(x, seen.L, seen.R - 1), std::clamp(y, seen.T, seen.B - 1));
}

// What sounds at the top of a key is a whisper.
int LitKeyboard::VelocityAt(int key, float y) const {
  // On a white key of a keyboard 100 high, full loudness lies 82 down. A touch at 41 has depth 0.5
  // and gives 1 + 64 = 65; the top edge gives 2.
  const float loudest = mRECT.H() * (IsBlack(key) ? mFeel.black : mFeel.white);
  const float depth = std::clamp((y - mRECT.T) / std::max(loudest, 1.f), 0.f, 1.f);
  return std::min(1 + static_cast<int>(std::lround(126 * (0.01f + 0.99f * depth))), 127);
}

void LitKeyboard::OnMouseDown(float x, float y, const IMouseMod& mod) {
  // Only new presses are held back while silenced. Drags and lifts still get through, so notes
  // that already sound can end.
  if (const int key = KeyAt(x, y); key >= 0 && !mKeys.silenced)
    mFingers.Press(mod.touch, key, VelocityAt(key, y));
}

void LitKeyboard::OnMouseDrag(float x, float y, float, float, const IMouseMod& mod) {
  // Beside the keys this slides to -1, which ends the note but keeps the finger, so it can come
  // back and play on.
  mFingers.Slide(mod.touch, KeyAt(x, y));
}

void LitKeyboard::OnMouseUp(float, float, const IMouseMod& mod) {
  mFingers.Lift(mod.touch, Graphics() ? Graphics()->Now() : 0);
}

// --- Picture

bool LitKeyboard::IsDirty() {
  // Lifted notes have no timer of their own; they end when this is called.
  if (Graphics()) mFingers.EndLate(Graphics()->Now());
  if (std::exchange(mLetters, mKeys.range.letters) != mKeys.range.letters) SetDirty(false);
  for (size_t i = 0; Graphics() && i < mPrinted.size();
       ++i) {  // the user may choose another layout at any time
    std::string letter = Graphics()->Window().LetterAt(KeyRange::kLetterKeys[i]);
    if (letter == mPrinted[i]) continue;
    mPrinted[i] = std::move(letter);
    SetDirty(false);
  }
  for (int note = GetMinNote(); note <= GetMaxNote(); ++note) {
    KeyLook look = mKeys.LookOf(note);
    // Folded in before the comparison, so that chord notes and held keys light up and also count
    // as a change.
    look.lit |= look.isRoot || look.isVoice || mKeys.IsHeld(note);
    SetKeyPressed(note, look.lit);
    if (look == LookOf(note)) continue;
    mLooks[static_cast<size_t>(note)] = look;
    SetDirty(false);
  }
  return IVKeyboardControl::IsDirty();
}

int LitKeyboard::LetterOf(int note) const {
  // With mLetters at 48, note 52 is the letter key at index 4.
  const int at = note - mLetters;
  return at >= 0 && at <= KeyRange::kLetterSpan ? at : -1;
}

IColor LitKeyboard::ColorOf(int note) const {
  const KeyLook& look = LookOf(note);
  const IColor plain = IVKeyboardControl::ColorOf(note);
  // Roots and voices are lit as well, so they must be tested before the plain lit color, or it
  // would hide theirs.
  if (look.isRoot) return kChordRoot;
  if (look.isVoice) return kChordVoice;
  if (look.lit) return plain;
  if (!look.inScale) return look::Mix(plain, kOutOfScale, IsBlack(note) ? 0.5f : 0.4f);
  return LetterOf(note) >= 0 ? look::Mix(plain, kLetterKey, IsBlack(note) ? 0.22f : 0.14f) : plain;
}

void LitKeyboard::Draw(IGraphics& g) {
  IVKeyboardControl::Draw(g);
  if (GetWhiteKeyWidth() < kLeastForText) return;
  const float blackEnd = mRECT.T + kBlackHeightRatio * mRECT.H();
  // The smaller ratio counts: keys 45 wide on a keyboard 300 high give 1.5, not 2.
  const float large = std::clamp(std::min(GetWhiteKeyWidth() / 30, mRECT.H() / 150), 1.f, 2.f);
  for (int note = GetMinNote(); note <= GetMaxNote(); ++note) {
    const IRECT key = GetKeyRECT(note);
    const bool isLight = !IsBlack(note) && !LookOf(note).lit;
    const IColor color = isLight ? look::kTextOnFace : COLOR_WHITE;
    if (const int letter = LetterOf(note); letter >= 0) {
      // Black keys carry the letter at their lower end, white ones just below the black keys,
      // where they are at full width.
      const IRECT place = IsBlack(note) ? IRECT{key.L, key.B - 5 - 19 * large, key.R, key.B - 5}
                                        : IRECT{key.L, blackEnd + 1, key.R, blackEnd + 1 + 17 * large};
      const float size =
          IsBlack(note) ? std::min(0.9f * key.W(), 10 * large) : std::min(0.7f * key.W(), 12 * large);
      g.DrawText({size, color, kBoldFont}, mPrinted[static_cast<size_t>(letter)], place);
    }
    if (note % 12 == 0) {
      // Note 60 becomes "C4".
      const std::string name = "C" + std::to_string(note / 12 - 1);
      const IText text{std::max(10 * large, LeastText(g)), color, kBoldFont};
      if (g.TextWidth(text, name) <= key.W() + 5) g.DrawText(text, name, key.FromBottom(20 * large));
    }
  }
}

}  // namespace editor
