/*
 * Takes the blocks' sound through stages of pedals and adds what comes out to the outputs. Render
 * and RenderModulator describe a piece in a Pass, and Walk goes through the stages with it: Play
 * sums a block's sound so far into a unit's rows and runs the unit on them, PassBy keeps what
 * wasn't sent, and a Trace tells the next stage which rows to read. Ramps, glides and the bit
 * masks of the last piece carry over, so each piece must be rendered in order. Pedals are built
 * aside in Prepare and swapped in by Install between pieces.
 */
#include "instrument/effects/chain/fx_chain.h"

#include <algorithm>
#include <cmath>

#include "instrument/effects/fx_room.h"
#include "instrument/effects/units/double_lanes.h"
#include "instrument/effects/units/volume.h"

namespace {

constexpr bool Has(int blocks, int block) {
  return blocks >> block & 1;
}

// Adds a signal whose level goes from one value to another.
void AddRamped(double* sum, const double* signal, int frames, double from, double to) {
  // A level that stands still is the common case and goes two frames at a time; the second loop
  // takes the last frame of an odd count.
  if (from == to) {
    int i = 0;
    for (; i + 2 <= frames; i += 2) StorePair(sum + i, LoadPair(sum + i) + to * LoadPair(signal + i));
    for (; i < frames; ++i) sum[i] += to * signal[i];
    return;
  }
  // Frame i is already i + 1 steps on, so the last frame reaches `to` and the next piece can go on
  // from there without repeating a value. From 0 to 1 in 4 frames gives 0.25, 0.5, 0.75, 1.
  const double step = (to - from) / frames;
  for (int i = 0; i < frames; ++i) sum[i] += (from + step * (i + 1)) * signal[i];
}

// The same behind a gain that has a value for each frame.
void AddMoving(double* sum, const double* signal, const double* gains, int frames, double from, double to) {
  const double step = (to - from) / frames;
  for (int i = 0; i < frames; ++i) sum[i] += (from + step * (i + 1)) * gains[i] * signal[i];
}

double Peak(const double* row, int frames) {
  double peak = 0;
  for (int i = 0; i < frames; ++i) peak = std::max(peak, std::abs(row[i]));
  return peak;
}

// A new unit sounds with the values it is given from its first frame on.
std::unique_ptr<FXBase> MakeUnit(int slot, const FXChain::Setup& setup, const FXValues& values) {
  const int kind = FXSlotKind(slot);
  // A negative kind stands for a volume pedal, which isn't in the registry's table; for the others
  // a maker in the setup goes before the registry.
  std::unique_ptr<FXBase> unit = kind < 0     ? std::make_unique<FXVolume>()
                                 : setup.make ? setup.make(kind)
                                              : FXRegistry()[kind].make();
  unit->SetFilterOversampling(setup.filterOversampling);
  unit->Reset(setup.sampleRate);
  for (int i = 0; i < FXValues::ParamCount(slot); ++i) unit->SetParam(i, values.at[slot][i]);
  // Asked after the values are set, since the memory a unit needs depends on them. It is allocated
  // here so that the audio thread needn't do it.
  if (const int missing = unit->MissingFrames()) {
    FXRoom room(missing);
    unit->TakeRoom(room);
  }
  unit->Reset(setup.sampleRate);
  return unit;
}

ZeroedMemory MakeRows(int blockSize) {
  // Two sides for each unit. Starting with size_t keeps the whole product from being worked out in
  // int.
  return ZeroedMemory(size_t{2} * FXPedal::kUnits * blockSize);
}

void WarmUnit(const FXPedal& pedal, int unit, int blockSize) {
  // Both sides of one unit lie next to each other, as in FXChain::Row, so one stretch covers them.
  const size_t row = size_t{2} * static_cast<size_t>(blockSize);
  pedal.rows.Touch(unit * row, row);
  pedal.units[unit]->PrepareForRender();
}

}  // namespace

FXChain::FXChain(const Setup& setup, const FXStages& stages, const FXValues& values) : mSetup(setup) {
  for (auto& row : mMix) row.resize(setup.blockSize);
  for (auto& block : mPast)
    for (auto& side : block) side.resize(setup.blockSize);
  mGains.resize(setup.blockSize);
  for (RunOut& side : mOver) side.SetSampleRate(setup.sampleRate);
  // Nothing was there before, so Prepare makes every pedal. The setup is the chain's own, so
  // Install returns before it would reset anything.
  Edit edit = Prepare(setup, stages, values, {});
  Install(edit);
}

