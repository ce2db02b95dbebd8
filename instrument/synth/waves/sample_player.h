#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "instrument/synth/mod_value.h"
#include "instrument/synth/waves/sample_loop.h"
#include "instrument/synth/waves/sample_stretch.h"
#include "instrument/synth/waves/wave_generator.h"

// How a sample is to be played for some frames. Places and lengths are fractions of its playing time.
struct SampleRequest {
  const SampleBuffer* sample = nullptr;
  const float* step = nullptr;    // cycles of the note per frame
  const float* offset = nullptr;  // cycles by which it is read elsewhere; null for none
  double framesPerCycle = 1;      // of the sample at its own pitch
  double sampleRate = 44100;      // of the output
  ModValue pulseWidth{0.5f};
  bool resamples = true;  // otherwise "PW" bends the time and leaves the pitch

  bool loops = false, pingPong = false;
  SampleLoop loop;
  double fadeIn = 0, fadeOut = 0;  // at the ends of the loop, or of the whole sample
  int fadeInCurve = 0, fadeOutCurve = 0;
};

// Plays the sample of one voice, in as many parts as the voice has. Nothing in it clicks but the sample
// itself: where the place jumps or turns, the old way fades out while the new one fades in.
class SamplePlayer {
 public:
  static constexpr int kMostParts = kMostWaveParts;

  // `place` gives the start of each part, as a fraction of the playing time.
  template <class Place>
  void Start(bool backwards, Place&& place) {
    mFades = std::nullopt;
    for (int i = 0; i < kMostParts; ++i) {
      mParts[i] = {};
      mParts[i].time = backwards ? 1 - place(i) : place(i);
      mParts[i].direction = backwards ? -1 : 1;
    }
  }
  // Writes the sum of all parts and moves their gains on. Their phases aren't used. `right` may be null.
  void Process(const SampleRequest& request, WavePart* parts, int count, float* left, float* right, int n);

  // Where the first part is, 0 to 1 of the playing time.
  double Place() const { return mParts[0].time; }
  // By how much of it another part is behind that one; 0 when they run against each other.
  double WayBehindFirst(int part) const {
    const Part &first = mParts[0], &other = mParts[part];
    return first.direction == other.direction ? first.direction * (first.time - other.time) : 0;
  }
  // And of the sample: "PW" bends the way through it.
  double PlaceInSample() const;
  // That it keeps to; only while it loops.
  std::optional<SampleLoop> Loop() const { return mLoop; }

 private:
  struct Part {
    double time = 0;
    int direction = 1;
    bool inLoop = false;
    bool turned = false;        // at an end of the loop
    std::optional<bool> bends;  // its time, apart from its pitch; not yet known before the first frame
    SamplePlaybackStretch stretch;
    // What fades out after a leap, as loud as it was.
    struct {
      double time = 0;
      int direction = 1;
      bool bends = false;
      SamplePlaybackStretch stretch;
      float volume = 0, left = 0, step = 0;  // left: from 1 to 0
    } old;
    // What a loop that moved has taken from the volume at once, or added to it. It goes softly.
    float change[3] = {};
  };
  // How loud a part is at its place.
  struct Fades {
    bool loops = false;
    SampleLoop loop;
    double in = 0, out = 0;
    int inCurve = 0, outCurve = 0;
    double ending = 0;  // the last moment of the whole sample
    double least = 0;   // that a fade in a loop lasts

    double FadeOf(double share, double length) const;
    float Volume(const Part& part) const;
    bool operator==(const Fades&) const = default;
  };
  class Pass;

  std::array<Part, kMostParts> mParts;
  double mPulseWidth = 0.5;  // at the end of the last piece
  std::optional<SampleLoop> mLoop;
  std::optional<Fades> mFades;  // of the last piece; none before a note's first one
};
