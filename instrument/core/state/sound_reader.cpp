/*
 * Builds a SoundRecord from the bytes of a saved sound. ReadSound judges the header, or finds the
 * layout by trial where there is none, reads the parameters and hands the rest to a SectionReader.
 * Its methods share one position in the chunk, so they must run in the order in which the sections
 * are stored. Tables are mostly read as wide as the sound's version wrote them, while only what
 * fits today's arrays is kept. What is absent or broken is noted along the way, and the outcome
 * follows from that.
 */
#include <algorithm>
#include <cmath>

#include "framework/plugin/byte_reader.h"
#include "instrument/core/state/arp_serial.h"
#include "instrument/core/state/saved_params.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/state/state_format.h"
#include "instrument/core/state/stored_links.h"
#include "instrument/effects/slots.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/project_chunk.h"

namespace {

using namespace PresetStateFormat;

constexpr int kLastHeaderlessLayout = 1024;  // parameters of a block

// Everything behind the parameters, one method for each section. The record is a new one: what a section
// doesn't say has its value already.
class SectionReader {
 public:
  // Starts behind the parameters, which take 8 bytes each. The chunk, layout, plug-in and record
  // are held by reference and have to outlive the reader.
  SectionReader(const iplug::IByteChunk& chunk, const Layout& layout, const iplug::Plugin& plugin,
                SoundRecord& record)
      : mChunk(chunk),
        mLayout(layout),
        mPlugin(plugin),
        mRecord(record),
        mDetails(record.details),
        mLinks(record.links.global),
        mIn(chunk, layout.dataOffset + layout.paramCount * 8) {}

  // The order of the calls is the order of the format. A later section may also build on an
  // earlier one: the shapes need the points, oneKeyFlip the keys, and the hidden notes the song.
  void Read() {
    ReadBlocks();
    ReadViews();
    ReadPlayerLinks();
    ReadMacroNames();
    ReadGlobalLinks();
    ReadEffectChain();
    ReadPointShapes();
    ReadArpLinks();
    ReadPresetPath();
    ReadArpRandom();
    ReadArpRandomLinks();
    ReadArpSources();
    ReadNoteHighlight();
    ReadControllerLinks(kFlipFlop, SoundPart::kFlipFlopLinks, 5);
    ReadTuning();
    ReadSamples();
    ReadSwitches();
    ReadSpectralBlends();
    ReadVideos();
    ReadImages();
    ReadSwing();
    ReadControllerLinks(kBreath, SoundPart::kBreathLinks, 6);
    ReadBlockOutputLinks();
    ReadKeys();
    ReadSong();
    ReadVideoSpeeds();
    ReadStepTriggerLinks();
    ReadKeyFlip();
    ReadMoreLinks();
    ReadHiddenNotes();
    // Sorted only now, because ReadPointShapes finds a point by its index in the stored order.
    for (BlockDetails& block : mDetails.blocks)
      for (WaveRecord& wave : block.waves) Sort(wave);
  }

  const MediaPlaces& Media() const { return mMedia; }
  // The place reached; -1 when the song was lost, and the chunk's size when reading failed.
  int Position() const { return mSongLost ? -1 : mIn.Failed() ? mChunk.Size() : mIn.Position(); }
  bool SongLost() const { return mSongLost; }
  bool IsEffects() const { return mIsEffects; }
  // A missing section counts only from the current state version on; older sounds need not have
  // them all.
  bool Complete() const {
    return !mSongLost && !mIn.Failed() && !(mMissing && mLayout.stateVersion >= kStateVersion);
  }

 private:
  // Only NaN becomes 0, since it would get through std::clamp. Infinity passes, and the callers
  // clamp it to the end of their range.
  static double Finite(double value) { return std::isnan(value) ? 0 : value; }
  // Stable, so that points at the same x keep their stored order and a vertical step its
  // direction.
  static void Sort(WaveRecord& wave) {
    std::stable_sort(wave.points.begin(), wave.points.end(), [](auto& a, auto& b) { return a.x < b.x; });
  }

  // Whether a section is there. Those of the first versions have no marker.
  bool Finds(Marker marker) {
    const bool found = mIn.TakeMarker(marker);
    mMissing |= !found;
    return found;
  }
  bool Finds(Marker marker, SoundPart part) {
    const bool found = Finds(marker);
    mRecord.SetAbsent(part, !found);
    return found;
  }
  bool GoesOn(SoundPart part) {
    // For sections without a marker: that the data goes on is the only sign that they are there.
    const bool goesOn = !mIn.AtEnd();
    mMissing |= !goesOn;
    mRecord.SetAbsent(part, !goesOn);
    return goesOn;
  }

