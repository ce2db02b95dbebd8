#pragma once

#include <ctime>

#include <fstream>
#include <string>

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

// Time that this thread has worked, so that other programs don't count.
inline double CpuSeconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

// The most memory that was in use since the last call, in megabytes.
inline double TakePeakMegabytes() {
  double peak = 0;
  std::ifstream status("/proc/self/status");
  for (std::string line; std::getline(status, line);) {
    if (line.starts_with("VmHWM:")) peak = std::stod(line.substr(6)) / 1024;
  }
  std::ofstream("/proc/self/clear_refs") << "5";
  return peak;
}
