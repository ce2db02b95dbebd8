#include "instrument/synth/arpeggiator/arpeggiator.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "support/dsp/sync_steps.h"

using iplug::IMidiMsg;

namespace {

// Room for the messages of one buffer; the last places are kept for those that end notes.
constexpr size_t kInputs = 1024, kForNoteOns = 768;

double Amount(double setting, double modulation) {
  const double amount = std::clamp(setting + modulation, 0.0, 1.0);
  return amount > 0.001 ? amount : 0;
}

}  // namespace

Arpeggiator::Arpeggiator() {
  mWaiting.reserve(kInputs);
  mSounding.reserve(128);
  constexpr int kPadding = 8;  // loops over groups of frames read beyond the last one
  mPulses.row.resize(kMaxFrames + kPadding);
  for (auto& lane : mLanes) lane.resize(kMaxFrames + kPadding);
}

int Arpeggiator::Steps() const {
  return std::clamp(settings.steps + static_cast<int>(modulation.steps * 15), 1, ArpSettings::kSteps);
}
int Arpeggiator::Type() const {
  return std::clamp<int>(settings.type + static_cast<int>(modulation.type * 9), ArpSettings::kUp,
                         ArpSettings::kUnlocked);
}

void Arpeggiator::Add(const IMidiMsg& msg, bool fromSequencer, bool follows) {
  if (mWaiting.size() >= kForNoteOns && !msg.EndsNotes()) return;
  const auto place =
      std::upper_bound(mWaiting.begin(), mWaiting.end(), msg.mOffset,
                       [](int offset, const Input& input) { return offset < input.msg.mOffset; });
  mWaiting.insert(place, {msg, fromSequencer, follows});
}

void Arpeggiator::Process(const SongClock& transport, double sampleRate, int frames, const float* trigger,
                          ArpOutput& output) {
  frames = std::min(frames, kMaxFrames);
  if (frames <= 0) return;
  if (!settings.on && HoldsNotes()) Stop(0, output);
  mNotes.SortByPitch(settings.type != ArpSettings::kPlayed);
  FindClock(transport, sampleRate, frames, trigger != nullptr);
  size_t next = 0;
  for (int t = 0; t < frames;) {
    for (; next < mWaiting.size() && mWaiting[next].msg.mOffset <= t; ++next)
      Apply(mWaiting[next], t, output);
    const int end = next < mWaiting.size() ? std::min(mWaiting[next].msg.mOffset, frames) : frames;
    if (settings.on) {
      Run(t, end, trigger, output);
    } else {
      mPulses.Rest(t, end);
    }
    t = end;
  }
  mWaiting.erase(mWaiting.begin(), mWaiting.begin() + static_cast<ptrdiff_t>(next));
  for (Input& input : mWaiting) input.msg.mOffset -= frames;
  mJustStopped = false;
}

void Arpeggiator::Apply(const Input& input, int at, ArpOutput& output) {
  const IMidiMsg& msg = input.msg;
  const bool isPedal = msg.StatusMsg() == IMidiMsg::kControlChange && msg.mData1 == IMidiMsg::kSustain;
  if (isPedal) {
    mNotes.SetPedal(msg.mData2 >= 64);
  } else if (!settings.on || msg.mData1 > 127) {
    return;
  } else if (msg.IsNoteOn()) {
    if (PressKey(input) && Type() == ArpSettings::kPoly && mGateOpen) PlayChord(at, true, mStart, output);
  } else if (msg.IsNoteOff()) {
    mNotes.Release(msg.NoteNumber());
  }
  if (!mNotes.Empty()) {
    // Where each key is a step, the one that was let go leaves no place that the next one would have to fill.
    if (mClock == kKeys && !msg.IsNoteOn()) mNotes.TakeTurn();
    return;
  }
  mRestartPending = mStepRestartPending = false;
  mDelay = -1;
  Release(at, output);
}

// The fingers of a hand come down one by one, but they mean one press. The song has them at once, unless they
// make the steps: then they lie where they came. Quick steps are counted instead, so that a strum goes on
// alike from both.
bool Arpeggiator::Joins(int64_t steps, double seconds, bool fromSequencer) const {
  const int group = mClock == kSongClock ? StepsOfSixteenth() : 1;
  const bool isAtOnce = fromSequencer && mClock != kOwnClock;
  return group > 1 ? steps < group : seconds < (isAtOnce ? kPressSeconds : kPressOfHandSeconds);
}

