#pragma once

#include <cstdlib>
#include <filesystem>

#include "blocks/layout/tags.h"
#include "editor/open_editor.h"
#include "editor/services/tags.h"
#include "framework/graphics/headless_window.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/core/velmora.h"
#include "patience.h"
#include "player/sound.h"

namespace editor {

// The instrument with its whole window, without a screen and with a data folder of its own.
class OpenVelmora {
 public:
  explicit OpenVelmora(const iplug::igraphics::IGraphics::Setup& setup = {1740, 1154, 1, "resources"},
                       const std::function<void(Velmora&)>& prepare = nullptr)
      : velmora(iplug::InstanceInfo{}) {
    if (prepare) prepare(velmora);
    InstallEditor(velmora, [setup](iplug::Plugin* plugin) {
      return iplug::igraphics::HeadlessWindow::MakeGraphics(plugin, setup);
    });
    velmora.OpenWindow(nullptr);
  }
  iplug::igraphics::IGraphics& Graphics() { return *velmora.Graphics(); }
  iplug::igraphics::HeadlessWindow& Window() { return iplug::igraphics::HeadlessWindow::Of(Graphics()); }
  // Rests on the item with this text in the menu that is open, or clicks it.
  void Rest(const std::string& text) {
    const iplug::igraphics::IRECT item = Item(text);
    Window().MoveTo(item.MidX(), item.MidY());
    Window().Advance(0.05);
  }
  void Choose(const std::string& text) {
    const iplug::igraphics::IRECT item = Item(text);
    Window().Click(item.MidX(), item.MidY());
  }
  // The window lives until this holds; false when it never does.
  bool Until(const std::function<bool()>& holds) {
    return Eventually(holds, [this] {
      velmora.IdleTick();
      Window().Advance(0.02);
    });
  }
  // What sounds in so many seconds: while the window rests, or lives along.
  Sound Play(double seconds) { return Listen(velmora, seconds); }
  Sound Live(double seconds) {
    return Listen(velmora, seconds, [this] {
      velmora.IdleTick();
      Window().Advance(512 / velmora.SampleRate());
    });
  }
  double Value(int param) const { return velmora.GetParam(param)->Value(); }

 private:
  iplug::igraphics::IRECT Item(const std::string& text) {
    for (const auto& panel : Graphics().GetPopupMenuControl()->Panels()) {
      for (const auto& cell : panel.cells) {
        const auto* item = panel.menu->GetItem(cell.item);
        if (item && item->GetText() == text) return cell.rect;
      }
    }
    throw std::runtime_error("no item " + text);
  }
  // Goes last: the instrument saves its sound in the end.
  struct Data {
    Data() { setenv("VELMORA_DATA_ROOT", mkdtemp(name.data()), 1); }
    ~Data() {
      std::error_code ignored;
      std::filesystem::remove_all(name, ignored);
    }
    std::string name = (std::filesystem::temp_directory_path() / "velmora-editor-XXXXXX").string();
  } mData;

 public:
  Velmora velmora;
};

}  // namespace editor
