/*
 * Strikes keys repeatedly and checks that oscillators sounding together keep their relation to
 * each other, so that the sound doesn't depend on when a key is pressed, a block joins or a wave
 * is changed. Strike measures the partials of one stroke; the other tests compare peaks or mean
 * levels of what InstrumentPlayer returns.
 */
#include <gtest/gtest.h>

#include "instrument/synth/spectrum.h"
#include "instrument/synth/velmora_dsp.h"
#include "player/instrument_player.h"

using P = BlockParam;

namespace {

// Levels of a key's first partials, in dB.
using Partials = std::array<double, 4>;

// Skips 4800 frames so that the attack is over, measures 16384, then lets the release fade for
// 24000 before the next stroke. Key 57 is 220 Hz. The floor of -70 dB keeps nearly absent partials
// from differing by noise.
Partials Strike(InstrumentPlayer& player) {
  constexpr int kKey = 57, kFrames = 16384;
  player.Press(kKey, player.now);
  player.Play(4800);
  const Sound sound = player.Play(kFrames);
  player.Release(kKey, player.now);
  player.Play(24000);
  const Spectrum spectrum({sound.left.begin(), sound.left.end()}, 48000);
  Partials partials;
  for (int i = 0; i < 4; ++i) partials[i] = std::max(spectrum.Tone(220 * (i + 1)), -70.0);
  return partials;
}

// What is built from plain oscillators sounds the same with each stroke.
TEST(Strokes, AreAllEqual) {
  struct Value {
    int block, param;
    double value;
  };
  const struct {
    const char* name;
    std::vector<Value> values;
  } cases[] = {
      {"voices", {{0, P::kUnison, 4}}},
      {"blocks", {{1, P::kOscOn, 1}, {2, P::kOscOn, 1}, {2, P::kWaveform, 3}}},
      {"octaves", {{1, P::kOscOn, 1}, {1, P::kOctave, 1}, {0, P::kWaveform, 3}, {1, P::kWaveform, 3}}},
      {"DFM", {{1, P::kOscOn, 1}, {1, P::kSendTo, 1}, {1, P::kDFM, 1}}},
      {"AM from above", {{1, P::kOscOn, 1}, {1, P::kSendTo, 1}, {1, P::kAM, 1}, {1, P::kOctave, 1}}},
  };
  for (const auto& sound : cases) {
    InstrumentPlayer player;
    for (const Value& v : sound.values) player.Turn(v.block, v.param, v.value);
    const Partials first = Strike(player);
    EXPECT_GT(*std::max_element(first.begin(), first.end()), -25) << sound.name;
    for (int i = 0; i < 8; ++i) {
      // The pause grows by 1000 frames each time, so oscillators that ran on freely would meet the
      // next stroke at another phase.
      player.Play(1000 * i);
      const Partials next = Strike(player);
      for (int k = 0; k < 4; ++k) EXPECT_NEAR(next[k], first[k], 1) << sound.name << " " << k;
    }
  }
}

TEST(Strokes, ABlockJoinsAHeldKeyAsIfItHadBegunWithIt) {
  for (const int frames : {20000, 31000, 56000}) {
    InstrumentPlayer player;
    player.Press(57);
    const double alone = player.Play(frames).Peak(frames - 4800, frames);
    player.Turn(1, P::kOscOn, 1);
    player.Play(24000);
    // Two equal waves in step add up to twice the peak; shifted ones would give less.
    EXPECT_NEAR(player.Play(4800).Peak(), 2 * alone, 0.05 * alone) << frames;
  }
}

// Neither from its beginning, nor when a hand changes the wave of a held note.
TEST(Strokes, NoWaveSilencesAnother) {
  constexpr int kWaves = 7;
  // Numbers from 7 on are the same waves with the mirror on: 9 is wave 2 mirrored.
  const auto put = [](InstrumentPlayer& player, int block, int wave) {
    player.Turn(block, P::kWaveform, wave % kWaves);
    player.velmora->Block(block).SetOscillatorMirror(wave >= kWaves);
  };
  const auto level = [](const Sound& sound) {
    double sum = 0;
    for (int i = 4800; i < 9600; ++i) sum += sound.left[i] * sound.left[i];
    return std::sqrt(sum / 4800);
  };
  for (int a = 0; a < 2 * kWaves; ++a) {
    InstrumentPlayer player;
    put(player, 0, a);
    player.Press(45);
    const double alone = level(player.Play(9600));
    player.Turn(1, P::kOscOn, 1);
    player.Release(45, player.now);
    player.Play(24000);
    // Struck again so that both blocks begin together. That covers b = 0; the later waves change
    // under the held key.
    player.Press(45, player.now);
    for (int b = 0; b < 2 * kWaves; ++b) {
      put(player, 1, b);
      EXPECT_GT(level(player.Play(9600)), 0.9 * alone) << a << " " << b;
    }
  }
}

}  // namespace
