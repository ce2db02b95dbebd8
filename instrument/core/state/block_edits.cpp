/*
 * Copies, resets and swaps blocks by changing a SoundRecord, without touching the running plug-in.
 * A table assigns each parameter of a block to a section, and Give moves chosen sections from one
 * block to another, with the waves, samples, links and other details that lie outside the
 * parameters. Most copies are one call of Give with their sections, and a reset gives the block
 * the sections of a fresh sound. Single LFOs, single waves and the swap of roles need finer steps
 * and do these themselves.
 */
#include "instrument/core/state/block_edits.h"

#include <algorithm>
#include <utility>

#include "framework/plugin/plugin.h"
#include "instrument/effects/slots.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/arpeggiator/arp_links.h"
#include "instrument/synth/waves/wave_generator.h"

using P = BlockParam;

// --- What belongs to a block

namespace {

enum Section : unsigned {
  kOscillator = 1 << 0,  // with its wave
  kSample = 1 << 1,      // what it plays, and how
  kFilter = 1 << 2,
  kLfos = 1 << 3,         // with their waves
  kArpeggiator = 1 << 4,  // its own, or the one that it follows
  kKeyMap = 1 << 5,
  kTuning = 1 << 6,
  kRole = 1 << 7,    // how it shapes others or is shaped by them
  kPedals = 1 << 8,  // what it sends there
  kLinks = 1 << 9,   // that move the block
  kOthers = 1 << 10,
  // The eleven bits together, 2047. A new section needs a bit of its own and a larger shift here,
  // or whole copies and resets leave it out.
  kWhole = (1 << 11) - 1
};

// A run of count parameters that begins at first, numbered within the block.
struct Row {
  Section section;
  int first, count;
};
constexpr Row kRows[] = {
    {kOscillator, P::kVolume, P::kLegato + 1},
    {kRole, P::kDFM, 2},
    {kOthers, P::kSidechainFM, 3},
    {kOscillator, P::kKeyTracking, 1},
    {kOthers, P::kSendTo, 2},
    {kRole, P::kBlend, 1},
    {kOthers, P::kVocLow, 9},
    {kFilter, P::kFilterType, 11},
    {kKeyMap, P::kMidiMap, 1},
    {kLfos, P::kLfoFirst, kLinkLfos* P::kLfoParams},
    {kArpeggiator, P::kArpOn, P::kFXOn - P::kArpOn},
    {kOthers, P::kFXOn, P::kNoteTuning - P::kFXOn},
    {kTuning, P::kNoteTuning, 12},
    {kLfos, P::kLfoStartPhase, 2 * kLinkLfos},
    {kOscillator, P::kSmartGlide, 3},
    {kRole, P::kAFM, 1},
    {kSample, P::kSampleLoop, P::kBlendGain - P::kSampleLoop},
    {kRole, P::kBlendGain, 4},
    {kArpeggiator, P::kArpRandom, 4},
    {kRole, P::kSpectralBlend, 1},
    {kSample, P::kSampleResample, 1},
    {kArpeggiator, P::kStepTrigger, 1},
};
// The rows have to join without gap or overlap from 0 to kEnd. When parameters are added and the
// rows no longer add up, the build stops here, so none is forgotten by copies and resets.
static_assert(
    [] {
      int next = 0;
      for (const Row& row : kRows) {
        if (row.first != next) return false;
        next += row.count;
      }
      return next == P::kEnd;
    }(),
    "each parameter belongs to one section");

// Their numbers in a sound, in the same order for each block.
std::vector<int> ParamsOf(int block, unsigned sections) {
  // The order depends on the table alone, so the lists of two blocks for the same sections match
  // entry by entry. For kKeyMap | kTuning there are 1 + 12 = 13 numbers, the key map first.
  std::vector<int> params;
  for (const Row& row : kRows) {
    for (int i = 0; i < row.count && sections & row.section; ++i)
      params.push_back(BlockParamIndex(block, row.first + i));
  }
  for (int slot = 0; slot < kFXSlots && sections & kPedals; ++slot)
    params.push_back(FXSendParamNumber(slot, block));
  return params;
}

// What its own LFO moves there is moved by the other block's LFO here.
template <int N>
void GiveOwnedLinks(const OwnedLinks<N>& from, int source, int block, OwnedLinks<N>& to, int target,
                    int other) {
  for (int i = 0; i < 4; ++i) {
    to.amounts[i][target] = from.amounts[i][source];
    // Copied from block 2 to block 5, a link owned by 2 becomes one owned by 5, while one owned by
    // block 3 still belongs to 3.
    to.slots[i][target] = from.slots[i][source] == block ? other : from.slots[i][source];
  }
}

// Most lie in the block's own table; those to its step trigger are among the global ones.
void GiveLinks(const LinkTables& from, int block, LinkTables& to, int other) {
  to.blocks[other] = from.blocks[block];
  // Global tables count from the first global parameter, hence the subtraction.
  const int source = BlockParamIndex(block, P::kStepTrigger) - kFirstGlobalParam;
  const int target = BlockParamIndex(other, P::kStepTrigger) - kFirstGlobalParam;
  for (int i = 0; i < kLinkMacros; ++i)
    to.global.mMacroGlobalRoutes[i][target] = from.global.mMacroGlobalRoutes[i][source];
  for (int i = 0; i < kLinkPerfSources; ++i)
    to.global.mPerfGlobalRoutes[i][target] = from.global.mPerfGlobalRoutes[i][source];
  GiveOwnedLinks(from.global.lfoToGlobal, source, block, to.global.lfoToGlobal, target, other);
  GiveOwnedLinks(from.global.arpToGlobal, source, block, to.global.arpToGlobal, target, other);
}

// From its LFOs or its arpeggiator to what belongs to no block.
template <int N>
void ClearLinksOf(int block, OwnedLinks<N>& links) {
  for (int i = 0; i < 4; ++i) {
    for (int target = 0; target < N; ++target) {
      // Only entries owned by this block are emptied. The amount goes with the owner, and -1
      // stands for no owner.
      if (links.slots[i][target] != block) continue;
      links.amounts[i][target] = 0;
      links.slots[i][target] = -1;
    }
  }
}

bool Leads(const SoundRecord& sound, int leader, int block) {
  ArpFollowing following;
  for (int b = 0; b < kNumBlocks; ++b) following[b] = sound.details.blocks[b].arpSource;
  return ArpLeaderOf(following, block) == leader;
}

// The one place that knows what a block consists of. `to` in `sound` takes these sections from `from` in
// `source`, which may be the same sound.
void Give(const SoundRecord& source, int from, SoundRecord& sound, int to, unsigned sections) {
  BlockDetails& own = sound.details.blocks[to];
  // When block 3 follows block 1 and its arpeggiator is copied to 1, a plain copy would set the
  // source of block 1 to 1, and it would follow itself. Block 1 keeps its parameters instead and
  // follows nobody.
  if (from != to && sections & kArpeggiator && Leads(source, to, from)) {
    own.arpSource = -1;  // the pattern that the other one plays is its own
    sections &= ~unsigned{kArpeggiator};
  }
  // Has to come after the arpeggiator may have been dropped above, or its parameters would be
  // copied all the same.
  const std::vector<int> theirParams = ParamsOf(from, sections), ownParams = ParamsOf(to, sections);
  for (size_t i = 0; i < ownParams.size(); ++i) sound.params[ownParams[i]] = source.params[theirParams[i]];

  const BlockDetails& theirs = source.details.blocks[from];
  // From here on comes what a section has besides parameters. A section that gains such data needs
  // a line here, since the table covers only numbers.
  if (sections & kOscillator) {
    own.waves[kOscillatorWave] = theirs.waves[kOscillatorWave];
    sound.details.videoSpeeds[to] = source.details.videoSpeeds[from];
  }
  if (sections & kSample) sound.samples[to] = source.samples[from];
  if (sections & kLfos) std::copy_n(theirs.waves.begin(), kLinkLfos, own.waves.begin());
  if (sections & kArpeggiator) own.arpSource = theirs.arpSource;
  if (sections & kKeyMap) own.noteHighlight = theirs.noteHighlight;
  if (sections & kLinks) GiveLinks(source.links, from, sound.links, to);
}

int WaveTypeParam(WavePlace place) {
  return BlockParamIndex(place.block,
                         place.wave == kOscillatorWave ? int{P::kWaveform} : P::Lfo(place.wave, P::kLfoWave));
}
WaveRecord& WaveAt(SoundRecord& sound, WavePlace place) {
  return sound.details.blocks[place.block].waves[place.wave];
}

}  // namespace

