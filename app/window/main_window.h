#pragma once

#include <memory>

#include "blocks/window/first_scale.h"
#include "framework/graphics/graphics.h"

class Velmora;
struct Settings;

// The program's window: as big as it was, or on the first start as the screen allows.
struct WindowSize {
  int width = blocks::kFirstWidth, height = blocks::kFirstHeight;  // UI units
  float scale = 1;
};
// For the usable size of the screen in pixels, and for how much larger than usual its desktop draws.
WindowSize FirstWindowSize(int screenWidth, int screenHeight, float desktopFactor = 1);
WindowSize LastWindowSize(const Settings& settings, int screenWidth, int screenHeight);

std::unique_ptr<iplug::igraphics::IGraphics> MakeMainWindow(Velmora& velmora, bool firstStart);
