#pragma once

#include "controls/preset_host.h"
#include "framework/graphics/graphics.h"

namespace controls {

using namespace iplug::igraphics;

// The preset browser: a few commands, then all presets in their folders. What the user has made or imported
// can be exported and deleted there.
class PresetMenu {
 public:
  explicit PresetMenu(PresetHost& presets) : mPresets(presets) {}

  // Below its owner, down to the end of `area`, so that nothing under that is covered. The owner hears of the
  // choice and hands it to Choose.
  void Open(IControl& owner, const IRECT& area);
  void Choose(IGraphics& g, const IPopupMenu& menu);

 private:
  enum Action { kExportAll, kExportSamples, kShowFolder, kLoad, kExport, kDelete, kDeletePack };
  struct Command {
    Action action;
    std::string path;
  };
  int Tag(Action action, const std::string& path = "");
  void Add(IPopupMenu& menu, const std::vector<PresetNode>& nodes);
  void AddPreset(IPopupMenu& menu, const PresetNode& preset);

  PresetHost& mPresets;
  std::vector<Command> mCommands;  // by the items' tags
  IPopupMenu mMenu;
};

}  // namespace controls