  template <int N>
  void TakePairs(OwnedLinks<N>& links, int source, int written) {
    // All written pairs are read, so that the position is right for the next section, but those
    // beyond N are dropped: with 40 written and N at 32, the last 8.
    for (int i = 0; i < written && !mIn.Failed(); ++i) {
      const double amount = mIn.TakeAmount();
      const int block = mIn.TakeIndex(kNumBlocks);
      if (i >= N) continue;
      links.amounts[source][i] = amount;
      links.slots[source][i] = block;
    }
  }

  void ReadPoints(WaveRecord& wave) {
    // The default sine goes first. A count outside 0 to 2048 then leaves the wave without points.
    wave.points.clear();
    const int count = mIn.Take<int32_t>();
    if (count < 0 || count > WaveRecord::kMostPoints) return;
    for (int i = 0; i < count && !mIn.Failed(); ++i) {
      const double x = Finite(mIn.Take<double>()), y = Finite(mIn.Take<double>());
      if (!mIn.Failed()) wave.points.push_back({std::clamp(x, 0.0, 1.0), std::clamp(y, -1.0, 1.0)});
    }
  }

  void ReadBlocks() {
    mIn.Skip(4);  // the number of blocks
    for (int b = 0; b < kNumBlocks; ++b) {
      for (const int i : kStoredWaves) ReadPoints(mDetails.blocks[b].waves[i]);
      BlockLinks& links = mRecord.links.blocks[b];
      for (auto& row : links.mLfoLinks) mIn.TakeAmounts(row, BlockParam::kCount, mLayout.paramsPerBlock);
      for (auto& row : links.mMacroLinks) mIn.TakeAmounts(row, BlockParam::kCount, mLayout.paramsPerBlock);
    }
  }

  void ReadViews() {
    if (!Finds(kBodyEnd, SoundPart::kViews)) return;
    for (BlockDetails& block : mDetails.blocks) {
      block.effectView = mIn.TakeFlag();
      block.vocoderView = mIn.TakeFlag();
    }
  }

  void ReadPlayerLinks() {
    if (!GoesOn(SoundPart::kPlayerLinks)) return;
    for (BlockLinks& links : mRecord.links.blocks) {
      // Stored slot by slot with all player sources for each, so whole rows can't be taken at
      // once. Slots from kCount on are read and dropped.
      for (int slot = 0; slot < mLayout.paramsPerBlock; ++slot) {
        for (const int source : kPlayerSources) {
          const double amount = mIn.TakeAmount();
          if (slot < BlockParam::kCount) links.mPerfLinks[source][slot] = amount;
        }
      }
    }
  }

  void ReadMacroNames() {
    if (!GoesOn(SoundPart::kMacroNames)) return;
    for (std::string& name : mDetails.macroNames) name = mIn.TakeText();
  }

  void ReadGlobalLinks() {
    const int written = mLayout.fxParamCount;
    if (GoesOn(SoundPart::kLfoToMacro))
      for (int lfo = 0; lfo < kLinkLfos; ++lfo) TakePairs(mLinks.lfoToMacro, lfo, kLinkMacros);
    if (GoesOn(SoundPart::kLfoToGlobal))
      for (int lfo = 0; lfo < kLinkLfos; ++lfo) TakePairs(mLinks.lfoToGlobal, lfo, written);
    if (GoesOn(SoundPart::kMacroToGlobal))
      for (auto& row : mLinks.mMacroGlobalRoutes) mIn.TakeAmounts(row, kGlobalDestinations, written);
    if (!GoesOn(SoundPart::kPlayerToGlobal)) return;
    for (int i = 0; i < written && !mIn.Failed(); ++i) {
      for (int source = 0; source < 5; ++source) {
        const double amount = mIn.TakeAmount();
        if (i < kGlobalDestinations) mLinks.mPerfGlobalRoutes[source][i] = amount;
      }
    }
  }

