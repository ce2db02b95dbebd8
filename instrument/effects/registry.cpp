#include "instrument/effects/registry.h"

#include "instrument/effects/units/bitcrusher.h"
#include "instrument/effects/units/compressor.h"
#include "instrument/effects/units/delay.h"
#include "instrument/effects/units/distortion.h"
#include "instrument/effects/units/eq.h"
#include "instrument/effects/units/filter.h"
#include "instrument/effects/units/mod_delay.h"
#include "instrument/effects/units/reverb.h"

template <class Unit>
static FXKind Kind(const char* caption) {
  FXKind kind{caption, Unit::kParams, [] { return std::unique_ptr<FXBase>(new Unit); }, nullptr};
  if constexpr (requires { Unit::Tail; }) kind.tail = Unit::Tail;
  return kind;
}

const std::array<FXKind, kFXKinds>& FXRegistry() {
  static const std::array<FXKind, kFXKinds> kinds{{
      Kind<FXEq>("EQ"),
      Kind<FXDistortion>("DIST"),
      Kind<FXBitcrusher>("BITCRUSH"),
      Kind<FXCompressor>("COMP"),
      Kind<FXPhaser>("PHASER"),
      Kind<FXFlanger>("FLANGER"),
      Kind<FXChorus>("CHORUS"),
      Kind<FXFilter>("FILTER"),
      Kind<FXDelay>("DELAY"),
      Kind<FXReverb>("REVERB"),
  }};
  return kinds;
}
