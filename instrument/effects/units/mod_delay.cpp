/*
 * Writes each side into its own delay line and reads it back at a distance that a sine sweeps,
 * which gives phaser, flanger and chorus from one piece of code. Apply turns a parameter index
 * into a role through the list of its kind. Render works in slices: Lines::Sweep moves the phase
 * on and lays out the delays of both sides, then Lines::Render reads, feeds back, writes and
 * mixes. Prepare has to size the lines before anything is rendered.
 */
#include "instrument/effects/units/mod_delay.h"

#include <algorithm>
#include <bit>
#include <cstdint>

#include "instrument/effects/units/eight_points.h"
#include "instrument/effects/units/glide_row.h"
#include "instrument/effects/units/sine.h"
#include "support/dsp/cpu.h"

namespace {

using Row = FXParamRow;
// The rows must keep the order of the role list that their kind uses, since Apply finds the role
// by index.
constexpr Row kPhaserRows[] = {
    Row::Number("Phaser Rate", 0.5, 0.01, 10, 0.01, "Hz"),
    Row::Percent("Phaser Depth", 50),
    Row::Percent("Phaser Feedback", 0),
    Row::Percent("Phaser Mix", 0),
};
constexpr Row kFlangerRows[] = {
    Row::Number("Flanger Rate", 0.2, 0.01, 5, 0.01, "Hz"),
    Row::Percent("Flanger Depth", 50),
    Row::Percent("Flanger Feedback", 50),
    Row::Percent("Flanger Mix", 0),
};
constexpr Row kChorusRows[] = {
    Row::Number("Chorus Rate", 0.5, 0.01, 10, 0.01, "Hz"),
    Row::Percent("Chorus Depth", 50),
    Row::Number("Chorus Delay", 10, 1, 50, 0.1, "ms"),
    Row::Whole("Chorus Voices", 2, 1, 8),  // kept for saved sounds; one voice a side always plays
    Row::Percent("Chorus Mix", 0),
};

}  // namespace

const std::span<const FXParamRow> FXPhaser::kParams = kPhaserRows, FXFlanger::kParams = kFlangerRows,
                                  FXChorus::kParams = kChorusRows;

namespace {

// 50 ms of chorus delay and 10 ms of sweep.
constexpr double kLongestSeconds = 0.06;  // the chorus at its longest, fully swept

}  // namespace

// At 48 kHz the delay swings around 10 samples by 5, with the right side a quarter turn ahead.
const FXModDelay::Kind FXModDelay::kPhaser = {kSweepRoles, 10. / 48000, 5. / 48000, 0.25};
const FXModDelay::Kind FXModDelay::kFlanger = {kSweepRoles, 0.005, 0.003, 0.01};
const FXModDelay::Kind FXModDelay::kChorus = {kChorusRoles, 0.01, 0.01, 0.01};

void FXModDelay::Prepare(double sampleRate) {
  // The extra room is for the points around a delay and for a slice that is written before it is
  // read.
  const int longest = static_cast<int>(kLongestSeconds * sampleRate) + 16 + kSlice;
  mLeft.Resize(longest);
  mRight.Resize(longest);
}

void FXModDelay::Clear() {
  mLeft.Clear();
  mRight.Clear();
  mPhase = 0;
  mDepth.Arrive();
  mDelay.Arrive();
  mFeedback.Arrive();
  mMix.Arrive();
}

void FXModDelay::PrepareForRender() {
  mLeft.Touch();
  mRight.Touch();
}

void FXModDelay::Apply(int index, double value) {
  if (index >= static_cast<int>(mKind.params.size())) return;
  switch (mKind.params[index]) {
    case kRate:
      mRate = value;
      break;
    case kDepth:
      mDepth.To(value / 100);
      break;
    // At 1 a tone that fits the delay would grow for ever.
    case kFeedback:
      mFeedback.To(std::min(value / 100, 0.99));
      break;
    case kDelay:
      mDelay.To(value * 0.001);
      break;
    case kVoices:
      break;
    case kMix:
      mMix.SetPercent(value);
      break;
  }
}

