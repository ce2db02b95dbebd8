#pragma once

#include <atomic>
#include <cstdint>

// Where the song is.
struct SongMoment {
  bool playing = false;
  double position = 0;  // beats
  double jump = -1;     // the beat of a jump that waits for its bar, -1 none
  bool playOnce = false;
  double clock = 0;    // all beats that were played
  double seconds = 0;  // of the sound, as those of live keys
};

// Shows the transport to everybody but the audio thread. A command is seen at once, though it takes effect
// only in the next buffer.
class TransportMirror {
 public:
  SongMoment Now() const {
    const uint32_t done = mDone.load(std::memory_order_acquire);
    return mSent.load(std::memory_order_acquire) == done ? mShown.Get() : mExpected.Get();
  }
  bool IsPlaying() const { return Now().playing; }
  double Position() const { return Now().position; }

  // [UI thread] A command was sent that leads there.
  void Expect(const SongMoment& moment) {
    mExpected.Set(moment);
    mSent.fetch_add(1, std::memory_order_release);
  }
  // [with the state lock held]
  void Show(const SongMoment& moment) { mShown.Set(moment); }
  // A command that was expected has taken effect and is shown.
  void Arrive() { mDone.fetch_add(1, std::memory_order_release); }

 private:
  struct Values {
    std::atomic<bool> playing{false}, playOnce{false};
    std::atomic<double> position{0}, jump{-1}, clock{0}, seconds{0};

    void Set(const SongMoment& m) {
      playing.store(m.playing, std::memory_order_relaxed);
      position.store(m.position, std::memory_order_relaxed);
      jump.store(m.jump, std::memory_order_relaxed);
      playOnce.store(m.playOnce, std::memory_order_relaxed);
      clock.store(m.clock, std::memory_order_relaxed);
      seconds.store(m.seconds, std::memory_order_relaxed);
    }
    SongMoment Get() const {
      constexpr auto kAny = std::memory_order_relaxed;
      return {playing.load(kAny),  position.load(kAny), jump.load(kAny),
              playOnce.load(kAny), clock.load(kAny),    seconds.load(kAny)};
    }
  };
  Values mShown, mExpected;
  std::atomic<uint32_t> mSent{0}, mDone{0};
};
