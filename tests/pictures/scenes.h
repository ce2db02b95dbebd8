#pragma once

#include <span>

#include "framework/graphics/headless_window.h"
#include "instrument/core/velmora.h"

// What is to be seen in a picture of the window.
struct Scene {
  const char* name;
  void (*play)(Velmora& velmora, iplug::igraphics::HeadlessWindow& window);
  double rest = 2;  // seconds until the picture is taken
};
std::span<const Scene> Scenes();
