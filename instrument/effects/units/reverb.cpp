/*
 * Turns the half sum of both sides into a reverb: a pre-delay, diffusing all-passes, sixteen
 * damped combs whose lengths wander, and further all-passes for each side. Size, decay, damping,
 * diffusion and depth only change what is wanted, and Tick moves the room there a little every
 * kSlice frames. Render cuts the block so that no slice crosses a tick, which lets Room work with
 * straight ramps in between. Prepare sizes the lines for the largest room, so Clear must bring in
 * the chosen one before the first sound.
 */
#include "instrument/effects/units/reverb.h"

#include <algorithm>
#include <cmath>

#include "instrument/effects/units/double_lanes.h"
#include "instrument/effects/units/glide_row.h"
#include "instrument/effects/units/sine.h"
#include "support/dsp/cpu.h"
#include "support/dsp/eased.h"

namespace {

using Row = FXParamRow;
enum Param { kDecay, kSize, kMix, kDamp, kType, kPreDelay, kDiffusion, kSpeed, kDepth, kWidth, kTab };
constexpr const char* kTypes[] = {"Hall", "Room", "Plate", "Spring", "Shimmer"};
constexpr const char* kPages[] = {"Basic", "Adv"};
constexpr Row kRows[] = {
    Row::Number("Reverb Decay", 4, 0.1, 16, 0.1, "s"),
    Row::Number("Reverb Size", 3, 0.1, 5, 0.1, "s"),
    Row::Percent("Reverb Mix", 0),
    Row::Percent("Reverb Damp", 50),
    Row::Choice("Reverb Type", kTypes).In("Reverb"),
    Row::Number("Reverb PreDly", 0.1, 0.1, 200, 0.1, "ms"),
    Row::Percent("Reverb Diff", 50),
    Row::Number("Reverb ModSpd", 0.5, 0, 100, 0.01, "Hz"),
    Row::Percent("Reverb ModDep", 5, 0.01),
    Row::Percent("Reverb Width", 100, 0.01),
    Row::Switch("Reverb Tab", kPages, "Mode").In("Reverb"),  // which page the editor shows
};

// Lengths in frames at 44.1 kHz, for size 1.
constexpr double kLengthRate = 44100;
// At 48 kHz a hall of size 3 makes the first one 1116 * 48000 / 44100 * 4.5, cut to 5466 frames,
// and its partner on the right 25 more.
constexpr int kCombLengths[] = {1116, 1356, 1422, 1617, 1188, 1277, 1491, 1557};
constexpr int kAllPassLengths[] = {225, 341, 441, 556};
constexpr int kDiffuserLength = 150;
constexpr int kCombSpread = 23, kAllPassSpread = 37;  // what the right side has more
constexpr double kMeanComb = 1350;
// In the order of kTypes. kLargestTypeSize has to match the greatest of them, since Prepare sizes
// the lines by it.
constexpr double kTypeSizes[] = {1.5, 0.8, 1.1, 0.5, 1.6};
constexpr double kLargestSize = 5, kLargestTypeSize = 1.6;

constexpr double kLongestPreDelay = 0.2;     // seconds
constexpr double kSweepRange = 35. / 48000;  // seconds, at full depth
constexpr double kRightSweep = 1.05;
constexpr int kFurthestGlide = 8;  // frames that a length moves within a slice, and the part of one
constexpr int kShortestComb = 10;
constexpr double kEchoSpan = 0.6;  // seconds: the pre-delay, and once through the largest room
constexpr double kWindow = 0.05, kTapRange = 0.04;  // seconds, of the shifters

}  // namespace

const std::span<const FXParamRow> FXReverb::kParams = kRows;

FXTail FXReverb::Tail(const double* values, double /*tempo*/) {
  return {.reverb = 2.5 * values[kDecay], .echoSpan = kEchoSpan};
}

// ---- the room and its parameters

