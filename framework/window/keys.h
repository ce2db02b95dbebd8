#pragma once

#include "framework/graphics/events.h"

struct SDL_Keysym;

namespace iplug::igraphics {

// While text is being entered, its characters come as events of their own, and keys carry none.
IKeyPress KeyPressOf(const SDL_Keysym& key, bool textComesItself);

}  // namespace iplug::igraphics
