#pragma once

#include <cstdint>
#include <vector>

#include "instrument/effects/chain/fx_chain.h"

// What may turn the pedals' knobs, as it stands at one moment.
struct FXSources {
  double macros[8] = {};           // -1 to 1, with everything that moves them
  double performance[7] = {};      // pitch bend, mod wheel, velocity, aftertouch, key, flip flop, breath
  double outputs[kFXBlocks] = {};  // levels of the blocks
  double lfos[kFXBlocks][4] = {};  // of each block
  double arps[kFXBlocks][4] = {};  // what each arpeggiator's steps offer
};

struct FXLink {
  enum Source : uint8_t { kMacro, kPerformance, kOutput, kLfo, kArp };
  int param = 0;  // its number in the instrument's list
  Source source = kMacro;
  int index = 0;      // of the macro, performance source, block, LFO or arpeggiator lane
  int block = 0;      // that an LFO or arpeggiator belongs to
  double amount = 0;  // -1 to 1 of the parameter's range
};

// The links that reach the pedals. Made aside, then swapped in.
class FXLinks {
 public:
  FXLinks() = default;
  explicit FXLinks(const std::vector<FXLink>& links);  // those that lead nowhere are left out

  bool Any(int slot, int param) const { return mFirst[slot][param] != mEnd[slot][param]; }
  // Whether a link comes from something that moves within a slice.
  bool Moves(int slot, int param) const { return mMoves[slot][param]; }
  bool AnyMoves() const { return mAnyMoves; }
  // What all links together add, as a part of the parameter's range.
  double Sum(int slot, int param, const FXSources& sources) const;
  // The most that they can add or take away, likewise.
  double Reach(int slot, int param) const;

 private:
  std::vector<FXLink> mLinks;  // by parameter
  uint16_t mFirst[kFXSlots][FXBase::kMaxParams] = {}, mEnd[kFXSlots][FXBase::kMaxParams] = {};
  bool mMoves[kFXSlots][FXBase::kMaxParams] = {};
  bool mAnyMoves = false;
};

// [audio thread] Tells the units their values before they render.
struct FXKnobs {
  const FXChain& chain;
  const FXSends& sends;
  const FXValues& values;
  const FXLinks& links;

  // The units of the blocks in `blocks` (bit by bit), and those they share. The first piece of a slice brings
  // all values, later ones only what moved.
  void Turn(const FXSources& sources, int blocks, bool firstPiece) const;
  // The own units of a block that feeds others.
  void TurnForModulator(const FXSources& sources, int block) const;

 private:
  void Send(int slot, const FXSources& sources, FXBase* const* units, int count, bool all) const;
};

// Knobs that move are heard in steps: a slice is rendered in this many pieces of equal length, the last one
// taking the rest.
constexpr int FXPieces(int frames) {
  return frames < 32 ? 1 : frames < 256 ? frames / 32 : 8;
}
