#pragma once

#include <cstdint>

#include "framework/synth/voice.h"
#include "instrument/synth/block_state.h"
#include "support/dsp/filter.h"

// What a voice writes while its stretch of a piece is rendered. The right row counts only in stereo.
struct VoiceRows {
  Row left, right;
  Row cutoff, resonance;
  Row envelope;  // of the filter; later for whatever a stage needs
  Row gainRow;
  Control gain;
  bool stereo = false;

  float* Right() { return stereo ? right.v : left.v; }
};

// One note of a block. [audio thread]
//
// A block renders its voices in three steps, each for many voices before the next: Oscillate writes the sound
// and the filter's controls, the block filters all of them at once, Finish plays the result into the outputs.
class Voice final : public iplug::SynthVoice {
 public:
  void Init(BlockState& block) { mBlock = &block; }

  bool GetBusy() const override { return mBusy; }
  void Trigger(double velocity, const iplug::NoteStart& note) override;
  void Release() override;
  // Lets the sound run out in a tail. The voice is free at once.
  void Cut();
  // Free at once, without a tail.
  void Reset();

  void Oscillate(const BlockPiece& piece, int first, int n, VoiceRows& rows);
  FilterState& Filter(int channel) { return mFilters[channel]; }
  void Finish(int n, VoiceRows& rows, float* left, float* right);

  int Lane() const { return mLane; }
  bool IsReleased() const { return mReleased; }
  float Level() const { return mLevel; }

 private:
  static constexpr int kFadeFrames = 512;  // after a release, from -80 dB to nothing
  static constexpr double kFadeInSeconds = 0.00025;

  void StartNote();
  void StartGlide(const iplug::NoteStart& note, bool continues);

  void Gain(const BlockPiece& piece, int first, int n, VoiceRows& rows);
  void FadeEnds(VoiceRows& rows, int n);
  // Cycles per frame.
  Control Increment(const BlockPiece& piece, int first, int n, Row& row);
  void FilterControls(const BlockPiece& piece, int first, int n, VoiceRows& rows);

  BlockState* mBlock = nullptr;
  bool mBusy = false, mReleased = true, mRendered = false;
  int mLane = 0;
  double mTranspose = 0;

  Envelope mAmpEnv{"gain"}, mFilterEnv{"filter"};
  float mLevel = 0;    // the gain envelope, smoothed
  int mFadeIn = 0;     // frames left of the soft start of a wave that doesn't begin at zero
  int mFadeOut = 0;    // frames left of the end; 0 while it sounds
  bool mEnds = false;  // with the stretch at hand
  float mVelocity = 0;
  Follower mVelocityNow, mVolume, mPan, mResonance, mCutoff;

  double mPitch = 0, mTargetPitch = 0, mGlideFrom = 0;  // Hz
  int mPitchVersion = 0;
  bool mGlides = false;
  double mGlideMs = 0;

  uint32_t mPhase = 0;
  FilterState mFilters[2];
  float mDC[2][2] = {};
  VoiceEnd mEnd;
};
