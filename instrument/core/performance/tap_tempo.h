#pragma once

#include <chrono>
#include <vector>

// Finds the tempo in which somebody taps.
class TapTempoFinder {
 public:
  using Time = std::chrono::steady_clock::time_point;

  // Beats per minute, or 0: the first tap and each one that makes their number odd say nothing new. A pause
  // of more than two seconds starts over.
  double Tap(Time now) {
    using std::chrono::milliseconds;
    const auto since = [now](Time tap) {
      return std::chrono::duration_cast<milliseconds>(now - tap).count();
    };
    if (!mTaps.empty() && since(mTaps.back()) > 2000) mTaps.clear();
    mTaps.push_back(now);
    if (mTaps.size() > kMost) mTaps.erase(mTaps.begin());
    if (mTaps.size() % 2 || since(mTaps.front()) <= 0) return 0;
    return 60000.0 * static_cast<double>(mTaps.size() - 1) / static_cast<double>(since(mTaps.front()));
  }
  void Forget() { mTaps.clear(); }

 private:
  static constexpr size_t kMost = 8;
  std::vector<Time> mTaps;
};
