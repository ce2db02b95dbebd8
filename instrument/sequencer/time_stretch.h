#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "support/sample_buffer.h"

namespace velmora_seq {

// A decoded sample as a clip reads it. The frames belong to somebody else and outlive the call.
struct ClipSource {
  const float* left = nullptr;
  const float* right = nullptr;  // null for a mono sample
  int32_t frames = 0;
  double sampleRate = 0;
  bool reverse = false;              // frame 0 is the last one
  std::span<const int32_t> attacks;  // from FindAttacks
  std::span<const SampleOctave> octaves;

  float Frame(const float* channel, int64_t frame) const;  // 0 outside of the sample
  bool IsPlain(int64_t first, int64_t end) const;          // whether they lie there as they sound
  // What lies between frames; nothing outside of the sample. Mono comes out on both sides. `speed` is in
  // frames for each that is heard.
  void Read(double position, float& leftOut, float& rightOut, double speed = 1) const;
};

// Where the hits of a sample begin, as frames in ascending order. To be found once, when the sample is
// decoded.
std::vector<int32_t> FindAttacks(const ClipSource& source);

// Plays a clip faster or slower at its own pitch. The sample is read at normal speed in grains of 20 ms, each
// taking over from the one before; where a grain starts follows the clip's rate. Hits sound once, at their
// time and from their first frame; reversed, up to it. Elsewhere a grain starts where it continues the wave
// that sounds. One for each clip.
class AudioTimeStretch {
 public:
  // [audio thread] Reads one frame. Elapsed counts the source's frames since the clip began, at normal speed,
  // and grows by step for each frame of output; start is the source's frame at the clip's beginning, rate how
  // many frames of the source pass for each that elapses. All may change at any time: what sounds goes over
  // into what comes without a click.
  void Read(const ClipSource& source, double elapsed, double step, double start, double rate, float& left,
            float& right);
  // The next frame begins anew, as after silence.
  void Reset() { mCount = 0; }
  // Shortens the first grain, to half of its length at least. The start of a grain costs most; where many
  // clips begin together, different values keep their grains apart.
  void SetFirstGrain(double share) { mFirstGrain = share; }

 private:
  struct Grain {
    double start = 0;    // in the source
    double age = 0;      // frames of the source since then
    double fadeIn = 0;   // in the same unit
    float likeness = 1;  // of its wave and the one that it replaces
    double Position() const { return start + age; }
  };
  struct Range {
    double low, high;
  };

  void Begin(const ClipSource& source, double position, double rate);
  double Hit(int index) const;
  void Add(double start, double fadeIn, float likeness = 1);
  void AddAt(int64_t place, double fraction, double fadeIn);
  void AddNext(double position, double start, double rate);
  void SetLife(double position, double rate);
  void AddMatching(double target, Range allowed);
  void Mix(float& left, float& right) const;

  static constexpr int kMostGrains = 4;

  ClipSource mSource;
  int mGrainLength = 0;                    // frames of the source
  std::array<Grain, kMostGrains> mGrains;  // each one fades in over those before it
  int mCount = 0;
  double mFirstGrain = 1;
  double mLife = 0;         // age at which the last grain begins to give way; it is gone at twice that age
  int32_t mNextAttack = 0;  // index of the next hit
  double mExpected = 0;     // where the clip is at the next call, unless it jumps
};

}  // namespace velmora_seq
