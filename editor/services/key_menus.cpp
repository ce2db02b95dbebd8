/*
 * Fills the chord and scale menus from the present playing mode and turns a chosen item back into
 * one call on KeyServices. Items are told apart by their tags alone, so both menus share one set
 * of numbers and one ChooseKeyItem().
 */
#include "editor/services/key_menus.h"

#include <memory>

#include "instrument/synth/scales.h"

namespace editor {
namespace {

using iplug::igraphics::IPopupMenu;

// Roots take 200 to 211 and scales begin at 301, since scale 0 has kNoScale. The ranges must not
// meet, as ChooseKeyItem() tests them from the top down.
enum Choice { kRecord = 1, kStop, kClear, kPlay, kOneKey, kNoScale = 100, kRoot = 200, kScale = 300 };

int Checked(bool on) {
  return on ? IPopupMenu::kChecked : IPopupMenu::kNoFlags;
}

}  // namespace

void AddChordItems(IPopupMenu& menu, const PlayingMode& mode) {
  // A chord can't be cleared while one is being recorded.
  const bool canClear = mode.hasChord && !mode.recordsChord;
  menu.AddItem("1 Key flip", kOneKey, Checked(mode.oneKeyFlip));
  menu.AddSeparator();
  if (mode.recordsChord) {
    menu.AddItem("Stop Recording Chord", kStop);
  } else {
    menu.AddItem(mode.hasChord ? "Record New Chord" : "Record Chord", kRecord);
    if (mode.hasChord) menu.AddItem("Chord Playback", kPlay, Checked(mode.playsChord));
  }
  menu.AddItem("Clear Chord", kClear, canClear ? IPopupMenu::kNoFlags : IPopupMenu::kDisabled);
}

void AddScaleItems(IPopupMenu& menu, const PlayingMode& mode) {
  auto roots = std::make_unique<IPopupMenu>();
  for (int root = 0; root < 12; ++root)
    roots->AddItem(GetRootNoteName(root), kRoot + root, Checked(root == mode.scaleRoot));
  menu.AddItem(GetScaleName(0), kNoScale, Checked(mode.scale == 0));
  menu.AddSeparator();
  menu.AddItem("Scale Root", std::move(roots));
  menu.AddSeparator();
  for (int scale = 1; scale < kNumScales; ++scale)
    menu.AddItem(GetScaleName(scale), kScale + scale, Checked(scale == mode.scale));
}

void ChooseKeyItem(KeyServices& keys, const IPopupMenu* menu) {
  if (!menu || !menu->GetChosenItem()) return;
  const PlayingMode mode = keys.Mode();
  const int choice = menu->GetChosenItem()->GetTag();
  // Root and scale are set together, so the one that wasn't chosen is passed on as it is: 303 sets
  // scale 3 on the old root, 207 sets root 7 with the old scale.
  if (choice > kScale) return keys.SetScale(mode.scaleRoot, choice - kScale);
  if (choice >= kRoot) return keys.SetScale(choice - kRoot, mode.scale);
  if (choice == kNoScale) return keys.SetScale(mode.scaleRoot, 0);
  if (choice == kRecord || choice == kStop) return keys.RecordChord(choice == kRecord);
  if (choice == kClear) return keys.ClearChord();
  // Switches are turned from the mode as it is now, not as it was when the menu was filled.
  if (choice == kPlay) return keys.PlayChord(!mode.playsChord);
  if (choice == kOneKey) return keys.SetOneKeyFlip(!mode.oneKeyFlip);
}

}  // namespace editor
