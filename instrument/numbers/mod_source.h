#pragma once

#include <cstdint>

// Everything that can modulate a block.
struct ModSource {
  enum Id : int {
    kMacro = 0,  // and the next 7
    kLfo = 8,    // and the next 3
    kPitchBend = 12,
    kModWheel,
    kVelocity,
    kAftertouch,
    kKeyTrack,
    kFlipFlop,
    kBreath,
    kBlockOutput = 19,  // and the next 7: the level of each block, and its signal
    kArp = 27,          // and the next 3: length, note, velocity, step trigger
    kCount = 31
  };
  static constexpr uint32_t Bit(int source) { return 1u << source; }
  // How far a source reaches with an amount of 1.
  static constexpr float Factor(int source) {
    return source < kLfo ? 2.f : source >= kBlockOutput && source < kArp ? 10.f : 1.f;
  }
};
