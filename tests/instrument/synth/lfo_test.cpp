/*
 * Runs SynthLFO without a synth around it and compares its phase, waves and envelope with numbers
 * that can be worked out by hand. Song keeps the settings, the modulation and the clock, hands
 * them to the LFO piece by piece and moves the beat on after each piece, so a test can change them
 * between two calls of Play. Tests of the start, the envelope or odd phases call the LFO directly.
 */
#include "instrument/synth/lfo.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

#include "instrument/synth/waves/wave_tables.h"

namespace {

constexpr double kRate = 48000;

// Runs an LFO along a song, in pieces of changing length.
struct Song {
  explicit Song(LfoSettings s = {}) : settings(s) {}

  std::vector<float> Play(double seconds) {
    std::vector<float> result;
    for (int left = static_cast<int>(std::lround(seconds * kRate)), n = 0; left > 0; left -= n) {
      // Starting from 3, the pieces are 22, 21 and 14 frames long and so on, 127 at most, with the
      // last one cut to what is left. The sequence goes on from one Play to the next.
      n = std::min(left, 1 + (piece = piece * 7 % 127));
      Row row;
      const ModValue out = lfo.Process(settings, modulation, transport, row, n);
      for (int i = 0; i < n; ++i) result.push_back(out.At(i));
      // The beat moves after Process, so the LFO sees the beat at which the piece begins. At 120
      // beats a minute, 96 frames are 0.004 beats.
      transport.beat += n / kRate * transport.BeatsPerSecond();
    }
    return result;
  }

  LfoSettings settings;
  LfoModulation modulation;
  SongClock transport;
  SynthLFO lfo{kRate};
  // This must not be a multiple of 127, or the product would stay 0 and each piece would be a
  // single frame.
  int piece = 3;
};

// Measures round the cycle and ignores whole turns: 0.98 and 0.01 are 0.03 apart, not 0.97. That
// lets the expected value be a count of cycles.
double Distance(double phase, double expected) {
  const double distance = phase - expected;
  return std::abs(distance - std::round(distance));
}

double LargestStep(const std::vector<float>& signal) {
  double largest = 0;
  for (size_t i = 1; i < signal.size(); ++i)
    largest = std::max<double>(largest, std::abs(signal[i] - signal[i - 1]));
  return largest;
}

LfoSettings Wave(int wave, double hertz = 2) {
  LfoSettings settings;
  settings.wave = wave;
  settings.rate = hertz;
  return settings;
}

}  // namespace

TEST(Lfo, RatesAreHertzOrNoteValues) {
  // A change of 1/3 takes 1 Hz to 10, and -2 stops at the lower end, 0.1. With sync the tempo
  // scales the result: 2 Hz at 120 becomes 1.5 at 90, while a tempo of 5 gives the same as 120.
  const struct {
    double rate, change, tempo, hertz;
    bool sync;
  } cases[] = {
      {0.1, 0, 120, 0.1, false},  {100, 0, 120, 100, false}, {1, 1 / 3.0, 120, 10, false},
      {100, -2, 120, 0.1, false}, {100, 0, 120, 2048, true}, {0.1, 0, 120, 1 / 16.0, true},
      {0.596, 0, 120, 2, true},  // "1/1" is one beat
      {0.596, 0, 90, 1.5, true},  {0.596, 0, 5, 2, true},
  };
  for (const auto& c : cases) {
    Song song(Wave(LfoSettings::kSine, c.rate));
    song.settings.sync = c.sync;
    song.settings.retrigger = LfoSettings::kRestart;
    song.modulation.rate = c.change;
    song.transport.tempo = c.tempo;
    song.Play(0.1);
    // Cycle and phase together count the turns since the start, so a rate that is wrong by whole
    // cycles can't hide behind the right phase.
    EXPECT_NEAR(static_cast<double>(song.lfo.Cycle()) + song.lfo.Phase(), c.hertz * 0.1, 1e-6 * c.hertz)
        << c.rate;
  }
}

TEST(Lfo, FollowsTheSongAndItsJumps) {
  Song song(Wave(LfoSettings::kSine, 3));
  song.transport.beat = 100.3;
  // The LFO stands where it would be had it run since beat 0: beat 100.3 at two beats a second is
  // 50.15 seconds, and 3 Hz makes that 150.45 cycles.
  const auto phase = [&] { return 3 * song.transport.beat / song.transport.BeatsPerSecond(); };
  song.Play(0.2);
  EXPECT_LT(Distance(song.lfo.Phase(), phase()), 1e-6);
  song.transport.beat = 8.1;
  song.Play(0.001);
  EXPECT_LT(Distance(song.lfo.Phase(), phase()), 1e-6);
}

