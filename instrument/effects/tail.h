#pragma once

#include <algorithm>

// How long an effect is heard after its input has ended, in seconds.
struct FXTail {
  double delay = 0;
  double reverb = 0;
  double echoSpan = 0;  // the longest silence before something of a sound returns
  double memory = 0;    // how long a sound changes what comes after it

  double Seconds() const { return std::max(delay, reverb) + echoSpan; }

  // Another effect beside this one.
  void Join(const FXTail& other) {
    delay = std::max(delay, other.delay);
    reverb = std::max(reverb, other.reverb);
    echoSpan = std::max(echoSpan, other.echoSpan);
    memory = std::max(memory, other.memory);
  }
  // Or behind it: echoes of echoes come later and later.
  void Follow(const FXTail& next) {
    const double spans = echoSpan + next.echoSpan;
    Join(next);
    echoSpan = spans;
  }
};
