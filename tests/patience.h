#pragma once

#include <chrono>
#include <functional>
#include <thread>

// Waits for what other threads or processes do; false when it doesn't happen. Two minutes are far longer than
// anything here takes, on a busy machine too.
inline bool Eventually(
    const std::function<bool()>& happened, const std::function<void()>& meanwhile = [] {}) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
  while (!happened()) {
    if (std::chrono::steady_clock::now() > end) return false;
    meanwhile();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  return true;
}
