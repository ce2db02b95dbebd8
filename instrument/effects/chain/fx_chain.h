#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "instrument/effects/chain/fx_sends.h"
#include "instrument/effects/chain/fx_stages.h"
#include "instrument/effects/chain/fx_values.h"
#include "instrument/effects/units/glide.h"
#include "instrument/effects/units/run_out.h"
#include "instrument/effects/units/wait.h"
#include "support/zeroed_memory.h"

// One pedal: an effect that all blocks share, and one for each block alone.
struct FXPedal {
  static constexpr int kShared = kFXBlocks;
  static constexpr int kUnits = kFXBlocks + 1;

  std::unique_ptr<FXBase> units[kUnits];
  ZeroedMemory rows;   // what each unit gave last, left and right
  Wait waits[kUnits];  // for a late one beside it
  // What each unit hears of each block: 0 for nothing, another number for each way there. Where it changes,
  // the old sound leads over, or echoes and late sounds would leap later on.
  uint32_t ways[kUnits][kFXBlocks] = {};
  RunOut inputs[kUnits][2];
  void SetSampleRate(double sampleRate) {
    for (auto& sides : inputs)
      for (RunOut& side : sides) side.SetSampleRate(sampleRate);
  }
  // Units that played in the last piece, and in the one at hand, bit by bit. Others begin empty.
  int awake = 0, plays = 0;
  // Of each block, what isn't sent into this pedal or those beside it. It belongs to the first one of a
  // stage.
  struct Past {
    Glide part{1};
    Wait wait;
  };
  std::array<Past, kFXBlocks> pasts;
};

// What the blocks bring to a slice of sound, and the time in which it happens.
struct FXInput {
  struct Block {
    const double* left = nullptr;  // from the slice's first frame on
    const double* right = nullptr;
    bool active = false;   // a carrier that sounds or still rings
    bool heard = true;     // not silenced by another block's solo; of a modulator: also by itself
    bool joins = false;    // it has sounded for a while, but not through the chain
    bool rings = false;    // nothing comes in any more
    double tailLevel = 1;  // 1 while it sounds, then falling
  };
  Block blocks[kFXBlocks];
  double tempo = 120;  // beats per minute
  bool transportRuns = false;
  double swing = 0;  // 0 to 1
};

// The pedals of the instrument at work. Blocks go in, the sound of the whole chain comes out. A modulator's
// signal takes the same way, alone and through its own units, before it reaches the blocks that it feeds.
//
// The audio thread renders; it never makes or frees anything. An edit is prepared aside and installed between
// two slices; afterwards it holds what the chain no longer needs. To begin anew, make another chain and swap
// the two.
class FXChain {
 public:
  struct Setup {
    double sampleRate = 44100;
    int blockSize = 1024;  // the most frames that a call may ask for
    int filterOversampling = 1;
    std::unique_ptr<FXBase> (*make)(int kind) = nullptr;  // for tests: other units than the registry's
  };
  using Slots = std::bitset<kFXSlots>;
  struct Edit {
    Setup setup;
    FXStages stages;
    std::vector<std::pair<int, FXPedal>> pedals;  // by slot
  };

  FXChain(const Setup& setup, const FXStages& stages, const FXValues& values);

  const Setup& GetSetup() const { return mSetup; }
  const FXStages& Stages() const { return mStages; }
  // Whether the block is heard through the chain instead of directly. One that is heard only through others
  // goes past all volume pedals.
  bool Takes(const FXSends& sends, int block, bool heard = true) const;
  // Null for unknown slots and pedals that were never in the chain. Unit FXPedal::kShared is that of all
  // blocks.
  FXBase* Unit(int slot, int unit) const;

  // [any thread] Makes the pedals that the stages need, but for those that the chain had before: these bring
  // their echoes when they come back.
  static Edit Prepare(const Setup& setup, const FXStages& stages, const FXValues& values, const Slots& had);
  void Install(Edit& edit);
  // Silences all effects; they begin with these values. Allocates only for a new rate or block size.
  void Reset(const Setup& setup, const FXValues& values);
  void SetFilterOversampling(int factor);
  // Has the memory of the effects that these sends use, or can turn up, at hand, so that the first sound
  // costs no more than the others. `modulators` has a bit for each block that feeds others.
  void Warm(const FXSends& sends, int modulators) { Warm(Made(), sends, modulators); }
  // The same beside the audio thread, for the pedals that were made when it was asked last. Each effect has
  // its turn once. [UI thread]
  void Warm(const Slots& made, const FXSends& sends, int modulators);
  Slots Made() const;

