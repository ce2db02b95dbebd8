#pragma once

#include <array>
#include <string>
#include <vector>

#include "instrument/effects/chain/fx_stages.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/waves/custom_waveform.h"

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
  bool effectView = false, vocoderView = false;  // what the editor shows
  bool noteHighlight = false;

  bool operator==(const BlockDetails&) const = default;
};

// What belongs to a sound besides parameters, links, samples and the song. [UI thread]
struct SoundDetails {
  static constexpr int kVideoSources = 24;  // the blocks, then 16 audio tracks

  std::array<BlockDetails, kNumBlocks> blocks;
  std::array<std::string, 8> macroNames;
  FXStages fxStages = kDefaultFXStages;
  std::array<bool, 10> pedalSums;  // whether the blocks share the effect, of the first ten pedals
  std::array<float, kVideoSources> videoSpeeds;  // of the waveforms in the video synth, 0.05 to 20
  std::string presetPath;                        // of the preset that the sound came from; empty for none

  SoundDetails() {
    for (int m = 0; m < 8; ++m) macroNames[m] = "Macro " + std::to_string(m + 1);
    pedalSums.fill(true);
    videoSpeeds.fill(1);
  }
  bool operator==(const SoundDetails&) const = default;
};
