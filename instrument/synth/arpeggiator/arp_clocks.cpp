// When the steps of an arpeggiator begin, and when their notes end. Time passes in stretches from one event
// to the next, so that neither the length of a buffer nor the number of messages in it can be heard.

#include <algorithm>
#include <cmath>
#include <utility>

#include "instrument/synth/arpeggiator/arpeggiator.h"
#include "support/dsp/sync_steps.h"

namespace {

constexpr int kNever = 1 << 28;
constexpr double kSixteenth = 0.25;  // beats

// The frame nearest to where the way is done.
int FramesFor(double way, double perFrame) {
  if (way <= 0) return 0;
  const double frames = way / std::max(perFrame, 1e-12);
  return frames < kNever ? static_cast<int>(frames + 0.5) : kNever;
}

// Steps of the song's clock come in pairs; with swing the first of them takes up to 1.6 of their time.
struct Swing {
  double turn;

  explicit Swing(double amount) : turn(1 + 0.6 * amount) {}
  double Length(int64_t step) const { return step % 2 == 0 ? turn : 2 - turn; }
  double Begin(int64_t step) const { return step % 2 == 0 ? step : step - 1 + turn; }
  int64_t StepAt(double clock) const {
    const double pair = 2 * std::floor(clock / 2);
    return static_cast<int64_t>(pair) + (clock - pair >= turn);
  }
};

int Wrap(int64_t step, int steps) {
  return static_cast<int>((step % steps + steps) % steps);
}

}  // namespace

double Arpeggiator::SwingAmount() const {
  return std::clamp(settings.swing + modulation.swing + modulation.masterSwing, 0.0, 1.0);
}

double Arpeggiator::StepsPerSecond(double beatsPerSecond, double& beats) const {
  beats = 0;
  if (settings.sync) {
    const double position = std::log(std::max(settings.rate, 0.1) / 0.1) / std::log(1000.0) + modulation.rate;
    beats = SyncStepAt(position).beats;
    return beatsPerSecond / beats;
  }
  if (std::abs(modulation.rate) <= 0.001) return settings.rate;
  return std::clamp(settings.rate + modulation.rate * 99.9, 0.1, 100.0);
}

Arpeggiator::Clock Arpeggiator::ChooseClock(bool hasTrigger) const {
  const int type = Type();
  if (type == ArpSettings::kStepTrig || (hasTrigger && type < ArpSettings::kStepTrig)) return kTriggered;
  if (hasTrigger) return kPositioned;
  if (settings.keyStep) return kKeys;
  return settings.retrigger == ArpSettings::kKey ? kOwnClock : kSongClock;
}

void Arpeggiator::FindClock(const SongClock& transport, double sampleRate, int frames, bool hasTrigger) {
  const Clock clock = ChooseClock(hasTrigger);
  const double beatsPerSecond = transport.BeatsPerSecond();
  const double jump = (transport.beat - mExpectedBeat) / beatsPerSecond;
  double beats;
  const double rate = StepsPerSecond(beatsPerSecond, beats);
  mSampleRate = sampleRate;
  mPerFrame = rate / sampleRate;
  mExpectedBeat = transport.beat + frames * beatsPerSecond / sampleRate;

  const bool jumped = jump < -0.005 || jump > 0.25, changed = clock != mClock || beats != mStepBeats;
  if (beats > 0) {
    mPlace.clock = transport.beat / beats;
  } else if (jumped || !mPlace.clockKnown) {
    mPlace.clock = transport.beat / beatsPerSecond * rate;
  }
  mClock = clock;
  mStepBeats = beats;
  if (changed) mNotes.Sort();
  if (!mPlace.clockKnown || (!jumped && !changed)) return;
  const int64_t step = Swing(SwingAmount()).StepAt(mPlace.clock + mPerFrame / 2);
  // After a jump the step at hand begins anew; after a change of the knobs the next one comes in time.
  mPlace.clockStep = jumped ? step - 1 : step;
  mPlace.again = 0;
  if (!jumped && clock == kSongClock) mPlace.step = Wrap(step + mPlace.offset, Steps());
}

// When that is a whole number of them, else 1.
int Arpeggiator::StepsOfSixteenth() const {
  const double steps = mStepBeats > 0 ? kSixteenth / mStepBeats : 1;
  return steps > 1.5 && std::fabs(steps - std::round(steps)) < 1e-6 ? static_cast<int>(std::round(steps)) : 1;
}

// A hand that joins others there is early for the next one, and the quick steps until then go on without it.
bool Arpeggiator::RestsBeforeSixteenth() const {
  const int group = StepsOfSixteenth();
  const double place = mPlace.clock / group;
  return mClock == kSongClock && group > 1 && !mGateOpen && place - std::floor(place) >= 0.5;
}