bool FXChain::Takes(const FXSends& sends, int block, bool heard) const {
  if (block < 0 || block >= kFXBlocks) return false;
  for (const auto& stage : mStages)
    for (const int slot : stage)
      if (sends.Takes(slot, block) && (heard || !IsVolumeSlot(slot))) return true;
  return false;
}

FXBase* FXChain::Unit(int slot, int unit) const {
  return IsFXSlot(slot) && unit >= 0 && unit < FXPedal::kUnits ? mPedals[slot].units[unit].get() : nullptr;
}

double* FXChain::Row(int slot, int unit, int side) const {
  // The order is unit 0 left, unit 0 right, unit 1 left and so on: with 1024 frames, the right
  // side of unit 2 begins at (2 * 2 + 1) * 1024 = 5120. The pedal must have its rows, as nothing
  // is checked here.
  return mPedals[slot].rows.Samples() + (2 * unit + side) * mSetup.blockSize;
}

// ---- editing

FXChain::Edit FXChain::Prepare(const Setup& setup, const FXStages& stages, const FXValues& values,
                               const Slots& had) {
  Edit edit{setup, CleanFXStages(stages), {}};
  for (const auto& stage : edit.stages)
    for (const int slot : stage) {
      if (had[slot]) continue;
      FXPedal pedal;
      for (auto& unit : pedal.units) unit = MakeUnit(slot, setup, values);
      pedal.rows = MakeRows(setup.blockSize);
      pedal.SetSampleRate(setup.sampleRate);
      WarmUnit(pedal, FXPedal::kShared, setup.blockSize);  // a send may be turned up at any moment
      edit.pedals.emplace_back(slot, std::move(pedal));
    }
  return edit;
}

void FXChain::Install(Edit& edit) {
  // From here on the edit holds the old stages, which are needed below to find what was taken out.
  // The caller frees them with the edit.
  std::swap(mStages, edit.stages);
  for (auto& [slot, pedal] : edit.pedals) {
    // A pedal that is there already keeps its units and their sound; the new one stays in the
    // edit.
    if (!mPedals[slot].rows) std::swap(mPedals[slot], pedal);
  }
  // First all old slots are marked, then those in the new stages are cleared. Going from slots 3
  // and 5 to 5 and 7 leaves only 3 marked. One that comes back before the next piece is cleared
  // too and plays on.
  for (const auto& stage : edit.stages)
    for (const int slot : stage) mLeft.set(slot);
  for (const auto& stage : mStages)
    for (const int slot : stage) mLeft.reset(slot);
  if (edit.setup.sampleRate == mSetup.sampleRate && edit.setup.blockSize == mSetup.blockSize) return;
  // Rarely, the device changed in between.
  mMix[0].clear();
  ResetUnits();
}

void FXChain::Reset(const Setup& setup, const FXValues& values) {
  mSetup = setup;
  // Rows may be made anew below, so Warm has to touch them again.
  mWarm.fill(0);
  for (int slot = 0; slot < kFXSlots; ++slot)
    for (auto& unit : mPedals[slot].units)
      for (int i = 0; unit && i < FXValues::ParamCount(slot); ++i) unit->SetParam(i, values.at[slot][i]);
  ResetUnits();
  mBlocksBefore = mModulatorsBefore = 0;
  for (RunOut& side : mOver) side.Clear();
}

void FXChain::ResetUnits() {
  // Must be read before the resize below, which would make it true in any case.
  const bool fits = static_cast<int>(mMix[0].size()) == mSetup.blockSize;  // and so do all other rows
  for (auto& row : mMix) row.resize(mSetup.blockSize);
  for (auto& block : mPast)
    for (auto& side : block) side.resize(mSetup.blockSize);
  mGains.resize(mSetup.blockSize);
  for (RunOut& side : mOver) side.SetSampleRate(mSetup.sampleRate);
  for (FXPedal& pedal : mPedals) {
    if (!pedal.rows) continue;
    if (!fits) pedal.rows = MakeRows(mSetup.blockSize);
    // Rows and units are made together in Prepare, so a pedal with rows has all its units.
    for (auto& unit : pedal.units) unit->Reset(mSetup.sampleRate);
    pedal.SetSampleRate(mSetup.sampleRate);
  }
  SetFilterOversampling(mSetup.filterOversampling);
}