// True when the key belongs to a press that was heard already.
bool Arpeggiator::PressKey(const Input& input) {
  const bool first = mNotes.Empty();
  const ArpNotes::Position turn = mNotes.At();
  mNotes.Press(input.msg.NoteNumber(), input.msg.Velocity(), input.follows,
               !first && !input.fromSequencer && RestsBeforeSixteenth());
  const bool joins = !first && Joins(turn.since, mPressAge / mSampleRate, input.fromSequencer);
  if (first) {
    mPressAge = 0;
    mKeyPress = input.fromSequencer ? ++mKeyPresses : 0;
    // Sent anew after a change, the keys go on at once.
    if (mJustStopped) {
      mPlace.clockKnown = false;
    } else {
      const bool isKnown = mClock == kSongClock && mPlace.clockKnown;
      const int steps = isKnown ? StepsMeant(mPlace.clock, mPlace.clockStep, !input.fromSequencer) : 0;
      mPlace.clockStep -= steps;
      mPlace.again = steps;
    }
  }
  if (input.follows) return false;
  if (settings.keyStep) {
    mRestartPending = true;
  } else if (settings.retrigger == ArpSettings::kKey) {
    if (joins) {
      if (mClock == kOwnClock && !mRestartPending) mNotes.CatchUp(Type(), mRandom);
      return !mRestartPending;
    }
    mPressAge = 0;
    mRestartPending = true;
    mPlace.step = 0;
    mPlace.phase = 0;
  } else if (joins && !turn.begins) {
    mNotes.CatchUp(Type(), mRandom);  // the first finger has begun the pattern
    return true;
  } else if (settings.retrigger == ArpSettings::kNextStep) {
    mStepRestartPending = !mJustStopped;
  } else if (first && input.fromSequencer) {
    mRestartPending = true;
  }
  return false;
}

void Arpeggiator::Release(int offset, ArpOutput& output) {
  for (const int note : mSounding) output.NoteOff(offset, note);
  mSounding.clear();
  mGateOpen = false;
}

void Arpeggiator::Stop(int offset, ArpOutput& output) {
  Release(offset, output);
  mWaiting.clear();
  mNotes.Clear();
  mPlace.clockKnown = false;
  mPlace.offset = 0;
  mRestartPending = mStepRestartPending = false;
  mDelay = -1;
  mStepPitch = mPitchOffset = mLengthOffset = mVelocityOffset = 0;
  mPlace.lengthFactor = 1;
  mPulses.left = mPulses.waiting = 0;
  mJustStopped = true;
}

void Arpeggiator::Reset() {
  mWaiting.clear();
  mNotes.Clear();
  mRandom = {};
  mSounding.clear();
  mPlace = {};
  mTriggerHigh = mRestartPending = mStepRestartPending = mJustStopped = mGateOpen = false;
  mDelay = -1;
  mStepPitch = mPitchOffset = mLengthOffset = mVelocityOffset = 0;
  mKeyPresses = mKeyPress = 0;
  mTriggerAge = 1 << 28;
  mPulses.left = mPulses.waiting = 0;
}

void Arpeggiator::RestartClock() {
  mPlace = {};
  mStepRestartPending = mTriggerHigh = false;
  mDelay = -1;
  mPulses.left = mPulses.waiting = 0;  // or whoever this one steps would count it again
  if (mClock == kOwnClock && HoldsNotes()) mRestartPending = true;
}

