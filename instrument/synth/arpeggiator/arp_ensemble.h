#pragma once

#include <array>
#include <cstdint>

#include "instrument/synth/arpeggiator/arp_links.h"
#include "instrument/synth/block_core.h"
#include "instrument/synth/block_schedule.h"

// The eight arpeggiators together: who follows whom, and what steps them. [audio thread]
class ArpEnsemble {
 public:
  explicit ArpEnsemble(const std::array<BlockCore*, kNumSynthBlocks>& blocks) : mBlocks(blocks) {}

  void Follow(const ArpFollowing& following);
  StepTriggerLinks triggers;  // to be swapped

  // Brings what a leader's knobs say to those that follow it. Comes before the notes of a buffer.
  void Update();
  // Decides about the lanes of their chords.
  void Pair(const BlockRoutings& routings);
  // One piece. Each arpeggiator runs after those that step it, as far as they aren't a circle.
  void Run(const SongClock& transport, int64_t position, int frames, const BlockCore::Levels& levels);
  // What a block has played in that piece.
  // Null is silence.
  void Listen(int block, int64_t position, const float* left, const float* right, int frames);

 private:
  static constexpr int kMemory = 2 * kPieceFrames;

  uint32_t SteppedBy(int block) const;
  const float* Trigger(int block, const SongClock& transport, int64_t position, int frames,
                       const BlockCore::Levels& levels);

  const std::array<BlockCore*, kNumSynthBlocks> mBlocks;
  std::array<int, kNumSynthBlocks> mLeaders{0, 1, 2, 3, 4, 5, 6, 7};
  uint32_t mJoins = 0;  // blocks that have a new leader, bit by bit
  std::array<Row, kNumSynthBlocks> mTriggers;
  std::array<std::array<float, kMemory>, kNumSynthBlocks> mHeard{};
  std::array<int, kNumSynthBlocks> mQuiet{};  // frames of silence in a row, up to all that is remembered
};