void FXChain::Succeed(const FXChain& other) {
  std::copy_n(other.mOver, 2, mOver);
  // The blocks count as sounding already, while mShape is still 0 in a chain that hasn't rendered.
  // So SmoothJumps sees a change of routes in the first piece and leads over from the other
  // chain's end.
  mBlocksBefore = other.mBlocksBefore;
}

void FXChain::SetFilterOversampling(int factor) {
  mSetup.filterOversampling = factor;
  for (FXPedal& pedal : mPedals)
    for (auto& unit : pedal.units)
      if (unit) unit->SetFilterOversampling(factor);
}

FXChain::Slots FXChain::Made() const {
  Slots made;
  // Goes by the rows, which stay when a pedal leaves the stages. Prepare then leaves that pedal
  // out, and it comes back with what it has.
  for (int slot = 0; slot < kFXSlots; ++slot) made[slot] = bool{mPedals[slot].rows};
  return made;
}

void FXChain::Warm(const Slots& made, const FXSends& sends, int modulators) {
  for (int slot = 0; slot < kFXSlots; ++slot) {
    if (!made[slot]) continue;
    int units = sends.shared[slot] ? 1 << FXPedal::kShared : 0;
    for (int block = 0; block < kFXBlocks; ++block) {
      // Where a slot is shared, only blocks that feed others need units of their own, since
      // RenderModulator never uses the shared one.
      const bool alone = !sends.shared[slot] || Has(modulators, block);
      if (alone && sends.Takes(slot, block)) units |= 1 << block;
    }
    // Notes all units as warm and keeps only the new ones: with 0011 warm and 0110 asked for, 0111
    // is noted and 0100 is left to do.
    units &= ~std::exchange(mWarm[slot], mWarm[slot] | units);
    for (int unit = 0; unit < FXPedal::kUnits; ++unit)
      if (Has(units, unit)) WarmUnit(mPedals[slot], unit, mSetup.blockSize);
  }
}

// ---- rendering

bool FXChain::Render(const FXSends& sends, const FXInput& input, int offset, int frames, double* left,
                     double* right) {
  // Checked before any level or mask moves, so a refused piece leaves the chain as it was. The
  // rows hold no more than blockSize frames.
  if (frames <= 0 || frames > mSetup.blockSize || offset < 0 || !left) return false;
  int blocks = 0;
  for (int b = 0; b < kFXBlocks; ++b) {
    const FXInput::Block& block = input.blocks[b];
    if (!block.active || !block.left || !block.right) continue;
    blocks |= 1 << b;
    // What starts is there at once, what ends fades evenly.
    mLevels[b].To(block.tailLevel, block.tailLevel > mLevels[b].to);
    // Goes a fifth of the way in each piece, from 0 to 1 by 0.2, 0.36, 0.488 and on. It snaps to
    // the level at the end, since IsStill waits for the two to be equal.
    const double way = block.tailLevel - mWeights[b];
    mWeights[b] = std::abs(way) < 1e-6 ? block.tailLevel : mWeights[b] + 0.2 * way;
  }
  mModulatorsBefore &= ~blocks;
  const Pass pass{sends, input, offset, frames, blocks, false};
  Trace traces[kFXBlocks];
  Walk(pass, traces);

  // Cleared only after Walk, because PassBy uses the same rows as scratch space.
  double* mix[] = {mMix[0].data(), mMix[1].data()};
  for (double* row : mix) std::fill_n(row, frames, 0.0);
  for (int b = 0; b < kFXBlocks; ++b) {
    mRinging[b] = 0;
    if (!Has(blocks, b)) continue;
    // Measured before the test for `heard`, so that a silenced block's ringing is known too. What
    // went past the pedals isn't counted.
    for (int i = 0; input.blocks[b].rings && i < traces[b].count; ++i) {
      const int unit = pass.Shares(traces[b].slots[i]) ? FXPedal::kShared : b;
      for (int side = 0; side < 2; ++side)
        mRinging[b] = std::max(mRinging[b], Peak(Row(traces[b].slots[i], unit, side), frames));
    }
    if (!input.blocks[b].heard) continue;
    for (int i = 0; i < traces[b].count; ++i) {
      const int slot = traces[b].slots[i];
      const bool shares = pass.Shares(slot);
      // A shared row holds the sound of several blocks, and each adds only its share: with 0.25
      // and 0.75 the row comes out once, not twice. A block's own row needs no share.
      const Ramp level = shares ? mSharedLevels[slot] : mLevels[b],
                 share = shares ? mShares[slot][b] : Ramp{1, 1};
      for (int side = 0; side < 2; ++side)
        AddRamped(mix[side], Row(slot, shares ? FXPedal::kShared : b, side), frames, level.from * share.from,
                  level.to * share.to);
    }
    for (int side = 0; traces[b].hasPast && side < 2; ++side)
      AddRamped(mix[side], mPast[b][side].data(), frames, mLevels[b].from, mLevels[b].to);
  }
  // Works on the mix alone, before it is added to the outputs, which may hold other sound.
  SmoothJumps(pass, mix);
  // Blocks that feed others had their turn in RenderModulator, which has cleared their `plays`
  // bits. To include them here would put their units to rest while they sound.
  LetRest(~mModulatorsBefore);
  // LetRest goes through the present stages only, so pedals that were taken out are put to rest
  // here. When they come back, Play resets them.
  for (int slot = 0; mLeft.any() && slot < kFXSlots; ++slot)
    if (mLeft[slot]) mPedals[slot].awake = mPedals[slot].plays = 0;
  mLeft.reset();
  // Set last, since everything above compares this piece with the one before.
  mBlocksBefore = blocks;
  AddRamped(left + offset, mix[0], frames, 1, 1);
  if (right) AddRamped(right + offset, mix[1], frames, 1, 1);
  return true;
}

