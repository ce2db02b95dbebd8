/*
 * Writes a parameter's plain value into the settings of its LFO, in the unit they keep: degrees
 * become cycles, percentages become parts of 1, and switches are on above 0.5. Start phase and
 * hold have ranges of four parameters, one per LFO; the others lie together, LFO after LFO.
 */
#include "instrument/synth/lfo_params.h"

#include <algorithm>
#include <cmath>

#include "instrument/numbers/block_params.h"

bool SetLfoParam(std::array<LfoSettings, 4>& lfos, int param, double value) {
  using P = BlockParam;
  if (param >= P::kLfoStartPhase && param < P::kLfoStartPhase + 4) {
    lfos[param - P::kLfoStartPhase].startPhase = value / 360;
    return true;
  }
  if (param >= P::kLfoHold && param < P::kLfoHold + 4) {
    lfos[param - P::kLfoHold].hold = value > 0.5;
    return true;
  }
  // The quotient picks the LFO and the remainder its parameter: place kLfoParams + kLfoGain is the
  // gain of lfos[1].
  const int place = param - P::kLfoFirst;
  if (place < 0 || place >= 4 * P::kLfoParams) return false;
  LfoSettings& lfo = lfos[place / P::kLfoParams];
  switch (place % P::kLfoParams) {
    case P::kLfoRate:
      lfo.rate = value;
      break;
    case P::kLfoGain:
      lfo.gain = value / 100;
      break;
    case P::kLfoSync:
      lfo.sync = value > 0.5;
      break;
    case P::kLfoRetrig:
      // Limited and rounded, so that the number is one of the enum's.
      lfo.retrigger = static_cast<int>(std::lround(std::clamp(value, 0.0, 2.0)));
      break;
    case P::kLfoWave:
      lfo.wave = static_cast<int>(std::lround(std::clamp(value, 0.0, 9.0)));
      break;
    case P::kLfoEnvAmount:
      lfo.envAmount = value / 100;
      break;
    case P::kLfoAttack:
      lfo.attack = value;
      break;
    case P::kLfoDecay:
      lfo.decay = value;
      break;
    case P::kLfoSustain:
      lfo.sustain = value / 100;
      break;
    case P::kLfoRelease:
      lfo.release = value;
      break;
  }
  return true;
}
