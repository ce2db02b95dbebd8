/*
 * Sends the synth's blocks through the pedals and follows how long each one's echoes ring on, so
 * that blocks that have died away cost no more work. ProcessModulator treats a modulator's sound
 * in place and marks the block; Render mixes the other blocks into the slice and ends the rings of
 * modulators that weren't marked since the last slice, so it has to come after them. Both ask
 * Follow, which judges by the peak that the pedals gave the time before. Missing echo memory takes
 * its own road: rendering notes it, MakeRoom allocates it and TakeRoom hands it over.
 */
#include "instrument/core/audio/effects_part.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "instrument/effects/chain/fx_tails.h"
#include "instrument/effects/fx_room.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/row_math.h"

namespace {

// Compared with the sum of both sides' peaks: 6e-8 on each side makes 1.2e-7 and counts as sound.
constexpr double kSilence = 1e-7;

double Peak(const float* left, const float* right, int frames) {
  return Rows().Peak(left, frames) + Rows().Peak(right, frames);
}

}  // namespace

EffectsPart::EffectsPart(SynthEngine& synth, const MasterValues& master, const FXStages& stages)
    : chain(std::make_unique<FXChain>(FXChain::Setup{44100, SynthEngine::kMaxFrames, 1}, stages, FXValues())),
      mSynth(synth),
      mMaster(master) {
  for (auto& block : mSignals)
    for (auto& side : block) side.resize(SynthEngine::kMaxFrames);
}

void EffectsPart::SetParam(int param, double value) {
  mSends.Set(param, value);
  mValues.Set(param, value);
  if (param == GlobalParam::kMasterSwing) mInput.swing = value / 100;
}

void EffectsPart::Reset(double sampleRate) {
  FXChain::Setup setup = chain->GetSetup();
  setup.sampleRate = sampleRate;
  chain->Reset(setup, mValues);
  int modulators = 0;
  for (int b = 0; b < kFXBlocks; ++b) modulators |= mSynth.IsModulator(b) << b;
  chain->Warm(mSends, modulators);
  mRings.fill({});
  mModulatorRings.fill({});
}

// Chains are freed on this thread, so this one stays.
void EffectsPart::Warm(StateLock& lock, const FXSends& sends, int modulators) const {
  FXChain* playing = nullptr;
  FXChain::Slots made;
  {
    // Only the pointer and the list of slots are taken under the lock. Warming runs after its
    // release, so the renderer isn't kept waiting for it.
    const std::lock_guard exchange(lock);
    playing = chain.get();
    made = playing->Made();
  }
  playing->Warm(made, sends, modulators);
}

// The old chain goes back to the caller in `other`. Softly, the new chain takes over from it and
// the rings count on; otherwise they start anew, and no block counts as having sounded before.
void EffectsPart::Replace(std::unique_ptr<FXChain>& other, bool softly) {
  std::swap(chain, other);
  if (softly) return chain->Succeed(*other);
  mRings.fill({});
  mModulatorRings.fill({});
  mTakenBefore = mSoundedBefore = 0;
}

// While bypassed the loop doesn't start and the result is 0. Modulators are left out, as their
// sound goes through ProcessModulator. With blocks 0 and 2 asked for (binary 101) and block 2 a
// modulator, at most 001 comes back.
uint32_t EffectsPart::Takes(uint32_t blocks) const {
  uint32_t taken = 0;
  for (int b = 0; b < kFXBlocks && !bypassed; ++b) {
    if ((blocks >> b & 1) && !mSynth.IsModulator(b) && chain->Takes(mSends, b)) taken |= 1u << b;
  }
  return taken;
}

bool EffectsPart::Rings() const {
  const auto rings = [](const FXRingOut& ring) { return ring.Rings(); };
  return std::any_of(mRings.begin(), mRings.end(), rings) ||
         std::any_of(mModulatorRings.begin(), mModulatorRings.end(), rings);
}

// Whatever is turned meanwhile waits for the first block that sounds: it ends the rest.
bool EffectsPart::Rests() const {
  if (mSoundedBefore || Rings() || chain->IsEnding()) return false;
  for (int b = 0; b < kFXBlocks; ++b) {
    if (mSynth.Sounded(b)) return false;
  }
  return true;
}

