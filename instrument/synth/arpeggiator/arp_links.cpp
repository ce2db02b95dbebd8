#include "instrument/synth/arpeggiator/arp_links.h"

#include <algorithm>

int ArpLeaderOf(const ArpFollowing& following, int block) {
  const auto next = [&](int b) {
    const int leader = following[b];
    return leader >= 0 && leader < kNumSynthBlocks ? leader : b;
  };
  // After as many links as there are blocks, the way has ended or goes in a circle.
  for (int i = 0; i < kNumSynthBlocks; ++i) block = next(block);
  int lowest = block;
  for (int b = next(block); b != block; b = next(b)) lowest = std::min(lowest, b);
  return lowest;
}
