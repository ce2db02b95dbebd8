#pragma once

#include <array>

#include "instrument/synth/piece.h"

// The last three frames of a signal, and how loud it has been: enough to bring it to rest without a click.
struct SignalEnd {
  float earlier[2] = {}, before[2] = {}, last[2] = {};
  float peak = 0;

  // Takes the end of a stretch that was just played.
  template <class Sample>
  void Follow(const Sample* left, const Sample* right, int n, float loudest) {
    const Sample* rows[2] = {left, right};
    for (int c = 0; c < 2; ++c) {
      earlier[c] = n > 2 ? static_cast<float>(rows[c][n - 3]) : n > 1 ? last[c] : before[c];
      before[c] = n > 1 ? static_cast<float>(rows[c][n - 2]) : last[c];
      last[c] = static_cast<float>(rows[c][n - 1]);
    }
    peak = loudest > peak ? loudest : peak;
  }
};

// What a voice plays into: the block's output, and its routes to other blocks.
enum VoiceSignal { kOutput, kSendDFM, kSendAFM, kSendAM, kSendBlend, kNumVoiceSignals };
using VoiceEnd = std::array<SignalEnd, kNumVoiceSignals>;

// Sounds that were cut short: each runs on in a curve from where it was to silence. They need no voice.
class Tails {
 public:
  // As many as voices can end at once. Beyond the first few they are shorter.
  static constexpr int kMost = 144, kLong = 16;

  void SetSampleRate(double sampleRate) { mSampleRate = sampleRate; }
  void Clear() { mCount = 0; }
  bool Empty() const { return mCount == 0; }

  // The lane is that of the cut note's key press; its sends go on there.
  void Add(const VoiceEnd& end, int lane);
  // Calls sum(signal, lane, left, right) with the rows of each tail that still sounds; moves on by n frames.
  template <class Sum>
  void Render(int n, Sum&& sum) {
    Row left, right;
    for (int i = 0; i < mCount;) {
      Tail& tail = mTails[i];
      const int frames = n < tail.length - tail.played ? n : tail.length - tail.played;
      for (int signal = 0; signal < kNumVoiceSignals; ++signal) {
        const Curve* curves = tail.curves[signal];
        if (!curves[0].Silent() || !curves[1].Silent()) {
          tail.Draw(curves[0], left, frames);
          tail.Draw(curves[1], right, frames);
          sum(static_cast<VoiceSignal>(signal), tail.lane, left.v, right.v, frames);
        }
      }
      tail.played += frames;
      if (tail.played >= tail.length) {
        tail = mTails[--mCount];
      } else {
        ++i;
      }
    }
  }

 private:
  struct Curve {
    float value = 0, slope = 0, bend = 0;  // at its beginning, by the length of the tail
    bool Silent() const { return value == 0 && slope == 0 && bend == 0; }
  };
  struct Tail {
    int length = 0, played = 0, lane = 0;
    Curve curves[kNumVoiceSignals][2];
    void Draw(const Curve& curve, float* out, int n) const;
  };

  double mSampleRate = 44100;
  int mCount = 0;
  std::array<Tail, kMost> mTails;
};
