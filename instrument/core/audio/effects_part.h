#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <vector>

#include "instrument/core/audio/parts.h"
#include "instrument/effects/chain/fx_chain.h"
#include "instrument/effects/chain/fx_modulation.h"
#include "instrument/effects/chain/fx_ring_out.h"
#include "instrument/links/master_values.h"
#include "instrument/synth/synth_engine.h"
#include "support/state_lock.h"

// The pedals in the road of the sound: what the blocks send them, what turns their knobs, and how long they
// ring on. [with the state lock held]
class EffectsPart final : public IEffectsPart, public IModulatorEffects {
 public:
  EffectsPart(SynthEngine& synth, const MasterValues& master, const FXStages& stages);

  void SetParam(int param, double value) override;
  void SetFilterOversampling(int factor) override { chain->SetFilterOversampling(factor); }
  void Reset(double sampleRate) override;
  uint32_t Takes(uint32_t blocks) const override;
  void Render(const Slice& slice, uint32_t heard) override;
  bool Rings() const override;

  bool TakesModulator(int block) const override {
    return !bypassed && chain->Takes(mSends, block, mSynth.HeardShare(block) > 0);
  }
  void ProcessModulator(int block, const SongClock& transport, float* left, float* right,
                        int frames) override;

  // Long echoes need memory, which the audio thread can't make. Ask now and then from another thread, and
  // hand over what comes while the audio thread can't run. Null: nothing is missing.
  struct Room;
  std::shared_ptr<Room> MakeRoom();
  void TakeRoom(Room& room);

  // Has the memory at hand of all effects that these sends use: a knob that is about to let a block into one
  // of its own doesn't make the audio thread wait. [UI thread, without the lock]
  void Warm(StateLock& lock, const FXSends& sends, int modulators) const;

  // Takes a finished chain and gives the old one.
  void Replace(std::unique_ptr<FXChain>& other, bool softly);

  std::unique_ptr<FXChain> chain;
  FXLinks links;  // to be swapped
  bool bypassed = false;
  void SetShared(int slot, bool shared) { mSends.shared[slot] = shared; }

 private:
  static FXSources Sources(const MasterValues::Moment& moment);
  bool Follow(FXRingOut& ring, int block, double tempo, bool sounds, bool othersSound, double peak,
              double seconds) const;
  bool Shares(int block, uint32_t others) const;

  bool Rests() const;
  void NoteMissing();

  SynthEngine& mSynth;
  const MasterValues& mMaster;
  FXSends mSends;
  FXValues mValues;
  FXInput mInput;
  std::array<FXRingOut, kFXBlocks> mRings, mModulatorRings;
  std::array<double, kFXBlocks> mRinging{}, mModulatorRinging{};  // what the pedals of silent blocks gave
  std::atomic<uint64_t> mMissing{0};                              // slot, unit and frames, or 0
  uint32_t mTakenBefore = 0, mSoundedBefore = 0;
  uint32_t mModulatorsTaken = 0;  // since the last slice
  std::vector<double> mSignals[kFXBlocks][2];
};
