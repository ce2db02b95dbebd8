#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>

#include "framework/plugin/midi_msg.h"
#include "framework/plugin/ring.h"

// MIDI from its arrival until a slice plays it: while the state lock is taken, nothing is lost. One thread
// adds; the rest is for whoever has the state lock.
class WaitingMidi {
 public:
  // Times count frames since the sound began. [audio thread]
  void Add(const iplug::IMidiMsg& msg, int64_t at) {
    if (!mArrived.Push({at, msg})) mLost = true;
  }

  // Calls play(msg) for each message that is due before the end of the slice, in the order of time, equal
  // ones in the order in which they came. Offsets count from its start; what is late plays there.
  template <class Play>
  void Take(int64_t start, int frames, Play&& play) {
    Sort();
    while (mNext < mCount && mSorted[mNext].at < start + frames) {
      const Waiting& waiting = mSorted[mNext++];
      iplug::IMidiMsg msg = waiting.msg;
      msg.mOffset = static_cast<int>(std::max<int64_t>(waiting.at - start, 0));
      play(msg);
    }
    if (mNext == mCount) mNext = mCount = 0;
  }
  // True once after messages found no room: nobody knows which keys are still down.
  bool TakeLoss() { return mLost.load(std::memory_order_relaxed) && mLost.exchange(false); }

 private:
  static constexpr int kSize = 1024;
  struct Waiting {
    int64_t at = 0;
    iplug::IMidiMsg msg;
  };

  void Sort() {
    std::copy(mSorted.begin() + mNext, mSorted.begin() + mCount, mSorted.begin());
    mCount -= mNext;
    mNext = 0;
    for (Waiting arrived; mCount < kSize && mArrived.Pop(arrived);) {
      int place = mCount++;
      for (; place > 0 && mSorted[place - 1].at > arrived.at; --place) mSorted[place] = mSorted[place - 1];
      mSorted[place] = arrived;
    }
  }

  iplug::Ring<Waiting, kSize> mArrived;
  std::atomic<bool> mLost{false};
  std::array<Waiting, kSize> mSorted;  // from mNext to mCount
  int mNext = 0, mCount = 0;
};