bool FXChain::RenderModulator(const FXSends& sends, const FXInput& input, int block, int frames, double* left,
                              double* right) {
  if (block < 0 || block >= kFXBlocks || frames <= 0 || frames > mSetup.blockSize) return false;
  if (!input.blocks[block].left || !input.blocks[block].right || !left || !right) return false;
  const Pass pass{sends, input, 0, frames, 1 << block, true};
  Trace traces[kFXBlocks];
  Walk(pass, traces);
  // Only after Walk, where Gather and Play read this mask to tell a block that begins from one
  // that goes on.
  mModulatorsBefore |= 1 << block;
  LetRest(1 << block);
  double* outputs[] = {left, right};
  for (int side = 0; side < 2; ++side) {
    std::fill_n(outputs[side], frames, 0.0);
    for (int i = 0; i < traces[block].count; ++i)
      AddRamped(outputs[side], Row(traces[block].slots[i], block, side), frames, 1, 1);
    if (traces[block].hasPast) AddRamped(outputs[side], mPast[block][side].data(), frames, 1, 1);
  }
  return true;
}

void FXChain::EndModulator(int block) {
  if (!Has(mModulatorsBefore, block)) return;
  mModulatorsBefore &= ~(1 << block);
  // The last piece has cleared the `plays` bits, so with nothing played since, the block's units
  // lose their `awake` bits and are reset at their next note.
  LetRest(1 << block);
}

// Those of the units that didn't play in this piece.
void FXChain::LetRest(int units) {
  for (const auto& stage : mStages)
    for (const int slot : stage) {
      FXPedal& pedal = mPedals[slot];
      // Units that weren't asked about keep their state. With awake 0111, plays 0010 and units
      // 0011, awake becomes 0110: unit 0 rests, unit 1 played, and unit 2 isn't touched.
      pedal.awake &= pedal.plays | ~units;
      pedal.plays &= ~units;
    }
}

