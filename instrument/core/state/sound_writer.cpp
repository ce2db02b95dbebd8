/*
 * Turns a SoundRecord into the bytes of a saved sound, appended to a chunk. WriteSound makes a
 * short-lived SoundWriter, whose Write puts the header, then all parameters, then the sections one
 * after another. The order of these calls is the file format: most sections carry no length, so a
 * reader finds the next one only by reading exactly what was written before. Moving, adding or
 * resizing a value in the middle therefore shifts all that follows. The record is only read, and
 * the two sections at the end are left out when they are empty.
 */
#include <cmath>

#include "framework/plugin/byte_chunk.h"
#include "instrument/core/state/arp_serial.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/state/state_format.h"
#include "instrument/core/state/stored_links.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/project_chunk.h"

namespace {

using namespace PresetStateFormat;
using iplug::IByteChunk;

class SoundWriter {
 public:
  // Keeps references only, so the record and the chunk must outlive the writer.
  SoundWriter(const SoundRecord& record, IByteChunk& chunk)
      : mRecord(record), mLinks(record.links.global), mDetails(record.details), mOut(chunk) {}

  void Write() {
    // The chunk may already hold other data, so the room is counted from its present size.
    mOut.Reserve(mOut.Size() + 1'000'000);
    // The last number, 4, is the count of random amounts per block and has to agree with the fours
    // in PutArpRandom.
    WriteHeader(mOut, kNumBlocks, BlockParam::kCount, kNumParams, kFirstGlobalParam, kGlobalDestinations, 4);
    mOut.PutBytes(mRecord.params.data(), sizeof(mRecord.params));
    PutBlocks();
    PutViews();
    PutGlobalLinks();
    PutEffectChain();
    PutPointShapes();
    mOut.Put(kArpLinks);
    VelmoraArpSerial::SerializeArpData(mOut, mLinks.arpToMacro, mLinks.arpToGlobal);
    mOut.Put(kPresetPath);
    mOut.PutStr(mDetails.presetPath);
    PutArpRandom();
    mOut.Put(kArpSources);
    for (const BlockDetails& block : mDetails.blocks) mOut.Put(int32_t{block.arpSource});
    mOut.Put(kNoteHighlight);
    for (const BlockDetails& block : mDetails.blocks) PutFlag(block.noteHighlight);
    PutControllerLinks(kFlipFlop, 5);
    mOut.Put(kTuning);
    // This value has already gone out with the parameters, as have the spectral blends, the swing
    // and the arpeggiators' random amounts. Each is repeated in its own section.
    mOut.Put(mRecord.params[GlobalParam::kTune]);
    PutSamples();
    PutSwitches();
    mOut.Put(kSpectralBlends);
    mOut.PutBytes(&mRecord.params[GlobalParam::kSpectralBlend], kNumBlocks * 8);
    PutMedia();
    mOut.Put(kSwing);
    mOut.Put(mRecord.params[GlobalParam::kMasterSwing]);
    PutControllerLinks(kBreath, 6);
    PutBlockOutputLinks();
    PutKeys();
    velmora_seq::Write(mOut, mRecord.project);
    mOut.Put(kVideoSpeeds);
    for (const float speed : mDetails.videoSpeeds) mOut.Put(speed);
    PutStepTriggerLinks();
    mOut.Put(kKeyFlip);
    PutFlag(mRecord.keys.oneKeyFlip);
    PutMoreLinks();
    PutHiddenNotes();
  }

 private:
  void PutFlag(bool flag) { mOut.Put(static_cast<uint8_t>(flag)); }
  void PutRow(const double* row, int size) { mOut.PutBytes(row, size * 8); }
  // Amount and slot alternate, so a row goes out as amount 0, slot 0, amount 1, slot 1, and not as
  // two tables.
  template <int N>
  void PutPairs(const OwnedLinks<N>& links, int source) {
    for (int i = 0; i < N; ++i) {
      mOut.Put(links.amounts[source][i]);
      mOut.Put(int32_t{links.slots[source][i]});
    }
  }

  // HasBlockLayout walks through these same bytes to recognize a sound without a header, so a
  // change here must be matched there. Only x and y of a point are written; its curve and flag
  // follow in PutPointShapes.
  void PutBlocks() {
    mOut.Put(int32_t{kNumBlocks});
    for (int b = 0; b < kNumBlocks; ++b) {
      for (const int i : kStoredWaves) {
        const WaveRecord& wave = mDetails.blocks[b].waves[i];
        mOut.Put(static_cast<int32_t>(wave.points.size()));
        for (const CustomWaveform::Point& point : wave.points) {
          mOut.Put(point.x);
          mOut.Put(point.y);
        }
      }
      const BlockLinks& links = mRecord.links.blocks[b];
      for (const auto& row : links.mLfoLinks) PutRow(row, BlockParam::kCount);
      for (const auto& row : links.mMacroLinks) PutRow(row, BlockParam::kCount);
    }
  }

