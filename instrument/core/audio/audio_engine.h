#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "instrument/core/audio/engine_view.h"
#include "instrument/core/audio/page_warmer.h"
#include "instrument/core/audio/parts.h"
#include "instrument/core/audio/sample_preview.h"
#include "instrument/effects/output_stage.h"
#include "instrument/links/master_values.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/synth_engine.h"

// The road of the sound, from the blocks to the outputs. Knows neither parameters' owners nor keyboards: both
// reach it through whoever has the state lock, and so does everything else here.
class AudioEngine final : private IPieceControl {
 public:
  static constexpr int kMaxFrames = SynthEngine::kMaxFrames;

  explicit AudioEngine(EngineView& view);

  // For another sample rate. Ends at once whatever still rings; parameters and other settings stay.
  void Reset(double sampleRate);
  double SampleRate() const { return mSampleRate; }
  // For another sound: what was heard runs out in a few milliseconds, the new one begins from silence. The
  // blocks and effects are silenced by who has replaced them.
  void BeginAnew();
  void SetOversampling(int oscillators, int filters);  // factors, 1 for none
  void SetDCBlocker(bool on, double hz);
  void SetReferencePitch(double hz);  // of key 69 while "Tune" is at 440

  // The plain value of a parameter, by its number in the instrument's list. False when it had this value.
  bool SetParam(int param, double value);
  // As the sound has it now.
  double Param(int param) const { return mParams[param]; }
  double BlockValue(int block, int param) const { return mParams[BlockParamIndex(block, param)]; }
  bool BlockSwitch(int block, int param) const { return BlockValue(block, param) >= 0.5; }

  EngineView& View() { return mView; }
  void MixTails(const Slice& slice);
  bool RingsOut() const;  // something is left of notes, heard or not
  // The highest level of a slice, which falls slowly.
  void ShowLevel(int meter, double peak) { ShowLevel(mView.mSeqMeters[meter], peak); }

  // One slice. Channels may be null.
  void Render(const double* const* inputs, double* const* outputs, int frames);

  SynthEngine synth;
  MasterValues master;
  SamplePreview preview;
  double tempo = 120;          // of the free clock, beats per minute
  double beat = 0;             // where it is
  double wrapped = 0;          // as in SongClock
  bool sidechainGate = false;  // all blocks listen to the sidechain as if "SC-AM" was on

  ISequencerPart* sequencer = nullptr;
  IEffectsPart* effects = nullptr;

 private:
  void BeginPiece(int frames) override;
  void SetGlobalParam(int param, double value);
  void Tune();
  void TakeInput(const double* const* inputs, int frames);
  void SendSidechains(const Slice& slice);
  uint32_t HeardBlocks() const;
  std::array<double, 2> CleanBlock(int block, int frames);
  void ShowBlock(int block, const std::array<double, 2>& peaks);
  void ShowLevel(std::atomic<float>& level, double peak);
  void ShowWave(int block, int frames);
  void MixBlocks(const Slice& slice, uint32_t heard);
  void Capture(const Slice& slice);

  EngineView& mView;
  VelmoraDSP<double>::SamplePlace mCaptured;  // at the end of the last slice
  OutputStage mStage;
  PageWarmer mWarmer{synth.Memory()};
  double mSampleRate = 44100;
  double mFall = 1;  // of a meter in this slice
  double mReferencePitch = 440;
  std::array<double, kNumParams> mParams;
  std::array<double, MasterValues::kCount> mToldMasters;  // as the blocks have them
  std::array<Glide, kNumBlocks> mBlockGains;
  std::array<double, kNumBlocks> mPeaks{};  // of this slice
  uint32_t mSounded = 0;                    // in the last slice, block by block
  std::vector<float> mInput[2], mSidechain[2];
  bool mHears = false;  // mInput holds more than silence
  std::vector<double> mOutput[2];
  VoiceEnd mEnd{};  // of the last slice
  Tails mTails;     // of the sound that was replaced
  double mLoudestEnd = 1;
};
