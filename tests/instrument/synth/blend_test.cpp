/*
 * Checks two ways of combining signals: BlendRows works on single frames, SpectralBlend on
 * frequencies. The helpers at the top turn numbers or functions of the frame into rows of at most
 * 128 frames and send them through one of the two. The tests compare samples, levels or spectra,
 * and one plays whole notes through Player to set the spectral types against the plain blend.
 */
#include "instrument/synth/voice/blend.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/player.h"
#include "instrument/synth/spectrum.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

#include "instrument/synth/voice/blend_kernels.h"
#include "support/dsp/cpu.h"
#include "support/random.h"

namespace {

// BlendRows writes the result over its first row, so x[0] is read back. One mode counts for the
// whole row here; {0, modes} elsewhere gives each frame its own.
double Blended(double a, double b, double mode) {
  Row x{}, y{};
  x[0] = static_cast<float>(a), y[0] = static_cast<float>(b);
  BlendRows(x, y, {static_cast<float>(mode)}, 1);
  return x[0];
}

constexpr int kSamples = 128 * 80;

// Two signals through a spectral blend, with a mode that may move. All three are functions of the frame.
template <class A, class B, class Mode>
std::vector<float> SpectralOf(A a, B b, int type, Mode mode, double rate, int samples) {
  SpectralBlend blend(rate);
  std::vector<float> result;
  for (int first = 0, n; first < samples; first += n) {
    // The pieces are 1, 8, 64 and then 128 frames long: 73 * 7 % 128 is 127, and further steps of
    // 128 keep that remainder. The last one takes what is left, 55 of 10240 frames.
    n = std::min(1 + first * 7 % 128, samples - first);
    Row left, with, modes;
    for (int i = 0; i < n; ++i) {
      left[i] = static_cast<float>(a(first + i));
      with[i] = static_cast<float>(b(first + i));
      modes[i] = static_cast<float>(mode(first + i));
    }
    // The result replaces left. It comes 512 frames late, so the blend carries sound from piece to
    // piece, and one object has to serve the whole signal.
    blend.Process(left, nullptr, with, nullptr, {0, modes}, type, n);
    result.insert(result.end(), left.v, left.v + n);
  }
  return result;
}

// The same for two tones.
template <class Mode>
std::vector<float> Spectral(double a, double b, int type, Mode mode, double hertz = 750,
                            double rate = 48000) {
  const auto tone = [=](double level, double pitch) {
    return [=](int i) { return level * std::sin(2 * std::numbers::pi * pitch * i / rate); };
  };
  return SpectralOf(tone(a, hertz), tone(b, 1500), type, mode, rate, kSamples);
}

// Gives a steady sine its amplitude: at 0.5 the mean square is 0.125, twice that is 0.25, and the
// root is 0.5 again. end must be greater than first, as their distance divides the sum.
double Loudness(const std::vector<float>& signal, int first, int end) {
  double sum = 0;
  for (int i = first; i < end; ++i) sum += signal[i] * signal[i];
  return std::sqrt(2 * sum / (end - first));
}

}  // namespace

// The kFold rows expect the sum mirrored at full scale: 1.5 becomes 0.5, and -1.8 becomes -0.2.
// The last two rows lie outside the modes: -7 acts like kOff, and 99 gives the same 0.5 as kFold.
TEST(Blend, EachModeCombinesItsWay) {
  const struct {
    double a, b, mode, expected;
  } cases[] = {
      {0.5, 0.4, BlendMode::kOff, 0.5},
      {0.5, 0.4, BlendMode::kMultiply, 0.2},
      {0.8, -0.4, BlendMode::kDarken, -0.4},
      {0.5, 0.4, BlendMode::kAdd, 0.9},
      {0, 0.5, BlendMode::kScreen, 0.75},  // 0.5 and 0.75 of full: 0.875
      {0.8, -0.4, BlendMode::kLighten, 0.8},
      {0.5, 0.4, BlendMode::kOverlay, 0.7},
      {-0.5, 0.4, BlendMode::kOverlay, -0.3},
      {-0.5, 0.4, BlendMode::kHardLight, 0.1},
      {0.5, -0.5, BlendMode::kDifference, 0},
      {0.5, 0.4, BlendMode::kSubtract, 0.1},
      {1, 1, BlendMode::kAnd, 1},
      {1, 0, BlendMode::kOr, 0.5},  // silence brings no bits
      {1, 1, BlendMode::kXor, 0},
      {0.3, 0.9, BlendMode::kNot, -0.3},
      {1, 1, BlendMode::kNand, -1},
      {1, 1, BlendMode::kNor, -1},
      {1, 1, BlendMode::kXnor, 0.5},
      {0.9, 0.5, BlendMode::kGreater, 0.9},
      {0.9, 0.5, BlendMode::kLess, 0.5},
      {0.5, 0.5, BlendMode::kEqual, 0.5},
      {0.5, 0.1, BlendMode::kEqual, 0},
      {0.5, 0.5, BlendMode::kGate, 0.5},
      {0.5, -0.5, BlendMode::kGate, 0},
      {0.75, 0.75, BlendMode::kRectify, 0.5},
      {0.75, 0.75, BlendMode::kFold, 0.5},
      {-0.9, -0.9, BlendMode::kFold, -0.2},
      {0, 0.5, 3.5, 0.625},  // halfway between Add and Screen
      {0.5, 0.4, -7, 0.5},
      {0.75, 0.75, 99, 0.5},
  };
  for (const auto& c : cases)
    EXPECT_NEAR(Blended(c.a, c.b, c.mode), c.expected, 0.02) << c.mode << ": " << c.a;
}

