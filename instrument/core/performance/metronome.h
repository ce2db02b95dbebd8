#pragma once

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <utility>
#include <vector>

#include "support/sample_buffer.h"

// The sounds for the first beat of a bar and for the others: "m1.wav" and "m2.wav" of the first folder that
// has them, or two short ones made here.
struct MetronomeClicks {
  std::shared_ptr<const SampleBuffer> accent, normal;
};
MetronomeClicks LoadMetronomeClicks(const std::vector<std::filesystem::path>& folders);

// Clicks on the beats: one bar before a recording begins, then along with the song. [audio thread]
class MetronomeEngine {
 public:
  explicit MetronomeEngine(MetronomeClicks clicks) : mClicks(std::move(clicks)) {}

  struct Song {
    double sampleRate = 44100, tempo = 120;
    int beatsPerBar = 4, beatUnit = 4;
    int transpose = 0;     // semitones, 0 to 11
    double startBeat = 0;  // where it begins once a bar was counted in
    bool on = true;        // clicks along; a count-in is heard in any case
    const double* beats =
        nullptr;  // quarter notes, one for each frame, below 0 while it stands; null likewise
  };

  void StartCountIn();
  void Cancel();
  int CountInBeat() const { return mCounts ? std::max(mCounted, 0) : -1; }  // of the bar
  int FramesToSong(const Song& song) const;  // until the count-in ends; many without one

  // Adds to the rows. Gives the frame on which a count-in ends, or -1.
  int Process(const Song& song, double* left, double* right, int frames);

 private:
  struct Meter;
  bool CountIn(const Song& song, const Meter& meter, int frame);
  void Follow(double beat, const Meter& meter);
  void Click(bool accent);
  float NextFrame(double step);

  const MetronomeClicks mClicks;
  bool mCounts = false;
  double mElapsed = 0;  // beats of the count-in
  int mCounted = -1;    // the last of its beats that clicked
  double mBeat = -1;    // of the song, at the frame before; below 0 while it stands
  int64_t mLast = -1;   // the last of its beats that clicked

  const SampleBuffer* mClick = nullptr;  // that sounds
  double mPlace = 0;
  float mGain = 0;
};
