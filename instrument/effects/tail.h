#pragma once

#include <algorithm>

// How long an effect is heard after its input has ended, in seconds.
struct FXTail {
  double delay = 0;
  double reverb = 0;
  double echoSpan = 0;  // the longest silence before something of a sound returns

  void Join(const FXTail& other) {
    delay = std::max(delay, other.delay);
    reverb = std::max(reverb, other.reverb);
    echoSpan = std::max(echoSpan, other.echoSpan);
  }
};