FXSources EffectsPart::Sources(const MasterValues::Moment& moment) {
  FXSources sources;
  for (int m = 0; m < 8; ++m) sources.macros[m] = moment.Macro(m);
  const MasterValues::Sources& now = moment.sources;
  std::copy(now.performance.begin(), now.performance.end(), sources.performance);
  std::copy(now.outputs.begin(), now.outputs.end(), sources.outputs);
  for (int b = 0; b < kFXBlocks; ++b) {
    std::copy(now.lfos[b].begin(), now.lfos[b].end(), sources.lfos[b]);
    std::copy(now.arps[b].begin(), now.arps[b].end(), sources.arps[b]);
  }
  return sources;
}

void EffectsPart::Render(const Slice& slice, uint32_t heard) {
  // Emptied even if the slice rests, so that old marks can't keep a modulator's ring alive later.
  const uint32_t modulators = std::exchange(mModulatorsTaken, 0);
  if (Rests()) return;
  const double seconds = slice.frames / slice.sampleRate;
  int active = 0;
  uint32_t sounds = 0, rings = 0;
  for (int b = 0; b < kFXBlocks; ++b) {
    if (mRings[b].Rings()) rings |= 1u << b;
    // A block can count as sounded and still give next to nothing. Its peak decides, so that its
    // ring begins to run out.
    if (mSynth.Sounded(b) && Peak(mSynth.Output(b, 0), mSynth.Output(b, 1), slice.frames) > kSilence)
      sounds |= 1u << b;
  }
  const uint32_t taken = Takes(sounds | rings);
  for (int b = 0; b < kFXBlocks; ++b) {
    // Whose way into the pedals was closed has no echoes any more.
    if (!(taken >> b & 1)) mRings[b] = {};
    // Nobody has asked for this modulator since the last slice. Clearing its ring first means that
    // the chain is told once and not with every slice.
    if (!(modulators >> b & 1) && mModulatorRings[b].Rings()) {
      mModulatorRings[b] = {};
      chain->EndModulator(b);
    }
    FXInput::Block& block = mInput.blocks[b];
    // It sounded in the last slice but went past the pedals, so it enters them in the middle of
    // its sound. Sounded 11 and taken 01 in binary leave 10: block 1 joins.
    block.joins = (mSoundedBefore & ~mTakenBefore) >> b & 1;
    const bool isSilent = !(sounds >> b & 1), othersSound = isSilent && Shares(b, sounds & taken);
    // Follow needs the peak of the last slice in mRinging. It is set to 0 only afterwards, to
    // gather the highest peak of this slice's pieces.
    block.active = taken >> b & 1 &&
                   Follow(mRings[b], b, slice.transport.tempo, !isSilent, othersSound, mRinging[b], seconds);
    block.rings = isSilent;
    block.tailLevel = mRings[b].Level();
    mRinging[b] = 0;
    if (!block.active) continue;
    active |= 1 << b;
    for (int side = 0; side < 2; ++side)
      std::copy_n(mSynth.Output(b, side), slice.frames, mSignals[b][side].data());
    block.left = mSignals[b][0].data();
    block.right = mSignals[b][1].data();
    block.heard = heard >> b & 1;
  }
  mTakenBefore = taken;
  mSoundedBefore = sounds;
  // An ending chain is rendered even without an active block, or its end would be cut off. What
  // the next slice compares with has been stored before this return.
  if (!active && !chain->IsEnding()) return;

  mInput.tempo = slice.transport.tempo;
  mInput.transportRuns = slice.transport.running;
  const FXKnobs knobs{*chain, mSends, mValues, links};
  const bool isStill = !links.AnyMoves() && chain->IsStill(mSends, mInput);
  // When nothing moves, one piece is enough; otherwise the knobs can be turned between pieces. The
  // last piece takes the remainder: 100 frames in 3 pieces would give 33, 33 and 34.
  const int pieces = isStill ? 1 : FXPieces(slice.frames), length = slice.frames / pieces;
  for (int i = 0; i < pieces; ++i) {
    const int offset = i * length;
    if (i == 0 || links.AnyMoves()) knobs.Turn(Sources(mMaster.At(offset)), active, i == 0);
    const int frames = i < pieces - 1 ? length : slice.frames - offset;
    chain->Render(mSends, mInput, offset, frames, slice.left, slice.right);
    for (int b = 0; b < kFXBlocks; ++b) mRinging[b] = std::max(mRinging[b], chain->RingingPeak(b));
  }
  NoteMissing();
}