  void PutViews() {
    mOut.Put(kBodyEnd);
    for (const BlockDetails& block : mDetails.blocks) {
      PutFlag(block.effectView);
      PutFlag(block.vocoderView);
    }
  }

  // This section has no marker. Links to the blocks run slot by slot with the sources inside, in
  // the order of kPlayerSources, while the global ones further down take sources 0 to 4 in plain
  // order.
  void PutGlobalLinks() {
    for (const BlockLinks& links : mRecord.links.blocks) {
      for (int slot = 0; slot < BlockParam::kCount; ++slot)
        for (const int source : kPlayerSources) mOut.Put(links.mPerfLinks[source][slot]);
    }
    for (const std::string& name : mDetails.macroNames) mOut.PutStr(name);
    for (int lfo = 0; lfo < kLinkLfos; ++lfo) PutPairs(mLinks.lfoToMacro, lfo);
    for (int lfo = 0; lfo < kLinkLfos; ++lfo) PutPairs(mLinks.lfoToGlobal, lfo);
    for (const auto& row : mLinks.mMacroGlobalRoutes) PutRow(row, kGlobalDestinations);
    for (int i = 0; i < kGlobalDestinations; ++i)
      for (int source = 0; source < 5; ++source) mOut.Put(mLinks.mPerfGlobalRoutes[source][i]);
  }

  // Each list is preceded by its size. Two stages holding slot 0 and slots 1 and 2 become 2, 1, 0,
  // 2, 1, 2.
  void PutEffectChain() {
    mOut.Put(static_cast<int32_t>(mDetails.fxStages.size()));
    for (const std::vector<int>& stage : mDetails.fxStages) {
      mOut.Put(static_cast<int32_t>(stage.size()));
      for (const int slot : stage) mOut.Put(int32_t{slot});
    }
  }

  // Goes through blocks and waves in the same order as PutBlocks and repeats the point counts, so
  // the shapes here can be matched to the positions there.
  void PutPointShapes() {
    mOut.Put(kPointShapes);
    for (const BlockDetails& block : mDetails.blocks) {
      for (const int i : kStoredWaves) {
        const WaveRecord& wave = block.waves[i];
        mOut.Put(static_cast<int32_t>(wave.points.size()));
        for (const CustomWaveform::Point& point : wave.points) {
          mOut.Put(point.curve);
          PutFlag(point.flag);
        }
      }
    }
  }

  void PutArpRandom() {
    mOut.Put(kArpRandom);
    mOut.PutBytes(&mRecord.params[GlobalParam::kArpRandom], kNumBlocks * 4 * 8);
    mOut.Put(kArpRandomLinks);
    for (const BlockLinks& links : mRecord.links.blocks) {
      // Covers the destinations behind the block's parameters, which PutBlocks and PutGlobalLinks
      // leave out. For each one the LFOs, macros and player sources follow one another.
      for (int slot = BlockParam::kCount; slot < kBlockDestinations; ++slot) {
        for (const auto& row : links.mLfoLinks) mOut.Put(row[slot]);
        for (const auto& row : links.mMacroLinks) mOut.Put(row[slot]);
        for (const int source : kPlayerSources) mOut.Put(links.mPerfLinks[source][slot]);
      }
      // Only lanes 0 to 2 are written here; lane 3 goes out in PutStepTriggerLinks.
      for (int lane = 0; lane < 3; ++lane) PutRow(links.mArpLinks[lane] + BlockParam::kCount, 4);
    }
  }

  // Writes one source's row for every block, then its row of global routes. Source 5 and source 6
  // are the same rows that SoundRecord::Complete fills in for kFlipFlopLinks and kBreathLinks.
  void PutControllerLinks(Marker marker, int source) {
    mOut.Put(marker);
    for (const BlockLinks& links : mRecord.links.blocks) PutRow(links.mPerfLinks[source], BlockParam::kCount);
    PutRow(mLinks.mPerfGlobalRoutes[source], kGlobalDestinations);
  }

