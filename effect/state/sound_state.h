#pragma once

#include <array>
#include <optional>
#include <string>

#include "effect/state/custom_waveform.h"
#include "framework/plugin/byte_chunk.h"
#include "instrument/effects/chain/fx_stages.h"
#include "instrument/links/link_tables.h"

namespace velmora_fx {

// Which page is seen of a layer; the first one when neither.
struct LayerView {
  bool effects = false, vocoder = false;
};

// What a saved sound holds besides the values of its parameters and its links.
struct SoundState {
  struct Layer {
    std::array<CustomWaveform, 5> waves;  // of the oscillator, then of the four LFOs
    LayerView view;
  };
  std::array<Layer, kNumBlocks> layers;
  std::array<std::string, kLinkMacros> macroNames{"Macro 1", "Macro 2", "Macro 3", "Macro 4",
                                                  "Macro 5", "Macro 6", "Macro 7", "Macro 8"};
  FXStages rows = kDefaultFXStages;
};

// Each of the ten effects at most once, and no empty row.
FXStages CleanRows(const FXStages& rows);

// [any thread] The saved form, behind the values of the parameters. What an older or shorter sound doesn't
// have keeps what `state` held before, but for waves and the macros' links: without them there are none.
void WriteSoundState(const SoundState& state, const LinkTables& links, iplug::IByteChunk& chunk);
// Gives the place behind it.
int ReadSoundState(const iplug::IByteChunk& chunk, int position, SoundState& state, LinkTables& links);

// What a host's project holds behind the sound, where older programs don't look: the preset that the sound
// comes from, and whether it was changed since.
struct SoundOrigin {
  std::string preset;  // its path in the folder of presets; empty: none
  bool isChanged = false;
};
void WriteSoundOrigin(const SoundOrigin& origin, iplug::IByteChunk& chunk);
// Nothing when an older program has saved the project.
std::optional<SoundOrigin> ReadSoundOrigin(const iplug::IByteChunk& chunk, int position);

}  // namespace velmora_fx