TEST(Blend, AnyModeMovesWithoutStepsAndBearsLoudInput) {
  double last = Blended(0.6, -0.35, 0);
  // A fraction lies between two modes. Even a straight way from -1 to 1 within one mode makes only
  // 0.02 per step, so a change of more than 0.05 is a jump.
  for (double mode = 0; mode < 22; mode += 0.01) {
    const double now = Blended(0.6, -0.35, mode);
    EXPECT_LT(std::abs(now - last), 0.05) << mode;
    last = now;
    EXPECT_TRUE(std::isfinite(Blended(1e9, -3e7, mode))) << mode;
  }
}

TEST(Blend, EveryFrameHasItsOwnModeOnEveryProcessor) {
  Random random(2);
  Row a, b, modes;
  for (int i = 0; i < kPieceFrames; ++i) {
    a[i] = static_cast<float>(random.Bipolar());
    b[i] = static_cast<float>(random.Bipolar());
    modes[i] = static_cast<float>(random.Uniform(0, 23));
  }
  Row together = a;
  BlendRows(together, b, {0, modes}, kPieceFrames);
  // Exact equality, without tolerance: a frame in a full row must come out as it does alone in a
  // row of one, wherever it stands. The copy in together keeps a intact for this.
  for (int i = 0; i < kPieceFrames; ++i)
    ASSERT_EQ(together[i], static_cast<float>(Blended(a[i], b[i], modes[i])));
#if defined(__x86_64__)
  if (!HasAvx2()) return;
  Row baseline = a, avx2 = a;
  BlendBaseline(baseline, b, modes, 0, kPieceFrames);
  BlendAvx2(avx2, b, modes, 0, kPieceFrames);
  for (int i = 0; i < kPieceFrames; ++i) ASSERT_EQ(baseline[i], avx2[i]);
#endif
}

TEST(SpectralBlend, MixesTheLoudnessOfEachFrequency) {
  const auto always = [](int) { return 23; };
  const auto late = [](const std::vector<float>& signal) { return Loudness(signal, 2048, kSamples); };
  // Nothing to add: the first signal, 512 frames late.
  const auto alone = Spectral(0.5, 0, SpectralBlend::kAdd, always);
  for (int i = 1200; i < kSamples; ++i) {
    ASSERT_NEAR(alone[i], 0.5 * std::sin(2 * std::numbers::pi * 750 * (i - 512) / 48000), 0.01) << i;
  }
  EXPECT_LT(late(Spectral(0.5, 0, SpectralBlend::kMultiply, always)), 1e-3);
  // Tones of different frequency add as powers: the root of 0.25 + 0.09 is about 0.583.
  EXPECT_NEAR(late(Spectral(0.5, 0.3, SpectralBlend::kAdd, always)), std::hypot(0.5, 0.3), 0.05);
  EXPECT_NEAR(late(Spectral(0.5, 0.3, SpectralBlend::kSubtract, always)), 0.5, 0.05);
  // The same tone in both: subtracting leaves what is louder, raised again towards the first signal.
  EXPECT_NEAR(late(Spectral(0.5, 0.3, SpectralBlend::kSubtract, always, 1500)), 0.5, 0.05);
}

