#pragma once

#include <span>

#include "framework/graphics/headless_window.h"
#include "instrument/core/velmora.h"

// What is to be seen in a picture of the window.
struct Scene {
  const char* name;
  void (*play)(Velmora& velmora, iplug::igraphics::HeadlessWindow& window);
};
std::span<const Scene> Scenes();
std::span<const Scene> LinkScenes();  // those of them that show links

// The one that is seen for a parameter.
iplug::igraphics::IControl& ShownControl(iplug::igraphics::IGraphics& g, int param);
