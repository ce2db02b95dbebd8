#pragma once

#include "controls/button.h"
#include "controls/preset_host.h"
#include "framework/graphics/popup_menu.h"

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
