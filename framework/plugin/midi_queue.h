#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <cstring>

#include "framework/plugin/midi_msg.h"
#include "framework/plugin/ring.h"

namespace iplug {

// Messages on their way to the next buffer, from one thread to the audio thread. The last places are kept for
// messages that end notes, so that no burst of others leaves a key hanging.
class MidiQueue {
 public:
  static constexpr size_t kSize = 1024, kKeptForEnds = 256;

  bool Push(const IMidiMsg& msg) {
    if (!msg.EndsNotes()) return mRing.Size() < kSize - kKeptForEnds && mRing.Push(msg);
    if (mRing.Push(msg)) return true;
    mLostEnd = true;
    return false;
  }
  // [reading side] True once after even a message that ends notes was dropped: all of them must end then.
  bool TakeLostEnd() { return mLostEnd.load(std::memory_order_relaxed) && mLostEnd.exchange(false); }
  bool Pop(IMidiMsg& msg) {
    if (mKeptRead < mKeptCount) {
      msg = mKept[mKeptRead++];
      return true;
    }
    return mRing.Pop(msg);
  }
  size_t Size() const { return mRing.Size() + mKeptCount - mKeptRead; }

  // [reading side] Keys struck while no sound ran would all start at once: drop them. Everything else stays,
  // in order.
  void DropNoteOns() {
    size_t kept = 0;
    IMidiMsg msg;
    for (size_t i = Size(); i > 0 && Pop(msg); --i) {
      if (!msg.IsNoteOn() && kept < mKept.size()) mKept[kept++] = msg;
    }
    mKeptRead = 0;
    mKeptCount = kept;
  }

 private:
  Ring<IMidiMsg, kSize> mRing;
  std::atomic<bool> mLostEnd{false};
  std::array<IMidiMsg, 2 * kSize> mKept;
  size_t mKeptCount = 0, mKeptRead = 0;
};

struct SysExMsg {
  static constexpr int kMaxBytes = 512;
  int mOffset = 0;
  int mSize = 0;
  uint8_t mData[kMaxBytes] = {};
};

using SysExQueue = Ring<SysExMsg, 4>;

}  // namespace iplug
