// What a player hears of single notes: when they start, how high they are, how they end.

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <functional>
#include <numbers>

#include "instrument/numbers/block_params.h"
#include "instrument/synth/player.h"
#include "instrument/synth/spectrum.h"

using P = BlockParam;
using iplug::IMidiMsg;

namespace {

constexpr double kRate = Player::kRate;
// A plain parameter number, passed to Set like the ids from BlockParam. The cases further down set
// it to 1 to leave room for a single voice.
constexpr int kPolyphony = 2213;

double Hertz(int key) {
  return 440 * std::exp2((key - 69) / 12.0);
}

// How far a tone lies from where it should be, by the turn of its phase within half of the sound.
double CentsOff(const std::vector<float>& sound, double hertz) {
  // Both halves are compared with one steady reference of the wanted pitch. A tone that is d Hz
  // off turns its phase by 2 pi * d * half / kRate from one half to the next. With 19200 frames a
  // half lasts 0.2 s, so errors up to 2.5 Hz can be told apart; beyond that the turn wraps around
  // and the result is wrong.
  const int half = static_cast<int>(sound.size()) / 2;
  const auto phase = [&](int first) {
    std::complex<double> sum = 0;
    for (int i = 0; i < half; ++i) {
      // The weight falls to 0 at both ends of the half, so that other partials and cut-off cycles
      // hardly disturb the phase.
      const double window = 1 - std::cos(2 * std::numbers::pi * i / half);
      // The angle runs on first + i, not on i alone. Otherwise the turn that the right pitch
      // itself makes between the halves would count as an error.
      sum += window * static_cast<double>(sound[first + i]) *
             std::polar(1.0, -2 * std::numbers::pi * hertz * (first + i) / kRate);
    }
    return std::arg(sum);
  };
  const double turn = std::remainder(phase(half) - phase(0), 2 * std::numbers::pi);
  return 1200 * std::log2(1 + turn / (2 * std::numbers::pi * half / kRate) / hertz);
}

// Mean power in decibels; a full sine gives about -3. The tiny addend turns silence into -300
// instead of the logarithm of 0.
double Loudness(const std::vector<float>& sound, int first, int frames) {
  double sum = 0;
  for (int i = first; i < first + frames; ++i) sum += sound[i] * sound[i];
  return 10 * std::log10(sum / frames + 1e-30);
}

TEST(Notes, StartOnTheirOwnSample) {
  for (const bool retrigger : {false, true}) {
    Player p(512);
    p.Set(0, P::kRetrigger, retrigger);
    // Frame 300 lies inside the first buffer of 512, so the note must wait for its offset there
    // and not begin with the buffer.
    p.On(84, 300);
    const std::vector<float> sound = p.Play(2000);
    const auto first = std::find_if(sound.begin(), sound.end(), [](float x) { return x != 0; });
    EXPECT_NEAR(first - sound.begin(), 300, retrigger);  // a sine starts at 0
  }
}

TEST(Notes, AreInTune) {
  Player p;
  for (int key = 21; key <= 108; ++key) {
    // The engine starts afresh for each key while p.now runs on, which is why the notes are placed
    // at p.now and not at 0.
    p.engine.Reset(kRate);
    p.On(key, p.now);
    p.Play(4800);
    EXPECT_NEAR(CentsOff(p.Play(19200), Hertz(key)), 0, 0.1) << key;
  }
}

TEST(Notes, HaveNoFalsePartials) {
  Player p;
  for (int wave = 0; wave <= 6; ++wave) {
    for (const double pulseWidth : {50, 25}) {
      p.engine.Reset(kRate);
      p.Set(0, P::kWaveform, wave);
      p.Set(0, P::kPulseWidth, pulseWidth);
      p.On(93, p.now);
      p.Play(4800);
      const Spectrum spectrum(p.Play(16384), kRate);
      // The tone is 1760 Hz. 48000 is 27 times that plus 480, so partials folded back at the
      // sample rate land 480 Hz beside a harmonic, where this search finds them.
      EXPECT_LT(spectrum.LoudestBesideHarmonics(Hertz(93), 20, 20000) - spectrum.Tone(Hertz(93)), -70)
          << wave << " " << pulseWidth;
    }
  }
}

TEST(Notes, FallBy60DecibelsInTheirReleaseTime) {
  for (const double seconds : {0.05, 0.3, 5.0}) {
    Player p;
    p.Set(0, P::kRelease, 1000 * seconds);
    p.On(69, 0);
    p.Off(69, 24000);
    const int release = static_cast<int>(seconds * kRate), period = 480;
    const std::vector<float> sound = p.Play(24000 + 2 * release);
    // Two windows of 480 frames lie exactly one release time apart, the first 240 frames after the
    // key went up. For 0.05 s that is 2400 frames. At the end, after two release times, the output
    // must be exactly 0 and the voice given back.
    const int first = 24000 + period / 2;
    EXPECT_NEAR(Loudness(sound, first + release, period) - Loudness(sound, first, period), -60, 0.5);
    EXPECT_EQ(sound.back(), 0);
    EXPECT_FALSE(p.engine.Block(0).HasActiveVoices());
  }
}

// Voices that end before their time, in the middle of 16384 frames.
struct Cut {
  const char* name;
  std::function<void(Player&)> prepare, cut;
};

TEST(Notes, EndWithoutAClickWhateverCutsThem) {
  constexpr int kKey = 45;  // 110 Hz
  // Each cut runs when p.now is 8192, a buffer's edge; the 57 frames added to new notes move them
  // into the middle of a buffer. In the last case the key is already up at 8000, so the transport
  // starts while the release rings.
  const Cut cuts[] = {
      {"stolen", [](Player& p) { p.Set(0, kPolyphony, 1); }, [](Player& p) { p.On(kKey + 7, p.now + 57); }},
      {"struck again", [](Player& p) { p.Set(0, kPolyphony, 1); }, [](Player& p) { p.On(kKey, p.now + 57); }},
      {"lower polyphony", [](Player& p) { p.On(kKey + 7, 0); }, [](Player& p) { p.Set(0, kPolyphony, 1); }},
      {"switched off", {}, [](Player& p) { p.Set(0, P::kOscOn, 0); }},
      {"song starts", [](Player& p) { p.Off(kKey, 8000); }, [](Player& p) { p.transport.running = true; }},
  };
  for (const Cut& cut : cuts) {
    Player p;
    // Two seconds are far longer than the 16384 frames played, so the release alone can't end the
    // voice first.
    p.Set(0, P::kRelease, 2000);
    p.On(kKey, 0);
    if (cut.prepare) cut.prepare(p);
    std::vector<float> sound = p.Play(8192);
    cut.cut(p);
    const std::vector<float> rest = p.Play(8192);
    sound.insert(sound.end(), rest.begin(), rest.end());
    const Spectrum spectrum(sound, kRate);
    // A click spreads over the whole spectrum, while the notes themselves lie at 110 and 165 Hz.
    // What is found above 2000 Hz therefore measures the cut.
    EXPECT_LT(spectrum.Loudest(2000, kRate / 2) - spectrum.Loudest(20, 2000), -65) << cut.name;
  }
}

// One voice for all keys: it glides on without a new attack, and back when the newer key goes up.
TEST(Notes, LegatoKeepsTheEnvelopeAndReturnsToTheOlderKey) {
  Player p;
  p.Set(0, P::kLegato, 1);
  p.Set(0, P::kAttack, 500);
  p.On(57, 0);
  p.On(69, 36000);
  p.Off(69, 72000);
  // Each call plays 9600 frames and so moves p.now; the order of the checks below is part of their
  // timing.
  const auto pitch = [&](int key) { return std::abs(CentsOff(p.Play(9600), Hertz(key))); };
  const double before = Loudness(p.Play(35520), 35000, 500);
  // This window starts 480 frames after the second key. With an attack of 500 ms a new envelope
  // would still be far below the old level.
  EXPECT_NEAR(Loudness(p.Play(1440), 960, 480), before, 0.5);  // no new attack
  EXPECT_LT(pitch(69), 0.5);
  // Goes to 960 frames after key 69 went up, to give the voice time to glide back.
  p.Play(72960 - p.now);
  EXPECT_LT(pitch(57), 0.5);
  p.Off(57, p.now);
  p.Play(48000);
  EXPECT_FALSE(p.engine.Block(0).HasActiveVoices());
}

TEST(Notes, GlideInTheirTime) {
  for (const bool linked : {false, true}) {
    Player p;
    if (linked) {
      // Key tracking gives key / 127, so at key 69 the link adds 0.5 * 127 / 69 * 69 / 127 = 0.5.
      // That has to glide as long as the 500 set by hand.
      p.Link(0, {{ModSource::kKeyTrack, P::kGlissando, 0.5f * 127 / 69}});
    } else {
      p.Set(0, P::kGlissando, 500);
    }
    p.Set(0, P::kAlwaysGlide, 1);
    p.On(57, 0);
    p.Off(57, 100);
    p.On(69, 24000);
    // The next 960 frames are centred 12000 frames, or 250 ms, after the second key. The glide is
    // even in Hz and passes 330 there; one even in keys would pass 311.
    p.Play(24000 + 12000 - 480);
    EXPECT_LT(std::abs(CentsOff(p.Play(960), 330)), 5) << linked;  // half way between 220 and 440 Hz
    p.Play(24000);
    EXPECT_LT(std::abs(CentsOff(p.Play(9600), 440)), 0.1) << linked;
  }
}

TEST(Notes, WhatIsOutOfRangeChangesNothing) {
  Player p, q;
  // All of this goes to p alone. Its sound must equal that of the untouched q frame by frame, and
  // a NaN in it would fail the comparison as well.
  for (const int param : {-1, 214, 219, 2199, 2350, 5000}) p.Set(0, param, 1);
  for (const double value : {std::nan(""), HUGE_VAL}) p.Set(0, P::kCutoff, value);
  p.Send(IMidiMsg(0, 0x90, 200, 100), 0);
  p.Send(IMidiMsg(0, 0xF8, 0, 0), 0);
  p.Link(0, {{99, P::kVolume, 1}, {ModSource::kKeyTrack, 999, 1}, {-1, -1, 1}});
  p.On(60, 10, 0, 500);
  q.On(60, 10);
  EXPECT_EQ(p.Play(4800), q.Play(4800));
}

TEST(Notes, TellWhereTheirCyclesBegan) {
  Player p;
  EXPECT_EQ(p.engine.Block(0).GetVideoScopeCycleAges().first, -1);
  p.Set(0, P::kRetrigger, 1);
  p.On(69, 0);
  p.Play(1024);
  const double cycle = kRate / 440;
  const auto [last, before] = p.engine.Block(0).GetVideoScopeCycleAges();
  // The first cycle begins at frame 0 and each lasts 109.09 frames. After 1024 frames nine are
  // complete, so the tenth began 42.18 frames ago and the ninth one cycle earlier.
  EXPECT_NEAR(last, std::fmod(1024, cycle), 0.01);
  EXPECT_NEAR(before - last, cycle, 0.01);
}

}  // namespace