TEST(Lfo, AnotherRateLeavesNoStepAndFindsBackToTheSong) {
  Song song(Wave(LfoSettings::kSine, 3));
  song.transport.beat = 1000.3;
  std::vector<float> signal = song.Play(0.2);
  // By now the beat is 1000.7, or 500.35 seconds. There 3 Hz is at phase 0.05 and 5 Hz at 0.75, so
  // the LFO has to slide to its new place.
  song.settings.rate = 5;
  const std::vector<float> after = song.Play(5);
  signal.insert(signal.end(), after.begin(), after.end());
  // A sine of 5 Hz moves by at most 2 * pi * 5 / 48000, about 0.00065, from one frame to the next,
  // which leaves little room for catching up.
  EXPECT_LT(LargestStep(signal), 0.001);
  EXPECT_LT(Distance(song.lfo.Phase(), 5 * song.transport.beat / 2), 0.001);
}

TEST(Lfo, SwingStretchesTheFirstOfTwoCycles) {
  Song song(Wave(LfoSettings::kSawUp, 0.596));  // "1/1": two cycles a second
  song.settings.sync = true;
  song.settings.swing = 0.5;
  const auto signal = song.Play(1);
  int jump = 0;
  // Finds the first fall of the saw. The margins at both ends leave out the falls that belong to
  // the start and end of the pair.
  for (int i = 100; i < 47900 && !jump; ++i) jump = signal[i] - signal[i - 1] < -0.5 ? i : 0;
  // Without swing the first cycle would end at 0.5 seconds.
  EXPECT_NEAR(jump / kRate, 0.65, 0.003);
}

TEST(Lfo, AHeldCycleStaysAtItsEnd) {
  for (const auto& [wave, end] :
       {std::pair(LfoSettings::kSawUp, 1.f), {LfoSettings::kSine, 0.f}, {LfoSettings::kExpRampDown, -1.f}}) {
    Song song(Wave(wave, 10));
    song.settings.hold = true;
    song.lfo.Trigger(song.settings, 0.3, 5, 1);
    const auto signal = song.Play(1);
    // A cycle of 10 Hz has 4800 frames, so this is its middle, which shows that the wave runs
    // normally before it is held.
    EXPECT_NEAR(signal[2400], wave == LfoSettings::kSawUp ? 0 : wave == LfoSettings::kSine ? 0 : -0.5, 0.01);
    for (int i = 4801; i < 48000; ++i) ASSERT_NEAR(signal[i], end, 1e-3) << wave << " " << i;
    // A new note lets the held cycle run again: the last of these 2400 frames must match frame
    // 2399 of the first run.
    song.lfo.Trigger(song.settings, 0, 0, 1);
    EXPECT_LT(std::abs(song.Play(0.05).back() - signal[2399]), 1e-3);
  }
}

TEST(Lfo, NotesStartItWhereTheSettingsSay) {
  const auto start = [](int retrigger, bool random, uint32_t seed) {
    SynthLFO lfo;
    LfoSettings settings;
    settings.retrigger = retrigger;
    settings.randomStart = random;
    lfo.Trigger(settings, 0.3, 7, seed);
    return lfo.Phase();
  };
  // A restart ignores the 0.3 that is passed in, while kPerVoice takes it. A random start depends
  // on the seed and not on the retrigger mode.
  EXPECT_EQ(start(LfoSettings::kRestart, false, 5), 0);
  EXPECT_EQ(start(LfoSettings::kPerVoice, false, 5), 0.3);
  EXPECT_EQ(start(LfoSettings::kPerVoice, true, 5), start(LfoSettings::kRestart, true, 5));
  EXPECT_NE(start(LfoSettings::kPerVoice, true, 5), start(LfoSettings::kPerVoice, true, 6));
}

TEST(Lfo, MirrorTurnsOnlyEvenWaves) {
  for (int wave = LfoSettings::kSine; wave <= LfoSettings::kRandomSquare; ++wave) {
    Song plain(Wave(wave)), mirrored(Wave(wave));
    mirrored.settings.mirror = true;
    // After 0.1 seconds at 2 Hz the phase is 0.2, where a sine is about 0.95, so a turned sign
    // can't be missed.
    const float a = plain.Play(0.1).back(), b = mirrored.Play(0.1).back();
    const bool turns =
        wave <= LfoSettings::kTriangle || wave == LfoSettings::kSquare || wave >= LfoSettings::kNoise;
    EXPECT_FLOAT_EQ(b, turns ? -a : a) << wave;
  }
}

