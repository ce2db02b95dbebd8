/*
 * Turns a numbered parameter of a block into a field of the arpeggiator's settings, rounding,
 * switching or limiting the value as the field needs. Set returns false and changes nothing when
 * the value isn't finite or the number belongs to no setting here.
 */
#include "instrument/synth/arpeggiator/arp_settings.h"

#include <algorithm>
#include <cmath>

#include "instrument/numbers/block_params.h"

bool ArpSettings::Set(int param, double value) {
  using P = BlockParam;
  // Must come before lround, whose result is unspecified for such values.
  if (!std::isfinite(value)) return false;
  const auto whole = static_cast<int>(std::lround(value));
  const bool yes = value > 0.5;
  // Each setting of the steps takes kSteps numbers in a row, and the distance from the first is
  // the index of the step.
  const auto stepOf = [param](int first) { return param >= first && param < first + kSteps; };
  if (stepOf(P::kArpGate)) {
    gate[param - P::kArpGate] = value;
  } else if (stepOf(P::kArpPitch)) {
    pitch[param - P::kArpPitch] = whole;
  } else if (stepOf(P::kArpVelocity)) {
    velocity[param - P::kArpVelocity] = value;
  } else if (stepOf(P::kArpJoint)) {
    joint[param - P::kArpJoint] = yes;
  } else {
    switch (param) {
      case P::kArpRandom:
        randomSpeed = value;
        break;
      case P::kArpRandom + 1:
        randomNote = value;
        break;
      case P::kArpRandom + 2:
        randomLength = value;
        break;
      case P::kArpRandom + 3:
        randomVelocity = value;
        break;
      case P::kArpOn:
        on = yes;
        break;
      case P::kArpRate:
        rate = value;
        break;
      case P::kArpSync:
        sync = yes;
        break;
      case P::kArpRetrig:
        retrigger = std::clamp<int>(whole, kTransport, kKey);
        break;
      case P::kArpSteps:
        // Even 0 leaves one step, so the pattern can't be empty.
        steps = std::clamp(whole, 1, kSteps);
        break;
      case P::kArpSwing:
        // Comes in percent: 50 is stored as 0.5, from which Swing makes a first step of 1.3.
        swing = value / 100;
        break;
      case P::kArpType:
        type = std::clamp<int>(whole, kUp, kUnlocked);
        break;
      case P::kArpKeyStart:
        keyStep = yes;
        break;
      case P::kLegato:
        legato = yes;
        break;
      default:
        return false;
    }
  }
  return true;
}
