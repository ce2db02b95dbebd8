// gallery                       opens the window
// gallery --png FOLDER [SCALE...]  writes every scene as a picture, without a screen; 0.5, 1 and 1.5 if no
// scale is given

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "framework/graphics/headless_window.h"
#include "framework/window/event_loop.h"
#include "framework/window/sdl_window.h"
#include "gallery.h"

using namespace iplug::igraphics;

namespace {

// Opens a gallery of its own for each picture, so that nothing left open by one scene shows in the
// next. Stops with false at the first window or picture that fails; those already written stay.
bool WritePictures(const std::string& folder, const std::vector<float>& scales) {
  std::filesystem::create_directories(folder);
  for (const float scale : scales) {
    for (const std::string& scene : Gallery::Scenes()) {
      Gallery gallery;
      gallery.SetGraphics([&](iplug::Plugin* plugin) {
        return HeadlessWindow::MakeGraphics(plugin, {Gallery::kWidth, Gallery::kHeight, scale, "resources"});
      });
      if (!gallery.OpenWindow(nullptr)) return false;
      gallery.Play(scene);
      char name[64];
      // The "menu" scene at scale 1.5 gives /menu-1.50.png.
      std::snprintf(name, sizeof name, "/%s-%.2f.png", scene.c_str(), static_cast<double>(scale));
      if (!gallery.Graphics()->Picture().WritePNG(folder + name)) return false;
      gallery.CloseWindow();
    }
  }
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  const std::vector<std::string> arguments(argv + 1, argv + argc);
  // Without a folder, --png falls through to the usage text below and exits with 2, as other
  // arguments do. A window or picture that fails gives 1.
  if (arguments.size() >= 2 && arguments[0] == "--png") {
    std::vector<float> scales;
    for (size_t i = 2; i < arguments.size(); ++i)
      scales.push_back(std::strtof(arguments[i].c_str(), nullptr));
    if (scales.empty()) scales = {0.5f, 1, 1.5f};
    return WritePictures(arguments[1], scales) ? 0 : 1;
  }
  if (!arguments.empty()) {
    std::fprintf(stderr,
                 "gallery: opens a window with every control, menu and dialog\n"
                 "gallery --png FOLDER [SCALE...]: writes pictures of them\n");
    return 2;
  }
  Gallery gallery;
  // The factory has to be set before OpenWindow, which needs it to make the window.
  gallery.SetGraphics([](iplug::Plugin* plugin) {
    return SdlWindow::MakeGraphics(plugin, {Gallery::kWidth, Gallery::kHeight, 1, "resources"}, "Gallery");
  });
  if (!gallery.OpenWindow(nullptr)) {
    std::fprintf(stderr, "There is no screen. Try: gallery --png FOLDER\n");
    return 1;
  }
  RunEventLoop(
      gallery, [&] { gallery.IdleTick(); }, [] { return true; });
  gallery.CloseWindow();
  return 0;
}