struct FXModDelay::Lines {
  // The delays of the next frames, up to a slice. Rows are written in fours.
  static VELMORA_INLINE void Sweep(FXModDelay& d, double* left, double* right, int frames) {
    const double rate = d.SampleRate(), range = d.mKind.sweepSeconds * rate;
    const uint64_t step = ToPhase(d.mRate / rate), ahead = ToPhase(d.mKind.rightAhead), first = d.mPhase;
    double middles[kSlice], depths[kSlice];
    NextRow(d.mDelay, middles, frames);
    NextRow(d.mDepth, depths, frames);
    for (int i = 0; i < frames; ++i) {
      // Counted from the start of the slice and left to overflow: unsigned wrapping at 2^64 is the
      // wrap of the sweep itself.
      const uint64_t phase = first + step * (i + 1);
      left[i] = ToTurns(phase);
      right[i] = ToTurns(phase + ahead);
    }
    d.mPhase = first + step * frames;
    for (double* side : {left, right}) {
      for (int i = 0; i < frames; i += 4) {
        const Lanes delay = rate * Load(middles + i) + range * Load(depths + i) * SineOfTurn(Load(side + i));
        // The eight points need at least 4 samples. A chorus of 1 ms at full depth would come down
        // to 48 - 480 = -432 samples at 48 kHz, and is held at 4.
        Store(side + i, delay < EightPoints::kNearest ? All(EightPoints::kNearest) : delay);
      }
    }
  }
  // A whole turn is 2^64, so that the phase doesn't depend on how the sound is cut into slices.
  static VELMORA_INLINE uint64_t ToPhase(double turns) { return static_cast<uint64_t>(turns * 0x1p64); }
  // The upper 52 bits become the fraction of a double from 1 up to 2, and taking 1 off leaves 0 up
  // to 1. Half a turn, 2^63, gives 1.5 - 1 = 0.5.
  static VELMORA_INLINE double ToTurns(uint64_t phase) {
    return std::bit_cast<double>(std::bit_cast<uint64_t>(1.0) | phase >> 12) - 1;
  }

  static VELMORA_INLINE void Render(FXModDelay& d, double* left, double* right, int frames) {
    double delays[2][kSlice], wet[2][kSlice];
    Sweep(d, delays[0], delays[1], frames);
    const EightPoints& points = EightPoints::Get();
    double* const inputs[] = {left, right};
    DelayLine* const lines[] = {&d.mLeft, &d.mRight};
    double feedback[kSlice], input[kSlice];
    const bool feedsBack = d.mFeedback.Moving() || d.mFeedback.Value() != 0;
    NextRow(d.mFeedback, feedback, frames);
    d.mMix.NextInputs(input, frames);
    for (int side = 0; side < 2; ++side) {
      DelayLine& line = *lines[side];
      const double *delay = delays[side], *in = inputs[side];
      double* out = wet[side];
      // Where no frame waits for another, the whole slice is read at once: before it is written if all delays
      // are long, and behind if nothing is fed back.
      if (!feedsBack) {
        double* next = line.Next();
        for (int i = 0; i < frames; ++i) next[i] = input[i] * in[i];
        line.Advance(frames);
        points.Read(line, delay, frames, out, frames);
      } else if (*std::min_element(delay, delay + frames) >= frames + EightPoints::kNearest) {
        // The newest point lies 3 samples after the delay, so with 32 frames, delays of 36 samples
        // or more touch nothing unwritten.
        points.Read(line, delay, 0, out, frames);
        double* next = line.Next();
        for (int i = 0; i < frames; ++i) next[i] = input[i] * in[i] + feedback[i] * out[i];
        line.Advance(frames);
      } else {
        // A short delay reaches into this very slice, so each frame is written before the next is
        // read.
        for (int i = 0; i < frames; ++i) {
          out[i] = points.Read(line, delay[i]);
          line.Write(input[i] * in[i] + feedback[i] * out[i]);
        }
      }
    }
    d.mMix.Apply(left, right, wet[0], wet[1], frames);
  }
};

void FXModDelay::RenderSlice(double* left, double* right, int frames) {
  Lines::Render(*this, left, right, frames);
}
#if defined(__x86_64__)
// The same code again, built for AVX2 and fused multiply-add; Render calls it only where HasAvx2
// says so.
__attribute__((target("avx2,fma")))
#endif
void FXModDelay::RenderSliceWide(double* left, double* right, int frames) {
  Lines::Render(*this, left, right, frames);
}

void FXModDelay::Render(double* left, double* right, int frames) {
  static const bool wide = HasAvx2();
  if (mMix.Wakes()) {
    // Clear makes the mix arrive at once, so its state is put back afterwards.
    const EchoMix mix = mMix;
    Clear();
    mMix = mix;
  }
  const int span = static_cast<int>(kLongestSeconds * SampleRate());
  // Once no frame needs the effect, the loop ends and the rest of the block stays dry.
  for (int count; frames > 0 && (count = mMix.FramesNeeded(std::min(frames, kSlice), span)) > 0;) {
    if (wide)
      RenderSliceWide(left, right, count);
    else
      RenderSlice(left, right, count);
    left += count;
    right += count;
    frames -= count;
  }
}