void FXReverb::Prepare(double sampleRate) {
  mSpringLow = 1 - Kept(0.5);
  mSpringSlow = 1 - Kept(0.98);
  mSweepRange = kSweepRange * sampleRate;
  mFurthestSweep = static_cast<int>(std::ceil(mSweepRange * kRightSweep)) + kFurthestGlide;
  mPreDelayLine.Reserve(static_cast<int>(kLongestPreDelay * sampleRate) + 2 + kSlice);
  for (Shifter& shifter : mShifters) shifter.line.Reserve(static_cast<int>(kTapRange * sampleRate) + 2);
  // Leaves the largest lengths in `wanted`, from which the lines are sized; Clear measures the
  // chosen room again. MeasureRoom goes by SampleRate(), which has to be the new rate by now.
  MeasureRoom(kLargestSize, kLargestTypeSize);
  for (Comb& comb : mCombs) comb.line.Resize(static_cast<int>(comb.wanted) + mFurthestSweep + 8);
  for (AllPass& diffuser : mDiffusers) diffuser.line.Resize(static_cast<int>(diffuser.wanted) + 2);
  for (auto& side : mAllPasses)
    for (AllPass& pass : side) pass.line.Resize(static_cast<int>(pass.wanted) + 2);
}

// Sets where the lengths shall go and leaves those in use alone; Tick brings them there slowly, or
// EnterRoom at once.
void FXReverb::MeasureRoom(double size, double typeSize) {
  const double scale = SampleRate() / kLengthRate;
  const auto frames = [&](double length, double factor, int least) {
    return std::max(static_cast<int>(length * scale * factor), least);
  };
  for (int i = 0; i < kCombs; ++i) {
    mCombs[i].wanted = frames(kCombLengths[i % 8], size * typeSize, kShortestComb) +
                       (i < 8 ? 0 : static_cast<int>(kCombSpread * scale));
  }
  // These lengths are whole and at least 1: a run of Smear is no longer than the delay, and with 0
  // it would never get on.
  for (int side = 0; side < 2; ++side)
    for (int i = 0; i < kAllPasses; ++i) {
      mAllPasses[side][i].wanted =
          frames(kAllPassLengths[i], size * typeSize, 1) + side * static_cast<int>(kAllPassSpread * scale);
    }
  // At 48 kHz and size 3 the first diffuser gets 5 + 0.1 * 489 = 53.9 frames. Such parts of a
  // frame are why the diffusers are read between samples.
  const double shortest = std::max(std::round(5 * SampleRate() / 48000), 2.0);
  for (int i = 0; i < kDiffusers; ++i)
    mDiffusers[i].wanted = shortest + 0.1 * frames(kDiffuserLength * (i + 1), size, 1);
}

void FXReverb::Clear() {
  EnterRoom();
  mPreDelayed = mPreDelay;
  mRetimed = kRetime;
  mWidth.Arrive();
  mMix.Arrive();
  for (RunOut& side : mOld) {
    side.SetSampleRate(SampleRate());
    side.Clear();
  }
}

// Empties the room and puts it straight into its wanted shape, without the glides of Tick. Mix,
// width and pre-delay time stay as they are, so that ChangeRoom can use it in the middle of a
// sound.
void FXReverb::EnterRoom() {
  MeasureRoom(mSize, kTypeSizes[mType]);
  for (Comb& comb : mCombs) {
    comb.line.Clear();
    comb.length = comb.wanted;
    comb.delay = static_cast<int>(comb.wanted);
  }
  const auto empty = [](AllPass& pass) {
    pass.line.Clear();
    pass.delay = pass.wanted;
    pass.step = 0;
  };
  for (AllPass& diffuser : mDiffusers) empty(diffuser);
  for (auto& side : mAllPasses)
    for (AllPass& pass : side) empty(pass);
  mPreDelayLine.Clear();
  for (Shifter& shifter : mShifters) {
    shifter.line.Clear();
    shifter.phase = 0;
  }
  std::fill(std::begin(mDamped), std::end(mDamped), 0.0);
  for (auto& spring : mSpring) spring = {};

  mRandom = Random();
  for (int i = 0; i < 8; ++i) mWanderers[i] = {i / 8.0};
  std::fill(std::begin(mSweepEnd), std::end(mSweepEnd), 0.0);
  UpdateCoefficients();
  // Only after UpdateCoefficients, which has just worked out mWanted.
  mNow = mWanted;
  mDiffusionFrom = mNow.diffusion;
  // Makes the next Render begin with a tick, which sets the sweeps and mCombRun.
  mTickLeft = 0;
}

