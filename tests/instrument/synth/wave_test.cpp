/*
 * Checks the oscillators from their tables up to the finished sound. Signals are compared with
 * textbook formulas, examined for aliases through Spectrum, or rendered twice in different ways
 * that have to agree. Player serves tests with one steady oscillator, while EveryWave runs through
 * the combinations of wave and options with moving inputs. The last tests cover the table cache on
 * disk and the drawn curve with the table that is rendered from it.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "instrument/synth/spectrum.h"
#include "instrument/synth/waves/custom_waveform.h"
#include "instrument/synth/waves/wave_generator.h"
#include "instrument/synth/waves/wave_kernels.h"
#include "support/dsp/cpu.h"
#include "support/files.h"
#include "support/random.h"
#include "support/temporary_folder.h"

namespace {

constexpr double kRate = 48000;
constexpr int kPiece = 128;

double Hertz(int key) {
  return 440 * std::exp2((key - 69) / 12.0);
}

// One oscillator that is asked for a piece at a time.
struct Player {
  // Buffers here have eight spare values behind the frames in use; Play cuts them off its result.
  Player(Wave wave, double hertz, double pulseWidth = 0.5)
      : step(kPiece + 8, static_cast<float>(hertz / kRate)),
        width(kPiece + 8, static_cast<float>(pulseWidth)) {
    request.wave = wave;
    request.step = step.data();
    // The width stays unset at 0.5, so that the generator's path without a pulse width is tested
    // too.
    if (pulseWidth != 0.5) request.pulseWidth = width.data();
    request.noise = &noise;
  }
  // Assigning may move the vectors, so the pointers are handed over anew each time.
  void Filter(FilterType type, double hertz, double resonance = 0) {
    cutoff.assign(kPiece + 8, static_cast<float>(hertz));
    reso.assign(kPiece + 8, static_cast<float>(resonance));
    request.filter = {type, kRate, cutoff.data(), reso.data()};
  }
  // A piece may not exceed kPiece, since the inputs hold no more. They are constant, so each piece
  // can read them from the start; only the phase in part moves on, also from one call to the next.
  std::vector<float> Play(int frames, int piece = kPiece) {
    std::vector<float> result(frames + 8);
    for (int i = 0; i < frames; i += piece) {
      GenerateWave(request, &part, 1, &result[i], nullptr, std::min(piece, frames - i));
    }
    result.resize(frames);
    return result;
  }

  WaveRequest request;
  WavePart part;
  std::vector<float> step, width, cutoff, reso;
  uint32_t noise = 1;
};

// Value of a wave at a phase, as the books have it.
double Plain(Wave wave, double x, double w) {
  // The pulse width bends the phase: the part before w fills the first half of the cycle, the rest
  // the second. With w = 0.25, x = 0.125 becomes s = 0.25, where the sine has its peak.
  const double s = x < w ? 0.5 * x / w : 0.5 + 0.5 * (x - w) / (1 - w);
  switch (wave) {
    case Wave::kSine:
      return std::sin(2 * std::numbers::pi * s);
    case Wave::kTriangle:
      return 1 - 4 * std::abs(s - 0.5);
    case Wave::kSawUp:
      return 2 * s - 1;
    case Wave::kSawDown:
      return 1 - 2 * s;
    case Wave::kSquare:
      return x < w ? 1 : -1;
    case Wave::kExpRampUp:
      return 2 * s * s - 1;
    case Wave::kExpRampDown:
      return 2 * (1 - s) * (1 - s) - 1;
    default:
      return 0;
  }
}

constexpr Wave kPitched[] = {Wave::kSine,   Wave::kTriangle,  Wave::kSawUp,      Wave::kSawDown,
                             Wave::kSquare, Wave::kExpRampUp, Wave::kExpRampDown};

}  // namespace

TEST(Waves, HaveTheirShapesAtEveryPulseWidth) {
  for (const Wave wave : kPitched) {
    for (const double width : {0.5, 0.25, 0.9}) {
      // 50 Hz at 48000 frames a second makes one cycle of exactly 960 frames, so i / 960 is the
      // phase.
      Player player(wave, 50, width);
      const std::vector<float> signal = player.Play(960);
      for (int i = 0; i < 960; ++i) {
        const double x = i / 960.0;
        // Next to a jump or a corner a clean wave rings.
        if (std::min({x, 1 - x, std::abs(x - width)}) < 0.03) continue;
        ASSERT_NEAR(signal[i], Plain(wave, x, width), 0.02) << int(wave) << " at " << x << " width " << width;
      }
    }
  }
}

TEST(Waves, HighNotesStayClean) {
  for (const Wave wave : kPitched) {
    for (const double width : {0.5, 0.25}) {
      // Key 33 is 55 Hz, almost 19 bins from one harmonic to the next. Spectrum leaves out 8 bins
      // on either side of each, so below about 47 Hz no bin would be left to judge.
      for (const int key : {33, 57, 69, 76, 81, 86, 90, 93}) {
        Player player(wave, Hertz(key), width);
        const Spectrum spectrum(player.Play(1 << 14), kRate);
        // Partials above half the rate fold back between the harmonics: at 1760 Hz the 16th, 28160
        // Hz, would appear at 19840 Hz, well away from the 11th at 19360 Hz.
        EXPECT_LT(spectrum.LoudestBesideHarmonics(Hertz(key), 0, 20000) - spectrum.Tone(Hertz(key)), -75)
            << "wave " << int(wave) << " key " << key << " width " << width;
      }
    }
  }
}

TEST(Waves, KeepTheirPitch) {
  for (int key = 21; key <= 108; ++key) {
    Player player(Wave::kSine, Hertz(key));
    const int frames = 96000;
    const std::vector<float> signal = player.Play(frames);
    // The phase that is reached after two seconds tells how far the pitch was off on average.
    const double cycles = Hertz(key) * frames / kRate;
    double error = player.part.phase * 0x1p-32 - (cycles - std::floor(cycles));
    // Takes the short way round the cycle: 0.01 reached where 0.99 was due gives -0.98, which
    // becomes 0.02.
    error -= std::round(error);
    // The error in cents. At 440 Hz there are 880 cycles, so 0.01 cents allows about 0.005 of a
    // cycle.
    EXPECT_LT(std::abs(1200 * std::log2(1 + error / cycles)), 0.01) << key;
  }
}

// All ways to play a wave: bent, read elsewhere, oversampled, filtered, three parts at once.
class EveryWave : public testing::Test {
 protected:
  static constexpr int kFrames = 640;

  // The seed is fixed, so each run gets the same inputs. The pitch wanders by a small factor per
  // frame, while width and cutoff leap about at random.
  EveryWave() {
    Random random(3);
    double hertz = 300;
    for (int i = 0; i < kFrames + 8; ++i) {
      step.push_back(static_cast<float>((hertz *= random.Uniform(0.99, 1.012)) / kRate));
      width.push_back(static_cast<float>(random.Uniform(0.2, 0.8)));
      offset.push_back(static_cast<float>(2 + 0.7 * std::sin(i * 0.03)));
      cutoff.push_back(static_cast<float>(random.Uniform(500, 900)));
      resonance.push_back(0.5f);
    }
  }

  template <class Check>
  void ForAll(Check check) {
    // Relies on kCustom being the highest value; a wave placed behind it would not be visited.
    for (int wave = 0; wave <= static_cast<int>(Wave::kCustom); ++wave) {
      // Each bit switches one option on: variant 11 = 8 + 2 + 1 has a filter, an offset and a
      // pulse width.
      for (int variant = 0; variant < 16; ++variant) {
        WaveRequest request;
        request.wave = static_cast<Wave>(wave);
        request.drawn = drawn.get();
        request.step = step.data();
        if (variant & 1) request.pulseWidth = width.data();
        if (variant & 2) request.offset = offset.data();
        if (variant & 4) request.perFrame = 2;
        // Needs the pulse width set above, because whether the filter can serve a wave depends on
        // it.
        if (variant & 8 && !WaveFilter::Serves(request.wave, request.pulseWidth)) continue;
        if (variant & 8) request.filter = {FilterType::kBandPass, kRate, cutoff.data(), resonance.data()};
        SCOPED_TRACE("wave " + std::to_string(wave) + " variant " + std::to_string(variant));
        check(request);
      }
    }
  }

  // Rendering changes the parts, so each of two renderings under comparison needs a Result of its
  // own to start from the same state.
  struct Result {
    std::vector<float> left = std::vector<float>(kFrames + 8), right = left;
    WavePart parts[3] = {{1u << 30, 1, 0.5f, 0.4f}, {5, 1.01f, 0.3f, 0.3f}, {77, 0.98f, 0.1f, 0.2f}};
  };

  std::vector<float> step, width, offset, cutoff, resonance;
  std::shared_ptr<const WaveBank> drawn = MakeDrawnWave(CustomWaveform().table);
};

TEST_F(EveryWave, SoundsTheSameInPieces) {
  // Takes the request by value, because the loop below moves its pointers along.
  ForAll([&](WaveRequest request) {
    Result whole, pieces;
    GenerateWave(request, whole.parts, 3, whole.left.data(), whole.right.data(), kFrames);
    // The pieces have 1, 7, 19, 43, 91, 187 and at last 292 frames, together 640.
    for (int i = 0, n = 1; i < kFrames; i += n, n = n * 2 + 5) {
      n = std::min(n, kFrames - i);
      GenerateWave(request, pieces.parts, 3, &pieces.left[i], &pieces.right[i], n);
      // Without this every piece would read pitch, width and cutoff from the first frame again.
      request.Advance(n);
    }
    for (int i = 0; i < kFrames; ++i) {
      const double near = request.perFrame > 1 ? 2e-3 : 5e-4;
      ASSERT_NEAR(whole.left[i], pieces.left[i], near) << i;
      ASSERT_NEAR(whole.right[i], pieces.right[i], near) << i;
    }
    // Sound may differ by rounding, but the phase must match to the bit, or the two would drift
    // apart.
    for (int k = 0; k < 3; ++k) EXPECT_EQ(whole.parts[k].phase, pieces.parts[k].phase);
  });
}

#if defined(__x86_64__)
TEST_F(EveryWave, SoundsTheSameOnEveryProcessor) {
  if (!HasAvx2()) GTEST_SKIP();
  const FastAWTables& shared = GetAWTables();
  const WaveTablesView tables{ViewOf(shared.Saw()), ViewOf(shared.Parabola()), ViewOf(*drawn),
                              shared.Harmonics(0)};
  ForAll([&](const WaveRequest& request) {
    Result a, b;
    // The kernel is chosen by these two, so they have to agree with what the request contains.
    const bool bent = request.pulseWidth, steep = request.filter.type != FilterType::kOff;
    FindWaveBaseline(request.wave, bent, steep)(tables, request, a.parts, 3, a.left.data(), a.right.data(),
                                                100);
    FindWaveAvx2(request.wave, bent, steep)(tables, request, b.parts, 3, b.left.data(), b.right.data(), 100);
    for (int i = 0; i < 100; ++i) {
      ASSERT_NEAR(a.left[i], b.left[i], 3e-5) << i;  // those from before 2013 round more often
      ASSERT_NEAR(a.right[i], b.right[i], 3e-5) << i;
    }
    for (int k = 0; k < 3; ++k) EXPECT_EQ(a.parts[k].phase, b.parts[k].phase);
  });
}
#endif

TEST(Waves, TheSteepFilterLeavesHarmonicsOut) {
  const double hertz = 220, cutoff = 1210;  // between the fifth and the sixth harmonic
  for (const Wave wave : {Wave::kSawUp, Wave::kSquare}) {
    // The change in dB that the filter makes to one harmonic. The same player first sounds without
    // it; its phase runs on, which does not matter for magnitudes.
    const auto level = [&](FilterType type, int harmonic) {
      Player player(wave, hertz);
      const double plain = Spectrum(player.Play(1 << 14), kRate).Tone(harmonic * hertz);
      player.Filter(type, cutoff);
      return Spectrum(player.Play(1 << 14), kRate).Tone(harmonic * hertz) - plain;
    };
    // The square has only odd harmonics, so only odd ones are asked for. What passes is expected
    // 2.5 dB lower than without the filter.
    EXPECT_NEAR(level(FilterType::kLowPass, 3), -2.5, 0.1);
    EXPECT_NEAR(level(FilterType::kLowPass, 5), -2.5, 0.1);
    EXPECT_LT(level(FilterType::kLowPass, 7), -80);
    EXPECT_LT(level(FilterType::kHighPass, 5), -80);
    EXPECT_NEAR(level(FilterType::kHighPass, 7), -2.5, 0.1);
    EXPECT_LT(level(FilterType::kBandPass, 1), -80);
    EXPECT_LT(level(FilterType::kBandPass, 9), -80);
  }
  // With a sine the fundamental itself meets the cutoff, at 3% below and above it and an octave
  // away on both sides.
  for (const double factor : {0.5, 0.97, 1.03, 2.0}) {
    Player player(Wave::kSine, cutoff * factor);
    const double plain = Spectrum(player.Play(1 << 14), kRate).Tone(cutoff * factor);
    player.Filter(FilterType::kLowPass, cutoff);
    const double gain = Spectrum(player.Play(1 << 14), kRate).Tone(cutoff * factor) - plain;
    EXPECT_LT(gain, factor < 1 ? -2.3 : -12);
    // Above the cutoff -1000 sets no lower limit, as Spectrum never goes below -240 dB.
    EXPECT_GT(gain, factor < 1 ? -2.7 : -1000);
  }
}

// The filter of the voices and the waves that come filtered must not differ in loudness.
TEST(Waves, ASweepOfTheSteepFilterHasNoSteps) {
  Player player(Wave::kSawUp, 110);
  player.Filter(FilterType::kLowPass, 200, 0.3);
  double largest = 0, last = 0;
  for (int i = 0; i < 400; ++i) {
    // Overwrites the values in place, so the request's pointer stays valid. The 400 * 128 = 51200
    // frames are two octaves, from 200 to 800 Hz, and pass several harmonics of 110 Hz.
    for (int j = 0; j < kPiece; ++j)
      player.cutoff[j] = static_cast<float>(200 * std::exp2((i * kPiece + j) / 25600.0));
    for (const float x : player.Play(kPiece)) {
      // The last sample is kept from piece to piece, so a step at a border counts as well. A saw
      // without a filter would jump by about 2 in each cycle.
      largest = std::max(largest, std::abs(x - last));
      last = x;
    }
  }
  EXPECT_LT(largest, 0.5);
}

TEST(Waves, ADrawnWaveSoundsAsDrawnAndStaysClean) {
  CustomWaveform wave;
  wave.points = {{0, -1}, {0.3, 1}, {0.3, 0}, {0.8, -0.5, 0.7}, {1, 0.5}};
  // The drawn wave is made from the table, not from the points, so the table has to be rendered
  // first.
  wave.RenderTable();
  const auto drawn = MakeDrawnWave(wave.table);
  Player low(Wave::kCustom, 50);
  // The request holds a bare pointer; drawn has to outlive the players.
  low.request.drawn = drawn.get();
  const auto signal = low.Play(960);
  for (int i = 0; i < 960; ++i) {
    const double x = i / 960.0;
    if (std::min({x, 1 - x, std::abs(x - 0.3)}) < 0.03) continue;
    ASSERT_NEAR(signal[i], wave.GetSample(x), 0.02) << x;
  }
  for (const int key : {69, 81, 93}) {
    Player high(Wave::kCustom, Hertz(key));
    high.request.drawn = drawn.get();
    const Spectrum spectrum(high.Play(1 << 14), kRate);
    EXPECT_LT(spectrum.LoudestBesideHarmonics(Hertz(key), 0, 20000) - spectrum.Tone(Hertz(key)), -70) << key;
  }
}

TEST(Waves, NoiseIsEvenAndRepeatsForItsSeed) {
  Player a(Wave::kNoise, 100), b(Wave::kNoise, 5000);
  a.noise = b.noise = 4711;
  const auto signal = a.Play(48000);
  // Neither the pitch nor the length of the pieces may change the noise; only the seed counts.
  EXPECT_EQ(signal, b.Play(48000, 100));
  double sum = 0, squares = 0;
  for (const float x : signal) sum += x, squares += x * x;
  EXPECT_NEAR(sum / 48000, 0, 0.01);
  // Even noise from -1 to 1 has a mean square of 2 * 2 / 12 = 1/3.
  EXPECT_NEAR(squares / 48000, 1 / 3.0, 0.01);
}

TEST(Waves, WithoutAWaveThereIsSilence) {
  // The custom wave has no drawn table here, and -1 is no wave at all; both must give zeros
  // instead of failing.
  for (const Wave wave : {Wave::kRandomSquare, Wave::kSample, Wave::kCustom, static_cast<Wave>(-1)}) {
    Player player(wave, 100);
    EXPECT_EQ(player.Play(50), std::vector<float>(50)) << int(wave);
  }
}

TEST(WaveTables, ComeFromTheirFileAndSurviveABadOne) {
  const TemporaryFolder folder;
  const std::filesystem::path file = folder.Path() / FastAWTables::kCacheFile;
  // Made without a folder, as the measure for those that go through the file.
  const FastAWTables tables({});
  const auto equal = [&] {
    const FastAWTables again(folder.Path());
    const size_t size = static_cast<size_t>(tables.Saw().Rows()) * WaveBank::kRow * sizeof(WaveBank::Entry);
    return std::memcmp(tables.Saw().Entries(), again.Saw().Entries(), size) == 0;
  };
  // The first call finds an empty folder and leaves the file behind that is read next.
  EXPECT_TRUE(equal());
  std::string good;
  ASSERT_TRUE(ReadFile(file, 1 << 24, good));
  ASSERT_EQ(good.size(), 2129936u);
  // The length is given because the text contains zero bytes, at which it would otherwise end.
  EXPECT_EQ(good.substr(0, 12), std::string("\x05\0\x70\x0C\1\0\0\0\x82\0\0\0", 12));

  std::string otherVersion = good, notANumber = good;
  otherVersion[4] = 2;
  // As a little-endian float these four bytes are NaN: the size and the start of the file stay
  // right, only one value is bad.
  notANumber.replace(20 * 4096 * 4 + 16, 4, "\xFF\xFF\xFF\x7F");
  for (const std::string& bad : {otherVersion, notANumber, good.substr(0, good.size() - 1), std::string()}) {
    ASSERT_TRUE(WriteFile(file, bad));
    // The tables must be right although the file is bad, and the same call has to replace that
    // file.
    EXPECT_TRUE(equal());
    std::string now;
    ASSERT_TRUE(ReadFile(file, 1 << 24, now));
    EXPECT_EQ(now, good) << "not written anew";
  }
}

TEST(CustomWaveform, FollowsItsPoints) {
  const auto at = [](std::vector<CustomWaveform::Point> points, double phase) {
    CustomWaveform wave;
    wave.points = std::move(points);
    return wave.CalculateSampleFromPoints(phase);
  };
  EXPECT_EQ(at({}, 0.5), 0);
  EXPECT_EQ(at({{0.5, 0.7}}, 0.2), 0.7);
  EXPECT_EQ(at({{0.2, 0.3}, {0.8, 0.6}}, 0.1), 0.6);  // before the first point holds what the last one said
  EXPECT_EQ(at({{0, 0.3}, {1, 0.6}}, 1), 0.6);
  // Exactly 1 is the end of the wave, but anything beyond it wraps round to the start.
  EXPECT_NEAR(at({{0, 0.3}, {1, 0.6}}, 1.0000001), 0.3, 1e-6);
  // Where two points share a place, the later one counts.
  EXPECT_EQ(at({{0, 0}, {0.5, 0.2}, {0.5, 0.9}, {1, 1}}, 0.5), 0.9);
  // So slight a curve counts as a straight line.
  EXPECT_EQ(at({{0, 0, 0.0005}, {1, 1}}, 0.25), 0.25);
  // A curve of 0.5 gives 1 - 0.5^4 = 0.9375 halfway, and -0.5 gives 0.5^4 = 0.0625. A positive
  // curve bulges upwards on a falling line too.
  EXPECT_DOUBLE_EQ(at({{0, 0, 0.5}, {1, 1}}, 0.5), 0.9375);
  EXPECT_DOUBLE_EQ(at({{0, 0, -0.5}, {1, 1}}, 0.5), 0.0625);
  EXPECT_DOUBLE_EQ(at({{0, 1, 0.5}, {1, 0}}, 0.5), 0.9375);
  EXPECT_DOUBLE_EQ(at({{0, 0, 1 / 3.0, 1}, {1, 1}}, 0.5), 0.5);
  EXPECT_DOUBLE_EQ(at({{0, 0, 1 / 3.0, 1}, {1, 1}}, 0.25), 0.1);
}

TEST(CustomWaveform, ItsTableCanBeReadAnywhere) {
  CustomWaveform wave;
  // 2048 steps and one closing entry, which lets phase 1 keep a value of its own.
  ASSERT_EQ(wave.table.size(), 2049u);
  EXPECT_EQ(wave.table[512], 1);
  EXPECT_EQ(wave.table[1536], -1);
  // All three are phase 0.1 after wrapping; on the first slope of the default triangle that gives
  // 4 * 0.1 = 0.4.
  for (const double phase : {-7.9, 0.1, 2.1}) {
    EXPECT_NEAR(wave.GetSample(phase), 0.4, 1e-9);
    EXPECT_NEAR(wave.GetSampleCubic(phase), 0.4, 1e-9);
  }
  wave.points.back().y = 0.5;
  // GetSample reads the table, so a changed point is heard only after this.
  wave.RenderTable();
  EXPECT_EQ(wave.GetSample(1), 0.5);
  EXPECT_EQ(wave.GetSample(std::nan("")), 0);
  EXPECT_EQ(wave.GetSampleCubic(INFINITY), 0);
}
