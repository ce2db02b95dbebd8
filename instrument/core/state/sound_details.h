#pragma once

#include <array>
#include <string>
#include <vector>

#include "instrument/effects/chain/fx_stages.h"
#include "instrument/numbers/blocks.h"
#include "instrument/synth/waves/custom_waveform.h"
#include "support/members.h"

// A wave that the user drew, as it is remembered. What plays is worked out from it.
struct WaveRecord {
  static constexpr int kMostPoints = 2048;

  std::vector<CustomWaveform::Point> points = CustomWaveform::SinePoints();  // sorted by x
  bool mirrored = false;
  bool noiseSeed = false;  // of LFOs: random waves begin anew with each note

  bool operator==(const WaveRecord&) const = default;
};

// The waves of a block: 0 to 3 of its LFOs, then that of its oscillator.
inline constexpr int kOscillatorWave = 4, kBlockWaves = 5;
// In this order they are stored.
inline constexpr int kStoredWaves[] = {kOscillatorWave, 0, 1, 2, 3};

struct BlockDetails {
  std::array<WaveRecord, kBlockWaves> waves;
  int arpSource = -1;                            // the block whose arpeggiator this one follows, -1 none
  bool effectView = false, vocoderView = false;  // the page that is shown; none: the oscillator's
  bool noteHighlight = false;

  bool operator==(const BlockDetails&) const = default;
  static constexpr std::tuple kMembers{&BlockDetails::waves, &BlockDetails::arpSource,
                                       &BlockDetails::effectView, &BlockDetails::vocoderView,
                                       &BlockDetails::noteHighlight};
};
static_assert(AreAllMembers<BlockDetails>);

// What belongs to a sound besides parameters, links, samples and the song. Something new that is saved is a
// member here, its name in kMembers (then edits keep it and undo takes it back), and its place at the end of
// SoundWriter and SectionReader. If the engine needs it, Velmora::PutDetails brings it there. [UI thread]
struct SoundDetails {
  static constexpr int kVideoSources = 24;  // the blocks, then 16 audio tracks

  std::array<BlockDetails, kNumBlocks> blocks;
  std::array<std::string, 8> macroNames{"Macro 1", "Macro 2", "Macro 3", "Macro 4",
                                        "Macro 5", "Macro 6", "Macro 7", "Macro 8"};
  FXStages fxStages = kDefaultFXStages;
  // Whether the blocks share the effect, of the first ten pedals.
  std::array<bool, 10> pedalSums{true, true, true, true, true, true, true, true, true, true};
  // Of the waveforms in the video synth, 0.05 to 20.
  std::array<float, kVideoSources> videoSpeeds = [] {
    std::array<float, kVideoSources> speeds;
    speeds.fill(1);
    return speeds;
  }();
  std::string presetPath;  // of the preset that the sound came from; empty for none

  bool operator==(const SoundDetails&) const = default;
  static constexpr std::tuple kMembers{&SoundDetails::blocks,      &SoundDetails::macroNames,
                                       &SoundDetails::fxStages,    &SoundDetails::pedalSums,
                                       &SoundDetails::videoSpeeds, &SoundDetails::presetPath};
};
static_assert(AreAllMembers<SoundDetails>);
