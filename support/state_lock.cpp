/*
 * A mutex that its holder may take again: the stored thread id tells whether the mutex itself must
 * be locked, and the depth tells when it is released and its holding time measured.
 */
#include "support/state_lock.h"

#include <chrono>

namespace {

// Measures, so it doesn't follow the clock of tests.
int64_t Now() {
  return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::nanoseconds(1);
}

}  // namespace

thread_local bool StateLock::sAudioThread = false;

void StateLock::lock() {
  if (!IsHeldHere()) {
    if (sAudioThread) ++mAudioWaits;
    mMutex.lock();
  }
  Own();
}

bool StateLock::try_lock() {
  if (!IsHeldHere() && !mMutex.try_lock()) return false;
  Own();
  return true;
}

void StateLock::Own() {
  if (mDepth++ > 0) return;
  mOwner.store(std::this_thread::get_id(), std::memory_order_relaxed);
  if (!sAudioThread) mSince = Now();
}

void StateLock::unlock() {
  if (--mDepth > 0) return;
  if (!sAudioThread) {
    const int64_t held = Now() - mSince;
    if (held > mLongestHold.load(std::memory_order_relaxed)) mLongestHold = held;
  }
  // Cleared while the mutex is still held; later it could wipe out the id of the next owner.
  mOwner.store({}, std::memory_order_relaxed);
  mMutex.unlock();
}