void FXChain::Walk(Pass pass, Trace* traces) {
  for (const auto& stage : mStages) {
    // Kept apart from `traces`, so that all pedals of a stage hear the sound from before the stage
    // and not each other.
    Trace next[kFXBlocks];
    pass.isLate = stage.size() > 1 && IsLate(pass, stage);
    for (const int slot : stage) {
      if (!mPedals[slot].rows) continue;
      const bool shares = pass.Shares(slot);
      int blocks = 0;
      for (int b = 0; b < kFXBlocks; ++b) {
        // A shared effect hears only what shall be heard; others run on, ready for the end of the solo.
        if (!Has(pass.blocks, b)) continue;
        if (pass.Takes(slot, b) && (!shares || pass.input.blocks[b].heard))
          blocks |= 1 << b;
        else
          mSends[slot][b] = Glide();
      }
      if (!blocks) continue;
      // The shared unit runs once over the sum of all its blocks, so it has to come before the
      // loop that runs the units of single blocks.
      if (shares) Play(pass, slot, FXPedal::kShared, blocks, traces);
      for (int b = 0; b < kFXBlocks; ++b) {
        if (!Has(blocks, b)) continue;
        if (!shares) Play(pass, slot, b, 1 << b, traces);
        next[b].slots[next[b].count++] = static_cast<uint8_t>(slot);
      }
      // Later stages and the final mix read these shares, so they must be up to date before the
      // next stage begins.
      if (shares) Share(pass, slot, blocks);
    }
    // After all pedals of the stage have played: PassBy overwrites mPast, which they may still
    // read as input. A block that no pedal took keeps its trace and so skips the stage unchanged.
    for (int b = 0; b < kFXBlocks; ++b) {
      if (!Has(pass.blocks, b)) continue;
      PassBy(pass, stage, b, traces[b], next[b]);
      if (next[b].count) traces[b] = next[b];
    }
  }
}

// Whether or not the late one plays: others shall not change their place when a note begins or ends.
bool FXChain::IsLate(const Pass& pass, const std::vector<int>& stage) const {
  for (const int slot : stage) {
    for (int b = 0; mPedals[slot].rows && b < kFXBlocks; ++b) {
      // A modulator pass asks only about its own block; otherwise silent blocks count as well.
      if (!pass.sends.Takes(slot, b) || (pass.alone && !Has(pass.blocks, b))) continue;
      if (mPedals[slot].units[pass.Shares(slot) ? FXPedal::kShared : b]->IsLate()) return true;
    }
  }
  return false;
}

// Runs one unit over the sum of what these blocks send it.
void FXChain::Play(const Pass& pass, int slot, int unit, int blocks, const Trace* traces) {
  // The rows hold the unit's input first. Process works in place, so afterwards they hold the
  // output that later stages and the mix read.
  double *left = Row(slot, unit, 0), *right = Row(slot, unit, 1), *const rows[] = {left, right};
  std::fill_n(left, pass.frames, 0.0);
  std::fill_n(right, pass.frames, 0.0);
  for (int b = 0; b < kFXBlocks; ++b)
    if (Has(blocks, b)) Gather(pass, b, traces[b], mSends[slot][b], pass.sends.gain[slot][b], rows);

  FXPedal& pedal = mPedals[slot];
  FXBase& effect = *pedal.units[unit];
  const bool joins = blocks & (pass.alone ? mModulatorsBefore : mBlocksBefore);
  // Must come before the `awake` bit is set, by which it tells whether the unit begins, and before
  // Process, as it changes the input.
  LeadOver(pass, slot, unit, blocks, traces, joins);
  if (!Has(pedal.awake, unit)) {
    effect.Reset(mSetup.sampleRate);
    if (joins) effect.JoinSound();
    pedal.waits[unit].Clear(pass.isLate && !effect.IsLate() && !joins);
  }
  pedal.awake |= 1 << unit;
  pedal.plays |= 1 << unit;
  effect.SetTempo(pass.input.tempo, pass.input.transportRuns);
  effect.SetTransportSwing(pass.input.swing);
  effect.Process(left, right, pass.frames);
  pedal.waits[unit].To(pass.isLate && !effect.IsLate());
  pedal.waits[unit].Process(left, right, pass.frames);
  if (const int missing = effect.MissingFrames()) mMissing = {slot, unit, missing};
}

void FXChain::LeadOver(const Pass& pass, int slot, int unit, int blocks, const Trace* traces, bool joins) {
  FXPedal& pedal = mPedals[slot];
  bool jumps = false;
  for (int b = 0; b < kFXBlocks; ++b) {
    uint32_t way = Has(blocks, b);
    // Makes one number of the route. Straight from the block it is 1, after slot 3 alone it is
    // (kFXSlots + 3) * 2 + 1, and one more if that pedal is shared. The order of the slots counts
    // too.
    for (int i = 0; way && i < traces[b].count; ++i)
      way = (way * kFXSlots + traces[b].slots[i]) * 2 + 1 + pass.Shares(traces[b].slots[i]);
    const uint32_t before = std::exchange(pedal.ways[unit][b], way);
    // One that comes swells, and one that has ended or was turned down is silent already.
    const bool isMuted = !way && Has(pass.blocks, b) && pass.sends.Takes(slot, b);
    jumps |= before && before != way && (way || isMuted);
  }
  double* const rows[] = {Row(slot, unit, 0), Row(slot, unit, 1)};
  for (int side = 0; side < 2; ++side) {
    RunOut& input = pedal.inputs[unit][side];
    const bool begins = !Has(pedal.awake, unit);
    // What the unit heard before it rested belongs to an older sound and mustn't lead over into
    // this one.
    if (begins) input.Clear();
    if (begins ? joins : jumps) input.Jump();  // an empty unit hears a sound swell that is on already
    input.Lead(rows[side], pass.frames, true);
  }
}

