#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <thread>
#include <utility>

// Guards what the audio thread and others change. The audio thread only tries it, and is silent for a buffer
// that finds it taken: hold it no longer than it takes to exchange pointers. Whoever has it may take it
// again.
class StateLock {
 public:
  // While it lives, this thread is (or isn't) the one that must never wait.
  class AudioThread {
   public:
    explicit AudioThread(bool is = true) : mBefore(std::exchange(sAudioThread, is)) {}
    ~AudioThread() { sAudioThread = mBefore; }
    AudioThread(const AudioThread&) = delete;
    AudioThread& operator=(const AudioThread&) = delete;

   private:
    bool mBefore;
  };

  void lock();
  bool try_lock();
  void unlock();
  bool IsHeldHere() const { return mOwner.load(std::memory_order_relaxed) == std::this_thread::get_id(); }

  // The longest time that it was taken from the audio thread, since the last call.
  double TakeLongestHold() { return static_cast<double>(mLongestHold.exchange(0)) * 1e-9; }  // seconds
  // How often the audio thread waited for it. Tests fail when this isn't 0.
  int AudioWaits() const { return mAudioWaits; }

 private:
  void Own();

  static thread_local bool sAudioThread;

  std::mutex mMutex;
  std::atomic<std::thread::id> mOwner{};
  int mDepth = 0;
  int64_t mSince = 0;  // nanoseconds
  std::atomic<int64_t> mLongestHold{0};
  std::atomic<int> mAudioWaits{0};
};
