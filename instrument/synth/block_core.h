#pragma once

#include <atomic>
#include <vector>

#include "framework/synth/midi_synth.h"
#include "instrument/synth/block_state.h"
#include "instrument/synth/note_input.h"
#include "instrument/synth/voice.h"
#include "support/dsp/three_band_eq.h"

// The inside of an oscillator block: notes, voices, and what they play into.
class BlockCore {
 public:
  explicit BlockCore(int maxVoices);

  void Reset(double sampleRate);
  void SetParam(int param, double value);
  // Knobs that were turned while nothing was heard don't glide.
  void JumpToSettings();

  // `offset` counts from the next frame to be rendered.
  void Play(const iplug::IMidiMsg& msg, int lane, bool keyboardRouted);
  void Silence();
  void Forget();  // keys, pedal and what waits
  void CutVoices();
  bool Sounds() const;
  bool Rests() const { return mRests && !synth.HasMidi() && state.tails.Empty(); }

  // Adds up to kPieceFrames frames to the rows; false when there was nothing to play. `levels` are those of
  // all blocks' outputs.
  bool Render(const Transport& transport, int frames, const std::array<Control, kNumSynthBlocks>& levels,
              float* left, float* right);

  BlockState state;
  iplug::MidiSynth synth;
  NoteInput input;
  std::vector<Voice> voices;
  std::vector<SamplePlayer> samplePlayers;

  // What editors hand over.
  std::array<Handover<DrawnWave>, BlockState::kDrawnWaves> drawnWaves;
  void SetDrawnWave(int wave, const CustomWaveform& shape);

  const Handover<SampleBuffer>* sample = nullptr;

  // Set by the instrument; followed smoothly.
  struct Wheels {
    double bend = 0, modulation = 0, breath = 0;
  } wheels;
  const float* sidechain[2] = {};  // the frames of the next piece, null for none

  // LFOs that something outside of the block follows, bit by bit. They run while the block rests.
  uint32_t followedLfos = 0;
  float LfoValue(int lfo) const { return mLfoValues[lfo]; }
  // [any thread] What the links bring to a parameter, as editors show it.
  float TotalModulation(int destination) const { return mTotals[destination].load(std::memory_order_relaxed); }
  void ClearTotals();
  float SamplePlace() const { return mSamplePlace.load(std::memory_order_relaxed); }
  double ModWheelRatio() const { return mModWheelRatio; }

 private:
  // A parameter of the whole instrument; false when it isn't one that blocks follow.
  bool SetGlobal(int param, double value);
  void SetPolyphony(int count);
  void FollowTransport(bool running);
  BlockPiece BeginPiece(const Transport& transport, int frames,
                        const std::array<Control, kNumSynthBlocks>& levels);
  void PublishTotals(const ModSources& sources);
  void RunVocoder(BlockPiece& piece);
  void RunLfos(const Transport& transport, BlockPiece& piece);
  Control RunLfo(int lfo, const LfoModulation& modulation, const Transport& transport, int frames);
  void RenderVoices(const BlockPiece& piece, int first, int n, float* left, float* right);
  void RenderTails(int first, int n, float* left, float* right);

  // Knobs and other controls, with a row for each piece.
  enum RampId {
    kCutoff,
    kResonance,
    kPulseWidth,
    kPhase,
    kSustain,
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
  std::array<Row, kRamps> mRampRows;
  Row mBlendRow;
  ThreeBandEQ mVocoderEqs[2];
  VocoderModulator mVocoder;
  std::unique_ptr<VocoderLevels> mVocoderLevels = std::make_unique<VocoderLevels>();
  std::array<std::atomic<float>, Modulation::kDestinations> mTotals{};
  std::atomic<float> mSamplePlace{-1};
  std::array<Row, 4> mLfoRows;
  std::array<float, 4> mLfoValues{};  // at the end of the last piece
  std::vector<int> mNoteOns;          // frames from the next one to be rendered; some LFOs start over there
  std::array<double, 8> mMacros{};
  double mMasterCutoff = 0, mMasterResonance = 0;
  double mBendRange = 2, mModWheelRatio = 1;
  bool mRunning = false;  // the song
  int64_t mPosition = 0;  // frames rendered since the last reset
  bool mRests = true;     // no voice sounds, and controls stand still
  std::vector<VoiceRows> mRows;
};
