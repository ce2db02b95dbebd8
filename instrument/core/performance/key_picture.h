#pragma once

#include <atomic>
#include <cstdint>

#include "instrument/core/performance/held_keys.h"

// Notes that one thread writes and any other may read.
class SharedNotes {
 public:
  void Store(const NoteSet& notes) {
    mHalves[0].store((notes & kLow).to_ullong(), std::memory_order_relaxed);
    mHalves[1].store((notes >> 64).to_ullong(), std::memory_order_relaxed);
  }
  NoteSet Load() const {
    return NoteSet(mHalves[1].load(std::memory_order_relaxed)) << 64 |
           NoteSet(mHalves[0].load(std::memory_order_relaxed));
  }
  bool Has(int note) const {
    return note >= 0 && note < 128 && mHalves[note / 64].load(std::memory_order_relaxed) >> (note % 64) & 1;
  }

 private:
  inline static const NoteSet kLow{~0ull};
  std::atomic<uint64_t> mHalves[2]{};
};

// The keys as keyboards draw them.
struct KeyPicture {
  SharedNotes pressed;
  SharedNotes roots, voices;  // of the recorded chord, while it plays
  SharedNotes recorded;       // so far, while a chord is recorded
};
