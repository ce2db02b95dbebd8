#include "instrument/synth/block_schedule.h"

#include <algorithm>
#include <bit>

namespace {

constexpr int kBlocks = 8;

// Who renders before whom.
class Order {
 public:
  void Put(int first, int second) { mAfter[first] |= 1u << second; }

  // Whether `second` waits for `first`, directly or through others.
  bool IsBefore(int first, int second) const {
    uint32_t reached = 1u << first, last = 0;
    while (reached != last) {
      last = reached;
      for (int b = 0; b < kBlocks; ++b) {
        if (last >> b & 1) reached |= mAfter[b];
      }
    }
    return reached >> second & 1;
  }
  // How many of the waiting blocks this one waits for.
  int WaitsFor(int block, uint32_t waiting) const {
    int count = 0;
    for (int b = 0; b < kBlocks; ++b) count += (waiting >> b & 1) && (mAfter[b] >> block & 1);
    return count;
  }

 private:
  std::array<uint32_t, kBlocks> mAfter{};
};

template <class Do>
void ForEach(uint32_t blocks, Do&& act) {
  for (; blocks; blocks &= blocks - 1) act(std::countr_zero(blocks));
}

}  // namespace

BlockSchedule BuildOSCDAGSchedule(const BlockRoutings& routings) {
  uint32_t waiting = 0;
  for (int b = 0; b < kBlocks; ++b) waiting |= routings[b].on ? 1u << b : 0;

  Order order;
  ForEach(waiting, [&](int b) {
    if (!IsBlockModulator(routings[b], b)) return;
    ForEach(routings[b].sendTo & waiting & ~(1u << b), [&](int target) { order.Put(b, target); });
  });
  // What moves parameters may come a piece late, so it never forces a circle: there a modulator would be left
  // without those that it feeds.
  for (const auto moving : {&BlockRouting::outputsUsed, &BlockRouting::macroSources}) {
    ForEach(waiting, [&](int b) {
      ForEach(routings[b].*moving & waiting & ~(1u << b), [&](int source) {
        if (!order.IsBefore(b, source)) order.Put(source, b);
      });
    });
  }

  BlockSchedule schedule;
  while (waiting) {
    int least = kBlocks;  // above 0 in a circle: then the block that misses the fewest others goes alone
    ForEach(waiting, [&](int b) { least = std::min(least, order.WaitsFor(b, waiting)); });
    BlockLevel& level = schedule.levels[schedule.levelCount++];
    uint32_t done = 0;
    ForEach(waiting, [&](int b) {
      if (order.WaitsFor(b, waiting) != least || (least > 0 && done)) return;
      level.blocks[level.count++] = b;
      done |= 1u << b;
    });
    waiting &= ~done;
  }
  return schedule;
}
