#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

// A sound that an editor lets hear beside everything else. Finished when it is handed over, and never
// changed.
struct PreviewSound {
  int id = 0;                  // grows with each one
  std::vector<float> samples;  // interleaved, finite
  int channels = 1;
  double sampleRate = 44100;
  int start = 0, end = 0;  // frames
};

// Plays previews. [with the state lock held]
class SamplePreview {
 public:
  // Takes the new sound, which may be empty, and gives the old one.
  void Swap(std::unique_ptr<const PreviewSound>& sound);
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

  bool Plays() const { return mSound && mPosition < mSound->end; }
  void Read(double* frame) const;
  void Show();

  std::unique_ptr<const PreviewSound> mSound;
  double mPosition = 0;
  // Where the sound would jump, at its start and end, it glides.
  bool mTurns = false;
  double mLast[2] = {}, mJump[2] = {};
  std::atomic<Place> mNow{};
};