// --- Copies

void CopyOscillator(SoundRecord& sound, int from, int to) {
  // Role, pedals and links stay those of the target, so it keeps its place among the blocks.
  Give(sound, from, sound, to, kOscillator | kSample);
}
void CopyFilter(SoundRecord& sound, int from, int to) {
  Give(sound, from, sound, to, kFilter);
}
void CopyArpeggiator(SoundRecord& sound, int from, int to) {
  Give(sound, from, sound, to, kArpeggiator);
}
void CopyKeyMap(SoundRecord& sound, int from, int to) {
  Give(sound, from, sound, to, kKeyMap | kTuning);
}
void CopyMicrotuning(SoundRecord& sound, int from, int to) {
  Give(sound, from, sound, to, kTuning);
}
void CopyBlock(SoundRecord& sound, int from, int to) {
  // This takes over the kSendTo mask as it is, too. Whoever needs other routes has to write them
  // after this call.
  Give(sound, from, sound, to, kWhole);
}

// Give moves all LFOs of a block at once and keeps their numbers. Here the two may have different
// numbers, even within one block, so each parameter is translated from one LFO to the other. Links
// aren't copied.
void CopyLfo(SoundRecord& sound, WavePlace from, WavePlace to) {
  const auto copy = [&](int source, int target) {
    sound.params[BlockParamIndex(to.block, target)] = sound.params[BlockParamIndex(from.block, source)];
  };
  for (int i = 0; i < P::kLfoParams; ++i) {
    copy(P::Lfo(from.wave, P::LfoId(i)), P::Lfo(to.wave, P::LfoId(i)));
  }
  // Start phase and hold lie outside the run of kLfoParams, one for each LFO, and so need lines of
  // their own.
  copy(P::kLfoStartPhase + from.wave, P::kLfoStartPhase + to.wave);
  copy(P::kLfoHold + from.wave, P::kLfoHold + to.wave);
  WaveAt(sound, to) = WaveAt(sound, from);
}