TEST(Lfo, RandomWavesChangeWithEachCycle) {
  Song steps(Wave(LfoSettings::kRandomSquare, 10)), smooth(Wave(LfoSettings::kNoise, 10));
  const auto a = steps.Play(1), b = smooth.Play(1);
  // A cycle has 4800 frames. The loop stops before the tenth because frame 9 * 4800 + 5800 would
  // lie behind the end of the second.
  for (int cycle = 0; cycle < 9; ++cycle) {
    EXPECT_NEAR(a[cycle * 4800 + 1000], a[cycle * 4800 + 4000], 1e-6);
    EXPECT_GT(std::abs(a[cycle * 4800 + 1000] - a[cycle * 4800 + 5800]), 1e-3);
    // The smooth wave passes through the value of the stepped one where each cycle begins.
    EXPECT_NEAR(b[cycle * 4800], a[cycle * 4800 + 1000], 1e-3);
  }
  EXPECT_LT(LargestStep(b), 0.001);
}

TEST(Lfo, GainAndPhaseGlideAndTheDrawnWaveIsRead) {
  std::vector<double> table(2049);
  // The table is a ramp, so what is read from it is the phase itself.
  for (int i = 0; i < 2049; ++i) table[i] = i / 2048.0;
  LfoSettings settings = Wave(LfoSettings::kCustom, 1);
  settings.custom = table.data();
  settings.retrigger = LfoSettings::kRestart;
  Song song(settings);
  auto signal = song.Play(0.25);
  EXPECT_NEAR(signal.back(), 0.25, 1e-3);
  song.settings.gain = 0.4;
  song.modulation.startPhase = 0.2;
  const auto after = song.Play(0.25);
  signal.insert(signal.end(), after.begin(), after.end());
  // Half a second at 1 Hz is phase 0.5. The shift of 0.2 makes it 0.7, and the gain scales that to
  // 0.28.
  EXPECT_NEAR(signal.back(), 0.4 * 0.7, 1e-3);
  EXPECT_LT(LargestStep(signal), 0.1);
}

TEST(Lfo, ItsEnvelopeDecidesAboutTheDepth) {
  LfoSettings settings = Wave(LfoSettings::kSquare, 0.1);
  settings.attack = 100;
  settings.sustain = 0.5;
  for (const double amount : {-1.0, 0.0, 0.6, 1.0}) {
    settings.envAmount = amount;
    SynthLFO lfo(kRate);
    lfo.Trigger(settings, 0, 0, 1);
    // Each call goes on where the last one stopped, so the checks below have to stay in this
    // order.
    const auto level = [&](double seconds) {
      Row row;
      float last = 0;
      for (int i = 0; i < seconds * kRate; i += 96)
        last = lfo.ApplyEnvelope(settings, {}, {0.8f}, row, 96).At(95);
      return last;
    };
    const double a = std::max(amount, 0.0);
    // Halfway through the attack the envelope is at 0.5, as it is later at its sustain. An amount
    // of 0.6 then gives 0.8 * (0.3 + 0.4) = 0.56, and a negative amount counts as 0.
    EXPECT_NEAR(level(0.05), 0.8 * (a * 0.5 + 1 - a), 0.002);
    EXPECT_NEAR(level(1), 0.8 * (a * 0.5 + 1 - a), 0.002);
    lfo.Release();
    EXPECT_NEAR(level(0.6), 0.8 * (1 - a), 0.002);
  }
}

TEST(Lfo, ADrawnWaveIsReadOnlyWhereItIs) {
  // With the same value everywhere, a read inside the table gives 0.5 at whatever place it lands.
  std::vector<double> drawn(kDrawnLength + 1, 0.5);
  LfoSettings settings = Wave(LfoSettings::kCustom);
  settings.custom = drawn.data();
  Row phase;
  const float odd[] = {NAN, -INFINITY, 1e30f, -1e30f, -1e-9f, 1};
  for (int i = 0; i < 6; ++i) phase[i] = odd[i];
  SynthLFO lfo(kRate);
  Row row;
  const ModValue out = lfo.Process(settings, {.phase = phase}, {}, row, 6);
  // The first two phases, NaN and infinity, have no place in a cycle, so their results are left
  // open. The rest, however far out, must wrap into the table.
  for (int i = 2; i < 6; ++i) EXPECT_EQ(out.At(i), 0.5f) << i;
}
