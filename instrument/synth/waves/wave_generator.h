#pragma once

#include <cstdint>

#include "instrument/synth/waves/wave_tables.h"
#include "support/dsp/filter.h"

// Turns phases into waves, eight frames side by side. Knows neither voice nor block. All waves but noise come
// without the false partials that jumps and corners leave behind at high pitches, also while the pitch moves.

// In the order of the wave list. "Sample" (10) is played elsewhere.
enum class Wave : int {
  kSine,
  kTriangle,
  kSawUp,
  kSawDown,
  kSquare,
  kExpRampUp,
  kExpRampDown,
  kCustom,
  kNoise,
  kRandomSquare,  // silent: only LFOs play it
  kSample,
};

inline constexpr int kMostWaveParts = 64;

// One of the oscillators that a voice sounds together. Phases are whole cycles of 2^32.
struct WavePart {
  uint32_t phase = 0;
  float ratio = 1;                    // of its pitch to that of the voice
  float left = 1, right = 1;          // gains
  float leftStep = 0, rightStep = 0;  // by which they move with each frame
  float filter = -1, filterStep = 0;  // what the steep filter leaves of a sine, likewise; -1: not yet known

  void MoveGains(int frames) {
    left += static_cast<float>(frames) * leftStep;
    right += static_cast<float>(frames) * rightStep;
  }
};

inline uint32_t ToWavePhase(double cycles) {
  return static_cast<uint32_t>(static_cast<int64_t>((cycles - static_cast<int64_t>(cycles)) * 0x1p32));
}

// The steep filter on sines, saws and squares, by leaving harmonics out instead of filtering. Rows as for
// ProcessFilters, conditioned for the elliptic style.
struct WaveFilter {
  FilterType type = FilterType::kOff;
  float sampleRate = 44100;
  const float* cutoff = nullptr;
  const float* resonance = nullptr;

  // A bent sine or saw has harmonics of its own: filter it like everything else.
  static bool Serves(Wave wave, bool bent) {
    if (wave == Wave::kSquare) return true;
    return !bent && (wave == Wave::kSine || wave == Wave::kSawUp || wave == Wave::kSawDown);
  }
};

// What is to be played for some frames. Rows hold one value per frame; they are read, and the outputs are
// written, up to the next multiple of 8 frames.
struct WaveRequest {
  Wave wave = Wave::kSine;
  const float* step = nullptr;  // cycles per frame, 0 to 0.5
  const float* pulseWidth =
      nullptr;                      // 0.01 to 0.99, null for 0.5: how much of the cycle the first half takes
  const float* offset = nullptr;    // cycles by which the wave is read elsewhere than at its phase
  int perFrame = 1;                 // readings for each frame that is heard: see FineWave
  const WaveBank* drawn = nullptr;  // for kCustom: see MakeDrawnWave
  uint32_t* noise = nullptr;        // for kNoise: its memory, never 0
  WaveFilter filter;

  void Advance(int frames) {
    for (const float** row : {&step, &pulseWidth, &offset, &filter.cutoff, &filter.resonance}) {
      if (*row) *row += frames;
    }
  }
};

// [audio thread] Writes the sum of all parts, and moves their phases and gains on. Without `right` there is
// one channel, with the gains of the left one.
void GenerateWave(const WaveRequest& request, WavePart* parts, int count, float* left, float* right,
                  int frames);

// For slow oscillators: a row of phases, in cycles of any size, becomes the wave as its formula has it. Only
// kSine to kExpRampDown.
void ShapePhases(Wave wave, float* row, int frames);
