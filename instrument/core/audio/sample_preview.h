#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "support/sample_buffer.h"

// A stretch of a sound, in frames.
struct PreviewRange {
  PreviewRange() = default;
  // From fractions in any order, of which at least a frame is left.
  PreviewRange(const SampleBuffer& sound, double from, double to);

  int start = 0, end = 0;
};

// A sound that an editor lets hear beside everything else. Finished when it is handed over, and never
// changed.
struct PreviewSound {
  int id = 0;                                 // grows with each one
  std::shared_ptr<const SampleBuffer> sound;  // null for silence
  PreviewRange range;
};

// Plays previews. [with the state lock held]
class SamplePreview {
 public:
  // Takes the new sound, which may be empty, and gives the old one.
  void Swap(std::unique_ptr<const PreviewSound>& sound);
  // While it plays, a hand can move the range. What lies before it is left at once.
  void Move(int id, const PreviewRange& range);
  void Stop();  // at once
  void Mix(double* left, double* right, int frames, double sampleRate);

  // Which sound plays, and where. [any thread]
  struct Place {
    int id = 0;
    int frame = -1;  // -1 once it has ended
  };
  Place Now() const { return mNow.load(std::memory_order_relaxed); }

 private:
  static constexpr double kGain = 0.7;

  bool Plays() const { return mSound && mPosition < mRange.end; }
  void Read(double* frame) const;
  void Show();

  std::unique_ptr<const PreviewSound> mSound;
  PreviewRange mRange;
  double mPosition = 0;
  // Where the sound would jump, at its start and end, it glides.
  bool mTurns = false;
  double mLast[2] = {}, mJump[2] = {};
  std::atomic<Place> mNow{};
};