  // Leads over from the end of another chain's sound, in whose place this one comes.
  void Succeed(const FXChain& other);
  // Whether there is still something to render, even without an active block.
  bool IsEnding() const { return mBlocksBefore || mOver[0].IsActive() || mOver[1].IsActive(); }

  // [audio thread] Whether the next slice can be rendered in one piece: nothing is on its way that goes a
  // step with each of them.
  bool IsStill(const FXSends& sends, const FXInput& input) const;

  // [audio thread] What the pedals of a block that rings gave in the last piece, at its loudest.
  double RingingPeak(int block) const { return mRinging[block]; }
  // The pedals of a block that feeds others have ended.
  void EndModulator(int block);
  // A unit that needs more memory for what is set; no frames: none. Make it aside and hand it over.
  struct Missing {
    int slot = 0, unit = 0, frames = 0;
  };
  Missing TakeMissing() { return std::exchange(mMissing, {}); }

  // [audio thread] Adds frames `offset` to `offset + frames` of the slice to the outputs; the right one may
  // be null. More frames than prepared are refused, and the outputs stay as they are.
  bool Render(const FXSends& sends, const FXInput& input, int offset, int frames, double* left,
              double* right);
  // The same for one block that feeds others, with units of its own whatever the sends say. Replaces the
  // outputs.
  bool RenderModulator(const FXSends& sends, const FXInput& input, int block, int frames, double* left,
                       double* right);

 private:
  // The pedals that a block's sound consists of, behind the last stage that took it, and whether a part of it
  // has gone past them.
  struct Trace {
    int count = 0;
    uint8_t slots[kFXSlots];
    bool hasPast = false;
  };
  // A level that moves within a slice.
  struct Ramp {
    double from = 0, to = 0;
    void To(double target, bool atOnce) {
      from = atOnce ? target : to;
      to = target;
    }
    bool Moves() const { return from != to; }
  };
  struct Pass {
    const FXSends& sends;
    const FXInput& input;
    int offset, frames;
    int blocks;           // bit by bit
    bool alone;           // every block through its own units
    bool isLate = false;  // a pedal of the stage at hand: the others wait for it
    bool Shares(int slot) const { return sends.shared[slot] && !alone; }
    bool Takes(int slot, int block) const {
      return sends.Takes(slot, block) && (!alone || input.blocks[block].heard || !IsVolumeSlot(slot));
    }
  };

  void ResetUnits();
  double* Row(int slot, int unit, int side) const;
  void Walk(Pass pass, Trace* traces);
  bool IsLate(const Pass& pass, const std::vector<int>& stage) const;
  void Play(const Pass& pass, int slot, int unit, int blocks, const Trace* traces);
  void LeadOver(const Pass& pass, int slot, int unit, int blocks, const Trace* traces, bool joins);
  void Gather(const Pass& pass, int block, const Trace& trace, Glide& part, double value,
              double* const* sums);
  void PassBy(const Pass& pass, const std::vector<int>& stage, int block, const Trace& before, Trace& now);
  void Share(const Pass& pass, int slot, int blocks);
  uint64_t Shape(const FXSends& sends, const FXInput& input) const;
  void SmoothJumps(const Pass& pass, double* const* mix);
  void LetRest(int units);

  Setup mSetup;
  FXStages mStages;
  std::array<FXPedal, kFXSlots> mPedals;
  Slots mLeft;  // that were taken out since the last piece: after the next one they begin empty too

  Glide mSends[kFXSlots][kFXBlocks];  // how much of a block goes into a pedal
  // Of a shared effect's sound: how much belongs to each block, and how loud it is.
  Ramp mShares[kFXSlots][kFXBlocks], mSharedLevels[kFXSlots];
  Ramp mLevels[kFXBlocks];
  double mWeights[kFXBlocks] = {};
  int mBlocksBefore = 0, mModulatorsBefore = 0;

  std::vector<double> mMix[2];
  std::vector<double> mGains;               // of a send that moves
  std::vector<double> mPast[kFXBlocks][2];  // what went past the pedals
  uint64_t mShape = 0;                      // of the routes: when it changes, the sound may jump
  RunOut mOver[2];
  double mRinging[kFXBlocks] = {};
  Missing mMissing;
  std::array<int, kFXSlots> mWarm{};  // units of each pedal, bit by bit [UI thread]
};