void FXReverb::Apply(int index, double value) {
  switch (index) {
    case kDecay:
      mDecay = value;
      break;
    case kSize:
      mSize = value;
      if (SampleRate() > 0) MeasureRoom(mSize, kTypeSizes[mType]);
      break;
    case kMix:
      return mMix.SetPercent(value);
    case kDamp:
      mDamping = value / 100;
      break;
    case kType: {
      const int type = std::clamp(static_cast<int>(std::lround(value)), 0, int(std::size(kTypes)) - 1);
      // The same type again must not cut off the tail.
      if (type == mType) return;
      mType = type;
      return ChangeRoom();
    }
    case kPreDelay:
      // ReadPreDelay notices the difference to mPreDelayed and crosses over.
      mPreDelay = value * 0.001;
      return;
    case kDiffusion:
      mDiffusion = value / 100;
      break;
    case kSpeed:
      mSpeed = value / 5;
      break;
    case kDepth:
      mDepth = value / 100;
      break;
    case kWidth:
      return mWidth.To(value / 100);
    default:
      return;
  }
  if (SampleRate() > 0) UpdateCoefficients();
}

// Another type cuts the old room off rather than gliding, so mOld, through which Finish sends the
// wet sound, is told of the jump before the lines are emptied. With no sample rate yet, Clear
// enters the room later.
void FXReverb::ChangeRoom() {
  if (SampleRate() <= 0) return;
  for (RunOut& side : mOld) side.Jump();
  mMix.Swell();
  EnterRoom();
}

void FXReverb::PrepareForRender() {
  mPreDelayLine.Touch();
  for (Comb& comb : mCombs) comb.line.Touch();
  for (auto& side : mAllPasses)
    for (AllPass& pass : side) pass.line.Touch();
  for (AllPass& diffuser : mDiffusers) diffuser.line.Touch();
  for (Shifter& shifter : mShifters) shifter.line.Touch();
}

// ---- what changes slowly

void FXReverb::UpdateCoefficients() {
  // Sets the feedback so that a comb of mean length loses 60 dB in mDecay seconds. Decay 4, size 3
  // and a hall: -3 * 1350 * 4.5 / (44100 * 4) = -0.103, and 10 to that power is 0.79 for each time
  // round.
  const double fall = -3 * kMeanComb * mSize * kTypeSizes[mType] / (kLengthRate * mDecay);
  mWanted = {std::min(std::pow(10, fall), 0.9999), Kept(mDamping), 0.7 * mDiffusion, mDepth};
  const double smoothing = std::min(100 / SampleRate() * (0.15 * mSpeed + 0.05), 1.0);
  // How far the phase goes in one tick. A speed set to 0.5 arrives as 0.1, so a wanderer picks
  // about 0.3 new targets a second.
  mWalk = (2 * mSpeed + 0.1) / SampleRate() * kSlice;
  // One step a tick has to equal kSlice steps of one frame, so what remains is raised to that
  // power.
  mWalkSmoothing = 1 - std::pow(1 - smoothing, kSlice);
}

// A length on its way to another, a tick later. Slowly, since the pitch of the tail bends meanwhile. A spring
// lets less of that through.
double FXReverb::Glided(double length, double wanted) const {
  // A length that is 1000 frames off takes 10000 frames to arrive, and about 33000 as a spring.
  const double furthest = (mType == kSpring ? 0.03 : 0.1) * kSlice;
  return length + std::clamp(wanted - length, -furthest, furthest);
}