// Adds a part of a block, which glides to this value. A block enters the chain at the first stage that takes
// it. Later stages take what the last one made of it.
void FXChain::Gather(const Pass& pass, int block, const Trace& trace, Glide& part, double value,
                     double* const* sums) {
  const FXInput::Block& input = pass.input.blocks[block];
  const bool begins = !Has(pass.alone ? mModulatorsBefore : mBlocksBefore, block);
  // Three cases: a block that comes in from outside the chain glides from a fresh Glide, a new
  // note has its send level at once, and one that sounded in the last piece glides on from where
  // it was.
  if (begins && input.joins) part = Glide();
  part.To(value);
  if (begins && !input.joins) part.Arrive();
  const bool moves = part.Moving();
  // Worked out once for both sides and all sources. Calling Next for each signal would run the
  // glide too fast and pull the sides apart.
  for (int i = 0; moves && i < pass.frames; ++i) mGains[i] = part.Next();
  const auto add = [&](double* sum, const double* signal, const Ramp& share) {
    if (moves)
      AddMoving(sum, signal, mGains.data(), pass.frames, share.from, share.to);
    else
      AddRamped(sum, signal, pass.frames, part.Value() * share.from, part.Value() * share.to);
  };
  // Only the blocks' own signals are counted from the start of the slice; all rows begin with the
  // piece.
  const double* sides[] = {input.left + pass.offset, input.right + pass.offset};
  for (int side = 0; side < 2; ++side) {
    double* sum = sums[side];
    if (trace.count == 0) add(sum, sides[side], {1, 1});
    for (int i = 0; i < trace.count; ++i) {
      const int source = trace.slots[i];
      const bool shares = pass.Shares(source);
      // Without the share, a block would carry the others' sound along into pedals that they
      // aren't sent to.
      add(sum, Row(source, shares ? FXPedal::kShared : block, side),
          shares ? mShares[source][block] : Ramp{1, 1});
    }
    if (trace.hasPast) add(sum, mPast[block][side].data(), {1, 1});
  }
}

// What isn't sent into any pedal of a stage goes past all of them. Volume pedals are faders: beside them
// nothing does.
void FXChain::PassBy(const Pass& pass, const std::vector<int>& stage, int block, const Trace& before,
                     Trace& now) {
  // Kept at the first pedal, so a stage must have at least one.
  FXPedal::Past& past = mPedals[stage.front()].pasts[block];
  if (!now.count) {
    past = {};
    return;
  }
  float sent = 0;
  // The largest send counts, not the sum: with 0.3 and 0.6, the part that goes past is 0.4. A
  // volume pedal counts as 1, so nothing new goes past it.
  for (int i = 0; i < now.count; ++i)
    sent = std::max(sent, IsVolumeSlot(now.slots[i]) ? 1 : pass.sends.gain[now.slots[i]][block]);
  // Even with everything sent, the past plays on until its glide has come down to 0, or it would
  // break off.
  now.hasPast = sent < 1 || past.part.Moving() || past.part.Value() > 0;
  if (!now.hasPast) return;
  // Summed aside, since mPast may itself be one of the sources that Gather reads.
  double* const sums[] = {mMix[0].data(), mMix[1].data()};
  for (double* sum : sums) std::fill_n(sum, pass.frames, 0.0);
  Gather(pass, block, before, past.part, 1 - sent, sums);
  // Asked here again because pass.isLate stays false for a stage of one pedal, and the sound
  // beside that pedal has to wait for it all the same.
  past.wait.To(IsLate(pass, stage));
  past.wait.Process(sums[0], sums[1], pass.frames);
  for (int side = 0; side < 2; ++side) std::copy_n(sums[side], pass.frames, mPast[block][side].data());
}