  // The effect's sounds begin like our oldest ones. But it keeps links of arpeggiators here, and behind them
  // its chain with a marker of its own.
  void LookForEffects() {
    // A copy looks ahead, and mIn stays where it is. This runs for every sound, but ReadSound uses
    // the answer only for one without a header.
    ByteReader behind = mIn;
    behind.Skip(3 * 12 * (kLinkMacros + mLayout.fxParamCount));
    mIsEffects = behind.TakeMarker(0x2D4659) || behind.TakeMarker(0x2D4658);
  }

  void ReadEffectChain() {
    // Has to come before the chain is read, as it looks ahead from this very position.
    LookForEffects();
    if (!GoesOn(SoundPart::kEffectChain)) return;
    const int count = mIn.Take<int32_t>(-1);
    // The stages are left at their default. A count that can't be read gives -1 and ends here,
    // too.
    if (count < 0 || count > kFXSlots) return mRecord.SetAbsent(SoundPart::kEffectChain, true);
    FXStages stages(count);
    for (std::vector<int>& stage : stages) {
      const int slots = mIn.Take<int32_t>();
      for (int i = 0; i < slots && !mIn.Failed(); ++i) {
        const int slot = mIn.Take<int32_t>(-1);
        if (i < kFXSlots) stage.push_back(slot);
      }
    }
    mDetails.fxStages = CleanFXStages(stages);
  }

  void ReadPointShapes() {
    if (!Finds(kPointShapes)) return;
    for (BlockDetails& block : mDetails.blocks) {
      for (const int wave : kStoredWaves) {
        std::vector<CustomWaveform::Point>& points = block.waves[wave].points;
        const int count = mIn.Take<int32_t>();
        if (count > WaveRecord::kMostPoints) continue;
        for (int i = 0; i < count && !mIn.Failed(); ++i) {
          const double curve = mIn.Take<double>();
          const bool flag = mIn.TakeFlag();
          if (i >= static_cast<int>(points.size())) continue;
          points[i].curve = std::isfinite(curve) ? std::clamp(curve, -1.0, 1.0) : 0;
          points[i].flag = flag;
        }
      }
    }
  }

  void ReadArpLinks() {
    if (!Finds(kArpLinks, SoundPart::kArpToOthers)) return;
    mIn.MoveTo(VelmoraArpSerial::DeserializeArpData(mChunk, mIn.Position(), mLinks.arpToMacro,
                                                    mLinks.arpToGlobal, mLayout.fxParamCount));
  }

  void ReadPresetPath() {
    if (Finds(kPresetPath, SoundPart::kPresetPath)) mDetails.presetPath = mIn.TakeText();
  }

  void ReadArpRandom() {
    const int first = GlobalParam::kArpRandom;
    // Overrides whatever ReadParams put there: these values count only from their own section, and
    // without it they are the defaults. They are ordered by block, so value 1 of block 2 is at
    // first + 9.
    for (int i = 0; i < 4 * kNumBlocks; ++i) {
      mRecord.params[first + i] = mPlugin.GetParam(first + i)->GetDefault();
    }
    if (!Finds(kArpRandom)) return;
    for (int b = 0; b < kNumBlocks; ++b) {
      for (int i = 0; i < mLayout.arpRndPerBlock; ++i) {
        const double value = mIn.Take<double>();
        if (i < 4 && !mIn.Failed()) SetParam(first + 4 * b + i, value);
      }
    }
  }
  void SetParam(int param, double value) { mRecord.params[param] = CheckedParam(mPlugin, param, value); }

  void ReadArpRandomLinks() {
    if (!Finds(kArpRandomLinks, SoundPart::kArpRandomLinks)) return;
    // Takes the amounts of a fifth and later parameter, which a newer version may write: they have
    // to be read to get past them, but have no slot in the rows.
    double dropped = 0;
    const int written = mLayout.arpRndPerBlock;
    for (BlockLinks& links : mRecord.links.blocks) {
      for (int i = 0; i < written; ++i) {
        // The slots of these four parameters lie in the same rows as the block's others, right
        // behind them.
        const int slot = BlockParam::kCount + i;
        const auto at = [&](double* row) -> double& { return i < 4 ? row[slot] : dropped; };
        for (auto& row : links.mLfoLinks) at(row) = mIn.TakeAmount();
        for (auto& row : links.mMacroLinks) at(row) = mIn.TakeAmount();
        for (const int source : kPlayerSources) at(links.mPerfLinks[source]) = mIn.TakeAmount();
      }
      for (int lane = 0; lane < 3; ++lane) {
        mIn.TakeAmounts(links.mArpLinks[lane] + BlockParam::kCount, 4, written);
      }
    }
  }