// How many steps up to this one a key was meant for. A hand that is later than half a step is early for the
// next one. Of steps that are shorter than a sixteenth it means all since that one: they follow at once.
int Arpeggiator::StepsMeant(double clock, int64_t step, bool isHand) const {
  const Swing swing(SwingAmount());
  const auto isIn = [&](int64_t begun, double length) {
    const double late = (clock - swing.Begin(begun)) / mPerFrame, half = length / 2 / mPerFrame;
    return late < mSampleRate * kLateSeconds ||
           (isHand && late < std::min(mSampleRate * kLateHandSeconds, half));
  };
  if (const int group = StepsOfSixteenth(); isHand && group > 1) {
    const int since = Wrap(step, group);
    if (isIn(step - since, group)) return since + 1;
  }
  return isIn(step, swing.Length(step)) ? 1 : 0;
}

KeyAmongSteps Arpeggiator::FindKey(double beat, double beatsPerFrame, double sinceFirst) const {
  if (mClock == kOwnClock || mClock == kKeys) return {.isStep = true};
  if (mPerFrame <= 0) return {};
  const bool isClock = mClock == kSongClock;
  const double length = !isClock ? kSixteenth : mStepBeats > 0 ? mStepBeats : beatsPerFrame / mPerFrame;
  const double beatsPerSecond = beatsPerFrame * mSampleRate, first = beat - sinceFirst;
  const Swing swing(isClock ? SwingAmount() : 0);
  const auto since = [&](int64_t step) { return beat - length * swing.Begin(step); };
  // One on the same frame counts the key.
  const auto stepBefore = [&](double at) { return swing.StepAt((at - beatsPerFrame / 2) / length); };
  const int64_t last = stepBefore(beat);
  if (std::isinf(sinceFirst)) return {since(last) - kHairSeconds * beatsPerSecond, since(last + 1)};

  // The first step that the first key has played.
  int64_t begin = stepBefore(first) + 1;
  if (isClock) {
    begin -= StepsMeant(first / length, begin - 1, true);
  } else if (since(begin - 1) - sinceFirst < kLateHandSeconds * beatsPerSecond) {
    --begin;
  }
  const int group = isClock ? StepsOfSixteenth() : 1;
  const auto leftIn = [&](int64_t step) { return (group - Wrap(step, group)) % group; };  // the sixteenth
  const auto rests = [&](int64_t step) { return IsSilent(Wrap(step + mPlace.offset, Steps())); };
  bool waits = leftIn(begin) > 0;  // in a rest, for the next sixteenth
  for (int i = 0; i < leftIn(begin); ++i) waits &= rests(begin + i);
  if (waits) begin += leftIn(begin);

  if (sinceFirst <= 0 || last < begin) {
    const double counts = since(begin);
    return {waits ? counts : since(begin - 1) - (kLateSeconds + kHairSeconds) * beatsPerSecond, counts};
  }
  if (last == begin && Joins(0, sinceFirst / beatsPerSecond, false)) {
    return {since(last) - kHairSeconds * beatsPerSecond,
            since(last) - (kPressSeconds - kHairSeconds) * beatsPerSecond};
  }
  // A trigger may make the first step at any time.
  const double apart = last == begin || !isClock ? kPressSeconds + kHairSeconds : kHairSeconds;
  const int left = leftIn(last + 1);
  const double next = since(last + 1 + left);
  if (left < group / 2 && rests(last)) return {next, next};  // see RestsBeforeSixteenth
  return {since(last) - apart * beatsPerSecond, since(last + 1)};
}

void Arpeggiator::Run(int from, int to, const float* trigger, ArpOutput& output) {
  mPlace.step = std::min(mPlace.step, ArpSettings::kSteps - 1);
  switch (mClock) {
    case kSongClock:
      return RunSongClock(from, to, output);
    case kOwnClock:
      return RunOwnClock(from, to, output);
    case kKeys:
      return RunKeys(from, to, output);
    case kTriggered:
    case kPositioned:
      return RunTrigger(from, to, trigger, output);
  }
}