// Moves the slow values on by a tick and leaves behind the straight lines that the sound follows
// until the next one: from mSweep to mSweepEnd, from mDiffusionFrom to mNow.diffusion, and by
// `step` in the all-passes.
void FXReverb::Tick() {
  mTickLeft = kSlice;
  const auto approach = [](double& now, double wanted) {
    now = std::abs(wanted - now) < 1e-7 ? wanted : now + 0.05 * (wanted - now);
  };
  approach(mNow.feedback, mWanted.feedback);
  approach(mNow.damping, mWanted.damping);
  mDiffusionFrom = mNow.diffusion;
  approach(mNow.diffusion, mWanted.diffusion);
  approach(mNow.depth, mWanted.depth);

  for (Wanderer& walk : mWanderers) {
    walk.phase += mWalk;
    if (walk.phase > 1) {
      walk.phase -= 1;
      walk.target = mRandom.Bipolar();
    }
    walk.smooth1 += (walk.target - walk.smooth1) * mWalkSmoothing;
    walk.smooth2 += (walk.smooth1 - walk.smooth2) * mWalkSmoothing;
  }
  double shortest = kSlice + 2;
  for (int i = 0; i < kCombs; ++i) {
    // Comb 8 on the right follows wanderer 3, where comb 0 on the left follows wanderer 0, so that
    // the sides drift apart.
    const double walk = i < 8 ? mWanderers[i].smooth2 : mWanderers[(i + 3) % 8].smooth2 * kRightSweep;
    Comb& comb = mCombs[i];
    comb.length = Glided(comb.length, comb.wanted);
    const int delay = static_cast<int>(comb.length);
    // The whole part may have moved, so the sweep gives back as much and the total stays unbroken:
    // 5466 and 0.9 become 5467 and -0.1.
    mSweep[i] = mSweepEnd[i] - (delay - comb.delay);
    comb.delay = delay;
    // The part of a frame that `delay` cut off goes into the sweep. The floor holds the total at
    // 10 frames or more.
    mSweepEnd[i] =
        std::max(walk * mNow.depth * mSweepRange + (comb.length - delay), double(kShortestComb - delay));
    shortest = std::min(shortest, mCombs[i].delay + std::min(mSweep[i], mSweepEnd[i]));
  }
  // Combs can only read what earlier runs wrote, and the interpolation takes in samples up to 2
  // newer. A shortest comb of 60.5 frames gives 58, cut to 56 for the lanes; the floor of 10 still
  // gives 8, so a run is never empty.
  mCombRun = static_cast<int>(shortest - 2) & ~3;
  const auto glide = [this](AllPass& pass) {
    // Books the tick just played: `delay` is the length at the start of a tick, and `step` what
    // each frame adds.
    if (pass.step != 0) pass.delay += pass.step * kSlice;
    // Landing exactly lets `step` become 0, and Smear take its faster path.
    if (std::abs(pass.wanted - pass.delay) < 1e-6) pass.delay = pass.wanted;
    pass.step = (Glided(pass.delay, pass.wanted) - pass.delay) / kSlice;
  };
  for (AllPass& diffuser : mDiffusers) glide(diffuser);
  for (auto& side : mAllPasses)
    for (AllPass& pass : side) glide(pass);
}

// ---- the sound

struct FXReverb::Room {
  // In place. An all-pass smears a sound in time and leaves its colour.
  template <bool BetweenSamples>
  static VELMORA_INLINE void Smear(AllPass& pass, double gainFrom, double* signal, int frames, int time,
                                   double gainStep = 0) {
    if (pass.step != 0 || gainStep != 0) {
      for (int i = 0; i < frames; ++i) {
        const double input = signal[i], delayed = pass.line.Read(pass.delay + pass.step * (time + i));
        const double gain = gainFrom + gainStep * (time + i);
        pass.line.Write(input + gain * delayed);
        signal[i] = delayed - gain * input;
      }
      return;
    }
    const int whole = static_cast<int>(pass.delay);
    const double between = pass.delay - whole, gain = gainFrom;
    for (int done = 0, run; done < frames; done += run) {
      // No run is longer than the delay, or it would read frames it has yet to write. A delay of
      // 53.9 and 64 frames give runs of 53 and 11.
      run = std::min(frames - done, whole);
      const double* back = pass.line.Back(whole + 1) + 1;
      double *feed = pass.line.Next(), *io = signal + done;
      int i = 0;
      for (; i + 4 <= run; i += 4) {
        const Lanes input = Load(io + i);
        Lanes delayed = Load(back + i);
        if (BetweenSamples) delayed += between * (Load(back + i - 1) - delayed);
        Store(feed + i, input + gain * delayed);
        Store(io + i, delayed - gain * input);
      }
      for (; i < run; ++i) {
        const double input = io[i];
        double delayed = back[i];
        if (BetweenSamples) delayed += between * (back[i - 1] - delayed);
        feed[i] = input + gain * delayed;
        io[i] = delayed - gain * input;
      }
      pass.line.Advance(run);
    }
  }