  void ReadArpSources() {
    if (!Finds(kArpSources, SoundPart::kArpSources)) return;
    for (BlockDetails& block : mDetails.blocks) block.arpSource = mIn.TakeIndex(kNumBlocks);
  }

  void ReadNoteHighlight() {
    if (!Finds(kNoteHighlight)) return;
    for (BlockDetails& block : mDetails.blocks) block.noteHighlight = mIn.TakeFlag();
  }

  // The same source number serves both tables: the blocks' rows come first, then the global one.
  void ReadControllerLinks(Marker marker, SoundPart part, int source) {
    if (!Finds(marker, part)) return;
    for (BlockLinks& links : mRecord.links.blocks) {
      mIn.TakeAmounts(links.mPerfLinks[source], BlockParam::kCount, mLayout.paramsPerBlock);
    }
    mIn.TakeAmounts(mLinks.mPerfGlobalRoutes[source], kGlobalDestinations, mLayout.fxParamCount);
  }

  void ReadTuning() {
    if (!Finds(kTuning)) return;
    const double hz = mIn.Take<double>();
    if (!mIn.Failed()) SetParam(GlobalParam::kTune, hz);
  }

  void ReadSamples() {
    const bool found = Finds(kSamples);
    if (found) mMedia.samples = mIn.Position();
    for (int b = 0; b < kNumBlocks; ++b) {
      const bool there = found && mIn.Holds(4);
      mRecord.SetAbsent(SoundPart::kSample, !there, b);
      // The path is read even for a block that plays no sample, since the next block's path lies
      // behind it.
      const std::string path = there ? mIn.TakeText() : "";
      if (mRecord.PlaysSample(b)) mRecord.samples[b].samplePath = path;
    }
  }

  void ReadSwitches() {
    if (Finds(kMirrors))
      for (BlockDetails& block : mDetails.blocks)
        for (const int i : kStoredWaves) block.waves[i].mirrored = mIn.TakeFlag();
    if (Finds(kNoiseSeeds))
      for (BlockDetails& block : mDetails.blocks)
        for (int lfo = 0; lfo < kLinkLfos; ++lfo) block.waves[lfo].noiseSeed = mIn.TakeFlag();
    // For a sound without this section they are off, unlike in a new SoundDetails, where they
    // begin as on.
    mDetails.pedalSums.fill(false);
    if (Finds(kPedalSums))
      for (bool& sum : mDetails.pedalSums) sum = mIn.TakeFlag();
  }

  void ReadSpectralBlends() {
    constexpr int kBytes = 4 + kNumBlocks * 8;
    if (mIn.Failed()) return;
    // Asked directly and not through Finds, because the section isn't missing yet: it may still be
    // at the end.
    if (!mIn.TakeMarker(kSpectralBlends)) {
      // Some versions have them as the last thing of all.
      ByteReader last(mChunk, mChunk.Size() - kBytes);
      if (mLayout.stateVersion < 2 || !last.TakeMarker(kSpectralBlends)) {
        mMissing = true;
        return;
      }
      // After these values the chunk is at its end, and the sections asked for later are not
      // found.
      mIn.MoveTo(last.Position());
    }
    std::array<double, kNumBlocks> modes;
    for (double& mode : modes) mode = mIn.Take<double>();
    if (mIn.Failed() || !std::all_of(modes.begin(), modes.end(), [](double x) { return std::isfinite(x); }))
      return;
    for (int b = 0; b < kNumBlocks; ++b) SetParam(GlobalParam::kSpectralBlend + b, modes[b]);
  }

  void ReadVideos() {
    if (!Finds(kVideos)) return;
    mMedia.videos = mIn.Position();
    for (SampleSource& sample : mRecord.samples) {
      const std::string path = mIn.TakeText();
      const double start = Finite(mIn.Take<double>()), end = Finite(mIn.Take<double>());
      if (mIn.Failed() || path.empty()) continue;
      sample.videoPath = path;
      // The start stops short of 1 to leave room for the end behind it: a start of 0.5 with an end
      // of 0.2 gives an end of 0.50001.
      sample.videoStart = std::clamp(start, 0.0, 0.99999);
      sample.videoEnd = std::clamp(end, sample.videoStart + 0.00001, 1.0);
    }
  }