// The sound of a shared effect belongs to its blocks as they are sent there. One that fades gives its part to
// the others as it goes, so that they keep their level.
void FXChain::Share(const Pass& pass, int slot, int blocks) {
  const auto weight = [&](int b) {
    return mWeights[b] * (IsVolumeSlot(slot) ? 1 : pass.sends.gain[slot][b]);
  };
  double sum = 0, loudest = 0;
  for (int b = 0; b < kFXBlocks; ++b) {
    if (!Has(blocks, b)) continue;
    sum += weight(b);
    loudest = std::max(loudest, pass.input.blocks[b].tailLevel);
  }
  // Rises at once and falls evenly, like the blocks' own levels, and follows the loudest block so
  // that one that fades doesn't pull down the rest.
  mSharedLevels[slot].To(loudest, loudest > mSharedLevels[slot].to);
  const bool begins = !(blocks & mBlocksBefore);
  for (int b = 0; b < kFXBlocks; ++b) {
    if (!Has(blocks, b)) continue;
    Ramp& share = mShares[slot][b];
    if (!Has(mBlocksBefore, b)) share.to = 0;  // the others make room for it
    // Where one block of weight 1 is joined by one of 0.25, their shares go from 1 to 0.8 and from
    // 0 to 0.2, so the sum stays 1 all the way. With no weight at all they are 0 instead of a
    // division by zero.
    share.To(sum > 0 ? weight(b) / sum : 0, begins);
  }
}

bool FXChain::IsStill(const FXSends& sends, const FXInput& input) const {
  int blocks = 0;
  for (int b = 0; b < kFXBlocks; ++b) {
    if (!input.blocks[b].active) continue;
    blocks |= 1 << b;
    const double level = input.blocks[b].tailLevel;
    // The level must have arrived and also be the one asked for now, as a new target would start
    // another ramp.
    if (mLevels[b].Moves() || mLevels[b].to != level || mWeights[b] != level) return false;
  }
  if (blocks != mBlocksBefore || Shape(sends, input) != mShape) return false;
  for (const auto& stage : mStages)
    for (const int slot : stage) {
      if (sends.shared[slot] && mSharedLevels[slot].Moves()) return false;
      for (int b = 0; b < kFXBlocks; ++b) {
        if (!Has(blocks, b) || !sends.Takes(slot, b)) continue;
        // Walk resets the send of such a block in each piece, so it would never match the gain,
        // and the chain would never be still.
        if (sends.shared[slot] && !input.blocks[b].heard) continue;
        const Glide& send = mSends[slot][b];
        if (send.Moving() || send.Target() != sends.gain[slot][b]) return false;
        if (sends.shared[slot] && mShares[slot][b].Moves()) return false;
      }
    }
  return true;
}

// What the routes look like.
uint64_t FXChain::Shape(const FXSends& sends, const FXInput& input) const {
  uint64_t shape = 1469598103934665603u;
  const auto add = [&](int value) { shape = (shape ^ static_cast<uint64_t>(value)) * 1099511628211u; };
  for (const auto& stage : mStages) {
    // Marks where a stage begins, so that two pedals side by side differ from the same two in a
    // row. Gains count only by whether a slot takes the block, since their changes glide.
    add(-1);
    for (const int slot : stage) {
      add(slot);
      for (int b = 0; b < kFXBlocks; ++b) add(sends.Takes(slot, b));
      add(sends.shared[slot]);
    }
  }
  for (const FXInput::Block& block : input.blocks) add(block.heard);
  return shape;
}

// Where routes change while it sounds, the end of the old sound leads over to the new one. Within a slice
// they stay as they are.
void FXChain::SmoothJumps(const Pass& pass, double* const* mix) {
  const uint64_t shape = pass.offset == 0 ? Shape(pass.sends, pass.input) : mShape;
  for (int side = 0; side < 2; ++side) {
    // Only if something sounded in the last piece: either the routes have changed or the last
    // block is gone, and its end must not be cut off.
    if (mBlocksBefore && (shape != mShape || !pass.blocks)) mOver[side].Jump();
    // Runs in each piece, with or without blocks; IsEnding keeps the chain rendering until this
    // has run out.
    mOver[side].Lead(mix[side], pass.frames, true);
  }
  mShape = shape;
}