  // What a comb gives while its delay wanders from `sweep` by `step` a frame. `time` counts from the tick.
  // `above` keeps the position positive, where it's cheap to round down.
  static VELMORA_INLINE void ReadComb(const Comb& comb, int above, double sweep, double step, int time,
                                      double* out, int frames) {
    const double start = above - sweep;
    const auto whole = [&](int i) { return static_cast<int>(start - step * (time + i)); };
    // Each run keeps to one whole position, so that its samples lie in a row. The position moves
    // one way only, so equal ends mean an equal middle; the run is halved until they agree, from
    // 64 to 32 to 16.
    for (int i = 0, run; i < frames; i += run) {
      const int at = whole(i);
      run = frames - i;
      while (run > 1 && whole(i + run - 1) != at) run = (run + 1) / 2;

      const double *back = comb.line.Back(comb.delay + above - at + 1) + 1 + i, origin = start - at;
      Lanes frame = All(time + i) + Lanes{0, 1, 2, 3};
      for (int k = 0; k < run; k += 4, frame += 4) {
        // Catmull-Rom through four neighbours.
        const Lanes x = origin - step * frame;
        const Lanes a = Load(back + k - 1), b = Load(back + k), c = Load(back + k + 1),
                    d = Load(back + k + 2);
        const Lanes fall = b - c, third = 3 * fall + (d - a), second = (a - b - fall) - third;
        Store(out + i + k, b + 0.5 * x * ((c - a) + x * (second + x * third)));
      }
    }
  }

  // All combs of a slice: `left` and `right` go in, and their sums come out there.
  static VELMORA_INLINE void RunCombs(FXReverb& r, double* left, double* right, int frames) {
    double rows[kCombs][kRow];
    for (int done = 0, run; done < frames; done += run) {
      run = std::min(frames - done, r.mCombRun);
      const int time = kSlice - r.mTickLeft + done;
      for (int i = 0; i < kCombs; ++i)
        ReadComb(r.mCombs[i], r.mFurthestSweep + 1, r.mSweep[i], (r.mSweepEnd[i] - r.mSweep[i]) / kSlice,
                 time, rows[i], run);
      DampCombs(r, rows, left + done, right + done, run);
      for (Comb& comb : r.mCombs) comb.line.Advance(run);
    }
  }