// Needs at most kPieceFrames frames, the size of the arrays below. Left and right keep the dry
// sound if the ring has run out or the chain renders nothing.
void EffectsPart::ProcessModulator(int block, const SongClock& transport, float* left, float* right,
                                   int frames) {
  mModulatorsTaken |= 1u << block;
  FXRingOut& ring = mModulatorRings[block];
  const bool sounds = Peak(left, right, frames) > kSilence;
  const double seconds = frames / chain->GetSetup().sampleRate;
  if (!Follow(ring, block, transport.tempo, sounds, false, mModulatorRinging[block], seconds))
    return chain->EndModulator(block);
  FXKnobs{*chain, mSends, mValues, links}.TurnForModulator(Sources(mMaster.Now()), block);

  float* const sides[] = {left, right};
  double in[2][kPieceFrames], out[2][kPieceFrames];
  for (int side = 0; side < 2; ++side) std::copy_n(sides[side], frames, in[side]);
  FXInput input;
  input.blocks[block].left = in[0];
  input.blocks[block].right = in[1];
  input.blocks[block].heard = mSynth.HeardShare(block) > 0;
  input.tempo = transport.tempo;
  input.transportRuns = transport.running;
  input.swing = mInput.swing;
  if (!chain->RenderModulator(mSends, input, block, frames, out[0], out[1])) return;
  for (int side = 0; side < 2; ++side)
    for (int i = 0; i < frames; ++i) sides[side][i] = static_cast<float>(out[side][i]);
  // Measured after the pedals' sound was written back: the next call judges by it whether the
  // echoes have died away.
  mModulatorRinging[block] = Peak(left, right, frames);
  NoteMissing();
}

struct EffectsPart::Room {
  int slot, unit;
  FXRoom lines;
};

void EffectsPart::NoteMissing() {
  const auto [slot, unit, frames] = chain->TakeMissing();
  // One atomic word keeps the three together for the other thread: slot 2, unit 1 and 96,000
  // frames become 0x20100017700. A newer request replaces one that nobody has taken.
  if (frames) mMissing = uint64_t(slot) << 40 | uint64_t(unit) << 32 | uint64_t(frames);
}

std::shared_ptr<EffectsPart::Room> EffectsPart::MakeRoom() {
  const uint64_t missing = mMissing.exchange(0);
  if (!missing) return nullptr;
  return std::make_shared<Room>(Room{static_cast<int>(missing >> 40), static_cast<int>(missing >> 32 & 0xFF),
                                     FXRoom(static_cast<int>(missing & 0x7FFFFFFF))});
}

void EffectsPart::TakeRoom(Room& room) {
  // The chain may have been replaced since MakeRoom, so the unit is looked up again. Without one,
  // the room stays unused.
  if (FXBase* unit = chain->Unit(room.slot, room.unit)) unit->TakeRoom(room.lines);
}

// Whether a block goes into a pedal that one of the others goes into as well.
bool EffectsPart::Shares(int block, uint32_t others) const {
  for (const auto& stage : chain->Stages())
    for (const int slot : stage)
      for (int b = 0; mSends.shared[slot] && mSends.Takes(slot, block) && b < kFXBlocks; ++b)
        if ((others >> b & 1) && b != block && mSends.Takes(slot, b)) return true;
  return false;
}

// Whether a block sounds or still rings. `peak`: what its pedals gave last.
bool EffectsPart::Follow(FXRingOut& ring, int block, double tempo, bool sounds, bool othersSound, double peak,
                         double seconds) const {
  // Sound starts the ring afresh, and silence lets it run out. Once it has ended, further silence
  // leaves it alone and needs no tail worked out.
  if (sounds) {
    ring.Sound();
  } else if (ring.Rings()) {
    const FXTail tail = GetFXTail(chain->Stages(), mSends, mValues, links, block, tempo);
    ring.Silence(peak, seconds, tail, othersSound);
  }
  return ring.Rings();
}
