#pragma once

#include <functional>
#include <memory>

#include "framework/graphics/graphics.h"

class Velmora;

namespace editor {

// Gives the instrument its window: from now on OpenWindow opens it, in what `makeGraphics` makes.
using MakeGraphics = std::function<std::unique_ptr<iplug::igraphics::IGraphics>(iplug::Plugin*)>;
// What only the program around the instrument can do, by its Ctrl keys.
struct ProgramCommands {
  std::function<void()> preferences, quit;
};
void InstallEditor(Velmora& velmora, MakeGraphics makeGraphics, ProgramCommands commands = {});

}  // namespace editor
