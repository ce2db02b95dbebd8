// effect_pictures FOLDER     writes the effect's window as PNGs, at rest and in use

#include <cstdio>
#include <filesystem>
#include <functional>

#include "tests/open_effect/open_effect.h"

using namespace iplug::igraphics;
using velmora_fx::OpenEffect;

namespace {

struct Scene {
  const char* name;
  IGraphics::Setup size;
  std::function<void(OpenEffect&)> play = nullptr;
};

const Scene kScenes[] = {
    {"first", {1740, 1040, 1, "resources"}},
    {"first-small", {1740, 1154, 0.75f, "resources"}},
    {"small-window", {900, 700, 1, "resources"}},
};

}  // namespace

int main(int argc, char** argv) {
  if (argc < 2) {
    std::fprintf(stderr, "effect_pictures FOLDER\n");
    return 2;
  }
  const std::filesystem::path folder = argv[1];
  std::filesystem::create_directories(folder);
  for (const Scene& scene : kScenes) {
    OpenEffect effect(scene.size);
    if (scene.play) scene.play(effect);
    effect.Run(1.5);
    if (!effect.Graphics().Picture().WritePNG(folder / (std::string(scene.name) + ".png"))) return 1;
  }
  return 0;
}
