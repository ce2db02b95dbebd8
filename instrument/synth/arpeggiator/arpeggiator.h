#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "framework/plugin/midi_msg.h"
#include "framework/synth/voice.h"
#include "instrument/synth/arpeggiator/arp_notes.h"
#include "instrument/synth/arpeggiator/arp_settings.h"
#include "instrument/synth/piece.h"

// Whoever plays what an arpeggiator decides: a block. Offsets are frames of the buffer at hand.
class ArpOutput {
 public:
  virtual ~ArpOutput() = default;

  // Chords don't restart the block's LFOs.
  virtual void NoteOn(int offset, int note, int velocity, const iplug::NoteStart& start,
                      bool restartsLfos) = 0;
  virtual void NoteOff(int offset, int note) = 0;
  // A tied step: what sounds goes on, with this transposition (semitones).
  virtual void Transpose(int offset, double semitones) = 0;
  // The next value of the block's "Flip Flop".
  virtual double NextFlipFlop() = 0;
};

// Where a key lies among the steps, in beats before it.
struct KeyAmongSteps {
  double missed = 1e9;   // right behind the last step that doesn't count it
  double counts = -1e9;  // the first step that does; below 0 it follows
  bool isStep = false;   // it makes steps itself: what counts is which key came before it
};

// Plays the keys that it holds one by one, in steps. [audio thread, or under the state lock]
class Arpeggiator {
 public:
  static constexpr int kMaxFrames = 1024;
  // A key that comes so late was meant for the step at hand. The song is on time, hands needn't be.
  static constexpr double kLateSeconds = 0.001, kLateHandSeconds = 0.041;
  // The keys of one press come within so many seconds.
  static constexpr double kPressSeconds = 0.002, kPressOfHandSeconds = 0.05;
  // Recorded ones lie behind the step that has missed them by this.
  static constexpr double kHairSeconds = 0.0002;

  Arpeggiator();

  ArpSettings settings;
  ArpModulation modulation;
  // Its chord feeds another arpeggiator's chord, or nobody: then each note gets a lane of its own.
  bool ownLanes = true;

  // Notes and the pedal, in any order of their offsets. A note of the sequencer says so; `follows` is set
  // when the arpeggiator that this one follows has notes: then it takes its turn instead of starting over.
  void Add(const iplug::IMidiMsg& msg, bool fromSequencer = false, bool follows = false);

  // Once per buffer, at most kMaxFrames. The trigger row (0 to 1), if there is one, moves the steps in place
  // of the clock.
  void Process(const SongClock& transport, double sampleRate, int frames, const float* trigger,
               ArpOutput& output);

  // Ends what it plays; the keys stay.
  void Release(int offset, ArpOutput& output);
  // Forgets the keys too, and what still waits. For changes that send the held keys anew: these sound at
  // once.
  void Stop(int offset, ArpOutput& output);
  // The song starts: the first step begins with it.
  void RestartClock();
  // As new, but with its settings. Whoever hears its notes has to end them.
  void Reset();

  // Takes over the leader's place in the pattern, unless its own keys have a clock of their own. Each plays
  // its own keys, on the same turn if they are as many; the settings should be the same.
  void Follow(const Arpeggiator& leader, bool isNewLeader);

  bool HoldsNotes() const { return !mNotes.Empty(); }
  bool IsBusy() const { return !mNotes.Empty() || !mSounding.empty() || !mWaiting.empty(); }
  // Nothing to do until something is added.
  bool Rests() const { return !settings.on && !IsBusy(); }

  int CurrentStep() const { return mPlace.step; }
  // Between which steps a key has to lie in the song, to be played there as now. It comes at this beat, so
  // many beats after the first one; that is infinite when it goes. Steps that a trigger makes count as
  // sixteenths; those that keys make wait for them.
  KeyAmongSteps FindKey(double beat, double beatsPerFrame, double sinceFirst) const;

  // What the steps offer as modulation: rows with the frames of the last buffer. They count only while it is
  // on.
  enum Lane { kLength, kNote, kVelocity, kPulse, kLanes };
  // Length and velocity go from 0 to 1, notes from -1 to 1 for two octaves each way, and pulses are 1 for
  // half of each step.
  const float* LaneRow(int lane) const { return lane < kPulse ? mLanes[lane].data() : mPulses.row.data(); }

