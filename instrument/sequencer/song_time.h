#pragma once

namespace velmora_seq {

// When something was played.
struct SongTime {
  double beat = 0;     // its place in the song
  double clock = 0;    // how many beats were played until then: it never jumps
  double seconds = 0;  // on the listener's clock
};

// The steps of an arpeggio that had begun when a key came or went, in beats before that.
struct StepsBefore {
  double missed = 1e9;  // this one went on as if nothing had happened
  double meant = 0;     // this one begins anew for a first key that came a little late, 0 for none
};

}  // namespace velmora_seq