void Arpeggiator::Follow(const Arpeggiator& leader, bool isNewLeader) {
  const bool joins = isNewLeader || leader.HoldsNotes();
  if (joins) {
    // Among more or fewer keys its place would be another note's, and where each key is a step, each hand
    // makes its own: those take turns of their own.
    const bool takesTurn = mNotes.Empty() || (!settings.keyStep && mNotes.Count() == leader.mNotes.Count());
    if (takesTurn) mNotes.MoveTo(leader.mNotes.At());
    mRandom = leader.mRandom;
    // The first key of the other hand begins that one's turn alone.
    mRestartPending = leader.mRestartPending && (takesTurn || settings.retrigger == ArpSettings::kKey);
    mStepRestartPending = leader.mStepRestartPending;
    mTriggerHigh = leader.mTriggerHigh;
  }
  const bool ownClock = settings.keyStep || settings.retrigger == ArpSettings::kKey;
  if (!joins && ownClock) return;
  mPlace = leader.mPlace;
  mClock = leader.mClock;
  mStepBeats = leader.mStepBeats;
  mExpectedBeat = leader.mExpectedBeat;
  mPulses.left = leader.mPulses.left;
  mPulses.waiting = leader.mPulses.waiting;
}

int Arpeggiator::VelocityOf(const ArpNotes::Note& note) const {
  const int velocity = static_cast<int>(note.velocity * settings.velocity[mPlace.step]);
  return std::clamp(velocity + static_cast<int>(mVelocityOffset * 128), 1, 127);
}

void Arpeggiator::Play(int at, bool tie, ArpOutput& output) {
  iplug::NoteStart start;
  start.flipFlop = output.NextFlipFlop();
  const auto chance = [this](double setting, double change) {
    const double amount = Amount(setting, change);
    return amount > 0 ? amount * (2 * mRandom.Next() - 1) : 0;
  };
  mPitchOffset = std::round(12 * chance(settings.randomNote, modulation.randomNote));
  mLengthOffset = 0.5 * chance(settings.randomLength, modulation.randomLength);
  mVelocityOffset = 0.5 * chance(settings.randomVelocity, modulation.randomVelocity);
  mPlace.lengthFactor = std::max(0.05, 1 + 5 * chance(settings.randomSpeed, modulation.randomSpeed));
  mStepPitch = settings.pitch[mPlace.step] + mPitchOffset;
  if (mNotes.Empty()) return;
  if (mNotes.At().since == 0 && mKeyPress != 0) mPressAge = 0;
  if (IsSilent(mPlace.step)) return Release(at, output);

  start.transpose = mStepPitch;
  start.keyPress = mKeyPress;
  start.lane = mPlace.step * 8;
  mStart = start;
  if (Type() == ArpSettings::kPoly) {
    PlayChord(at, tie, start, output);
  } else {
    PlayNote(at, tie, start, output);
  }
  mGateOpen = true;
  mPlayed = 0;
}

void Arpeggiator::Start(int at, const ArpNotes::Note& note, const iplug::NoteStart& start, bool restartsLfos,
                        ArpOutput& output) {
  output.NoteOn(at, note.note, VelocityOf(note), start, restartsLfos);
  mSounding.push_back(note.note);
}

// A tied chord goes on; only keys that came or went since make a difference.
void Arpeggiator::PlayChord(int at, bool tie, iplug::NoteStart start, ArpOutput& output) {
  if (!tie) Release(at, output);
  std::erase_if(mSounding, [&](int note) {
    if (mNotes.Has(note)) return false;
    output.NoteOff(at, note);
    return true;
  });
  for (int i = 0; i < mNotes.Count(); ++i) {
    if (std::find(mSounding.begin(), mSounding.end(), mNotes[i].note) != mSounding.end()) continue;
    iplug::NoteStart own = start;
    if (ownLanes) own.lane = (start.lane + static_cast<int>(mSounding.size())) % 128;
    Start(at, mNotes[i], own, false, output);
  }
}

void Arpeggiator::PlayNote(int at, bool tie, const iplug::NoteStart& start, ArpOutput& output) {
  const bool sounds = mSounding.size() == 1 && mNotes.Has(mSounding[0]);
  if (tie && sounds) return output.Transpose(at, mStepPitch);
  const ArpNotes::Note note = mNotes.Current();
  if (!settings.legato) {
    Release(at, output);
    return Start(at, note, start, true, output);
  }
  // The next note begins before the last one ends.
  output.NoteOn(at, note.note, VelocityOf(note), start, true);
  for (const int old : mSounding) {
    if (old != note.note) output.NoteOff(at, old);
  }
  mSounding.assign(1, note.note);
}
