// effect_pictures FOLDER     writes the effect's window as PNGs, at rest and in use

#include <cstdio>
#include <filesystem>
#include <functional>

#include "controls/header_tags.h"
#include "tests/open_effect/open_effect.h"

using namespace iplug::igraphics;
using velmora_fx::OpenEffect;

namespace {

// One picture: the file's name, the window's size and scale, and what is done in it first. Without
// play the window stays at rest.
struct Scene {
  const char* name;
  IGraphics::Setup size;
  std::function<void(OpenEffect&)> play = nullptr;
};

// A pedal of the tray, on its way to the place between filter and delay.
void Carry(OpenEffect& effect) {
  const float y = static_cast<float>(effect.Graphics().Height());
  // There is no release after this press, so the pedal is still in the hand when the picture is
  // taken.
  effect.Window().Press(620, y - 40);
  effect.Window().MoveTo(780, 500);
  effect.Window().MoveTo(869, 560);
}
std::function<void(OpenEffect&)> Rows(const FXStages& rows) {
  // The rows are copied into the function, because it runs later in main, when the argument of
  // Rows is gone.
  return [rows](OpenEffect& effect) { effect.plugin.SetRows(rows); };
}

const Scene kScenes[] = {
    {"first", {1740, 1040, 1, "resources"}},
    {"first-small", {1740, 1154, 0.75f, "resources"}},
    {"small-window", {900, 700, 1, "resources"}},
    {"macros",
     {900, 700, 1, "resources"},
     [](OpenEffect& effect) {
       effect.Window().Click(*effect.Graphics().GetControlWithTag(controls::HeaderTag::kMacrosCard));
     }},
    {"carried", {1740, 1040, 1, "resources"}, Carry},
    {"hint", {1740, 1040, 1, "resources"}, [](OpenEffect& effect) { effect.Window().MoveTo(1057, 560); }},
    {"about", {1740, 1040, 1, "resources"}, [](OpenEffect& effect) { effect.Window().Click(1590, 60); }},
    {"linking",
     {1740, 1040, 1, "resources"},
     [](OpenEffect& effect) {
       effect.plugin.SetLink(LinkSource::Macro(0), 2248, 0.4);
       effect.plugin.SetLink(LinkSource::Macro(0), 2256, -0.3);
       effect.plugin.GetParam(GlobalParam::kMacro)->Set(0.7);
       // Asks the control for its place, so the press hits the handle wherever the layout puts it.
       // The drag isn't released and stays visible.
       const auto handle = effect.Graphics().GetControlWithTag(controls::HeaderTag::kMacroLink)->GetRECT();
       effect.Window().Press(handle.MidX(), handle.MidY());
       effect.Window().MoveTo(700, 300);
       effect.Window().MoveTo(1057, 560);
     }},
    {"linked",
     {1740, 1040, 0.75f, "resources"},
     [](OpenEffect& effect) {
       // Spreads the pedals' parameters over the eight macros: 2214 % 8 is 6, so 2214 hangs on the
       // macro with index 6, with -0.2 as for every even number.
       for (int param = 2214; param < 2269; ++param)
         effect.plugin.SetLink(LinkSource::Macro(param % 8), param, param % 2 ? 0.3 : -0.2);
       for (int m = 0; m < 8; ++m) effect.plugin.GetParam(GlobalParam::kMacro + m)->Set(0.1 * m);
       effect.Run(0.1);
       effect.Window().MoveTo(1090, 530);
     }},
    {"presets",
     {1740, 1040, 1, "resources"},
     [](OpenEffect& effect) {
       // Saved first, so that the list opened by the click has names to show.
       for (const char* name : {"Dub Chamber", "Slow Tape", "Wide Verse"})
         effect.plugin.Presets().SavePreset(name);
       effect.Run(0.1);
       effect.Window().Click(1130, 33);
     }},
    {"load", {1740, 1040, 1, "resources"}, [](OpenEffect& effect) { effect.Window().Click(1266, 73); }},
    {"corner",
     {1740, 1040, 1, "resources"},
     [](OpenEffect& effect) {
       // Takes the window nine units inside its lower right corner and holds on while it gets
       // smaller.
       effect.Window().Press(1731, 1031);
       effect.Window().MoveTo(1600, 950);
       effect.Window().MoveTo(1500, 900);
     }},
    {"columns", {1740, 1154, 1, "resources"}, [](OpenEffect& effect) { effect.TakeBoardAway(); }},
    {"columns-lower",
     {1740, 1154, 1, "resources"},
     [](OpenEffect& effect) {
       effect.TakeBoardAway();
       effect.Window().Wheel(300, 500, -12);
     }},
    {"empty", {1740, 1040, 0.75f, "resources"}, Rows({})},
    {"one-column", {1740, 1040, 1, "resources"}, Rows({{0, 1, 2, 3, 4, 5, 6, 7, 8, 9}})},
    {"ten-columns", {1740, 1040, 1, "resources"}, Rows({{0}, {1}, {2}, {3}, {4}, {5}, {6}, {7}, {8}, {9}})},
};

}  // namespace

int main(int argc, char** argv) {
  // A first argument with a dash counts as a question for help and not as a folder.
  if (argc < 2 || argv[1][0] == '-') {
    std::fprintf(stderr, "effect_pictures FOLDER\nWrites pictures of the effect's window.\n");
    return 2;
  }
  const std::filesystem::path folder = argv[1];
  std::filesystem::create_directories(folder);
  for (const Scene& scene : kScenes) {
    // Each scene gets an effect of its own, so nothing done in one shows in the next.
    OpenEffect effect(scene.size);
    if (scene.play) scene.play(effect);
    // Time passes after the play, so the picture shows what has come of it.
    effect.Run(1.5);
    // The first picture that can't be written ends the program with 1, and those before it stay in
    // the folder.
    if (!effect.Graphics().Picture().WritePNG(folder / (std::string(scene.name) + ".png"))) return 1;
  }
  return 0;
}