// A saw sent into a sine: what the plain blend has of its partials, the spectral ones have, too.
TEST(SpectralBlend, BringsTheTonesThatOnlyTheOtherBlockHas) {
  constexpr double kHertz = 220;
  const auto play = [](double blend, int type) {
    Player p;
    for (int b = 0; b < 2; ++b) {
      p.Set(b, BlockParam::kOscOn, 1);
      p.Set(b, BlockParam::kSustain, 100);
    }
    p.Set(1, BlockParam::kWaveform, 3);
    p.Set(1, BlockParam::kSendTo, 1);
    p.Set(1, BlockParam::kBlend, blend);
    for (int b = 0; b < 2; ++b) p.Set(b, BlockParam::kSpectralBlend, type);
    p.Play(128);
    p.MakeRoom();
    for (int b = 0; b < 2; ++b) p.On(57, p.now, b, 1);
    p.Play(24000);
    return Spectrum(p.Play(32768), Player::kRate);
  };
  const Spectrum plain = play(BlendMode::kAdd, 0);
  for (const int type :
       {SpectralBlend::kAdd, SpectralBlend::kScreen, SpectralBlend::kLighten, SpectralBlend::kDifference}) {
    const Spectrum spectral = play(BlendMode::kSpectral, type);
    for (int k = 2; k <= 8; ++k)
      EXPECT_NEAR(spectral.Tone(k * kHertz), plain.Tone(k * kHertz), 6) << type << " " << k;
    EXPECT_LT(spectral.LoudestBesideHarmonics(kHertz, 100, 20000) - spectral.Tone(2 * kHertz), -20) << type;
  }
}

// How far two tones count as one depends on how long a transform looks.
TEST(SpectralBlend, SoundsAlikeAtEachSampleRate) {
  // The tones lie 110 to 200 Hz apart, so multiplying leaves something only where the transform
  // spreads both over the same points. The sum over ten pitches evens out where each falls between
  // two points.
  const auto loudness = [](double rate) {
    double sum = 0;
    for (double hertz = 1300; hertz < 1400; hertz += 10) {
      const auto always = [](int) { return 23; };
      sum += Loudness(Spectral(0.5, 0.5, SpectralBlend::kMultiply, always, hertz, rate), 6000, kSamples);
    }
    return sum;
  };
  // Where the transform's points lie changes a little with the rate, unless it doubles.
  for (const auto& [rate, tolerance] : {std::pair{44100, 0.4}, {96000, 0.02}, {192000, 0.02}}) {
    EXPECT_NEAR(loudness(rate) / loudness(48000), 1, tolerance) << rate;
  }
}

// Its partials lie as far apart as the points of a transform at 48 kHz, and none of them is heard.
TEST(SpectralBlend, ABodyThatStandsStillLeavesTheNoteStill) {
  constexpr int kSettled = 8192, kLooked = 32768;
  for (const double rate : {44100, 48000, 88200}) {
    const auto partials = [rate](double hertz, double bend) {
      return [=](int i) {
        double sum = 0;
        // For 93.75 Hz, which is 48000 / 512, this makes 31 partials. A bend of 0.25 shifts the
        // odd ones by a quarter turn and leaves the even ones, as k * k / 4 is whole for those.
        for (int k = 1; k * hertz < 3000; ++k)
          sum += std::cos(2 * std::numbers::pi * (k * hertz * i / rate + bend * k * k));
        return 0.02 * sum;
      };
    };
    const auto always = [](int) { return BlendMode::kSpectral; };
    for (const double hertz : {220, 440}) {
      const auto signal = SpectralOf(partials(hertz, 0), partials(93.75, 0.25), SpectralBlend::kMultiply,
                                     always, rate, kSettled + kLooked);
      const Spectrum spectrum({signal.begin() + kSettled, signal.end()}, rate);
      EXPECT_LT(spectrum.LoudestBesideHarmonics(hertz, 40, 3000) - spectrum.Tone(2 * hertz), -40)
          << hertz << " at " << rate;
    }
  }
}

TEST(SpectralBlend, ComesAndGoesWithoutClicks) {
  // Up from "Fold" and back, each way within 10 ms.
  const auto way = [](double top) {
    // The mode rises from frame 1500 to 1980 and falls from 3520 to 4000, as the lower of the two
    // ramps counts. A top of 22 holds it at 22 throughout.
    return
        [=](int i) { return std::min(top, 22 + std::clamp(std::min(i - 1500, 4000 - i) / 480.0, 0.0, 1.0)); };
  };
  const auto signal = Spectral(0.4, 0.2, SpectralBlend::kDarken, way(23));
  double sharpest = 0;  // a click bends the signal more than any of its tones does
  for (int i = 1000; i < kSamples; ++i) {
    // The tones themselves bend by at most 0.4 * 0.0096 + 0.2 * 0.0385, about 0.012, which leaves
    // room below 0.02.
    sharpest = std::max<double>(sharpest, std::abs(signal[i] - 2 * signal[i - 1] + signal[i - 2]));
  }
  EXPECT_LT(sharpest, 0.02);
  // Added plainly, the tones have hypot(0.4, 0.2), about 0.45, so this shows that the spectral
  // blend took part.
  EXPECT_LT(Loudness(signal, 2800, 3500), 0.3);
  const auto never = Spectral(0.4, 0.2, SpectralBlend::kDarken, way(22));
  // 500 frames after the way back no trace may be left: the samples equal those of a run that
  // stayed at 22.
  EXPECT_EQ(std::vector(signal.begin() + 4500, signal.end()), std::vector(never.begin() + 4500, never.end()));
}
