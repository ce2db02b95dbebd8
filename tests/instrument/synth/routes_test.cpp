// Blocks that feed other blocks.

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <numbers>

#include "instrument/numbers/block_params.h"
#include "instrument/synth/modulation.h"
#include "instrument/synth/player.h"
#include "instrument/synth/spectrum.h"

using P = BlockParam;

namespace {

constexpr double kRate = Player::kRate;
constexpr int kSpectrum = 65536;

struct Route {
  const char* name;
  int param;
  double value;
};
constexpr Route kRoutes[] = {
    {"DFM", P::kDFM, 1}, {"AFM", P::kAFM, 1}, {"AM", P::kAM, 1}, {"Blend", P::kBlend, 1}};

// Block 0 feeds block 1.
void Connect(Player& p, const Route& route) {
  p.Set(1, P::kOscOn, 1);
  // Targets count from 1 here, so 2 means block 1.
  p.Set(0, P::kSendTo, 2);
  p.Set(0, route.param, route.value);
  // One buffer is rendered with the route in place before MakeRoom is called, and both happen
  // before the first note.
  p.Play(128);
  p.MakeRoom();
}

double Hertz(int key) {
  return 440 * std::exp2((key - 69) / 12.0);
}

TEST(Routes, EachNoteIsModulatedByItsOwnKeyPress) {
  for (const Route& route : kRoutes) {
    Player p;
    Connect(p, route);
    // Two octaves down, the modulator runs at a quarter of its key's frequency: 110 Hz under key
    // 69, about 155.6 Hz under key 75.
    p.Set(0, P::kOctave, -2);
    p.Set(0, P::kVolume, 2);  // deep frequency modulation would move the notes
    const int keys[] = {69, 75};
    for (int i = 0; i < 2; ++i) {
      // The notes that one key press starts in both blocks share a lane, 40 for the first key and
      // 41 for the second.
      for (int block : {0, 1}) p.On(keys[i], p.now, block, 40 + i);
    }
    p.Play(24000, 1);
    const Spectrum spectrum(p.Play(kSpectrum, 1), kRate);
    for (int i = 0; i < 2; ++i) {
      // Key 69 must have a side tone at 440 + 110 = 550 Hz. If it were moved by the other key's
      // modulator, there would be tones at 440 + 155.6 and 440 - 155.6 Hz, and those must be
      // missing.
      const double own = Hertz(keys[i]) / 4, other = Hertz(keys[1 - i]) / 4;
      EXPECT_GT(spectrum.Tone(Hertz(keys[i]) + own), -60) << route.name;
      EXPECT_LT(spectrum.Tone(Hertz(keys[i]) + other), -100) << route.name;
      EXPECT_LT(spectrum.Tone(Hertz(keys[i]) - other), -100) << route.name;
    }
    EXPECT_TRUE(p.engine.IsModulator(0));
    EXPECT_FALSE(p.engine.IsModulator(1));
  }
}

TEST(Routes, AModulatorIsHeardWhateverTheHeardBlockMovesInIt) {
  for (const Route& route : kRoutes) {
    Player p;
    p.Set(1, P::kOscOn, 1);
    // Target 1 is block 0, so here the block with the higher number modulates the lower one.
    p.Set(1, P::kSendTo, 1);
    p.Set(1, route.param, route.value);
    p.Set(1, P::kOctave, -2);
    p.Set(1, P::kVolume, 2);
    p.Link(1, {{ModSource::kBlockOutput, P::kPan, 0.01f}});
    p.Play(128);
    p.MakeRoom();
    for (const int block : {0, 1}) p.On(69, p.now, block, 40);
    p.Play(24000, 0);
    // The side tone at 440 + 110 = 550 Hz shows that block 1 still reaches block 0.
    EXPECT_GT(Spectrum(p.Play(kSpectrum, 0), kRate).Tone(1.25 * Hertz(69)), -60) << route.name;
  }
}

TEST(Routes, ABlockThatTurnsItselfUpEndsWhereItsKnobDoes) {
  // Gives the level time to climb for a second, then takes the peak of the next 4800 frames, which
  // hold 22 cycles of 220 Hz.
  const auto play = [](double volume, float amount) {
    Player p;
    p.Set(0, P::kVolume, volume);
    p.Link(0, {{ModSource::kBlockOutput, P::kVolume, amount}});
    p.On(57, 0);
    p.Play(48000);
    const std::vector<float> sound = p.Play(4800);
    return *std::max_element(sound.begin(), sound.end());
  };
  // A louder output raises the volume, which makes the output louder again. This climb has to stop
  // at the level that a volume of 500 gives without a link.
  EXPECT_NEAR(play(50, 1) / play(500, 0), 1, 0.01);
}

// New harmonics that lie above hearing must not come back down. Each step of the setting is cleaner.
TEST(Routes, AModulatedWaveStaysClean) {
  struct Case {
    int key;
    double depth;
    std::array<double, 4> noise;  // x2, x4, x8, x16
  };
  for (const Case& c : {Case{69, 50, {-80, -100, -110, -120}},
                        {81, 50, {-67, -83, -96, -103}},
                        {93, 50, {-55, -67, -78, -82}},
                        {69, 100, {-64, -81, -94, -107}}}) {
    // The loudest partial without oversampling. The other steps must stay within 1 dB of it, since
    // a setting may change the dirt but not the level.
    double plain = 0;
    for (int step = 0; step <= 4; ++step) {
      Player p;
      Connect(p, {"DFM", P::kDFM, 1});
      p.Set(0, P::kDFMGain, c.depth);
      p.Set(1, P::kWaveform, 2);
      for (const int block : {0, 1}) {
        p.engine.Block(block).SetOversampling(1 << step, 2);
        // Both waves begin anew with the note, so their phases stand alike in each step and the
        // steps can be compared.
        p.Set(block, P::kRetrigger, 1);
        p.On(c.key, p.now, block, 40);
      }
      p.Play(9600, 1);
      const Spectrum spectrum(p.Play(kSpectrum, 1), kRate);
      const double loudest = spectrum.Loudest(20, 6000);
      if (step == 0) plain = loudest;
      EXPECT_NEAR(loudest, plain, 1) << c.key;
      // Carrier and modulator have the same pitch, so true side tones fall on its harmonics. What
      // lies between them has been folded back.
      const double noise = spectrum.LoudestBesideHarmonics(Hertz(c.key), 20, 20000) - loudest;
      // Step 0 has no limit of its own and must only stay below the loudest partial. Step 3 is x8
      // and reads noise[2].
      EXPECT_LT(noise, step == 0 ? 0 : c.noise[step - 1]) << c.key << " x" << (1 << step);
    }
  }
}

// A signal from outside gives a noise its own spectrum.
TEST(Routes, TheVocoderCarriesTheSpectrumOfItsInput) {
  for (const int bands : {4, 8, 40, 110}) {
    Player p;
    p.Set(0, P::kWaveform, 8);
    p.Set(0, P::kVocoder, 1);
    p.Set(0, P::kVocBands, bands);
    // As long as the Player's buffer, so each Play of 128 frames is one call of the engine and
    // reads exactly the piece handed over before it.
    std::vector<float> voice(128);
    p.On(60, 0);
    const auto level = [&](double input, double heard) {
      std::vector<float> sound;
      for (int i = 0; i < 384; ++i) {
        for (int k = 0; k < 128; ++k) {
          // The angle counts on over all pieces; starting again at 0 in each would add a step
          // every 128 frames.
          voice[k] = static_cast<float>(0.5 * std::sin(2 * std::numbers::pi * input * (128 * i + k) / kRate));
        }
        p.engine.SetSidechain(0, voice.data(), voice.data());
        const std::vector<float> piece = p.Play(128);
        // The first 128 pieces, 16384 frames, are left out so that the bands can settle after the
        // input has changed.
        if (i >= 128) sound.insert(sound.end(), piece.begin(), piece.end());
      }
      return Spectrum(sound, kRate).Loudest(heard / 1.1, heard * 1.1);
    };
    // The same range of the noise is measured with an input inside it and one far away. For 150 Hz
    // it goes from 136 to 165 Hz.
    EXPECT_GT(level(150, 150), level(6000, 150) + 10) << bands;
    EXPECT_GT(level(6000, 6000), level(150, 6000) + 10) << bands;
  }
}

}  // namespace
