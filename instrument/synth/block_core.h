#pragma once

#include <atomic>
#include <optional>
#include <utility>
#include <vector>

#include "framework/synth/midi_synth.h"
#include "instrument/synth/arpeggiator/arpeggiator.h"
#include "instrument/synth/block_state.h"
#include "instrument/synth/note_input.h"
#include "instrument/synth/voice/held_key_glide.h"
#include "instrument/synth/voice/voice.h"
#include "support/dsp/three_band_eq.h"

// Voices that are rendered side by side.
inline constexpr int kVoiceGroup = 32;

// What is to be filtered alike.
struct FilterJob {
  FilterSetup setup;
  int frames = 0, count = 0;
  std::array<FilterChannel, 2 * kVoiceGroup> channels;
};

// The inside of an oscillator block: notes, voices, and what they play into.
class BlockCore final : private ArpOutput {
 public:
  using Levels = std::array<ModValue, kNumSynthBlocks>;  // of all blocks' outputs

  explicit BlockCore(int maxVoices);

  void Reset(double sampleRate);
  void SetParam(int param, double value);
  // Knobs that were turned while nothing was heard don't glide.
  void JumpToSettings();

  // Notes (block_notes.cpp)
  // `offset` counts from the next frame to be rendered.
  void Play(const iplug::IMidiMsg& msg, int lane, bool fromSequencer, bool linkedArpActive);
  void BeginKeyFlip(const KeySet& newKeys);
  void EndKeyFlip() { mKeyFlip.End(); }
  void Silence();
  // True once after all keys, the pedal and what waited were forgotten: whoever holds them sends them anew.
  // That happens whenever notes are to be played in another way.
  bool TakeForgotten() { return std::exchange(mForgotten, false); }

  // Arpeggiator
  // Whose pattern it plays: its own or that of another block. UpdateArp brings later changes of that one.
  void SetArpLeader(const BlockCore& leader);
  void UpdateArp();
  // Comes before Render, once for each piece. The trigger row is null for none.
  void Arpeggiate(const SongClock& transport, int frames, const float* trigger, const Levels& levels);
  Arpeggiator arp;
  float StepTrigger() const { return mStepTrigger; }           // at the end of the last piece, -1 for none
  float ArpValue(int lane) const { return mArpValues[lane]; }  // Arpeggiator::Lane; 0 while it is off

  bool Sounds() const;
  bool HasVoices() const { return !mRests; }
  bool Rests() const { return mRests && !synth.HasMidi() && state.tails.Empty() && !arp.IsBusy(); }

  // A piece of up to kPieceFrames frames comes in three steps, for whoever filters many blocks at once. Begin
  // is false when there is nothing to play. Then, until Oscillate is false: it gives the next voices' sound
  // to be filtered, Finish adds them to the rows.
  bool Begin(const SongClock& transport, int frames, const Levels& levels);
  bool Oscillate(FilterJob& job);
  void Finish(float* left, float* right);

  BlockState state;
  iplug::MidiSynth synth;
  NoteInput input;
  std::vector<Voice> voices;
  std::vector<SamplePlayer> samplePlayers;

  // What editors hand over.
  std::array<Handover<DrawnWave>, BlockState::kDrawnWaves> drawnWaves;
  void SetDrawnWave(int wave, const CustomWaveform& shape);
  std::shared_ptr<const DrawnWave> KeepDrawnWave(int wave, const CustomWaveform& shape);

  const Handover<SampleBuffer>* sample = nullptr;

  // Set by the instrument; followed smoothly.
  struct Wheels {
    double bend = 0, modulation = 0, breath = 0;
  } wheels;
  const float* sidechain[2] = {};  // the frames of the next piece, null for none

  // LFOs that something outside of the block follows, bit by bit. They run while the block rests.
  uint32_t followedLfos = 0;
  float LfoValue(int lfo) const { return mLfoValues[lfo]; }
  uint32_t RunningLfos() const { return state.modulation.Used() >> ModSource::kLfo | followedLfos; }
  // What modulates the block, as it stands before the next piece.
  ModSources SourcesNow(const Levels& levels) const;
  // An LFO's frames of the next piece, for those who need them before Render.
  const ModValue& RunLfoAhead(int lfo, const SongClock& transport, int frames, const Levels& levels);
  // [any thread] What the links bring to a parameter, as editors show it.
  float TotalModulation(int destination) const {
    return mTotals[destination].load(std::memory_order_relaxed);
  }
  void ClearTotals();
  float SamplePlace() const { return mSamplePlace.load(std::memory_order_relaxed); }
  // The number of the newest note that sounds, and where it is in the sample; -1 when none does.
  std::pair<int64_t, double> NewestPlace() const;
  std::vector<float> SamplePlaces() const;  // of all voices
  std::optional<SampleLoop> PlayedLoop() const;
  double ModWheelRatio() const { return mModWheelRatio; }

