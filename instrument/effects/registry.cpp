/*
 * Builds the table of kinds at the first call and hands out that same table from then on; a kind's
 * number is its index.
 */
#include "instrument/effects/registry.h"

#include "instrument/effects/units/bitcrusher.h"
#include "instrument/effects/units/compressor.h"
#include "instrument/effects/units/delay.h"
#include "instrument/effects/units/distortion.h"
#include "instrument/effects/units/eq.h"
#include "instrument/effects/units/filter.h"
#include "instrument/effects/units/mod_delay.h"
#include "instrument/effects/units/reverb.h"

// Makes a table row from a unit's class. The lambda captures nothing, so it fits the plain pointer
// `make`.
template <class Unit>
static FXKind Kind(const char* caption, int mixParam) {
  FXKind kind{caption, mixParam, Unit::kParams, [] { return std::unique_ptr<FXBase>(new Unit); }, nullptr};
  // Units without a Tail keep the null, for which GetFXTail returns an empty tail.
  if constexpr (requires { Unit::Tail; }) kind.tail = Unit::Tail;
  return kind;
}

const std::array<FXKind, kFXKinds>& FXRegistry() {
  static const std::array<FXKind, kFXKinds> kinds{{
      Kind<FXEq>("EQ", 4),
      Kind<FXDistortion>("DIST", 5),
      Kind<FXBitcrusher>("BITCRUSH", 4),
      Kind<FXCompressor>("COMP", 4),
      Kind<FXPhaser>("PHASER", 3),
      Kind<FXFlanger>("FLANGER", 3),
      Kind<FXChorus>("CHORUS", 4),
      Kind<FXFilter>("FILTER", 4),
      Kind<FXDelay>("DELAY", 3),
      Kind<FXReverb>("REVERB", 2),
  }};
  return kinds;
}
