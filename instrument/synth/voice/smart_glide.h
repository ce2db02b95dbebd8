#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "instrument/synth/voice/glide_pairs.h"

// Lets each note of a chord begin at the pitch of its own neighbour in the chord before. Notes within 50 ms
// are one chord.
class SmartGlide {
 public:
  static constexpr double kChordSeconds = 0.05;

  void Clear() { *this = {}; }

  // `held` are the keys that were down before this one.
  void NoteOn(int key, const std::vector<int>& held, int64_t time, double sampleRate);
  // One chord takes the place of another at once; its notes follow.
  void Replace(const KeySet& before, const KeySet& now, int64_t time) {
    mBefore = before;
    mChord = now;
    mLastNote = time;
  }
  void SetPitch(int key, double hz) { mPitches[key] = hz; }
  double PitchOf(int key) const { return mPitches[key]; }

  // Hz where the key's note begins; 0 when there was no chord before.
  double StartOf(int key) const;

 private:
  KeySet mBefore, mChord;
  int64_t mLastNote = 0;
  std::array<double, 128> mPitches{};  // that each key had last
};
