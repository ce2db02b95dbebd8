#pragma once

#include <map>

#include "editor/services/key_services.h"
#include "framework/graphics/events.h"

namespace editor {

// The computer's letters as fifteen keys of a piano: A is its lowest, and the arrows, Z and X move it. They
// are those of an American keyboard; on others, the keys in their places play. Each key remembers the note
// that it started, and ends exactly that one.
class ComputerKeys {
 public:
  explicit ComputerKeys(KeyServices& keys) : mKeys(keys) {}

  bool Press(const iplug::IKeyPress& key);  // true: it is one of these
  bool Release(int place);                  // true: it had started a note
  void ReleaseAll();

 private:
  KeyServices& mKeys;
  std::map<int, int> mHeld;  // notes by the places of their keys
};

}  // namespace editor
