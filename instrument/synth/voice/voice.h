#pragma once

#include <array>
#include <cstdint>

#include "framework/synth/voice.h"
#include "instrument/synth/block_state.h"
#include "instrument/synth/voice/cutoff_glide.h"
#include "instrument/synth/voice/voice_drive.h"
#include "instrument/synth/waves/fine_wave.h"
#include "instrument/synth/waves/wave_generator.h"
#include "support/dsp/filter.h"

// What a voice writes while a stretch of a piece is rendered, from one step to the next.
struct VoiceRows {
  Row left, right;  // the right one counts only in stereo
  bool stereo = false;
  int inputLane = 0;
  bool filtered = false;  // the waves came out of the generator without the harmonics beyond the cutoff
  ModValue gain;          // envelope, velocity and volume in one
  ModValue pulseWidth;
  Row *cutoff = nullptr, *resonance = nullptr;
  ModSources sources;  // the voice's own

  float* Right() { return stereo ? right.v : left.v; }

  void MakeStereo(int n) {
    if (!stereo) Rows().Copy(right, left, n);
    stereo = true;
  }

  // A row that lasts until the next stretch.
  Row* Take() { return &pool[taken++]; }
  std::array<Row, 28> pool;
  int taken = 0;
};

// One note of a block. [audio thread]
//
// A block renders its voices in three steps, each for many voices before the next: Oscillate writes the sound
// and the filter's controls, the block filters all of them at once, Finish plays the result into the outputs.
class Voice final : public iplug::SynthVoice {
 public:
  void Init(BlockState& block, int slot);

  bool GetBusy() const override { return mBusy; }
  void Trigger(double velocity, const iplug::NoteStart& note) override;
  void Release() override;
  void Transpose(double semitones) override;
  void SetSampleRateAndBlockSize(double sampleRate, int blockSize) override;
  // Lets the sound run out in a tail. The voice is free at once.
  void Cut();
  // The same in 10 ms, for sounds that others follow. The voice is busy until then.
  void FadeOut();
  // Free at once, without a tail.
  void Reset();

  void Oscillate(const BlockPiece& piece, int first, int n, VoiceRows& rows);
  FilterState& Filter(int channel) { return mFilters[channel]; }
  void Finish(const BlockPiece& piece, int first, int n, VoiceRows& rows, float* left, float* right);

  // How many frames ago the last two cycles of its wave began, leaving out those younger than `youngest`; -1
  // where there are none.
  std::pair<double, double> CycleAges(double youngest) const;
  // Where it is in its sample, 0 to 1; -1 when it plays none.
  float SamplePlace() const;
  bool IsReleased() const { return mReleased; }

 private:
  static constexpr int kFadeFrames = 512;  // after a release, from -80 dB to nothing
  static constexpr double kSoftStart = 0.00025, kCrossover = 0.005;  // seconds

  // Start and end (voice.cpp)
  void CutOthers(const iplug::NoteStart& note);
  void StartNote();
  void StartGlide(const iplug::NoteStart& note, bool continues);
  double PitchOn(int key) const;
  void UpdatePitch();

  // What a destination receives from all links.
  ModValue Mod(int destination, const ModSources& sources, Row& row, int first, int n) const {
    return mBlock->modulation.Links(destination) ? mBlock->modulation.Sum(destination, sources, row, first, n)
                                                 : ModValue{};
  }

  // Sound (voice_render.cpp)
  void Sources(const BlockPiece& piece, int first, int n, VoiceRows& rows);
  void Lfos(const BlockPiece& piece, int first, int n, VoiceRows& rows);
  struct EnvelopeTime {
    int param;
    double ms;
  };
  // An envelope's attack, decay and release as links move them.
  EnvelopeRates MovedRates(const EnvelopeRates& still, const EnvelopeTime (&times)[3],
                           const ModSources& sources, int first, int n) const;
  void Gain(const BlockPiece& piece, int first, int n, VoiceRows& rows);
  void FadeIn(double seconds) {
    mFadeIn = mFadeInLength = std::max(1, static_cast<int>(mBlock->sampleRate * seconds));
  }
  // When a held note has become another sound: the old one runs out while the new one comes in.
  void CrossOver(const BlockPiece& piece, const VoiceRows& rows);
  void Swell(VoiceRows& rows, int n);
  bool TakesRealFilter(const BlockPiece& piece, const VoiceRows& rows, bool begins);
  void FadeEnds(Row& gain, int n);
  ModValue Increment(const BlockPiece& piece, int first, int n, VoiceRows& rows);
  ModValue PulseWidth(const BlockPiece& piece, int first, int n, VoiceRows& rows);
  void ShapeParts(const VoiceRows& rows, int first, int n);
  void BecomeStereo();
  void Waves(const BlockPiece& piece, int first, int n, VoiceRows& rows);
  void Generate(const BlockPiece& piece, const WaveRequest& request, WavePart* parts, FineWave& fine,
                int stages, float* left, float* right, int first, int n);
  void FilterControls(const BlockPiece& piece, int first, int n, VoiceRows& rows);
  ModValue FilterEnvelope(const BlockPiece& piece, const VoiceRows& rows, Row& row, int first, int n);
  void Cutoff(const BlockPiece& piece, const ModValue& envelope, int first, int n, VoiceRows& rows);
  void Resonance(const BlockPiece& piece, int first, int n, VoiceRows& rows);