  // What returns into each comb is duller and softer than what came out. Each frame needs the one before, so
  // four combs share the lanes, and their rows are turned for that.
  static VELMORA_INLINE void DampCombs(FXReverb& r, double (*rows)[kRow], double* left, double* right,
                                       int frames) {
    const double damping = r.mNow.damping, open = 1 - damping, feedback = r.mNow.feedback;
    for (int i = 0; i < frames; i += 4) {
      const int count = std::min(frames - i, 4);
      const Lanes leftIn = Load(left + i), rightIn = Load(right + i);
      Lanes sums[2] = {};
#pragma GCC unroll 4
      for (int group = 0; group < 4; ++group) {
        double(*out)[kRow] = rows + 4 * group;
        Lanes a = Load(out[0] + i), b = Load(out[1] + i), c = Load(out[2] + i), d = Load(out[3] + i);
        // Summed while each row still holds four frames of one comb; after the turn it holds one
        // frame of four combs.
        sums[group / 2] += (a + b) + (c + d);
        Transpose(a, b, c, d);
        const Lanes& in = group < 2 ? leftIn : rightIn;
        const Lanes damped = Load(r.mDamped + 4 * group);
        const Lanes damped1 = open * a + damping * damped, damped2 = open * b + damping * damped1;
        const Lanes damped3 = open * c + damping * damped2, damped4 = open * d + damping * damped3;
        // The memory must hold the last real frame. With 6 frames the second round has 2, so
        // damped2 is kept.
        Store(r.mDamped + 4 * group, count == 4   ? damped4
                                     : count == 3 ? damped3
                                     : count == 2 ? damped2
                                                  : damped1);
        a = feedback * damped1 + in[0];
        b = feedback * damped2 + in[1];
        c = feedback * damped3 + in[2];
        d = feedback * damped4 + in[3];
        Transpose(a, b, c, d);
        Store(r.mCombs[4 * group].line.Next() + i, a);
        Store(r.mCombs[4 * group + 1].line.Next() + i, b);
        Store(r.mCombs[4 * group + 2].line.Next() + i, c);
        Store(r.mCombs[4 * group + 3].line.Next() + i, d);
      }
      Store(left + i, sums[0]);
      Store(right + i, sums[1]);
    }
  }

  // A spring is smeared ahead of the combs and filtered after them; the other types are smeared
  // behind the combs. Both ways start from the same diffused signal in one channel, and the sides
  // differ by their own all-passes and combs.
  static VELMORA_INLINE void Render(FXReverb& r, double* left, double* right, int frames) {
    double wet[2][kRow] = {};
    const int time = kSlice - r.mTickLeft;
    ReadPreDelay(r, left, right, wet[0], frames);
    const double diffusionStep = (r.mNow.diffusion - r.mDiffusionFrom) / kSlice;
    for (AllPass& diffuser : r.mDiffusers)
      Smear<true>(diffuser, r.mDiffusionFrom, wet[0], frames, time, diffusionStep);
    std::copy_n(wet[0], kRow, wet[1]);

    if (r.mType == kSpring) {
      for (int side = 0; side < 2; ++side)
        for (AllPass& pass : r.mAllPasses[side]) Smear<false>(pass, 0.75, wet[side], frames, time);
      RunCombs(r, wet[0], wet[1], frames);
      for (int side = 0; side < 2; ++side) {
        auto [low, slow] = r.mSpring[side];
        for (int i = 0; i < frames; ++i) {
          low += r.mSpringLow * (wet[side][i] - low);
          wet[side][i] = low - slow;
          slow += r.mSpringSlow * wet[side][i];
        }
        r.mSpring[side] = {low, slow};
      }
    } else {
      RunCombs(r, wet[0], wet[1], frames);
      // These lengths are whole once they rest, so Smear needs no blending between samples.
      for (int side = 0; side < 2; ++side)
        for (AllPass& pass : r.mAllPasses[side]) Smear<false>(pass, 0.5, wet[side], frames, time);
    }
    Finish(r, wet[0], wet[1], frames);
    r.mMix.Apply(left, right, wet[0], wet[1], frames);
  }

