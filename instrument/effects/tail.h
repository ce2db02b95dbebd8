#pragma once

#include <algorithm>

// How long an effect is heard after its input has ended, in seconds.
struct FXTail {
  double delay = 0;
  double reverb = 0;
  double echoSpan = 0;  // after a sound, how long something new of it may still begin

  void Join(const FXTail& other) {
    delay = std::max(delay, other.delay);
    reverb = std::max(reverb, other.reverb);
    echoSpan = std::max(echoSpan, other.echoSpan);
  }
};