void CopyWave(SoundRecord& sound, WavePlace from, WavePlace to) {
  const bool oscillators = from.wave == kOscillatorWave && to.wave == kOscillatorWave;
  // An LFO plays no samples.
  const double type = sound.params[WaveTypeParam(from)];
  // Unless both ends are oscillators, a type of kSampleWave or above is lowered to the one just
  // below it.
  sound.params[WaveTypeParam(to)] = oscillators ? type : std::min(type, kSampleWave - 1.0);
  WaveRecord& wave = WaveAt(sound, to) = WaveAt(sound, from);
  if (to.wave == kOscillatorWave) wave.noiseSeed = false;
  // The wave record alone doesn't bring what a sample wave plays, so the sample section follows
  // between oscillators.
  if (oscillators) Give(sound, from.block, sound, to.block, kSample);
}

void MirrorWave(SoundRecord& sound, WavePlace place) {
  // A reference into the sound, so that the steps up and down below change the parameter itself.
  double& type = sound.params[WaveTypeParam(place)];
  WaveRecord& wave = WaveAt(sound, place);
  switch (static_cast<Wave>(static_cast<int>(type))) {
    case Wave::kSawUp:
    case Wave::kExpRampUp:
      wave.mirrored = false;
      // Relies on each falling ramp standing right behind its rising one in Wave. The direction is
      // then told by the type alone, so the flag is cleared.
      ++type;
      return;
    case Wave::kSawDown:
    case Wave::kExpRampDown:
      wave.mirrored = false;
      --type;
      return;
    case Wave::kSample:
      wave.mirrored = false;
      return;
    case Wave::kCustom:
      // The points are turned, and after the break the flag is flipped as well.
      wave.points = CustomWaveform::Mirrored(wave.points);
      break;
    default:
      break;
  }
  wave.mirrored = !wave.mirrored;
}

