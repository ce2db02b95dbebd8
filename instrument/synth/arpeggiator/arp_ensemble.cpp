/*
 * Runs the arpeggiators of eight blocks so that followers go by their leader and a block that
 * steps another runs first where possible. Follow resolves the leaders and marks changes in
 * mJoins, which Run uses up at the next start of a piece. Run then chooses an order among the
 * blocks, and Trigger mixes the signals linked to a leader into one row for the block at hand.
 * What blocks play comes too late for that, so Listen keeps it in mHeard, where Trigger finds it
 * one piece later.
 */
#include "instrument/synth/arpeggiator/arp_ensemble.h"

#include <algorithm>
#include <bit>

void ArpEnsemble::Follow(const ArpFollowing& following) {
  for (int b = 0; b < kNumSynthBlocks; ++b) {
    const int leader = ArpLeaderOf(following, b);
    // mLeaders starts with each block leading itself, so blocks that follow nobody aren't touched
    // at first. One that stops following gets itself as its leader here.
    if (std::exchange(mLeaders[b], leader) == leader) continue;
    mBlocks[b]->SetArpLeader(*mBlocks[leader]);
    mJoins |= 1u << b;
  }
}

void ArpEnsemble::Update() {
  for (int b = 0; b < kNumSynthBlocks; ++b) {
    if (mLeaders[b] != b) mBlocks[b]->UpdateArp();
    mBlocks[b]->state.pattern = mBlocks[b]->arp.settings.on ? mLeaders[b] : -1;
  }
}

void ArpEnsemble::Pair(const BlockRoutings& routings) {
  const auto playsChords = [&](int b) {
    const ArpSettings& arp = mBlocks[b]->arp.settings;
    return routings[b].on && arp.on && arp.type == ArpSettings::kPoly;
  };
  for (int b = 0; b < kNumSynthBlocks; ++b) {
    // Only the other seven blocks count as fed. One that feeds none is paired at once; one that
    // feeds some needs at least one of them to play chords.
    const uint32_t fed = IsBlockModulator(routings[b], b) ? routings[b].sendTo & 0xFF & ~(1u << b) : 0;
    bool paired = fed == 0;
    for (int k = 0; k < kNumSynthBlocks && !paired; ++k) paired |= (fed >> k & 1) && playsChords(k);
    mBlocks[b]->arp.ownLanes = paired;
  }
}

uint32_t ArpEnsemble::SteppedBy(int block) const {
  uint32_t blocks = 0;
  for (const StepTriggerLink& link : triggers[mLeaders[block]]) {
    if (link.source >= ModSource::kArp) blocks |= 1u << link.block;
  }
  // A block that steps itself must not wait for itself, so its own bit goes.
  return blocks & ~(1u << block);
}

void ArpEnsemble::Run(const SongClock& transport, int64_t position, int frames,
                      const BlockCore::Levels& levels) {
  // Followers take over before any arpeggiator has run in this piece, so they don't get a leader's
  // state from its end.
  for (int b = 0; b < kNumSynthBlocks && position % kPieceFrames == 0; ++b) {
    if (mLeaders[b] != b) mBlocks[b]->arp.Follow(mBlocks[mLeaders[b]]->arp, mJoins >> b & 1);
    mJoins &= ~(1u << b);
  }
  uint32_t waiting = 0;
  for (int b = 0; b < kNumSynthBlocks; ++b) {
    if (mBlocks[b]->arp.Rests())
      mBlocks[b]->Arpeggiate(transport, frames, nullptr, levels);  // steps nobody, whenever it runs
    else
      waiting |= 1u << b;
  }
  // Takes the lowest block that no waiting one steps. In a circle there is none, and `next` stays
  // the lowest waiting block: if 0 and 1 step each other, 0 runs first and reads the lane that 1
  // wrote before. So each round removes one block and the loop ends.
  while (waiting) {
    int next = std::countr_zero(waiting);
    for (uint32_t others = waiting; others; others &= others - 1) {
      const int b = std::countr_zero(others);
      if (SteppedBy(b) & waiting) continue;
      next = b;
      break;
    }
    waiting &= ~(1u << next);
    const float* trigger = Trigger(next, transport, position, frames, levels);
    mBlocks[next]->Arpeggiate(transport, frames, trigger, levels);
  }
}

// 0 to 1, resting in the middle; null when the clock makes the steps.
const float* ArpEnsemble::Trigger(int block, const SongClock& transport, int64_t position, int frames,
                                  const BlockCore::Levels& levels) {
  const auto& links = triggers[mLeaders[block]];
  if (links.empty()) return nullptr;
  // Links and source values are the leader's, so a follower is stepped by the same signals.
  const ModSources now = mBlocks[mLeaders[block]]->SourcesNow(levels);
  Row& sum = mTriggers[block];
  Rows().Fill(sum, 0, frames);
  for (const StepTriggerLink& link : links) {
    const int source = link.source;
    BlockCore& from = *mBlocks[link.block];
    const float value = now[source].value;
    if (source < ModSource::kLfo) {
      Rows().AddConstant(sum, link.amount * std::clamp(value, -1.f, 1.f), frames);
    } else if (source < ModSource::kPitchBend) {
      const ModValue& lfo = from.RunLfoAhead(source - ModSource::kLfo, transport, frames, levels);
      if (lfo.row) {
        Rows().AddScaled(sum, lfo.row, link.amount, frames);
      } else {
        Rows().AddConstant(sum, link.amount * lfo.value, frames);
      }
    } else if (source == ModSource::kPitchBend || source == ModSource::kFlipFlop) {
      Rows().AddConstant(sum, link.amount * value, frames);
    } else if (source < ModSource::kBlockOutput) {
      Rows().AddConstant(sum, link.amount * (2 * value - 1), frames);
    } else if (source < ModSource::kArp) {
      // Blocks play after their arpeggiators, so they are heard a little later.
      const auto& heard = mHeard[source - ModSource::kBlockOutput];
      // kMemory is two pieces, so adding one piece modulo kMemory is the same as going back one:
      // this reads the piece before, not the half that Listen fills next.
      for (int i = 0; i < frames; ++i)
        sum[i] += 2 * link.amount * heard[(position + i + kPieceFrames) % kMemory];
    } else if (from.arp.settings.on) {
      // Lanes go from 0 to 1 and are spread around the middle: with an amount of 1, a lane at 0.75
      // adds 1.5 - 1 = 0.5, which ends as 0.75 below.
      Rows().AddScaled(sum, from.arp.LaneRow(source - ModSource::kArp), 2 * link.amount, frames);
      Rows().AddConstant(sum, -link.amount, frames);
    }
  }
  // The sum rests at 0 and becomes 0.5, between the two thresholds of RunTrigger, so links without
  // a signal cause no edge.
  Rows().Scale(sum, 0.5f, frames);
  Rows().AddConstant(sum, 0.5f, frames);
  Rows().Clamp(sum, 0, 1, frames);
  return sum;
}

void ArpEnsemble::Listen(int block, int64_t position, const float* left, const float* right, int frames) {
  float* const heard = &mHeard[block][position % kMemory];  // pieces end where it does
  if (!left) {
    // After kMemory silent frames in a row all of the memory is zero, and there is nothing left to
    // clear.
    if (mQuiet[block] >= kMemory) return;
    mQuiet[block] += frames;
    std::fill_n(heard, frames, 0.f);
    return;
  }
  mQuiet[block] = 0;
  Row mono;
  Rows().Copy(mono, left, frames);
  Rows().Add(mono, right, frames);
  Rows().Scale(mono, 0.5f, frames);
  std::copy_n(mono.v, frames, heard);
}
