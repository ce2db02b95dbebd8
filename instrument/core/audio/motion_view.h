/*
 * Carries a block's motion between threads without a lock: Show spreads a BlockMotion over
 * separate atomics, and Read or the single getters collect it again. Nothing binds the values
 * together, so a reader may get some from one slice and some from the next.
 */
#pragma once

#include <atomic>

#include "instrument/synth/block_motion.h"

// What moves in a block, for any thread that wants to show it. The audio thread writes it once per slice.
class MotionView {
 public:
  void Show(const BlockMotion& now) {
    for (int i = 0; i < 4; ++i) {
      Put(mLfos[i], now.lfos[i]);
      Put(mLfoPhases[i], now.lfoPhases[i]);
      Put(mArps[i], now.arps[i]);
    }
    for (int i = 0; i < 7; ++i) Put(mPerformance[i], now.performance[i]);
    Put(mTrigger, now.trigger);
  }
  float Lfo(int lfo) const { return Get(mLfos[lfo]); }
  float Arp(int lane) const { return Get(mArps[lane]); }
  float Performance(int source) const { return Get(mPerformance[source]); }
  BlockMotion Read() const {
    BlockMotion now;
    for (int i = 0; i < 4; ++i) {
      now.lfos[i] = Lfo(i);
      now.lfoPhases[i] = Get(mLfoPhases[i]);
      now.arps[i] = Arp(i);
    }
    for (int i = 0; i < 7; ++i) now.performance[i] = Performance(i);
    now.trigger = Get(mTrigger);
    return now;
  }

 private:
  template <class T>
  static void Put(std::atomic<T>& to, T value) {
    // Relaxed order keeps each value whole but says nothing about the others, which is enough for
    // showing them.
    to.store(value, std::memory_order_relaxed);
  }
  template <class T>
  static T Get(const std::atomic<T>& from) {
    return from.load(std::memory_order_relaxed);
  }
  std::atomic<float> mLfos[4]{}, mLfoPhases[4]{-1, -1, -1, -1}, mArps[4]{}, mPerformance[7]{};
  // Until the first Show, phases and trigger read -1, everything else 0.
  std::atomic<float> mTrigger{-1};
};