  void ReadImages() {
    if (!Finds(kImages)) return;
    mMedia.images = mIn.Position();
    for (SampleSource& sample : mRecord.samples) sample.imagePath = mIn.TakeText();
  }

  void ReadSwing() {
    if (!Finds(kSwing)) return;
    const double swing = mIn.Take<double>();
    if (!mIn.Failed() && std::isfinite(swing)) SetParam(GlobalParam::kMasterSwing, swing);
  }

  void ReadBlockOutputLinks() {
    if (!Finds(kBlockOutputs)) return;
    for (BlockLinks& links : mRecord.links.blocks)
      for (int source = kFirstOutputSource; source < kLinkPerfSources; ++source)
        mIn.TakeAmounts(links.mPerfLinks[source], BlockParam::kCount, mLayout.paramsPerBlock);
    for (int source = kFirstOutputSource; source < kLinkPerfSources; ++source)
      mIn.TakeAmounts(mLinks.mPerfGlobalRoutes[source], kGlobalDestinations, mLayout.fxParamCount);
  }

  void ReadKeys() {
    if (!Finds(kKeys)) return;
    SoundKeys keys;
    // The remainder of a negative number is negative or 0 in C++, hence the second step: -1
    // becomes 11, and 14 becomes 2.
    keys.scaleRoot = ((mIn.Take<int32_t>() % 12) + 12) % 12;
    keys.scale = std::clamp(mIn.Take<int32_t>(), 0, 14);
    keys.chordMode = mIn.TakeFlag();
    const int count = mIn.Take<int32_t>();
    // The root, scale and chord mode are given up with the chord, since keys goes into the record
    // only at the end. The product is made in 64 bits, as a large count would overflow an int.
    if (count < 0 || count > SoundKeys::kMostChordNotes) {
      if (count > 0 && mIn.Holds(int64_t{count} * 4)) mIn.Skip(int64_t{count} * 4);
      return;
    }
    for (int i = 0; i < count; ++i) {
      const int note = mIn.Take<int32_t>();
      if (!mIn.Failed() && note >= -128 && note <= 128) keys.chord.push_back(note);
    }
    // Replaces everything in keys, so ReadKeyFlip has to come later.
    mRecord.keys = std::move(keys);
  }

  void ReadSong() {
    mRecord.SetAbsent(SoundPart::kSong, true);
    if (mIn.Failed()) return;
    // The result is the position behind the song: negative when it can't be read, unchanged when
    // there is none.
    const int end = velmora_seq::Read(mChunk, mIn.Position(), mRecord.project);
    mSongLost = end < 0;
    if (end > mIn.Position()) {
      mMedia.song = mIn.Position();
      mMedia.songEnd = end;
    }
    mMissing |= end == mIn.Position();
    mRecord.SetAbsent(SoundPart::kSong, end <= mIn.Position());
    mIn.MoveTo(end);
  }

  void ReadVideoSpeeds() {
    if (!Finds(kVideoSpeeds)) return;
    for (float& speed : mDetails.videoSpeeds) {
      const float stored = mIn.Take<float>();
      // NaN fails both comparisons. What is out of range leaves the speed at 1.
      if (stored >= 0.01f && stored <= 100) speed = stored;
    }
  }

  void ReadStepTriggerLinks() {
    if (!Finds(kStepTrigger)) return;
    // The widths are today's constants and not the layout's: if one of them changed, stored sounds
    // would be read wrong from here on.
    TakePairs(mLinks.arpToMacro, 3, kLinkMacros);
    TakePairs(mLinks.arpToGlobal, 3, kGlobalDestinations);
    for (BlockLinks& links : mRecord.links.blocks)
      mIn.TakeAmounts(links.mArpLinks[3], kBlockDestinations, kBlockDestinations);
  }

  void ReadKeyFlip() {
    if (Finds(kKeyFlip)) mRecord.keys.oneKeyFlip = mIn.TakeFlag();
  }

