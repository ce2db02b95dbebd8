#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "editor/services/key_services.h"

namespace editor {

// Fingers on the keys of a piano. Each plays its own note, glides to others, and ends what it started.
class KeyFingers {
 public:
  // Lifted notes sound on for so many seconds, so that the next one can follow without a gap.
  explicit KeyFingers(KeyServices& keys, double late = 0) : mKeys(keys), mLate(late) {}

  void Press(uint64_t finger, int key, int velocity);  // -1: beside the keys
  void Slide(uint64_t finger, int key);
  void Lift(uint64_t finger, double now);
  void LiftAll();

  bool IsPlaying(uint64_t finger) const { return mFingers.contains(finger); }
  // Ends the lifted notes whose time is over. True while others wait.
  bool EndLate(double now);

 private:
  struct Finger {
    int note = -1;
    int velocity = 127;
  };
  struct LateNote {
    int note;
    double due;
  };
  void Move(Finger& finger, int key);

  KeyServices& mKeys;
  const double mLate;
  std::map<uint64_t, Finger> mFingers;
  std::vector<LateNote> mWaiting;
};

}  // namespace editor