// Lets time pass; `speed` is that of the step at hand.
void Arpeggiator::Pass(int from, int to, double speed) {
  const int frames = to - from;
  mPulses.Write(from, to, std::max(1, static_cast<int>(0.5 / std::max(mPerFrame, 1e-9))));
  const auto fill = [&](Lane lane, double value) {
    std::fill(mLanes[lane].begin() + from, mLanes[lane].begin() + to, static_cast<float>(value));
  };
  fill(kLength, std::clamp(settings.gate[mPlace.step] + mLengthOffset, 0.0, 1.0));
  fill(kNote, mStepPitch / 24);
  fill(kVelocity, std::clamp(settings.velocity[mPlace.step] + mVelocityOffset, 0.0, 1.0));
  mPlace.clock += frames * mPerFrame;
  mPlace.phase += frames * mPerFrame;
  mPlayed += frames * speed;
  mPressAge = std::min(mPressAge + frames, kNever);
  mTriggerAge = std::min(mTriggerAge + frames, kNever);
  if (mDelay > 0) mDelay = std::max(mDelay - frames, 0);
}

// Frames until the note at hand ends by itself. A step that is tied to the next one doesn't, if ties count.
int Arpeggiator::GateFrames(double speed, bool tiesCount) const {
  if (!mGateOpen || mNotes.Empty() || (tiesCount && settings.joint[mPlace.step])) return kNever;
  const double gate = std::clamp(settings.gate[mPlace.step] + mLengthOffset, 0.01, 0.99);
  return gate < 0.99 ? FramesFor(gate - mPlayed, speed) : kNever;
}

void Arpeggiator::NextStep() {
  mPlace.step = mPlace.begins ? 0 : (mPlace.step + 1) % Steps();
  mPlace.begins = false;
  mStepPitch = settings.pitch[mPlace.step] + mPitchOffset;
}

void Arpeggiator::RunSongClock(int from, int to, ArpOutput& output) {
  const Swing swing(SwingAmount());
  for (int t = from; t < to;) {
    const double speed = mPerFrame / swing.Length(mPlace.clockStep);
    const int step =
        mPlace.clockKnown ? FramesFor(swing.Begin(mPlace.clockStep + 1) - mPlace.clock, mPerFrame) : 0;
    const int late = mDelay >= 0 ? mDelay : kNever, gate = GateFrames(speed, true);
    const int next = std::min({step, late, gate, to - t});
    Pass(t, t + next, speed);
    t += next;
    if (t >= to) return;
    if (next == step) {
      BeginSongStep(t, swing.StepAt(mPlace.clock + mPerFrame / 2), output);
    } else if (next == late) {
      mDelay = -1;
      Play(t, mDelayedTie, output);
    } else {
      Release(t, output);
    }
  }
}

void Arpeggiator::BeginSongStep(int at, int64_t here, ArpOutput& output) {
  const bool first = !mPlace.clockKnown,
             waits = mStepRestartPending && settings.retrigger == ArpSettings::kNextStep;
  const int64_t step = first ? here : mPlace.clockStep + 1;
  // A clock that is found in the middle of a step waits for the next one.
  const double late = (mPlace.clock - Swing(SwingAmount()).Begin(step)) / mPerFrame;
  const bool inside = first && late >= mSampleRate * kLateSeconds;
  bool restart = first || mRestartPending;
  if (waits && !inside && HoldsNotes()) {
    mPlace.offset = -step;
    mStepRestartPending = false;
    mDelay = -1;
    restart = true;
  } else if (mDelay >= 0) {
    mDelay = -1;
    Play(at, mDelayedTie, output);
  }
  const bool tied = settings.joint[mPlace.step];
  mPlace.clockKnown = true;
  mPlace.clockStep = step;
  mPlace.step = Wrap(step + mPlace.offset, Steps());
  mStepPitch = settings.pitch[mPlace.step] + mPitchOffset;
  // One that a key lets begin once more has had its pulse.
  if (mPlace.again > 0) {
    --mPlace.again;
  } else {
    ++mPulses.waiting;
  }
  if (!HoldsNotes() || (waits && inside)) return;
  if (Wrap(step, StepsOfSixteenth()) == 0) mNotes.Sort();  // with those that waited for it

  const bool begins = mNotes.At().begins;
  mRestartPending = false;
  if (restart) {
    mNotes.Restart(Type());
  } else {
    mNotes.Advance(Type(), mRandom);
  }
  const bool tie = tied && !restart;
  const double chance = std::clamp(settings.randomSpeed + modulation.randomSpeed, 0.0, 1.0);
  if (restart || chance <= 0.001) {
    Play(at, tie, output);
    // A hand that comes early, into a rest before the sixteenth that it means, keeps its first note for that.
    if (begins && mKeyPress == 0 && !mGateOpen && Wrap(step, StepsOfSixteenth()) != 0) {
      ArpNotes::Position turn = mNotes.At();
      turn.begins = true;
      mNotes.MoveTo(turn);
    }
    return;
  }
  const double longest = chance * ((1 - std::clamp(settings.rate, 0.0, 1.0)) * 4.8 + 0.2) * mSampleRate;
  mDelay = static_cast<int>(longest * mRandom.Next());
  mDelayedTie = tie;
}