  // Where waves begin (voice_phases.cpp)
  void StartPhases(float step);          // cycles per frame
  uint32_t PhaseBeside(int part) const;  // how far it lies from the first part
  bool Gathers(bool begins, int n);
  float WayBack(int part) const;
  uint32_t WaveDelay() const;
  void FollowWave();

  // Samples (voice_sample.cpp)
  SampleLoop Loop(const ModSources& sources, double width, int first, int n);
  void StartSample(const ModSources& sources, double width, int first, int n);
  void PlaySample(const ModValue& pulseWidth, const float* step, const float* offset, int first, int n,
                  VoiceRows& rows);

  // Other blocks (voice_inputs.cpp)
  // One signal from another block, left and right.
  struct Input {
    float value[2] = {};
    bool known = false;
  };
  int InputLane() const;
  // Writes the smoothed signal; gives its channels, 0 for silence.
  int ReadInput(const LaneBus& bus, Input& input, int lane, int first, int n, Row* out) const;
  // What other signals do to the phases and pitches of the waves, for each side.
  struct Motion {
    Row dfm[2], afm[2];
    int phases = 0, pitches = 0;  // channels of either

    const float* Offset(int side, const ModValue& phase, Row& row, int n) const;  // cycles; null for none
    const float* Step(int side, const float* step, Row& row, int n) const;
  };
  void ReadMotion(const BlockPiece& piece, int lane, int first, int n, Motion& motion);
  void BlendIn(int first, int n, VoiceRows& rows);
  void ModulateAmplitude(const BlockPiece& piece, int first, int n, VoiceRows& rows);

  // Output (voice_output.cpp)
  void Drive(VoiceRows& rows, int first, int n);
  void BlockDC(const BlockPiece& piece, VoiceRows& rows, int first, int n);
  bool Pan(const VoiceRows& rows, int first, int n, Row& cosine, Row& sine);
  void Send(const VoiceRows& rows, int first, int n, const float* cosine, const float* sine);

  BlockState* mBlock = nullptr;
  int mSlot = 0;
  bool mBusy = false, mReleased = true, mRendered = false;
  bool mUsed = true;   // since the last reset
  bool mEnds = false;  // with the stretch at hand
  int mLane = 0;
  double mTranspose = 0, mFlipFlop = 1;
  int64_t mKeyPress = 0;  // an arpeggiator's
  int mNote = 0;          // that the filter's key tracking follows

  Envelope mAmpEnv{"gain"}, mFilterEnv{"filter"};
  float mLevel = 0;  // the gain envelope, smoothed
  int mFadeIn = 0;   // frames left of the soft start of a wave that doesn't begin at zero
  int mFadeInLength = 1;
  int mSwell = 0;  // frames left in which a held note's new sound rises before its filter, or that would ring
  int mFadeOut = 0;  // frames left of the end; 0 while it sounds
  float mVelocity = 0;
  Follower mVelocityNow, mResonance, mCutoff;
  SoftFollower mVelSens, mVolume, mPan, mPhase, mPulseWidth, mRetuned;
  std::array<SoftFollower, kNumVoiceSignals> mSendGains;

  double mPitch = 0, mTargetPitch = 0, mGlideFrom = 0;  // Hz
  int mPitchVersion = 0;
  bool mGlides = false, mLegato = false;

  std::array<WavePart, UnisonShape::kMost> mParts, mRightParts;
  int mPartCount = 0;    // with those that fade out
  bool mStereo = false;  // once the sides have differed they keep memories of their own
  float mLastStep = 0;   // cycles per frame
  bool mSplit = false;   // the right side has phases of its own
  FineWave mFine[2];     // while they are modulated
  std::array<float, UnisonShape::kMost> mDrift{};
  float mSpread = 0;                // the detune for which the waves lie where they do
  uint32_t mSeed = 1, mRandom = 1;  // of the note, and from frame to frame
  double mRunFor = 0;               // seconds that its waves seem to have run before the note
  uint32_t mWaveDelay = 0;          // that is in their phases
  float mPulseWidthOffset = 0;

  Input mInputs[3];  // DFM, AFM, AM
  std::array<SynthLFO, 4> mLfos;
  std::array<float, 4> mLfoValues{};  // at the end of the last stretch
  int mKindVersion = 0, mSampleVersion = 0;
  Follower mSampleWidth;
  struct SnappedLoop {
    SampleLoop from, to;
    double width = -1;
  } mSnapped;
  VoiceDrive mDrive;
  VocoderCarrier mCarrier;
  FilterState mFilters[2];
  bool mRealFilter = false;  // in place of the generator's steep one
  int mBands = 0;            // of the vocoder; 0 without
  CutoffGlide mSteepCutoff;
  float mDC[2][2] = {}, mOldDC[2][2] = {};  // of left and right
  int mDCVersion = 0;
  VoiceEnd mEnd;
};