  void ReadMoreLinks() {
    // Asked without Finds: a sound that lacks this section still counts as complete.
    if (!mIn.TakeMarker(kMoreLinks)) return;
    const int length = mIn.Take<int32_t>();
    // A copy reads inside while mIn jumps over the whole section, so what is in it can't shift
    // what follows.
    ByteReader in = mIn;
    mIn.Skip(length);
    if (mIn.Failed()) return;
    // An entry has 20 bytes, three integers and an amount, and the count itself has 4. A length of
    // 64 allows (64 - 4) / 20 = 3 entries, even if the count says 5.
    const int count = std::min(in.Take<int32_t>(), (length - 4) / 20);
    for (int i = 0; i < count; ++i) {
      const int block = in.TakeIndex(kNumBlocks), source = in.Take<int32_t>(), slot = in.Take<int32_t>();
      const double amount = in.TakeAmount();
      if (block < 0 || !MoreLinks::Has(source, slot)) continue;
      MoreLinks::Amount(mRecord.links.blocks[block], source, slot) = amount;
    }
  }

  void ReadHiddenNotes() {
    if (!mIn.TakeMarker(kHiddenNotes)) return;
    const int length = mIn.Take<int32_t>(), start = mIn.Position();
    mIn.Skip(length);
    if (!mIn.Failed()) velmora_seq::ReadHidden(mChunk, start, mIn.Position(), mRecord.project);
  }

  const iplug::IByteChunk& mChunk;
  const Layout& mLayout;
  const iplug::Plugin& mPlugin;
  SoundRecord& mRecord;
  SoundDetails& mDetails;
  GlobalLinks& mLinks;
  ByteReader mIn;
  MediaPlaces mMedia;
  bool mMissing = false;  // a section that the newest version has
  bool mSongLost = false;
  bool mIsEffects = false;
};

// How many parameters a block has in a sound without a header.
bool FindHeaderlessLayout(const iplug::IByteChunk& chunk, int position, Layout& layout) {
  const auto fits = [&](int paramsPerBlock) {
    layout.paramsPerBlock = paramsPerBlock;
    return HasBlockLayout(chunk, position, layout.paramCount, layout.blockCount, paramsPerBlock);
  };
  layout.dataOffset = position;
  // The first width that fits wins, and these two go before the rest: if 150 fits as well as 202,
  // it is 202. The call leaves the width in the layout.
  if (fits(215) || fits(202)) return true;
  for (int count = 1; count <= kLastHeaderlessLayout; ++count) {
    if (fits(count)) return true;
  }
  return false;
}

}  // namespace

SoundReading ReadSound(const iplug::IByteChunk& chunk, int position, const iplug::Plugin& plugin) {
  SoundReading reading;
  Layout layout;
  switch (ReadHeader(chunk, position, layout)) {
    case Header::kNewer:
      reading.newer = true;
      return reading;
    case Header::kDamaged:
      return reading;
    case Header::kNone:
      if (!FindHeaderlessLayout(chunk, position, layout)) return reading;
      break;
    case Header::kValid:
      // Here newer means incompatible, and the sound is refused. Below it is set again and only
      // warns, as the sound is still read.
      reading.newer = layout.compatVersion != kCompatVersion || layout.blockCount != kNumBlocks;
      if (reading.newer) return reading;
      reading.newer = layout.stateVersion > kStateVersion || layout.paramsPerBlock > BlockParam::kCount ||
                      layout.paramCount > kNumParams || layout.fxParamCount > kGlobalDestinations ||
                      layout.arpRndPerBlock > 4;
      break;
  }
  // 64 bits keep a large count from overflowing. A chunk that is too short is refused without the
  // newer flag, even if it was set above.
  if (!chunk.Holds(int64_t{layout.paramCount} * 8, layout.dataOffset)) return {};

  reading.record = std::make_unique<SoundRecord>();
  SoundRecord& record = *reading.record;
  // The parameters come first, because some sections, such as tuning and swing, replace values
  // from this table.
  ReadParams(chunk, layout, plugin, record.params);
  if (layout.stateVersion <= 4) reading.gentlerBlocks = KeepOldModulators(plugin, record.params);
  SectionReader sections(chunk, layout, plugin, record);
  sections.Read();
  if (!layout.present && sections.IsEffects()) {
    // Frees the record that sections refers to, so sections must not be used after this.
    reading = {};
    reading.isEffects = true;
    return reading;
  }
  reading.media = sections.Media();
  reading.outcome = sections.Complete() ? SoundReading::kLoaded : SoundReading::kIncomplete;
  reading.songLost = sections.SongLost();
  reading.end = sections.Position();
  return reading;
}
