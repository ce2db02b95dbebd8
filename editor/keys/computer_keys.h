#pragma once

#include <functional>
#include <map>

#include "framework/graphics/events.h"

namespace editor {

// The computer's letters as fifteen keys of a piano: A is its lowest, and the arrows, Z and X move it. Each
// key remembers the note that it started, and ends exactly that one.
class ComputerKeys {
 public:
  struct Player {
    std::function<int(int note)> snap;  // to the scale that is set
    std::function<void(int note, bool on)> play;
  };
  explicit ComputerKeys(Player player) : mPlayer(std::move(player)) {}

  bool Press(const iplug::IKeyPress& key);  // true: it is one of these
  bool Release(int vk);                     // true: it had started a note
  void ReleaseAll();
  int BaseNote() const { return mBase; }

 private:
  bool IsHeld(int note) const;

  Player mPlayer;
  int mBase = 48;
  std::map<int, int> mHeld;  // notes by the keys that play them
};

}  // namespace editor
