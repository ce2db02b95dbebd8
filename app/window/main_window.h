#pragma once

#include <memory>

#include "framework/graphics/graphics.h"

class Velmora;
struct Settings;

// The program's window: as big as it was, or on the first start as the screen allows.
struct WindowSize {
  int width = 1740, height = 1154;  // UI units
  float scale = 1;
};
// For the usable size of the screen in pixels.
WindowSize FirstWindowSize(int screenWidth, int screenHeight);
WindowSize LastWindowSize(const Settings& settings, int screenWidth, int screenHeight);

std::unique_ptr<iplug::igraphics::IGraphics> MakeMainWindow(Velmora& velmora, bool firstStart);
