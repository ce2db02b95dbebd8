/*
 * One class serves as each of the preset buttons, and its action picks the label and hint from a
 * table and the work to do when pressed. Most of that work, with its questions, lies in the preset
 * actions. For a new name the button opens a text entry over the preset display, and for an import
 * it may open a menu; both answers come back to it in callbacks. After a rescan that brought
 * something, it also draws its own turning arrows.
 */
#include "controls/preset_button.h"

#include "controls/icons.h"
#include "controls/preset_actions.h"
#include "controls/preset_display.h"

namespace controls {
namespace {

constexpr int kTurnMilliseconds = 670;
constexpr float kEntryWidth = 200;

struct Kind {
  ButtonFace face;
  const char* hint;
};

// In the order of PresetAction.
constexpr Kind kKinds[] = {
    {{.label = "SAVE"}, "Save: Overwrite current preset."},
    {{.label = "SAVE AS", .shortLabel = "AS"}, "Save As: Save as new preset."},
    {{.label = "RENAME"}, "Rename: Change preset name."},
    {{.label = "LOAD"}, "Load: Load a preset from file."},
    {{.label = "DELETE"}, "Delete: Delete current preset."},
    {{.label = "RESET"}, "Init: Reset to default settings."},
    {{.icon = DrawUpArrow}, "Previous Preset: Load the one before this."},
    {{.icon = DrawDownArrow}, "Next Preset: Load the one after this."},
    {{.icon = [](Painter& g, const IRECT& box, IColor color) { DrawRenew(g, box, color); }},
     "Rescan Presets: Refresh the preset list from disk."},
    {{.label = "DEFAULT"}, "Init: Reset to default settings."},
};
// The action is the index into the table. A new action without a row stops the build, as long as
// kDefault stays the last; the order of the rows isn't checked.
static_assert(std::size(kKinds) == static_cast<size_t>(PresetAction::kDefault) + 1);

}  // namespace

PresetButton::PresetButton(Host& host, PresetHost& presets, const IRECT& box, PresetAction action)
    : FramedButton(host, box), mPresets(presets), mAction(action) {
  SetTextEntryLength(kLongestPresetName);
  SetTextNeedsReturn(true);
}

std::string PresetButton::HintAt(float, float) const {
  return kKinds[static_cast<size_t>(mAction)].hint;
}

ButtonFace PresetButton::Face() const {
  ButtonFace face = kKinds[static_cast<size_t>(mAction)].face;
  // Renaming and deleting need a file of the user's own: a sound without a path and a factory
  // preset both disable these buttons.
  const bool needsFile = mAction == PresetAction::kRename || mAction == PresetAction::kDelete;
  const std::string& path = mPresets.CurrentPath();
  face.canPress = !needsFile || (!path.empty() && !mPresets.IsFactory(path));
  return face;
}

void PresetButton::Press(const IMouseMod&) {
  IGraphics& g = *Graphics();
  switch (mAction) {
    case PresetAction::kSave:
      return SavePreset(g, mPresets);
    case PresetAction::kSaveAs:
    case PresetAction::kRename:
      return AskForName();
    case PresetAction::kLoad:
      // Without packs a single file is all that can be chosen, so the menu is skipped.
      if (!mPresets.HasPacks()) return AskForPresets(g, mPresets, ImportKind::kPreset);
      mMenu.Clear();
      // The tag carries the kind, and OnPopupMenuSelection turns it back. So the entries can
      // change their order or wording freely.
      mMenu.AddItem("Import File (.fxp)", static_cast<int>(ImportKind::kPreset));
      mMenu.AddItem("Import Zip (.zip)", static_cast<int>(ImportKind::kPack));
      mMenu.AddItem("Import Folder", static_cast<int>(ImportKind::kFolder));
      return g.CreatePopupMenu(*this, mMenu, mRECT);
    case PresetAction::kDelete:
      return DeletePreset(g, mPresets, mPresets.CurrentPath());
    case PresetAction::kReset:
    case PresetAction::kDefault:
      // Takes the host and not the button, as this may run only after a question is answered.
      return ResetPreset(g, mPresets, [&host = mHost] { host.ShowBlock(0); });  // the one that plays
    case PresetAction::kPrevious:
      return LoadPreviousPreset(g, mPresets);
    case PresetAction::kNext:
      return LoadNextPreset(g, mPresets);
    case PresetAction::kRescan:
      return Rescan();
  }
}

void PresetButton::OnPopupMenuSelection(IPopupMenu* menu, int) {
  // Null when the menu was closed without a choice.
  if (menu) AskForPresets(*Graphics(), mPresets, static_cast<ImportKind>(menu->GetChosenItem()->GetTag()));
}

// Names are typed where they stand.
IRECT PresetButton::NameField() const {
  // Takes the first display that is visible. If there is none, the entry opens at the button's
  // corner, 200 wide and as high as the button.
  for (int i = 0; i < Graphics()->NControls(); ++i) {
    auto* display = Graphics()->GetControl(i)->As<PresetDisplay>();
    if (display && !display->IsHidden()) return display->GetRECT();
  }
  return IRECT::Sized(mRECT.L, mRECT.T, kEntryWidth, mRECT.H());
}

void PresetButton::AskForName() {
  const IRECT field = NameField();
  // Saving as new offers a name that takes no other sound's place; renaming starts from the name
  // as it is.
  const std::string name = mAction == PresetAction::kSaveAs ? NameToSave(mPresets) : mPresets.Current().name;
  Graphics()->CreateTextEntry(*this, PresetNameText(field), field, name.c_str());
}

void PresetButton::OnTextEntryCompletion(const char* text, int) {
  // Both kinds of entry end here. A null text is passed on, as both functions deal with it.
  if (mAction == PresetAction::kRename) {
    RenamePreset(*Graphics(), mPresets, text);
  } else {
    SavePresetAs(*Graphics(), mPresets, text);
  }
}

// The arrows turn once when something has come.
void PresetButton::Rescan() {
  RescanPresets(mPresets);
  // Read after the rescan; with nothing new the arrows stay still.
  if (mPresets.arrivals.presets <= 0) return;
  SetAnimation([](IControl* control) {
    // Ends the animation when its time is up, and Paint goes back to the plain button.
    if (control->GetAnimationProgress() >= 1) control->OnEndAnimation();
  });
  StartAnimation(kTurnMilliseconds);
}

void PresetButton::Paint(IGraphics& g, const IRECT& box) {
  if (!GetAnimationFunction()) return FramedButton::Paint(g, box);
  // What is left of the turn, from 1 to 0. Held at 0, as a late frame can come after the end and
  // would turn too far.
  const auto left = static_cast<float>(1 - std::min(GetAnimationProgress(), 1.0));
  const FrameLook look = Look();
  DrawFrame(g, box, look);
  // The cube starts the turn fast and lets it run out slowly: at half the time, 0.5 is left and
  // the arrows stand at 360 * (1 - 0.125) = 315 degrees.
  DrawRenew(g, FrameIconBox(g, box), look.text, 360 * (1 - left * left * left));
}

}  // namespace controls
