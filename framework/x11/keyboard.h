#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "framework/graphics/events.h"

struct xcb_connection_t;

namespace iplug::igraphics::x11 {

// What the server calls a key's meaning.
using Keysym = uint32_t;

// The meaning of a key that lies so in the server's table while these modifiers are held.
Keysym KeysymOf(std::span<const Keysym> columns, uint16_t modifiers);
// The character that a key writes; 0 when it writes none.
char32_t CharacterOf(Keysym keysym);
int VirtualKeyOf(Keysym keysym);

// Joins accents that are typed first with the letters that follow them.
class DeadKeys {
 public:
  // The text that this key adds, maybe none.
  std::u32string Type(Keysym keysym);
  void Forget() { mAccent = 0; }

 private:
  Keysym mAccent = 0;
};

// The keyboard as the user has set it up.
class Keyboard {
 public:
  void Load(xcb_connection_t* connection);  // again whenever it changes
  Keysym At(uint8_t keycode, uint16_t modifiers) const { return KeysymOf(Columns(keycode), modifiers); }
  // The key without its text. On a keyboard with other letters than ours, A is the key that lies in its
  // place.
  IKeyPress KeyPress(uint8_t keycode, uint16_t modifiers) const;

 private:
  std::span<const Keysym> Columns(uint8_t keycode) const;

  std::vector<Keysym> mTable;
  int mFirst = 0, mColumns = 0;
};

}  // namespace iplug::igraphics::x11