 private:
  // What makes the steps.
  enum Clock { kSongClock, kOwnClock, kKeys, kTriggered, kPositioned };

  struct Input {
    iplug::IMidiMsg msg;
    bool fromSequencer = false, follows = false;
  };
  // Where it is in the pattern; a follower copies it whole.
  struct Place {
    int step = 0;
    bool begins = true;       // the next step is the first one
    double clock = 0;         // steps since the song began, not yet swung
    int64_t clockStep = 0;    // the last one that began
    bool clockKnown = false;  // otherwise the next frame begins a step
    int again = 0;            // so many steps are about to begin once more
    int64_t offset = 0;       // from the song's steps to the pattern's
    double phase = 0;         // of the step, when a key started the clock
    double lengthFactor = 1;  // of that step
  };
  // A row that is 1 for the first half of each step.
  struct Pulses {
    std::vector<float> row;
    int left = 0, waiting = 0;

    void Write(int from, int to, int length);
    void Rest(int from, int to);
  };

  int Steps() const;
  int Type() const;
  double SwingAmount() const;
  double StepsPerSecond(double beatsPerSecond, double& beats) const;

  void Apply(const Input& input, int at, ArpOutput& output);
  bool PressKey(const Input& input);
  bool Joins(int64_t steps, double seconds, bool fromSequencer) const;
  bool IsSilent(int step) const { return settings.gate[step] <= 0.001; }

  Clock ChooseClock(bool hasTrigger) const;
  void FindClock(const SongClock& transport, double sampleRate, int frames, bool hasTrigger);
  int StepsMeant(double clock, int64_t step, bool isHand) const;
  int StepsOfSixteenth() const;
  bool RestsBeforeSixteenth() const;
  void Run(int from, int to, const float* trigger, ArpOutput& output);
  void RunSongClock(int from, int to, ArpOutput& output);
  void BeginSongStep(int at, int64_t here, ArpOutput& output);
  void RunOwnClock(int from, int to, ArpOutput& output);
  void RunKeys(int from, int to, ArpOutput& output);
  void RunTrigger(int from, int to, const float* trigger, ArpOutput& output);
  void Step(int at, ArpOutput& output);
  void NextStep();
  void Pass(int from, int to, double speed);
  int GateFrames(double speed, bool tiesCount) const;

  void Play(int at, bool tie, ArpOutput& output);
  void PlayChord(int at, bool tie, iplug::NoteStart start, ArpOutput& output);
  void PlayNote(int at, bool tie, const iplug::NoteStart& start, ArpOutput& output);
  void Start(int at, const ArpNotes::Note& note, const iplug::NoteStart& start, bool restartsLfos,
             ArpOutput& output);
  int VelocityOf(const ArpNotes::Note& note) const;

  std::vector<Input> mWaiting;  // by offset
  ArpNotes mNotes;
  ArpRandom mRandom;
  std::vector<int> mSounding;

  Place mPlace;
  Clock mClock = kSongClock;
  double mSampleRate = 44100;
  double mPerFrame = 0;      // steps
  double mStepBeats = 0;     // 0 while the steps have a speed of their own
  double mExpectedBeat = 0;  // of the next buffer
  bool mTriggerHigh = false;
  bool mRestartPending = false, mStepRestartPending = false;
  bool mJustStopped = false;  // keys that come with this buffer sound at once
  int mPressAge = 0;          // frames since a hand came down
  int mTriggerAge = 1 << 28;  // frames since the trigger rose

  bool mGateOpen = false;
  double mPlayed = 0;  // part of the step since its note began
  int mDelay = -1;     // frames until a note that chance makes late; -1 for none
  bool mDelayedTie = false;

  iplug::NoteStart mStart;  // of the step at hand
  double mStepPitch = 0, mPitchOffset = 0, mLengthOffset = 0, mVelocityOffset = 0;
  int64_t mKeyPresses = 0, mKeyPress = 0;
  Pulses mPulses;
  std::array<std::vector<float>, kPulse> mLanes;
};