 private:
  // How notes are played.
  struct PlayMode {
    bool on = true, legato = false, arpeggiates = false;
    bool operator==(const PlayMode&) const = default;
  };
  void UpdatePlayMode();
  void Forget();
  void CutVoices();
  void RestartLfosAt(int offset);

  void NoteOn(int offset, int note, int velocity, const iplug::NoteStart& start, bool restartsLfos) override;
  void NoteOff(int offset, int note) override { synth.Add(iplug::IMidiMsg::NoteOff(note, offset)); }
  void Transpose(int offset, double semitones) override { synth.Transpose(offset, semitones); }
  double NextFlipFlop() override { return input.NextFlipFlop(); }

  // A parameter of the whole instrument; false when it isn't one that blocks follow.
  bool SetGlobal(int param, double value);
  void SetPolyphony(int count);
  void FollowTransport(bool running);
  BlockPiece BeginPiece(const SongClock& transport, int frames, const Levels& levels);
  void RedrawOscillator(int frames);
  void TurnBlend(int frames);
  void PublishTotals(const ModSources& sources);
  int NewestSampleVoice() const;  // -1: none plays a sample
  void PublishSamplePlaces();
  void RunVocoder(BlockPiece& piece);
  void RunLfos(const SongClock& transport, BlockPiece& piece);
  void RunLfo(int lfo, const ModSources& sources, const SongClock& transport, int frames);
  ModValue LfoRow(int lfo, const LfoModulation& modulation, const SongClock& transport, int frames);
  void RenderTails(int first, int n, float* left, float* right);

  // Knobs and other controls, with a row for each piece.
  enum RampId {
    kCutoff,
    kResonance,
    kPulseWidth,
    kPhase,
    kSustain,
    kFilterEnvAmount,
    kFilterVelocity,
    kFilterKeyTrack,
    kFilterSustain,
    kBlend,
    kBend,
    kMasterCutoff,
    kMasterResonance,
    kPitchBend,
    kModWheel,
    kBreath,
    kMacro,
    kRamps = kMacro + 8
  };
  struct RampSetup {
    double value, seconds;
  };
  std::array<RampSetup, kRamps> RampTargets() const;

  std::array<ParamRamp, kRamps> mRamps;
  std::array<Follower, kRamps> mRounded;  // their corners would tick
  std::array<Row, kRamps> mRampRows;
  Row mBlendRow;
  double mBlend = 0;    // the knob, as it is heard
  int mBlendWaits = 0;  // frames until its new mode has got going
  ThreeBandEQ mVocoderEqs[2];
  VocoderModulator mVocoder;
  std::unique_ptr<VocoderLevels> mVocoderLevels = std::make_unique<VocoderLevels>();
  std::array<std::atomic<float>, Modulation::kDestinations> mTotals{};
  std::atomic<float> mSamplePlace{-1};
  std::array<std::atomic<float>, 32> mSamplePlaces{};  // the first ones, up to
  std::atomic<int> mSamplePlaceCount{0};
  std::atomic<std::array<float, 2>> mPlayedLoop{{-1, -1}};
  std::array<Row, 4> mLfoRows;
  std::array<ModValue, 4> mLfoControls;  // of the piece at hand
  uint32_t mLfosAhead = 0;               // those that have run already, bit by bit
  std::array<float, 4> mLfoValues{};     // at the end of the last piece
  static constexpr size_t kMostNoteOns = 256;
  std::vector<int> mNoteOns;  // frames from the next one to be rendered; some LFOs start over there

  PlayMode mPlayMode;
  bool mForgotten = false;
  HeldKeyGlide mKeyFlip;
  const BlockCore* mArpLeader = this;
  ArpSettings mArpKnobs;  // its own, also while it follows another block
  double mSwing = 0;      // of the whole instrument
  float mStepTrigger = -1;
  std::array<float, Arpeggiator::kLanes> mArpValues{};  // at the end of the last piece
  std::array<double, 8> mMacros{};
  double mMasterCutoff = 0, mMasterResonance = 0;
  double mBendRange = 2, mModWheelRatio = 1;
  bool mRunning = false;  // the song
  int64_t mPosition = 0;  // frames rendered since the last reset
  bool mRests = true;     // no voice sounds, and controls stand still

  // The piece at hand, and how far it has come.
  BlockPiece mPiece;
  SongClock mTransport;
  int mFirst = 0, mLength = 0;  // of the stretch between two notes
  int mNextVoice = 0;
  std::array<Voice*, kVoiceGroup> mGroup;
  int mGroupSize = 0;
  std::vector<VoiceRows> mRows;  // theirs
};
