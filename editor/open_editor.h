#pragma once

#include <functional>
#include <memory>

#include "framework/graphics/graphics.h"

class Velmora;

namespace editor {

// Gives the instrument its window: from now on OpenWindow opens it, in what `makeGraphics` makes.
using MakeGraphics = std::function<std::unique_ptr<iplug::igraphics::IGraphics>(iplug::Plugin*)>;
void InstallEditor(Velmora& velmora, MakeGraphics makeGraphics);

}  // namespace editor
