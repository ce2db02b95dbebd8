#pragma once

#include <bitset>
#include <cmath>
#include <memory>

#include "instrument/core/performance/play_modes.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/links/link_tables.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/project.h"
#include "instrument/synth/block_sample.h"

using ParamValues = std::array<double, kNumParams>;

// Parts of a sound that older files don't have. What they leave out stays as it is in the instrument.
enum class SoundPart {
  kViews,
  kPlayerLinks,  // from pitch bend, mod wheel, velocity, aftertouch and key tracking to the blocks
  kMacroNames,
  kLfoToMacro,
  kLfoToGlobal,
  kMacroToGlobal,
  kPlayerToGlobal,
  kEffectChain,
  kArpToOthers,  // from length, note and velocity to macros and global parameters
  kPresetPath,
  kArpRandomLinks,  // to the arpeggiators' random amounts
  kArpSources,
  kFlipFlopLinks,
  kBreathLinks,
  kSong,    // then there is an empty one, at the tempo of the old one
  kSample,  // of the first block; the others follow
  kCount = kSample + kNumBlocks
};

inline constexpr int kSampleWave = 10;  // the choice of "Waveform" that plays the block's sample

// A whole sound as one plain value: what is written, read, compared and undone. It refers to nothing outside
// itself. Large: keep it on the heap.
struct SoundRecord {
  ParamValues params{};  // plain values
  LinkTables links;
  SoundDetails details;
  std::array<SampleSource, kNumBlocks> samples;
  SoundKeys keys;
  velmora_seq::Project project;

  std::bitset<static_cast<size_t>(SoundPart::kCount)> absent;
  bool IsAbsent(SoundPart part, int block = 0) const { return absent[static_cast<size_t>(part) + block]; }
  void SetAbsent(SoundPart part, bool is, int block = 0) { absent[static_cast<size_t>(part) + block] = is; }

  bool PlaysSample(int block) const {
    return std::round(params[BlockParamIndex(block, BlockParam::kWaveform)]) == kSampleWave;
  }
  // What is remembered with a sound but is no change of it: where its preset lies, and how it is looked at.
  // Neither undo nor the question before another sound knows it.
  void TakeLooks(const SoundRecord& from);
  // Takes the absent parts from the sound that is there.
  void Complete(const SoundRecord& current);
};