  void PutSamples() {
    mOut.Put(kSamples);
    for (int b = 0; b < kNumBlocks; ++b) {
      // A path is saved only while the block's waveform is the sample. Other blocks still write an
      // empty string, so there is one string per block.
      mOut.PutStr(mRecord.PlaysSample(b) ? mRecord.samples[b].samplePath : "");
    }
  }

  void PutSwitches() {
    mOut.Put(kMirrors);
    for (const BlockDetails& block : mDetails.blocks)
      for (const int i : kStoredWaves) PutFlag(block.waves[i].mirrored);
    mOut.Put(kNoiseSeeds);
    // Unlike the mirrors, which follow kStoredWaves, these flags cover the first kLinkLfos waves.
    for (const BlockDetails& block : mDetails.blocks)
      for (int lfo = 0; lfo < kLinkLfos; ++lfo) PutFlag(block.waves[lfo].noiseSeed);
    mOut.Put(kPedalSums);
    for (const bool sum : mDetails.pedalSums) PutFlag(sum);
  }

  void PutMedia() {
    mOut.Put(kVideos);
    for (const SampleSource& sample : mRecord.samples) {
      mOut.PutStr(sample.videoPath);
      mOut.Put(sample.videoStart);
      mOut.Put(sample.videoEnd);
    }
    mOut.Put(kImages);
    for (const SampleSource& sample : mRecord.samples) mOut.PutStr(sample.imagePath);
  }

  void PutBlockOutputLinks() {
    mOut.Put(kBlockOutputs);
    for (const BlockLinks& links : mRecord.links.blocks)
      for (int source = kFirstOutputSource; source < kLinkPerfSources; ++source)
        PutRow(links.mPerfLinks[source], BlockParam::kCount);
    for (int source = kFirstOutputSource; source < kLinkPerfSources; ++source)
      PutRow(mLinks.mPerfGlobalRoutes[source], kGlobalDestinations);
  }

  void PutKeys() {
    const SoundKeys& keys = mRecord.keys;
    mOut.Put(kKeys);
    mOut.Put(int32_t{keys.scaleRoot});
    mOut.Put(int32_t{keys.scale});
    PutFlag(keys.chordMode);
    mOut.Put(static_cast<int32_t>(keys.chord.size()));
    for (const int note : keys.chord) mOut.Put(int32_t{note});
  }

  // Lane 3 has its links to macros, global parameters and blocks together. Its block rows run over
  // all kBlockDestinations at once, the random amounts included.
  void PutStepTriggerLinks() {
    mOut.Put(kStepTrigger);
    PutPairs(mLinks.arpToMacro, 3);
    PutPairs(mLinks.arpToGlobal, 3);
    for (const BlockLinks& links : mRecord.links.blocks) PutRow(links.mArpLinks[3], kBlockDestinations);
  }

  // Writes only links that are not zero, each with its block, source and slot. They are gathered
  // in a chunk of their own because the length and the count stand before them.
  void PutMoreLinks() {
    IByteChunk links;
    int32_t count = 0;
    for (int b = 0; b < kNumBlocks; ++b) {
      for (int source = 0; source < MoreLinks::kSources; ++source) {
        for (int slot = 0; slot < kBlockDestinations; ++slot) {
          // Has decides which pairs of source and slot belong in this section.
          if (!MoreLinks::Has(source, slot)) continue;
          const double amount = MoreLinks::Amount(mRecord.links.blocks[b], source, slot);
          if (amount == 0) continue;
          for (const int32_t number : {b, source, slot}) links.Put(number);
          links.Put(amount);
          ++count;
        }
      }
    }
    if (count == 0) return;
    mOut.Put(kMoreLinks);
    // The length includes the four bytes of the count. A link takes 20 bytes, three numbers of 4
    // and an amount of 8, so two links give 2 * 20 + 4 = 44.
    mOut.Put(int32_t{links.Size() + 4});
    mOut.Put(count);
    mOut.PutChunk(links);
  }

  void PutHiddenNotes() {
    IByteChunk notes;
    velmora_seq::WriteHidden(notes, mRecord.project);
    // Without hidden notes not even the marker is written, so a reader must accept that the
    // section is missing.
    if (notes.Size() == 0) return;
    mOut.Put(kHiddenNotes);
    mOut.Put(int32_t{notes.Size()});
    mOut.PutChunk(notes);
  }

  const SoundRecord& mRecord;
  const GlobalLinks& mLinks;
  const SoundDetails& mDetails;
  IByteChunk& mOut;
};

}  // namespace

void WriteSound(const SoundRecord& record, IByteChunk& chunk) {
  SoundWriter(record, chunk).Write();
}