// Started by each key, whatever the song does.
void Arpeggiator::RunOwnClock(int from, int to, ArpOutput& output) {
  const double swing = SwingAmount();
  for (int t = from; t < to;) {
    const double length = mPlace.lengthFactor * (mPlace.step % 2 ? 1 - 0.3 * swing : 1 + 0.3 * swing);
    const double speed = mPerFrame / length;
    const int step = mRestartPending ? 0 : FramesFor(length - mPlace.phase, mPerFrame);
    const int gate = GateFrames(speed, true), next = std::min({step, gate, to - t});
    Pass(t, t + next, speed);
    t += next;
    if (t >= to) return;
    if (next != step) {
      Release(t, output);
      continue;
    }
    ++mPulses.waiting;
    if (mRestartPending) {
      mRestartPending = mPlace.begins = false;
      mNotes.Restart(Type());
      Play(t, false, output);
      continue;
    }
    const bool tie = settings.joint[mPlace.step];
    mPlace.phase -= length;
    NextStep();
    mNotes.Advance(Type(), mRandom);
    if (HoldsNotes()) Play(t, tie, output);
  }
}

void Arpeggiator::RunKeys(int from, int to, ArpOutput& output) {
  if (mRestartPending && HoldsNotes()) Step(from, output);
  mRestartPending = false;
  for (int t = from; t < to;) {
    const int gate = GateFrames(mPerFrame, true), next = std::min(gate, to - t);
    Pass(t, t + next, mPerFrame);
    t += next;
    if (t < to) Release(t, output);
  }
}

void Arpeggiator::Step(int at, ArpOutput& output) {
  ++mPulses.waiting;
  mRestartPending = false;
  NextStep();
  mNotes.Advance(Type(), mRandom);
  if (HoldsNotes()) Play(at, false, output);
}

void Arpeggiator::RunTrigger(int from, int to, const float* trigger, ArpOutput& output) {
  const int steps = Steps();
  int passed = from, gate = from + GateFrames(mPerFrame, false);
  for (int t = from; t < to; ++t) {
    const float x = trigger ? trigger[t] : 0.5f;
    const bool wasHigh = mTriggerHigh;
    mTriggerHigh = x >= 0.55f || (wasHigh && x > 0.45f);
    // A key that finds nothing playing doesn't wait.
    const bool keyWaits = HoldsNotes() && (mRestartPending || mNotes.At().begins);
    bool begins = mTriggerHigh && !wasHigh, ends = wasHigh && !mTriggerHigh;
    if (mClock == kPositioned) {
      const int step =
          std::min(static_cast<int>(std::clamp(x, 0.f, 1.f) * static_cast<float>(steps)), steps - 1);
      begins = step != mPlace.step || keyWaits;
      ends = false;
      if (begins) {
        mPlace.step = (step + steps - 1) % steps;  // the one before it: the next step is this one
        mPlace.begins = false;
      }
    } else if (!trigger) {
      begins = keyWaits;
    }
    // A key that comes a little late means the step at hand, as with the song's clock.
    const double mayBeLate = mSampleRate * (mKeyPress == 0 ? kLateHandSeconds : kLateSeconds);
    const bool isLate = !begins && trigger && mClock == kTriggered && HoldsNotes() && mNotes.At().begins &&
                        mTriggerAge + t - passed < mayBeLate;
    if (!begins && !isLate && !(ends && mGateOpen) && t < gate) continue;
    Pass(passed, t, mPerFrame);
    passed = t;
    if (begins) {
      mTriggerAge = 0;
      Step(t, output);
    } else if (isLate) {
      mNotes.Advance(Type(), mRandom);
      Play(t, false, output);
    } else {
      Release(t, output);
    }
    gate = t + std::max(GateFrames(mPerFrame, false), 1);
  }
  Pass(passed, to, mPerFrame);
}

// Half of each step is high. Pulses that follow on each other are kept apart by one frame.
void Arpeggiator::Pulses::Write(int from, int to, int length) {
  while (from < to) {
    if (waiting > 0 && left > 0) {
      left = 0;
      row[from++] = 0;
    } else if (waiting > 0) {
      --waiting;
      left = length;
    } else if (left > 0) {
      const int frames = std::min(left, to - from);
      std::fill_n(row.begin() + from, frames, 1.f);
      left -= frames;
      from += frames;
    } else {
      std::fill(row.begin() + from, row.begin() + to, 0.f);
      return;
    }
  }
}

void Arpeggiator::Pulses::Rest(int from, int to) {
  left = waiting = 0;
  std::fill(row.begin() + from, row.begin() + to, 0.f);
}
