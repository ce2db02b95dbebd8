/*
 * Two buttons that show the playing mode of the key services and change it. IsDirty() copies the
 * mode into mMode, and Paint() draws from that copy alone. A press asks the services afresh, and
 * what is chosen in a menu goes back to them through ChooseKeyItem().
 */
#include "editor/cards/key_buttons.h"

#include <string>

#include "controls/text.h"
#include "editor/services/key_menus.h"
#include "framework/graphics/faces.h"
#include "instrument/synth/scales.h"

namespace editor {
namespace {

constexpr double kBlink = 0.35;     // seconds
constexpr float kRoomForMore = 95;  // wide enough for the longer texts
constexpr const char* kShortScales[] = {"Off",      "Major",    "Minor",  "Harm Min",   "Mel Min",
                                        "Dorian",   "Phrygian", "Lydian", "Mixolydian", "Locrian",
                                        "Pent Maj", "Pent Min", "Blues",  "Whole Tone", "Diminished"};
// Paint() indexes the names by scale number, so a new scale needs its short name here, at the same
// position.
static_assert(std::size(kShortScales) == kNumScales);

void DrawButton(IGraphics& g, const IRECT& box, IColor face, const std::string& text, bool hovered) {
  DrawFace(g, box, face, {.hovered = hovered});
  DrawFittedText(g, {13, TextOnFace(face, COLOR_WHITE, false), kBoldFont}, text, box.Inset(4, 0));
}

}  // namespace

bool ScaleButton::IsDirty() {
  Update(mMode, mKeys.Mode());
  return Control::IsDirty();
}

void ScaleButton::Paint(IGraphics& g, const IRECT& box) {
  // Scale 0 means none. Otherwise the root's name comes first, then the short one, such as "Harm
  // Min" for scale 3.
  const std::string text =
      mMode.scale == 0 ? "SCALES"
                       : std::string(GetRootNoteName(mMode.scaleRoot)) + " " + kShortScales[mMode.scale];
  DrawButton(g, box, mMode.scale == 0 ? look::kFaceQuiet : IColor{255, 14, 106, 130}, text, GetMouseIsOver());
}

void ScaleButton::OnMouseDown(float, float, const IMouseMod&) {
  // The menu is kept between presses, so without this its items would pile up.
  mMenu.Clear();
  AddScaleItems(mMenu, mKeys.Mode());
  Graphics()->CreatePopupMenu(*this, mMenu, GetRECT());
}

void ScaleButton::OnPopupMenuSelection(IPopupMenu* menu, int) {
  ChooseKeyItem(mKeys, menu);
}

bool ChordButton::IsDirty() {
  Update(mMode, mKeys.Mode());
  const bool blinks = mMode.recordsChord && Graphics();
  // Even steps of 0.35 seconds are bright: 0.2 falls in step 0, 0.5 in the dark step 1, and 0.8 in
  // step 2. Outside a recording it stays false.
  Update(mBright, blinks && static_cast<int64_t>(Graphics()->Now() / kBlink) % 2 == 0);
  return Control::IsDirty();
}

void ChordButton::Paint(IGraphics& g, const IRECT& box) {
  const bool isWide = box.W() >= kRoomForMore;
  IColor face = look::kFaceQuiet;
  std::string text = isWide ? "REC CHORD" : "CHORD";
  // Recording is tested first, so it shows even when a chord is already there.
  if (mMode.recordsChord) {
    face = mBright ? IColor{255, 200, 30, 30} : IColor{255, 92, 20, 20};
    text = isWide ? "\u25CF STOP REC" : "\u25CF REC";
  } else if (mMode.hasChord && mMode.playsChord) {
    face = {255, 22, 104, 54};
    // The count appears from two notes on and only with enough room: "CHORD (4)".
    text = isWide && mMode.chordNotes > 1 ? "CHORD (" + std::to_string(mMode.chordNotes) + ")" : "CHORD";
  } else if (mMode.hasChord) {
    face = {255, 40, 62, 50};
    text = "CHORD (OFF)";
  }
  DrawButton(g, box, face, text, GetMouseIsOver());
  if (!mMode.oneKeyFlip || mMode.recordsChord) return;
  g.FillCircle({255, 30, 130, 175}, box.L + 4, box.T + 4, 7);
  g.DrawText({10, COLOR_WHITE, kBoldFont}, "1", IRECT::Around(box.L + 4, box.T + 4, 12, 12));
}

void ChordButton::OnMouseDown(float, float, const IMouseMod& mod) {
  const PlayingMode mode = mKeys.Mode();
  // The right button gets past this even during a recording, and reaches the menu.
  if (!mod.R && (mode.recordsChord || !mode.hasChord)) return mKeys.RecordChord(!mode.recordsChord);
  mMenu.Clear();
  AddChordItems(mMenu, mode);
  Graphics()->CreatePopupMenu(*this, mMenu, GetRECT());
}

void ChordButton::OnPopupMenuSelection(IPopupMenu* menu, int) {
  ChooseKeyItem(mKeys, menu);
}

}  // namespace editor
