/*
 * Shows an octave of keys that switch pitch classes on and off in a block's kMidiMap parameter,
 * one bit for each, and a button that marks the sounding notes. A press changes the parameter,
 * Mask reads it back, and Paint shows it; the marks come from BlockServices, which IsDirty polls.
 */
#include "blocks/notes/note_map.h"

#include <cmath>

#include "framework/plugin/param.h"
#include "framework/plugin/plugin.h"
#include "instrument/numbers/block_params.h"

namespace blocks {
namespace {

constexpr int kKeys = 12;
constexpr float kBlack = 0.6f;  // of a white key's width and height
constexpr const char* kNames[kKeys] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};

}  // namespace

// --- Keys

MiniKeyboardControl::MiniKeyboardControl(const Services& services, const IRECT& box, int block)
    : Control(services.host, box, services.host.NumberOf(block, BlockParam::kMidiMap)),
      mBlocks(services.blocks),
      mBlock(block),
      mFirstNote(services.firstNote) {
  SetDblAsSingleClick(true);
}

// White keys have their middles at halves; a black one lies near the edge between its neighbours,
// as C# at 0.95. pitchClass must be 0 to 11.
float MiniKeyboardControl::MiddleOf(int pitchClass) {
  constexpr float kMiddles[kKeys] = {0.5f, 0.95f, 1.5f, 2.05f, 2.5f, 3.5f, 3.95f, 4.5f, 5, 5.5f, 6.05f, 6.5f};
  return kMiddles[pitchClass];
}

// On a box 140 wide a white key takes 20; C# has its middle at 19 and reaches 6 to each side, from
// 13 to 25.
IRECT MiniKeyboardControl::KeyBox(const IRECT& box, int pitchClass) const {
  const float white = box.W() / 7, middle = box.L + white * MiddleOf(pitchClass);
  const bool black = IsBlack(pitchClass);
  const float half = white / 2 * (black ? kBlack : 1);
  return {middle - half, box.T, middle + half, box.T + box.H() * (black ? kBlack : 1)};
}

// Black keys are asked first, as they lie over the white ones; Paint goes the other way round.
int MiniKeyboardControl::KeyAt(float x, float y) const {
  for (const bool black : {true, false}) {
    for (int key = 0; key < kKeys; ++key) {
      if (IsBlack(key) == black && KeyBox(Box(), key).Contains(Unzoomed(x), Unzoomed(y))) return key;
    }
  }
  return -1;
}

// Rounded, as a value that comes back as 4094.9999 would lose its lowest bit if cut off.
int MiniKeyboardControl::Mask() const {
  return static_cast<int>(std::lround(GetParam()->FromNormalized(GetValue())));
}

void MiniKeyboardControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  const int key = KeyAt(x, y);
  if (key < 0) return;
  // Bits are counted from mFirstNote: were that 9, C would have bit (0 + 12 - 9) % 12 = 3.
  const int bit = BitOf(key), mask = Mask() ^ bit;
  SetValueFromUserInput(GetParam()->ToNormalized(mask));
  if (!mHost.ReachesAllBlocks(mod)) return;
  // The others keep their other keys.
  for (int block = 0; block < kNumBlocks; ++block) {
    if (block == mBlock) continue;
    const int number = mHost.NumberOf(block, BlockParam::kMidiMap);
    const IParam& param = *Delegate()->GetParam(number);
    // The key is set as it is here, not flipped: with bit 4 now on, 3 becomes 7 and 7 stays 7.
    const double value = param.ToNormalized((param.Int() & ~bit) | (mask & bit));
    Delegate()->SendParameterValueFromUI(number, value);
    Delegate()->SendParameterValueFromDelegate(number, value, true);
  }
}

bool MiniKeyboardControl::IsDirty() {
  Update(mLit, mBlocks.MarksNotes(mBlock) ? mBlocks.SoundingNotes(mBlock) : 0);
  return Control::IsDirty();
}

void MiniKeyboardControl::PaintKey(IGraphics& g, const IRECT& box, int key) const {
  const bool black = IsBlack(key), on = Mask() & BitOf(key);
  const IRECT shape = KeyBox(box, key);
  const IColor face = black ? (on ? IColor{255, 30, 30, 35} : IColor{255, 80, 80, 90})
                            : (on ? IColor{255, 245, 245, 250} : IColor{255, 100, 100, 110});
  g.FillRect(face, shape);
  // mLit counts its bits from C, unlike Mask.
  if (on && mLit >> key & 1) g.FillRect(black ? IColor{180, 20, 180, 40} : IColor{180, 30, 220, 60}, shape);
  g.DrawRect({255, 50, 50, 60}, shape);
  g.DrawText({black ? 10.f : 11.f, black ? COLOR_WHITE : IColor{255, 30, 30, 35}, kBoldFont}, kNames[key],
             {shape.L, shape.B - 13, shape.R, shape.B - 1});
}

void MiniKeyboardControl::Paint(IGraphics& g, const IRECT& box) {
  for (const bool black : {false, true}) {
    for (int key = 0; key < kKeys; ++key) {
      if (IsBlack(key) == black) PaintKey(g, box, key);
    }
  }
}

// --- "Notes"

NoteHighlightButton::NoteHighlightButton(const Services& services, const IRECT& box, int block)
    : ToggleControl(services.host, box, -1, {"Notes", "Notes"}), mBlocks(services.blocks), mBlock(block) {}

void NoteHighlightButton::OnMouseDown(float, float, const IMouseMod& mod) {
  // Bits are blocks: block 2 alone is 4, all eight are 0xFF. This block's state decides for all;
  // the button itself changes when IsDirty sees it.
  mBlocks.MarkNotes(mHost.ReachesAllBlocks(mod) ? 0xFF : 1u << mBlock, GetValue() < 0.5);
}

bool NoteHighlightButton::IsDirty() {
  const double on = mBlocks.MarksNotes(mBlock) ? 1 : 0;
  if (on != GetValue()) SetValueFromDelegate(on);
  return ToggleControl::IsDirty();
}

}  // namespace blocks
