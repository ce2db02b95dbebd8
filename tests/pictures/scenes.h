#pragma once

#include <span>
#include <stdexcept>
#include <string>

#include "framework/graphics/headless_window.h"
#include "instrument/core/velmora.h"

// What is to be seen in a picture of the window.
struct Scene {
  const char* name;
  void (*play)(Velmora& velmora, iplug::igraphics::HeadlessWindow& window);
  double rest = 2;  // seconds until the picture is taken
};
std::span<const Scene> Scenes();
std::span<const Scene> LinkScenes();   // those of them that show links
std::span<const Scene> MediaScenes();  // pictures, films and the spectrum
std::span<const Scene> SampleScenes();

// The one that is seen for a parameter.
iplug::igraphics::IControl& ShownControl(iplug::igraphics::IGraphics& g, int param);
// Opens the strips for what a narrow window has no room for, as far as it needs them.
void OpenStrips(Velmora& velmora, iplug::igraphics::HeadlessWindow& window);
// So much is played.
void Sound(Velmora& velmora, double seconds);
// As from a control, and all others show it.
void Set(Velmora& velmora, int param, double value);
// Writes a plucked string into the data folder, and gives its path.
std::string Recording();
// A block plays that string, and loops a part of it.
void PlayLoop(Velmora& velmora, int block, double start, double end);

template <class T>
T& FindControl(iplug::igraphics::IGraphics& g) {
  for (int i = 0; i < g.NControls(); ++i) {
    if (auto* control = dynamic_cast<T*>(g.GetControl(i))) return *control;
  }
  throw std::runtime_error("there is no such control");
}
