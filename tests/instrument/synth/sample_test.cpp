// Blocks that play a sample.

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "instrument/numbers/block_params.h"
#include "instrument/synth/click.h"
#include "instrument/synth/detuned.h"
#include "instrument/synth/player.h"
#include "instrument/synth/spectrum.h"
#include "instrument/synth/waves/sample_loop.h"
#include "support/sample_octaves.h"
#include "support/sample_view.h"

using P = BlockParam;

namespace {

// Samples and player have different rates, so even the base note is read between the frames.
constexpr double kRate = Player::kRate, kSampleRate = 44100;
constexpr int kSpectrum = 32768;

std::shared_ptr<SampleBuffer> Tone(double hertz, int frames) {
  // A full-scale sine; 22050 frames last half a second.
  std::vector<float> tone(frames);
  for (int i = 0; i < frames; ++i) {
    tone[i] = static_cast<float>(std::sin(2 * std::numbers::pi * hertz * i / kSampleRate));
  }
  return MakeSampleBuffer(tone, {}, kSampleRate);
}

class Samples : public testing::Test {
 protected:
  void Load(std::shared_ptr<SampleBuffer> sample) {
    // Each note starts its sample anew and holds its full level, so the place in the sample
    // follows from the time played. The tests set their loops and links around this.
    p.engine.Block(0).mSample.sampleBuffer.Replace(std::move(sample));
    p.Set(0, P::kWaveform, 10);
    p.Set(0, P::kRetrigger, 1);
    p.Set(0, P::kSustain, 100);
  }
  Player p;
};

// How loud a tone is, and the loudest thing far from it.
void ExpectCleanTone(const std::vector<float>& sound, double hertz, double noise, const char* what) {
  const Spectrum spectrum(sound, kRate);
  const double tone = spectrum.Tone(hertz);
  // Asks for the tone first, since silence would pass as clean. The search for noise starts at
  // 2000 Hz, so only tones well below that can be checked here.
  EXPECT_GT(tone, -12) << what;
  EXPECT_LT(spectrum.Loudest(2000, kRate / 2) - tone, noise) << what;
}

TEST(SampleViews, AreSilentWhereNoFrameCanBe) {
  const auto sample = Tone(440, 1000);
  // None of these can be turned into a frame number. The outputs start at 1, so Read has to write
  // the silence and not merely return.
  for (const double place : {double{NAN}, double{INFINITY}, -1e12}) {
    float left = 1, right = 1;
    SampleView(*sample, 1).Read(place, left, right);
    EXPECT_EQ(left, 0);
    EXPECT_EQ(right, 0);
  }
}

TEST_F(Samples, SoundAsFullAsBeforeOnceTheirPartsHaveOnePitchAgain) {
  Load(Tone(440 * std::exp2(-9 / 12.0), 22050));
  p.Set(0, P::kSampleLoop, 1);
  EXPECT_NEAR(LouderAfterDetune(p, 60), 0, 1.5);
}

// The sample's tone has the pitch of its base note, C4, and lasts half a second.
TEST_F(Samples, LoopTurnAndRunBackwardsInTuneAndWithoutClicks) {
  struct Way {
    const char* name;
    int loop, pingPong, reverse;
  };
  for (const Way& way : {Way{"loop", 1, 0, 0},
                         {"from the loop's start", 2, 0, 0},
                         {"there and back", 1, 1, 0},
                         {"backwards", 1, 0, 1},
                         {"back and there", 1, 1, 1}}) {
    p.engine.Reset(kRate);
    Load(Tone(261.6255653, 22050));
    p.Set(0, P::kSampleLoop, way.loop);
    // The loop lasts 0.3 s of the sample. Key 69 reads it 1.68 times as fast, so it turns about
    // every 0.18 s and the 0.68 s of the spectrum hold several turns.
    p.Set(0, P::kSampleLoopStart, 0.3);
    p.Set(0, P::kSampleLoopEnd, 0.9);
    p.Set(0, P::kSamplePingPong, way.pingPong);
    p.Set(0, P::kSampleReverse, way.reverse);
    p.On(69, p.now);
    p.Play(24000);
    ExpectCleanTone(p.Play(kSpectrum), 440, -60, way.name);
  }
}

// A drum sounds the same in every tuning.
TEST_F(Samples, FollowTheTuningWithTheirKeys) {
  for (const double tuning : {415.0, 440.0, 466.0}) {
    for (const bool tracks : {true, false}) {
      p.engine.Reset(kRate);
      p.engine.Block(0).SetTuning(tuning);
      // Two seconds suffice without a loop: at 466 Hz the sample is read 1.78 times as fast and
      // lasts 1.12 s, while only 0.93 s are played.
      Load(Tone(261.6255653, 88200));
      p.Set(0, P::kKeyTracking, tracks);
      p.On(69, p.now);
      p.Play(12000);
      ExpectCleanTone(p.Play(kSpectrum), tracks ? tuning : 261.6255653, -60, tracks ? "keys" : "one pitch");
    }
  }
}

// One cycle, as users cut it: the loop is as long as the sample and goes on at the other end.
TEST_F(Samples, ACycleLoopedWholeIsAWave) {
  constexpr int kCycle = 182;
  std::vector<float> cycle(kCycle);
  for (int i = 0; i < kCycle; ++i) {
    // Shifted by 0.3 frames, so that no frame is exactly 0 and the seam isn't hidden by a silent
    // one.
    cycle[i] = static_cast<float>(std::sin(2 * std::numbers::pi * (i + 0.3) / kCycle));
  }
  const double pitch = kSampleRate / kCycle;
  for (const int key : {60, 72, 53}) {
    for (const bool reverse : {false, true}) {
      p.engine.Reset(kRate);
      auto sample = MakeSampleBuffer(cycle, {}, kSampleRate);
      // The octaves must be attached before Load, which takes the sample away.
      sample->octaves = MakeOctaves(*sample);
      Load(std::move(sample));
      p.Set(0, P::kSampleLoop, 1);
      p.Set(0, P::kSampleReverse, reverse);
      p.On(key, p.now);
      p.Play(24000);
      const Spectrum spectrum(p.Play(kSpectrum), kRate);
      // The cycle is 44100 / 182 = 242.3 Hz on key 60, twice that on key 72.
      const double hertz = pitch * std::exp2((key - 60) / 12.0), tone = spectrum.Tone(hertz);
      EXPECT_GT(tone, -12) << key;
      // A sine has no harmonics, so anything a fifth above or below the tone's frequency comes
      // from the loop or the resampling.
      EXPECT_LT(spectrum.Loudest(hertz * 1.2, kRate / 2) - tone, -85) << key << reverse;
      EXPECT_LT(spectrum.Loudest(20, hertz * 0.8) - tone, -85) << key << reverse;
    }
  }
  // There and back it is another wave, with a soft corner at each turn.
  p.engine.Reset(kRate);
  Load(MakeSampleBuffer(cycle, {}, kSampleRate));
  p.Set(0, P::kSampleLoop, 1);
  p.Set(0, P::kSamplePingPong, 1);
  p.On(60, p.now);
  p.Play(24000);
  const Spectrum spectrum(p.Play(kSpectrum), kRate);
  // Once there and back takes two cycles, so the harmonics belong to half the pitch, about 121 Hz.
  EXPECT_LT(spectrum.LoudestBesideHarmonics(pitch / 2, 20, 20000), -80);
  EXPECT_LT(spectrum.Loudest(5000, 20000), -55);
}

TEST_F(Samples, NothingFalseComesWithATone) {
  struct Case {
    double hertz;
    int key;
    // How far up the noise is searched, and how far below the tone it must stay.
    double high, noise;
  };
  for (const Case& c : {Case{1000, 60, 24000, -90},
                        {12000, 60, 24000, -90},
                        {5000, 72, 10000, -80},
                        {9000, 72, 10000, -80},
                        {14000, 72, 10000, -80},
                        {20000, 72, 10000, -80}}) {
    p.engine.Reset(kRate);
    auto sample = Tone(c.hertz, 88200);
    sample->octaves = MakeOctaves(*sample);
    Load(std::move(sample));
    p.On(c.key, p.now);
    p.Play(2000);
    const Spectrum spectrum(p.Play(32768), kRate);
    const double heard = c.hertz * std::exp2((c.key - 60) / 12.0);
    // From 15000 Hz up the tone isn't measured and -6 takes its place. 14000 Hz on key 72 would be
    // 28000 Hz, above half the rate, so only what it leaves behind further down can be judged.
    const double level = heard < 15000 ? spectrum.Tone(heard) : -6;
    EXPECT_GT(level, -10) << c.hertz << " on " << c.key;
    // Leaves 100 Hz free on each side of the tone. For 1000 Hz on key 60 the searches run from 20
    // to 900 and from 1100 to 24000 Hz.
    const double below = std::min(c.high, heard - 100);
    EXPECT_LT(spectrum.Loudest(20, below) - level, c.noise) << c.hertz << " on " << c.key;
    EXPECT_LT(spectrum.Loudest(heard + 100, std::max(c.high, heard + 200)) - level, c.noise) << c.hertz;
  }
}

// Where editors show it, for each note of its own.
TEST_F(Samples, ANoteBeginsWhereItsForceAndKeySay) {
  for (const bool inLoop : {false, true}) {
    // A note without a loop begins at its phase; with loop mode 2 it begins at the loop's start.
    const int moved = inLoop ? P::kSampleLoopStart : P::kPhase;
    for (const int source : {ModSource::kVelocity, ModSource::kKeyTrack, ModSource::kLfo}) {
      Load(Tone(261.6255653, 88200));
      p.Set(0, P::kSampleLoop, inLoop ? 2 : 0);
      p.Set(0, P::Lfo(0, P::kLfoRetrig), 2);  // each note has its own
      p.Set(0, P::Lfo(0, P::kLfoWave), 4);    // which begins at the top
      p.Link(0, {{source, moved, 0.6f}});
      for (const int velocity : {30, 120}) {
        p.On(60, p.now, 0, -1, velocity);
        p.Play(256);
        // With an amount of 0.6, velocity 120 begins at 0.567, key 60 at 0.283 and the LFO's top
        // at 0.6. The 256 frames played move the place by less than 0.003 of the two-second
        // sample, well within the tolerance.
        const double share = source == ModSource::kVelocity ? velocity / 127.0
                             : source == ModSource::kLfo    ? 1
                                                            : 60 / 127.0;
        EXPECT_NEAR(p.engine.Block(0).GetSamplePosition(), 0.6 * share, 0.01) << inLoop << source;
        p.Off(60, p.now);
        // Lets the released note die away, so that the position read next belongs to the new one.
        p.Play(48000);
      }
    }
  }
}

// "Sample Fade In" belongs to the turns.
TEST_F(Samples, ANoteEntersItsLoopAtFullLevel) {
  // One second long and played at its own pitch, so a share of the sample is also a time in
  // seconds: the loop is entered at 0.2 s and first turns at 0.6 s.
  Load(Tone(261.6255653, 44100));
  p.Set(0, P::kSampleLoop, 1);
  p.Set(0, P::kSampleLoopStart, 0.2);
  p.Set(0, P::kSampleLoopEnd, 0.6);
  p.Set(0, P::kSampleFadeIn, 50);
  p.On(60, 0);
  const std::vector<float> sound = p.Play(48000);
  const auto loudest = [&](double from, double to) {
    return *std::max_element(sound.begin() + static_cast<int>(from * kRate),
                             sound.begin() + static_cast<int>(to * kRate));
  };
  // Crossing the loop's start for the first time must not dip. Just after the turn the fade has
  // begun anew and the sound is low.
  EXPECT_NEAR(loudest(0.2, 0.22), loudest(0.1, 0.12), 0.01);
  EXPECT_LT(loudest(0.605, 0.615), 0.2 * loudest(0.1, 0.12));
}

// The tone is in the half that the loop shrinks to while a note is in the silent one.
TEST_F(Samples, ALoopThatLeavesThePlaceBehindTakesItAlong) {
  for (const bool reversed : {false, true}) {
    p.engine.Reset(kRate);
    auto tone = Tone(261.6255653, 44100)->left;
    // Forwards the second half is silenced, backwards the first, which is the half that is played
    // last.
    std::fill_n(tone.begin() + (reversed ? 0 : 22050), 22050, 0.f);
    Load(MakeSampleBuffer(tone, {}, kSampleRate));
    p.Set(0, P::kSampleLoop, 1);
    p.Set(0, P::kSampleLoopEnd, 1);
    p.Set(0, P::kSampleReverse, reversed);
    p.On(60, p.now);
    // After 0.7 s the place is at 0.7 forwards or 0.3 backwards, in the silent half either way.
    p.Play(33600);
    const auto loudest = [this] {
      // Each call plays the next 50 ms, so the sound has to be back within that time once the loop
      // has shrunk.
      const std::vector<float> sound = p.Play(2400);
      return *std::max_element(sound.begin(), sound.end());
    };
    EXPECT_LT(loudest(), 0.01);
    p.Set(0, reversed ? P::kSampleLoopStart : P::kSampleLoopEnd, 0.5);
    EXPECT_GT(loudest(), 0.2) << reversed;
  }
}

// Wherever it is pulled under a held key, by hand or by an LFO.
TEST_F(Samples, ALoopWithFadesMovesWithoutClicksAndNeverIntoSilence) {
  for (const int loop : {1, 2}) {
    for (const double to : {0.15, 0.3, 0.6, -0.08, 0.0}) {
      p.engine.Reset(kRate);
      Load(Tone(130.8, 88200));
      // Takes away the LFO link that an earlier round with a shift of 0 has set.
      p.Link(0, {});
      p.Set(0, P::kSampleLoop, loop);
      p.Set(0, P::kSampleLoopShift, 0);
      p.Set(0, P::kSampleLoopStart, 0.1);
      p.Set(0, P::kSampleLoopEnd, 0.35);
      p.Set(0, P::kSampleFadeIn, 0.25);
      p.Set(0, P::kSampleFadeOut, 0.25);
      p.On(60, p.now);
      const auto play = [this](int frames) { return p.Play(frames); };
      EXPECT_LT(ClickOf(play,
                        [&] {
                          // A shift of 0 would move nothing, so in that case the LFO is linked to
                          // it and pulls the loop instead.
                          p.Set(0, P::kSampleLoopShift, to);
                          if (to == 0) p.Link(0, {{ModSource::kLfo, P::kSampleLoopShift, 0.1f}});
                        }),
                -85)
          << loop << " " << to;
      // Thirty pieces of 50 ms make 1.5 s. The loop is a quarter of two seconds long, so about
      // three rounds are heard, and each piece must hold some sound.
      for (int i = 0; i < 30; ++i) {  // a turn is quiet for less than 50 ms
        const std::vector<float> sound = p.Play(2400);
        EXPECT_GT(*std::max_element(sound.begin(), sound.end()), 0.02) << loop << " " << to << " " << i;
      }
    }
  }
}

// Its end runs across its start, or its start past the place that is heard.
TEST_F(Samples, ALoopWhoseEndsLeapTurnsWithoutTicks) {
  for (const double hertz : {1.0, 2.0}) {
    for (const double fade : {0.0, 0.1}) {
      p.engine.Reset(kRate);
      Load(Tone(130.8, 88200));
      p.Set(0, P::kSampleLoop, 1);
      p.Set(0, P::kSampleLoopStart, 0.2);
      p.Set(0, P::kSampleLoopEnd, 0.6);
      p.Set(0, P::kSampleFadeIn, fade);
      p.Set(0, P::kSampleFadeOut, fade);
      p.Set(0, P::Lfo(0, P::kLfoWave), 3);
      p.Set(0, P::Lfo(0, P::kLfoRate), hertz);
      // At full swing the end moves from 0.6 to 0.1, in front of the start at 0.2.
      p.Link(0, {{ModSource::kLfo, P::kSampleLoopEnd, -0.5f}});
      p.On(60, p.now);
      p.Play(9600);
      // 24 pieces last about two seconds, two or four cycles of the LFO. Each has its own
      // spectrum, so that a single tick isn't averaged away.
      for (int i = 0; i < 24; ++i)
        EXPECT_LT(Spectrum(p.Play(4096), kRate).Loudest(4000, 20000), -75)
            << hertz << " " << fade << " " << i;
    }
  }
}

// By the wheel, for instance: what is left of it sounds like the sample, and doesn't whistle.
TEST_F(Samples, ALoopThatIsMovedOutOfTheSampleIsStillHeard) {
  for (const float shift : {-0.8f, 0.9f}) {
    for (const bool pingPong : {false, true}) {
      p.engine.Reset(kRate);
      Load(Tone(261.6255653, 44100));
      p.Set(0, P::kSampleLoop, 1);
      p.Set(0, P::kSamplePingPong, pingPong);
      p.Set(0, P::kSampleLoopStart, 0.25);
      p.Set(0, P::kSampleLoopEnd, 0.5);
      // On key 60 the link adds exactly `shift`. The loop from 0.25 to 0.5 would then run from
      // -0.55 to -0.3, or from 1.15 to 1.4, wholly outside the sample.
      p.Link(0, {{ModSource::kKeyTrack, P::kSampleLoopShift, shift * 127 / 60}});
      p.On(60, p.now);
      // Longer than the sample's one second, so what sounds afterwards can only come from the
      // loop.
      p.Play(72000);
      const Spectrum spectrum(p.Play(32768), kRate);
      EXPECT_GT(spectrum.Tone(261.6255653), -15) << shift;
      // A loop squeezed to a few frames would repeat so fast that it became a high tone of its
      // own.
      EXPECT_LT(spectrum.Loudest(4000, kRate / 2), -60) << shift;
    }
  }
}

TEST_F(Samples, ResamplingChangesWithoutAClickUnderAHeldKey) {
  Load(Tone(130.8, 88200));
  p.Set(0, P::kSampleLoop, 1);
  // Away from the middle, "PW" bends the time, and then the two settings differ in pitch.
  // Switching between them is a real change of the sound.
  p.Set(0, P::kPulseWidth, 30);
  p.On(60, 0);
  const auto play = [this](int frames) { return p.Play(frames); };
  // The last two steps switch it on and off again, so both directions are heard.
  for (const int resamples : {0, 1, 0})
    EXPECT_LT(ClickOf(play, [&] { p.Set(0, P::kSampleResample, resamples); }), -85) << resamples;
}

TEST_F(Samples, PlayOnceThenKeepSilent) {
  Load(Tone(261.6255653, 22050));
  p.On(60, 0);
  const std::vector<float> sound = p.Play(48000);
  // Half a second is 24000 frames of the player. The tone still sounds shortly before that and is
  // exactly silent 100 frames after it.
  EXPECT_GT(std::abs(*std::max_element(sound.begin() + 22000, sound.begin() + 23000)), 0.3);
  EXPECT_EQ(*std::max_element(sound.begin() + 24100, sound.end()), 0);
}

TEST_F(Samples, EmptyOnesAreSilentAndBrokenOnesStayAmongThemselves) {
  // Block 1 is modulated by the sample, to show whether a NaN gets through to a block that takes
  // it in.
  p.Set(0, P::kSendTo, 2);
  p.Set(0, P::kAM, 1);
  p.Set(1, P::kOscOn, 1);
  std::vector<float> broken(1000, 0.5f);
  broken[500] = std::numeric_limits<float>::quiet_NaN();
  for (const std::vector<float>& frames : {std::vector<float>{}, {1.f}, broken}) {
    Load(MakeSampleBuffer(frames, {}, kSampleRate));
    p.On(60, p.now, 0, 1);
    p.On(60, p.now, 1, 1);
    const std::vector<float> sound = p.Play(4800);
    // Comes before the search for the maximum, whose comparisons mean nothing with a NaN among the
    // values.
    for (const float x : sound) ASSERT_TRUE(std::isfinite(x));
    const float loudest = *std::max_element(sound.begin(), sound.end());
    // No frame and a single frame both give silence. The broken sample is still heard, as its
    // other frames are good.
    EXPECT_EQ(loudest == 0, frames.size() < 2);
    const std::vector<float> other = p.Play(4800, 1);
    for (const float x : other) ASSERT_TRUE(std::isfinite(x));
    EXPECT_GT(*std::max_element(other.begin(), other.end()), 0.1);
    // The 1000 frames of the broken sample are long over and its note has ended. The notes of the
    // two shorter ones are still held, since no key went up.
    EXPECT_EQ(p.engine.Block(0).IsNoteActive(60), frames.size() < 2);
    p.engine.Reset(kRate);
  }
}

// "PW" plays the first half of the sample in a quarter of the time.
TEST_F(Samples, TimeBendsWithOrWithoutThePitch) {
  for (const bool resample : {true, false}) {
    p.engine.Reset(kRate);
    Load(Tone(261.6255653, 88200));
    p.Set(0, BlockParam::kSampleResample, resample);
    p.Set(0, P::kPulseWidth, 25);
    p.On(60, p.now);
    // The first half, one second of sound, now takes 24000 frames. The 4000 skipped and the 16384
    // measured end before that, so all of them run at double speed.
    p.Play(4000);
    const Spectrum spectrum(p.Play(16384), kRate);
    const double bent = 2 * 261.6255653;
    // Read at double speed the tone rises to 523 Hz. With resampling off it keeps its 261.6 Hz,
    // and the other pitch must be absent.
    EXPECT_GT(spectrum.Tone(resample ? bent : bent / 2), -12) << resample;
    EXPECT_LT(spectrum.Tone(resample ? bent / 2 : bent), -40) << resample;
  }
}

// Grains begin where they go on like the last one. A tone whose time is bent has nothing false around it,
// also while an LFO sweeps through the sample, and where a loop turns.
TEST_F(Samples, AToneStaysCleanWhileItsTimeBends) {
  struct Case {
    double width;
    bool backwards = false;
    float lfo = 0;
    // An end of 0 means no loop.
    double loopStart = 0, loopEnd = 0;
  };
  for (const double hertz : {29.0, 41.2, 70.0, 261.6, 1234.5, 3000.0}) {
    std::vector<float> tone(200000);
    for (size_t i = 0; i < tone.size(); ++i) {
      const double angle = 2 * std::numbers::pi * hertz * static_cast<double>(i) / kSampleRate;
      // The first, third and fifth harmonic, which the search below leaves out. Even the fifth of
      // 3000 Hz is heard at 18900 Hz, still under the search's upper end.
      tone[i] =
          static_cast<float>(0.5 * std::sin(angle) + 0.3 * std::sin(3 * angle) + 0.1 * std::cos(5 * angle));
    }
    for (const Case& c : {Case{25},
                          {40},
                          {75},
                          {25, true},
                          {75, true},
                          {50, false, 0.8f},
                          {40, false, 0, 0.1, 0.2},
                          {40, false, 0, 0.9, 1}}) {
      p.engine.Reset(kRate);
      Load(MakeSampleBuffer(tone, {}, kSampleRate));
      p.Set(0, P::kSampleResample, 0);
      p.Set(0, P::kPulseWidth, c.width);
      p.Set(0, P::kSampleReverse, c.backwards);
      p.Set(0, P::kSampleLoop, c.loopEnd > 0 ? 2 : 0);
      p.Set(0, P::kSampleLoopStart, c.loopStart);
      p.Set(0, P::kSampleLoopEnd, c.loopEnd);
      // With an amount of 0 this also replaces the link of the case before.
      p.Link(0, {{ModSource::kLfo, P::kPulseWidth, c.lfo}});
      p.On(64, p.now);
      p.Play(4000);
      const Spectrum spectrum(p.Play(kSpectrum), kRate);
      // Key 64 lies four keys above the base note, a factor of 1.26. Bending the time must not
      // change this pitch.
      const double heard = hertz * std::exp2(4 / 12.0);
      const double noise = spectrum.LoudestBesideHarmonics(heard, 20, 20000) - spectrum.Tone(heard);
      EXPECT_LT(noise, -45) << hertz << " Hz, " << c.width << " %, backwards " << c.backwards << ", LFO "
                            << c.lfo << ", loop to " << c.loopEnd;
    }
  }
}

TEST(SampleLoop, EndsFindRisingCrossingsOnePeriodApart) {
  const auto tone = Tone(441, 4410);  // crossings every 100 frames
  // Places run from 0 at the first frame to 1 at the last, so 4410 frames have 4409 steps.
  const double one = 1 / 4409.0;
  // 1130 is nearest to the crossing at 1100 and 1160 to the one at 1200, so a loop of 30 frames
  // grows to one whole period.
  const auto [start, end] = SnapLoopToZero(*tone, {1130 * one, 1160 * one}, 0.5, 100);
  EXPECT_NEAR(start / one, 1100, 0.1);
  EXPECT_NEAR(end / one, 1200, 0.1);
  // A start behind its end must come out in the right order.
  const SampleLoop swapped = SnapLoopToZero(*tone, {0.5, 0.4}, 0.5, 100);
  EXPECT_LT(swapped.start, swapped.end);
  // Nothing to find: as it was.
  const auto flat = MakeSampleBuffer(std::vector<float>(1000, 0.5f), {}, kSampleRate);
  // A constant 0.5 never crosses zero, so the start has to come back exactly, not just nearly.
  EXPECT_EQ(SnapLoopToZero(*flat, {0.2, 0.7}, 0.5, 100).start, 0.2);
}

}  // namespace
