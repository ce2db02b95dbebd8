#pragma once

#include "effect/editor/open_editor.h"
#include "effect/velmora_fx.h"
#include "framework/graphics/headless_window.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "pedals/board.h"
#include "tests/open_effect/data_folder.h"

namespace velmora_fx {

// The effect with its whole window, without a host or a screen and with a data folder of its own. What it
// tells its host is written down.
class OpenEffect : private iplug::IProjectHost {
 public:
  using Setup = iplug::igraphics::IGraphics::Setup;

  explicit OpenEffect(const Setup& size = {1740, 1154, 1, "resources"}) : plugin(*this) {
    InstallEditor(plugin, [size](VelmoraFX& its, const Setup&) {
      return iplug::igraphics::HeadlessWindow::MakeGraphics(&its, size);
    });
    Open();
  }
  ~OpenEffect() { plugin.CloseWindow(); }
  void Open() {
    plugin.OpenWindow(nullptr);
    Window().Advance(0.1);
  }
  iplug::igraphics::IGraphics& Graphics() { return *plugin.Graphics(); }
  iplug::igraphics::HeadlessWindow& Window() { return iplug::igraphics::HeadlessWindow::Of(Graphics()); }
  double Value(int param) const { return plugin.GetParam(param)->Value(); }
  // The layers' columns lie below the board.
  void TakeBoardAway() {
    for (int i = 0; i < Graphics().NControls(); ++i) {
      if (auto* board = dynamic_cast<pedals::FXOverlay*>(Graphics().GetControl(i))) board->Hide(true);
    }
    Run(0.1);
  }
  // Time goes by, for window and host.
  void Run(double seconds) {
    for (double now = 0; now < seconds; now += 0.02) {
      plugin.IdleTick();
      Window().Advance(0.02);
    }
  }

  int openEdits = 0, changes = 0;  // gestures that have begun and not ended; news that no parameter tells

 private:
  void BeginEdit(int) override { ++openEdits; }
  void EndEdit(int) override { --openEdits; }
  void StateChanged() override { ++changes; }

  DataFolder mData;

 public:
  VelmoraFX plugin;
};

}  // namespace velmora_fx
