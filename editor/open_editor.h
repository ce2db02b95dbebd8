#pragma once

#include <functional>
#include <memory>
#include <string>

#include "framework/graphics/graphics.h"

class Velmora;

namespace editor {

// Gives the instrument its window: from now on OpenWindow opens it, in what `makeGraphics` makes.
using MakeGraphics = std::function<std::unique_ptr<iplug::igraphics::IGraphics>(iplug::Plugin*)>;
// What only the program around the instrument can do.
struct ProgramCommands {
  std::function<void()> preferences, quit;
  std::function<std::string()> droppedPage;  // what a browser says of the link that was dropped
};
void InstallEditor(Velmora& velmora, MakeGraphics makeGraphics, ProgramCommands commands = {});

}  // namespace editor
