#pragma once

#include <functional>
#include <memory>

#include "framework/graphics/graphics.h"

namespace velmora_fx {

class VelmoraFX;

// Gives the effect its editor: from now on OpenWindow opens it, in what `makeGraphics` makes.
using MakeGraphics = std::function<std::unique_ptr<iplug::igraphics::IGraphics>(
    VelmoraFX&, const iplug::igraphics::IGraphics::Setup&)>;
void InstallEditor(VelmoraFX& plugin, MakeGraphics makeGraphics);

}  // namespace velmora_fx
