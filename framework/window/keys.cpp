/*
 * Turns SDL's keys into the framework's key presses. A press tells the key by its meaning, by its
 * place on the keyboard and, unless text input brings it separately, by its character.
 * LetterAtPlace goes the other way, from a place to the letter printed there.
 */
#include "framework/window/keys.h"

#include <SDL.h>
#include <locale.h>
#include <wctype.h>

#include "framework/graphics/utf8.h"

namespace iplug::igraphics {
namespace {

// On a keyboard with other letters than ours, A is the key that lies in its place.
SDL_Keycode LatinKeyOf(const SDL_Keysym& key) {
  // Arrows and the like lie above 0x7F too, but carry the mask. A Cyrillic letter on the key of A
  // passes and gives 'a'.
  const bool isOtherLetter = key.sym > 0x7F && !(key.sym & SDLK_SCANCODE_MASK);
  const bool liesOnLetter = key.scancode >= SDL_SCANCODE_A && key.scancode <= SDL_SCANCODE_Z;
  return isOtherLetter && liesOnLetter ? 'a' + (key.scancode - SDL_SCANCODE_A) : key.sym;
}

int VirtualKeyOf(SDL_Keycode key) {
  // SDL names letters by their small form: 'a' is 97 and becomes 65, 'A'.
  if (key >= 'a' && key <= 'z') return key - 32;
  if (key >= '0' && key <= '9') return key;
  if (key >= SDLK_F1 && key <= SDLK_F12) return kVK_F1 + key - SDLK_F1;
  switch (key) {
    case SDLK_BACKSPACE:
      return kVK_BACK;
    case SDLK_TAB:
      return kVK_TAB;
    case SDLK_RETURN:
    case SDLK_KP_ENTER:
      return kVK_RETURN;
    case SDLK_ESCAPE:
      return kVK_ESCAPE;
    case SDLK_SPACE:
      return kVK_SPACE;
    case SDLK_PAGEUP:
      return kVK_PRIOR;
    case SDLK_PAGEDOWN:
      return kVK_NEXT;
    case SDLK_HOME:
      return kVK_HOME;
    case SDLK_END:
      return kVK_END;
    case SDLK_LEFT:
      return kVK_LEFT;
    case SDLK_UP:
      return kVK_UP;
    case SDLK_RIGHT:
      return kVK_RIGHT;
    case SDLK_DOWN:
      return kVK_DOWN;
    case SDLK_INSERT:
      return kVK_INSERT;
    case SDLK_DELETE:
      return kVK_DELETE;
    default:
      return 0;
  }
}

// Capitals of all alphabets, whatever the user's language.
wint_t Capital(wint_t letter) {
  // Made once and kept. If the system lacks it, letters stay as they are.
  static const locale_t kAnyLanguage = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return kAnyLanguage ? towupper_l(letter, kAnyLanguage) : letter;
}

}  // namespace

std::string LetterAtPlace(char place) {
  // `place` has to be 'A' to 'Z': 'C' is the scancode of A plus 2.
  const SDL_Keycode key = SDL_GetKeyFromScancode(static_cast<SDL_Scancode>(SDL_SCANCODE_A + (place - 'A')));
  std::string letter;
  if (key > ' ' && !(key & SDLK_SCANCODE_MASK)) AppendCharacter(letter, Capital(static_cast<wint_t>(key)));
  return letter;
}

IKeyPress KeyPressOf(const SDL_Keysym& key, bool textComesItself) {
  IKeyPress press;
  press.VK = VirtualKeyOf(LatinKeyOf(key));
  const bool isLetter = key.scancode >= SDL_SCANCODE_A && key.scancode <= SDL_SCANCODE_Z;
  // On a French keyboard the key that writes A has the place 'Q', while VK is 'A'.
  press.place = isLetter ? 'A' + (key.scancode - SDL_SCANCODE_A) : 0;
  press.S = key.mod & KMOD_SHIFT;
  press.C = key.mod & KMOD_CTRL;
  press.A = key.mod & KMOD_LALT;  // the right one writes characters
  if (!textComesItself && key.sym > ' ' && key.sym < 0x7F) {
    // Shift changes letters alone: with the key of 1 the character stays '1'.
    press.utf8[0] = static_cast<char>(press.S && press.VK >= 'A' && press.VK <= 'Z' ? press.VK : key.sym);
  }
  return press;
}

}  // namespace iplug::igraphics
