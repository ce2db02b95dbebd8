#pragma once

namespace velmora_seq {

// When something was played.
struct SongTime {
  double beat = 0;     // its place in the song
  double clock = 0;    // how many beats were played until then: it never jumps
  double seconds = 0;  // on the listener's clock
};

constexpr double kAnywhere = 1e9;  // beats

}  // namespace velmora_seq
