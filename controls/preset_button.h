/*
 * Each button is given one PresetAction when it is built and keeps it for good. It works on a
 * PresetHost that it holds only by reference, so the host has to outlive the button.
 */
#pragma once

#include "controls/button.h"
#include "controls/preset_host.h"
#include "framework/graphics/popup_menu.h"
#include "framework/graphics/text/takes_text.h"

namespace controls {

enum class PresetAction {
  kSave,
  kSaveAs,
  kRename,
  kLoad,
  kDelete,
  kReset,
  kPrevious,
  kNext,
  kRescan,
  kDefault  // another word for kReset
};

class PresetButton final : public FramedButton {
 public:
  // Whoever has typed a name and goes to "SAVE" means that name.
  bool IsKind(const char* kind) const override {
    // Only the button that saves also answers to the kind of TakesText; with the other actions the
    // question goes to FramedButton alone. Kinds are told apart by their address, not by their
    // contents.
    return (kind == &TakesText::kKind && mAction == PresetAction::kSave) || FramedButton::IsKind(kind);
  }

  PresetButton(Host& host, PresetHost& presets, const IRECT& box, PresetAction action);

  std::string HintAt(float x, float y) const override;
  void Paint(IGraphics& g, const IRECT& box) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;
  void OnTextEntryCompletion(const char* text, int valIdx) override;

 private:
  ButtonFace Face() const override;
  void Press(const IMouseMod& mod) override;
  IRECT NameField() const;
  void AskForName();
  void Rescan();

  PresetHost& mPresets;
  const PresetAction mAction;
  IPopupMenu mMenu;
};

}  // namespace controls
