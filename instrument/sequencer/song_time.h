#pragma once

namespace velmora_seq {

// When something was played.
struct SongTime {
  double beat = 0;     // its place in the song
  double clock = 0;    // how many beats were played until then: it never jumps
  double seconds = 0;  // on the listener's clock
};

// The steps of the arpeggios that play a key, around the moment when it came or went, in beats before that.
struct StepsBefore {
  double missed = 1e9;      // right behind the last one that went on as if nothing had happened
  double counts = -1e9;     // the first one that knows of it
  int arps = 0;             // their blocks, bit by bit
  bool keepsOrder = false;  // fingers that the grid moves to one place still come one by one
  bool givesWay = false;    // it goes because another key has come, as under the pedal
};

}  // namespace velmora_seq