// --- Others

void ResetBlock(SoundRecord& sound, int block, const iplug::Plugin& plugin) {
  // All parameters get their defaults, but only those of this block are taken over below. With the
  // same block on both sides, Give skips the question of who leads the arpeggiator.
  const auto fresh = std::make_unique<SoundRecord>();
  for (int i = 0; i < kNumParams; ++i) fresh->params[i] = plugin.GetParam(i)->GetDefault();
  Give(*fresh, block, sound, block, kWhole);
  GlobalLinks& links = sound.links.global;
  // Give has replaced the links that lead to the block. Those that start from it and lead to
  // global parameters or macros lie in tables shared by all blocks and are emptied one by one.
  ClearLinksOf(block, links.lfoToGlobal);
  ClearLinksOf(block, links.arpToGlobal);
  ClearLinksOf(block, links.lfoToMacro);
  ClearLinksOf(block, links.arpToMacro);
}

void SwapRoles(SoundRecord& sound, int modulator, int carrier) {
  const auto value = [&](int block, int param) -> double& {
    return sound.params[BlockParamIndex(block, param)];
  };
  const auto feeds = [&](int block, int other, bool on) {
    // The mask has one bit for each block that is fed. With modulator 1 and carrier 4, block 1
    // loses bit 16 and block 4 gains bit 2, so masks of 16 and 0 become 0 and 2.
    const int mask = static_cast<int>(value(block, P::kSendTo)), bit = 1 << other;
    value(block, P::kSendTo) = on ? mask | bit : mask & ~bit;
  };
  feeds(modulator, carrier, false);
  feeds(carrier, modulator, true);
  // The pedals are for what is heard, whoever makes it.
  const std::vector<int> one = ParamsOf(modulator, kRole | kPedals);
  const std::vector<int> other = ParamsOf(carrier, kRole | kPedals);
  // The section of kSendTo is kOthers, so this swap doesn't undo the masks set above.
  for (size_t i = 0; i < one.size(); ++i) std::swap(sound.params[one[i]], sound.params[other[i]]);

  BlockLinks &a = sound.links.blocks[modulator], &b = sound.links.blocks[carrier];
  for (const int number : ParamsOf(modulator, kRole)) {
    // The lists hold numbers within the whole sound, but the link tables of a block count within
    // the block. Only links from macros and performance sources change sides; the LFOs' stay.
    const int param = kVelmoraParams.PlaceOf(number).param;
    if (param >= kBlockDestinations) continue;  // can't be linked
    for (int i = 0; i < kLinkMacros; ++i) std::swap(a.mMacroLinks[i][param], b.mMacroLinks[i][param]);
    for (int i = 0; i < kLinkPerfSources; ++i) std::swap(a.mPerfLinks[i][param], b.mPerfLinks[i][param]);
  }
  // The former carrier now feeds the other one, so it is switched on if that one is on. When the
  // modulator is off, the carrier's switch stays as it is.
  if (value(modulator, P::kOscOn) >= 0.5) value(carrier, P::kOscOn) = 1;
}
