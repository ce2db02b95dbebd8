#pragma once

#include <string>

#include "framework/graphics/events.h"

struct SDL_Keysym;

namespace iplug::igraphics {

// While text is being entered, its characters come as events of their own, and keys carry none.
// What is printed on the key in the place of this letter, as a capital; empty when that is no letter.
std::string LetterAtPlace(char place);
IKeyPress KeyPressOf(const SDL_Keysym& key, bool textComesItself);

}  // namespace iplug::igraphics
