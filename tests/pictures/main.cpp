// pictures FOLDER [SCALE...]   writes the window as PNGs, without a screen; 0.75, 1 and 1.5 if no scale is
// given. The same bytes every time.

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include "editor/open_editor.h"
#include "framework/graphics/headless_window.h"
#include "instrument/core/velmora.h"

using namespace iplug::igraphics;

int main(int argc, char** argv) {
  if (argc < 2) {
    std::fprintf(stderr, "pictures FOLDER [SCALE...]\n");
    return 2;
  }
  const std::filesystem::path folder = argv[1];
  std::filesystem::create_directories(folder);
  const auto data = folder / "data";
  std::filesystem::remove_all(data);
  setenv("VELMORA_DATA_ROOT", data.c_str(), 1);

  std::vector<float> scales;
  for (int i = 2; i < argc; ++i) scales.push_back(std::strtof(argv[i], nullptr));
  if (scales.empty()) scales = {0.75f, 1, 1.5f};
  for (const float scale : scales) {
    Velmora velmora{iplug::InstanceInfo{}};
    editor::InstallEditor(velmora, [scale](iplug::Plugin* plugin) {
      return HeadlessWindow::MakeGraphics(plugin, {1740, 1154, scale, "resources"});
    });
    if (!velmora.OpenWindow(nullptr)) return 1;
    char name[64];
    std::snprintf(name, sizeof name, "window-%.2f.png", static_cast<double>(scale));
    if (!velmora.Graphics()->Picture().WritePNG(folder / name)) return 1;
    velmora.CloseWindow();
  }
  std::filesystem::remove_all(data);
  return 0;
}
