#pragma once

#include <functional>
#include <map>

#include "editor/keys/key_range.h"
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
  ComputerKeys(KeyRange& range, Player player) : mRange(range), mPlayer(std::move(player)) {}

  bool Press(const iplug::IKeyPress& key);  // true: it is one of these
  bool Release(int vk);                     // true: it had started a note
  void ReleaseAll();

 private:
  bool IsHeld(int note) const;

  KeyRange& mRange;
  Player mPlayer;
  std::map<int, int> mHeld;  // notes by the keys that play them
};

}  // namespace editor
