/*
 * Finds the size of the program's window and makes it. MakeMainWindow asks for the usable part of
 * the screen, takes the size from the desktop's factor on the first start and from the settings
 * later, and passes it to SdlWindow with the folder of resources. Both ways end in Limited, so a
 * size stored on a larger screen shrinks to the present one.
 */
#include "app/window/main_window.h"

#include <algorithm>
#include <cmath>

#include "blocks/window/first_scale.h"
#include "framework/window/sdl_window.h"
#include "framework/window/work_area.h"
#include "instrument/core/settings.h"
#include "instrument/core/velmora.h"
#include "support/paths.h"

using namespace iplug::igraphics;

namespace {

WindowSize Limited(WindowSize size, int screenWidth, int screenHeight) {
  // Pixels become units by the scale: 1920 pixels at scale 2 hold 960 units. The minimum is
  // applied after this and so wins over a screen too small for it.
  const auto fit = [&](int units, int screen) {
    return std::min(units, static_cast<int>(static_cast<float>(screen) / size.scale));
  };
  size.width = std::max(fit(size.width, screenWidth), IGraphics::kMinWidth);
  size.height = std::max(fit(size.height, screenHeight), IGraphics::kMinHeight);
  return size;
}

}  // namespace

WindowSize FirstWindowSize(int screenWidth, int screenHeight, float desktopFactor) {
  return Limited({.scale = blocks::FirstScale(screenWidth, screenHeight, desktopFactor)}, screenWidth,
                 screenHeight);
}

WindowSize LastWindowSize(const Settings& settings, int screenWidth, int screenHeight) {
  // The stored height leaves out the bottom area, so the window has to add it.
  const WindowSize size{static_cast<int>(settings.width),
                        static_cast<int>(settings.height + Settings::kBottomArea),
                        std::clamp(settings.scale, IGraphics::kMinScale, IGraphics::kMaxScale)};
  return Limited(size, screenWidth, screenHeight);
}

// Who copies the program alone gets plain letters and no sounds, and can read why.
static void TellWhatIsMissing(Velmora& velmora) {
  std::string missing;
  for (const char* folder : {"fonts", "Factory Presets"}) {
    if (FindResource(folder).empty())
      missing += (missing.empty() ? "\"" : " and \"") + std::string(folder) + "\"";
  }
  if (!missing.empty())
    velmora.Report(missing + " can't be found. They belong in " + InstalledResources().string() + ".");
}

std::unique_ptr<IGraphics> MakeMainWindow(Velmora& velmora, bool firstStart) {
  TellWhatIsMissing(velmora);
  int screenWidth = 0, screenHeight = 0;
  GetMonitorWorkArea(nullptr, 1, screenWidth, screenHeight);
  const WindowSize size = firstStart ? FirstWindowSize(screenWidth, screenHeight, GetDesktopFactor())
                                     : LastWindowSize(velmora.mSettings, screenWidth, screenHeight);
  // Without the fonts this is an empty path, as the parent of an empty path is empty too.
  const std::filesystem::path resources = FindResource("fonts").parent_path();
  return SdlWindow::MakeGraphics(&velmora, {size.width, size.height, size.scale, resources.string()},
                                 "Velmora");
}
