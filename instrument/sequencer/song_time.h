#pragma once

namespace velmora_seq {

// When something was played.
struct SongTime {
  double beat = 0;     // its place in the song
  double clock = 0;    // how many beats were played until then: it never jumps
  double seconds = 0;  // on the listener's clock
};

// The steps of an arpeggio around a key that came or went, in beats before that.
struct StepsBefore {
  double missed = 1e9;  // behind this one, which went on as if nothing had happened
  double meant = 0;     // the first one that counts it, 0 for whichever follows
  double next = -1e9;   // the one that comes next

  bool AreThere() const { return missed < 1e9; }
};

}  // namespace velmora_seq
