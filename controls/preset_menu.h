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

  // Over all of `area` that lies below its owner, at the preset that plays; without packs it is an ordinary
  // menu there. The owner hears of the choice and hands it to Choose.
  void Open(IControl& owner, const IRECT& area);
  void Choose(IGraphics& g, const IPopupMenu& menu);

 private:
  enum Action { kCancel, kExportAll, kExportSamples, kShowFolder, kLoad, kExport, kDelete, kDeletePack };
  struct Command {
    Action action;
    size_t preset;  // in mPaths
  };
  int Tag(Action action);  // for the preset that was added last
  void Add(IPopupMenu& menu, const std::vector<PresetNode>& nodes);
  void AddPreset(IPopupMenu& menu, const PresetNode& preset, bool isFactory);

  PresetHost& mPresets;
  std::vector<Command> mCommands;  // by the items' tags
  std::vector<std::string> mPaths{1};
  std::string mCurrent;  // that plays, without the folders above its own
  IPopupMenu mMenu;
};

}  // namespace controls