  // Half the sum of both sides, a little later and much softer: the combs add up.
  static VELMORA_INLINE void ReadPreDelay(FXReverb& r, const double* left, const double* right, double* out,
                                          int frames) {
    DelayLine& line = r.mPreDelayLine;
    double inputs[kRow], *next = line.Next();
    r.mMix.NextInputs(inputs, frames);
    for (int i = 0; i < frames; ++i) next[i] = (left[i] + right[i]) * 0.5 * inputs[i];
    line.Advance(frames);
    const auto delay = [&](double seconds) {
      return std::clamp(seconds, 1 / r.SampleRate(), kLongestPreDelay) * r.SampleRate();
    };
    for (int i = 0; i < frames;) {
      // A crossing that has begun runs to its end; a newer setting is noticed here afterwards.
      if (r.mRetimed == kRetime && r.mPreDelay != r.mPreDelayed) {
        r.mPreDelayedNext = r.mPreDelay;
        r.mRetimed = 0;
      }
      if (r.mRetimed == kRetime) {
        const double settled = delay(r.mPreDelayed);
        const int whole = static_cast<int>(settled);
        const double between = settled - whole;
        const double* back = line.Back(whole + frames);
        for (; i < frames; ++i) out[i] = 0.015 * (back[i + 1] + between * (back[i] - back[i + 1]));
        return;
      }
      const double now = delay(r.mPreDelayed), next = delay(r.mPreDelayedNext);
      for (; i < frames && r.mRetimed < kRetime; ++i) {
        const int since = frames - 1 - i;
        const double old = line.Read(now + since);
        // Counts up before it is used, so the last frame is all new delay and the switch to it
        // makes no jump.
        out[i] = 0.015 * (old + Eased(++r.mRetimed / double(kRetime)) * (line.Read(next + since) - old));
      }
      if (r.mRetimed == kRetime) r.mPreDelayed = r.mPreDelayedNext;
    }
  }

  static VELMORA_INLINE void Finish(FXReverb& r, double* left, double* right, int frames) {
    double widths[kRow];
    NextRow(r.mWidth, widths, frames);
    for (int i = 0; i < frames; ++i) {
      // Width 0 gives both sides the middle, and 1 leaves them as they were. At 0.5, left 1 and
      // right 0 become 0.75 and 0.25.
      const double middle = (left[i] + right[i]) * 0.5, side = (right[i] - left[i]) * 0.5 * widths[i];
      left[i] = middle - side;
      right[i] = middle + side;
    }
    double* sides[] = {left, right};
    for (int side = 0; side < 2; ++side) {
      double* wet = sides[side];
      if (r.mType == kShimmer)
        for (int i = 0; i < frames; ++i)
          wet[i] = 0.6 * wet[i] + 0.4 * r.mShifters[side].Process(wet[i], r.SampleRate());
      r.mOld[side].Lead(wet, frames, false);
    }
  }
};

// Two taps half a turn apart run through the line, and each is faded out where its delay jumps
// back to 0. Their windows add up to 1: at phase 0.25 both are at 0.5.
double FXReverb::Shifter::Process(double input, double sampleRate) {
  phase += 1 / (kWindow * sampleRate);
  if (phase >= 1) phase -= 1;
  const double other = phase < 0.5 ? phase + 0.5 : phase - 0.5;
  const auto window = [](double at) { return 0.5 - 0.5 * SineOfTurn(at < 0.75 ? at + 0.25 : at - 0.75); };
  const double range = kTapRange * sampleRate;
  const double output = line.Read(range * phase) * window(phase) + line.Read(range * other) * window(other);
  line.Write(input);
  return output;
}

void FXReverb::RenderSlice(double* left, double* right, int frames) {
  Room::Render(*this, left, right, frames);
}
#if defined(__x86_64__)
__attribute__((target("avx2,fma")))
#endif
void FXReverb::RenderSliceWide(double* left, double* right, int frames) {
  Room::Render(*this, left, right, frames);
}

void FXReverb::Render(double* left, double* right, int frames) {
  static const bool wide = HasAvx2();
  if (mMix.Wakes()) {
    // Clear would let the mix arrive, so it is saved around the call; only the room starts anew.
    const EchoMix mix = mMix;
    Clear();
    mMix = mix;
  }
  const int span = static_cast<int>(kEchoSpan * SampleRate());
  for (int count; frames > 0 && (count = mMix.FramesNeeded(frames, span)) > 0;) {
    if (mTickLeft == 0) Tick();
    // Never past a tick. What is left of it carries over to the next call, so the ticks don't
    // depend on the block size.
    count = std::min(count, mTickLeft);
    if (wide)
      RenderSliceWide(left, right, count);
    else
      RenderSlice(left, right, count);
    mTickLeft -= count;
    left += count;
    right += count;
    frames -= count;
  }
}
