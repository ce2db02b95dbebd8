#pragma once

#include "support/steady_clock.h"

// Seconds that one call takes, measured for about a quarter of a second.
template <class F>
double Measure(F&& call) {
  call();
  const double start = SteadySeconds();
  int calls = 0;
  double now = start;
  for (; now - start < 0.25; now = SteadySeconds()) {
    call();
    ++calls;
  }
  return (now - start) / calls;
}
