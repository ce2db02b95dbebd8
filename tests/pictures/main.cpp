// pictures FOLDER          writes the window as PNGs, at rest and in use, in the sizes that people meet it in
// pictures FOLDER LOOK...  only at rest. A look is a scale, or WIDTHxHEIGHT@SCALE, and after a comma the mode
//                          of the top panel: 700x500@1.5,1
// pictures FOLDER SCENE... only these, in all sizes or in the looks that are named too
//
// Without a screen, and the same bytes every time.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include "../patience.h"
#include "app/window/main_window.h"
#include "editor/open_editor.h"
#include "instrument/core/settings.h"
#include "scenes.h"

using namespace iplug::igraphics;

namespace {

struct Look {
  std::string name;
  WindowSize size;
  int topPanel = 0;
};

// A film that nobody awaits any more may still be written there.
void Remove(const std::filesystem::path& folder) {
  Eventually([&] {
    std::error_code problem;
    std::filesystem::remove_all(folder, problem);
    return !problem;
  });
}

bool Draw(const Look& look, const Scene& scene, const std::filesystem::path& folder) {
  const auto data = folder / "data";
  Remove(data);
  setenv("VELMORA_DATA_ROOT", data.c_str(), 1);
  bool drawn = false;
  {
    Velmora velmora{iplug::InstanceInfo{}};
    velmora.SetSampleRate(48000);
    velmora.OnReset();
    velmora.ChangeSettings([&look](Settings& settings) { settings.hideTopPanel = look.topPanel; });
    editor::InstallEditor(velmora, [&look](iplug::Plugin* plugin) {
      return HeadlessWindow::MakeGraphics(plugin,
                                          {look.size.width, look.size.height, look.size.scale, "resources"});
    });
    if (velmora.OpenWindow(nullptr)) {
      HeadlessWindow& window = HeadlessWindow::Of(*velmora.Graphics());
      window.Advance(0.1);
      scene.play(velmora, window);
      window.Advance(scene.rest);
      const auto file = folder / (look.name + "-" + scene.name + ".png");
      drawn = velmora.Graphics()->Picture().WritePNG(file);
      velmora.CloseWindow();
    }
  }
  Remove(data);
  return drawn;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 2 || argv[1][0] == '-') {
    std::string scenes;
    for (const Scene& scene : Scenes()) scenes += std::string(" ") + scene.name;
    std::fprintf(stderr,
                 "pictures FOLDER [SCENE...] [LOOK...]\n"
                 "Writes pictures of the instrument's window. Without scenes and looks: all of them.\n"
                 "A look is a scale, as 1.5, or WIDTHxHEIGHT@SCALE. The scenes are:%s\n",
                 scenes.c_str());
    return 2;
  }
  const std::filesystem::path folder = argv[1];
  std::filesystem::create_directories(folder);

  std::vector<Look> looks;
  std::vector<Scene> scenes;
  for (int i = 2; i < argc; ++i) {
    const auto named = std::find_if(Scenes().begin(), Scenes().end(),
                                    [&](const Scene& scene) { return std::string(scene.name) == argv[i]; });
    if (named != Scenes().end()) {
      scenes.push_back(*named);
      continue;
    }
    Look look{std::string("window-") + argv[i], {1740, 1154, 1}};
    if (std::sscanf(argv[i], "%dx%d@%f,%d", &look.size.width, &look.size.height, &look.size.scale,
                    &look.topPanel) < 2)
      look.size = {1740, 1154, std::strtof(argv[i], nullptr)};
    looks.push_back(look);
  }
  if (scenes.empty()) {
    const auto shown = Scenes().first(looks.empty() ? Scenes().size() : 1);
    scenes.assign(shown.begin(), shown.end());
  }
  if (looks.empty())
    looks = {{"large", {}}, {"laptop", FirstWindowSize(1366, 723)}, {"narrow", {660, 900, 1.5f}, 1}};
  for (const Look& look : looks) {
    for (const Scene& scene : scenes) {
      if (!Draw(look, scene, folder)) return 1;
    }
  }
  return 0;
}
