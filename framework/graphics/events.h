#pragma once

#include <cstdint>

namespace iplug {

// A key press. Letters have the code of their capital; a typed character that has no code of its own comes
// with VK 0 and its text.
struct IKeyPress {
  int VK = 0;
  char utf8[5] = "";
  bool S = false, C = false, A = false;  // Shift, Ctrl, Alt
  int place = -1;                        // as `Place` has it; -1 when the window knows only the character

  // What an American keyboard has where this key lies, whatever is printed on it: keys that are played keep
  // their places. 0 beside the letters.
  int Place() const { return place >= 0 ? place : VK; }
  bool IsSameKey(const IKeyPress& other) const {
    return place > 0 || other.place > 0 ? place == other.place : VK != 0 && VK == other.VK;
  }
};

enum EVirtualKey {
  kVK_BACK = 8,
  kVK_TAB = 9,
  kVK_RETURN = 13,
  kVK_ESCAPE = 27,
  kVK_SPACE = 32,
  kVK_PRIOR = 33,  // Page Up
  kVK_NEXT = 34,   // Page Down
  kVK_END = 35,
  kVK_HOME = 36,
  kVK_LEFT = 37,
  kVK_UP = 38,
  kVK_RIGHT = 39,
  kVK_DOWN = 40,
  kVK_INSERT = 45,
  kVK_DELETE = 46,
  kVK_0 = 48,
  kVK_A = 65,
  kVK_C = 67,
  kVK_V = 86,
  kVK_X = 88,
  kVK_Z = 90,
  kVK_F1 = 112
};

namespace igraphics {

// What comes with every pointer event.
struct IMouseMod {
  bool L = false, R = false;             // buttons; R only for the real right one
  bool S = false, C = false, A = false;  // Shift, Ctrl, Alt
  uint64_t touch = 0;                    // 0 is the mouse, fingers count from 1

  bool IsTouch() const { return touch != 0; }
};

enum class EGestureType { Pinch };
enum class EGestureState { Began, InProgress, Ended };

struct IGestureInfo {
  float x = 0, y = 0;              // between the fingers
  float secondX = 0, secondY = 0;  // of the one that came last
  float scale = 1;                 // since the start
  float velocity = 0;              // of the scale, per second
  float angle = -1;  // of the line through the fingers: 0 lies flat, 90 stands; negative is unknown
  EGestureState state = EGestureState::Began;
  EGestureType type = EGestureType::Pinch;
};

enum class ECursor { Arrow = 0, SizeNWSE = 7, SizeWE = 9, Hand = 11 };

}  // namespace igraphics
}  // namespace iplug
