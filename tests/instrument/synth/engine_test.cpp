// The eight blocks together: any number of voices, any length of buffer, any controller on the move.

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "allocations.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/modulation.h"
#include "instrument/synth/player.h"
#include "instrument/synth/spectrum.h"
#include "support/random.h"

using P = BlockParam;

namespace {

constexpr double kRate = Player::kRate;
// Numbers of parameters for Player::Set, like those of BlockParam. Both lie among the 2200 to 2419
// that SurvivesAnyKnob draws from.
constexpr int kPolyphony = 2213, kFirstMacro = 2203;

// A sound in which much moves.
void SetUpSound(Player& p, int block, int variant = 0) {
  p.Set(block, P::kOscOn, 1);
  // The variant spreads the settings: 5 gives waveform 5, a unison of 3, filter type 3 and style
  // 1, and from 7 on the waveforms begin again.
  p.Set(block, P::kWaveform, variant % 7);
  p.Set(block, P::kUnison, 1 + variant % 3);
  p.Set(block, P::kWidth, 50);
  p.Set(block, P::kDetune, 30);
  p.Set(block, P::kFilterType, 1 + variant % 3);
  p.Set(block, P::kFilterStyle, variant % 4);
  p.Set(block, P::kCutoff, 1500);
  p.Set(block, P::kResonance, 40);
  p.Set(block, P::kFilterEnvAmount, 30);
  p.Set(block, P::Lfo(0, P::kLfoRate), 5);
  p.Link(block, {{ModSource::kLfo, P::kFine, 0.3f},
                 {ModSource::kLfo, P::kCutoff, 0.2f},
                 {ModSource::kLfo + 1, P::kPan, 0.5f},
                 {ModSource::kVelocity, P::kCutoff, 0.1f}});
}

// The mean square in dB. 1e-30 keeps silence at -300 instead of minus infinity; an empty sound
// would divide 0 by 0.
double Loudness(const std::vector<float>& sound) {
  double sum = 0;
  for (const float x : sound) sum += x * x;
  return 10 * std::log10(sum / sound.size() + 1e-30);
}

TEST(Engine, TheLengthOfABufferIsNotHeard) {
  std::vector<float> sounds[3];
  const int lengths[] = {64, 128, 1000};
  for (int i = 0; i < 3; ++i) {
    Player p(lengths[i]);
    SetUpSound(p, 0, 2);
    for (int k = 0; k < 6; ++k) {
      // 1111 is no multiple of any of the lengths, so all notes but the first start in the midst
      // of a buffer. The last one ends at 5555 + 9000 = 14555, well within the 24000 frames.
      p.On(48 + 5 * k, 1111 * k);
      p.Off(48 + 5 * k, 1111 * k + 9000);
    }
    sounds[i] = p.Play(24000);
  }
  for (int i = 1; i < 3; ++i) {
    std::vector<float> difference = sounds[i];
    for (size_t k = 0; k < difference.size(); ++k) difference[k] -= sounds[0][k];
    EXPECT_LT(Loudness(difference) - Loudness(sounds[0]), -60) << lengths[i];
  }
}

TEST(Engine, AllVoicesSoundWithoutMemoryFromTheSystem) {
  Player p;
  for (int b = 0; b < SynthEngine::kBlocks; ++b) {
    SetUpSound(p, b, b);
    p.Set(b, kPolyphony, 128);
    // Each key starts one frame after the one before, so the 128 keys fill exactly one buffer, and
    // all 1024 notes sound from the second buffer on.
    for (int key = 0; key < 128; ++key)
      p.engine.Block(b).ProcessMidiMsg(iplug::IMidiMsg::NoteOn(key, 100), key);
  }
  // Counting starts after the set-up, so only Process is measured, and the count is read before
  // anything else runs.
  AllocationCount count;
  for (int i = 0; i < 8; ++i) p.engine.Process({}, 128);
  EXPECT_EQ(count.Count(), 0);
  for (int b = 0; b < SynthEngine::kBlocks; ++b) {
    for (int key = 0; key < 128; ++key) EXPECT_TRUE(p.engine.Block(b).IsNoteActive(key));
    for (int i = 0; i < 128; ++i) ASSERT_TRUE(std::isfinite(p.engine.Output(b, 0)[i]));
    EXPECT_GT(p.engine.OutputLevel(b), 0.01);
  }
}

// A controller that moves in steps from buffer to buffer, or a fast LFO.
TEST(Engine, SweepsLeaveNoSteps) {
  for (const int destination : {P::kCutoff, P::kVolume, P::kTune, P::kPan}) {
    for (const int source : {int{ModSource::kMacro}, int{ModSource::kLfo}, int{ModSource::kModWheel}}) {
      Player p(256);
      p.Set(0, P::kSnapTune, 0);
      p.Set(0, P::kFilterType, 1);
      p.Set(0, P::kCutoff, 500);
      p.Set(0, P::Lfo(0, P::kLfoRate), 3);
      p.Link(0, {{source, destination, source == ModSource::kMacro ? 0.1f : 0.2f}});
      p.On(45, 0);
      p.Play(4096);
      std::vector<float> sound;
      for (int i = 0; i < 64; ++i) {
        // Goes from 0 to 1 and back in about 42 buffers, but moves only between them. A step left
        // in the sound would show above 2 kHz.
        const double place = 0.5 - 0.5 * std::cos(i * 0.15);
        p.Set(0, kFirstMacro, place);
        // Rounded to the 128 values that a 7-bit MIDI controller can send.
        p.engine.Block(0).mModWheelValue = std::round(127 * place) / 127;
        const std::vector<float> piece = p.Play(256);
        sound.insert(sound.end(), piece.begin(), piece.end());
      }
      const Spectrum spectrum(sound, kRate);
      EXPECT_LT(spectrum.Loudest(2000, kRate / 2) - spectrum.Loudest(20, 2000), -65)
          << destination << " from " << source;
    }
  }
}

// Editors show how far each knob is moved, also while nothing is played.
TEST(Engine, TellsWhatMovesItsKnobs) {
  Player p;
  p.Link(0, {{ModSource::kMacro, P::kCutoff, 0.25f}, {ModSource::kLfo, P::kPan, 1}});
  p.Set(0, kFirstMacro, 1);
  double low = 0, high = 0;
  for (int i = 0; i < 48; ++i) {
    p.Play(1024);
    low = std::min(low, p.engine.Block(0).GetTotalMod(P::kPan));
    high = std::max(high, p.engine.Block(0).GetTotalMod(P::kPan));
  }
  // An amount of 0.25 with the macro at 1 reads 0.5, so this isn't the plain product of the two.
  EXPECT_NEAR(p.engine.Block(0).GetTotalMod(P::kCutoff), 0.5, 1e-3);
  EXPECT_LT(low, -0.9);
  EXPECT_GT(high, 0.9);
  p.Link(0, {});
  // No buffer runs in between: taking the links away has to clear the shown value by itself.
  EXPECT_EQ(p.engine.Block(0).GetTotalMod(P::kCutoff), 0);
}

// What moves a note before it is known is what it was last: in the same note for an LFO that comes later, in
// the piece before for the block's own level, which may have been a shorter one.
TEST(Engine, ANoteSoundsAlikeWhateverHasSoundedBefore) {
  const ModLink laterLfo{ModSource::kLfo + 1, P::kLfoStartPhase, 0.5f},
      level{ModSource::kBlockOutput, P::kFine, 0.1f};
  for (const ModLink& link : {laterLfo, level}) {
    Player p;
    p.Set(0, P::kRetrigger, 1);
    p.Set(0, P::kRelease, 1);
    for (int lfo = 0; lfo < 2; ++lfo) {
      p.Set(0, P::Lfo(lfo, P::kLfoRetrig), 1);
      p.Set(0, P::Lfo(lfo, P::kLfoRate), 3 + 4 * lfo);
    }
    // The first LFO moves the pitch, so a wrong start phase or a stale value changes the samples.
    p.Link(0, {link, {ModSource::kLfo, P::kFine, 0.5f}});
    const auto play = [&] {
      p.engine.Reset(kRate);
      p.On(60, p.now);
      p.Play(28);
      return p.Play(12000);
    };
    const std::vector<float> first = play();
    // Another note leaves the LFOs and the level of the block at other values; after the Reset in
    // play nothing of them may remain, to the last bit.
    p.On(72, p.now);
    p.Play(5050);
    EXPECT_TRUE(play() == first) << link.source;
  }
}

// Whatever follows an LFO frame by frame, it follows that and nothing else.
TEST(Engine, ALinkThatHardlyMovesIsHardlyHeard) {
  const auto play = [](std::vector<ModLink> links) {
    Player p;
    p.Set(0, P::kWaveform, 2);
    p.Set(0, P::kRetrigger, 1);
    p.Set(0, P::kFilterType, 1);
    p.Set(0, P::kCutoff, 300);
    p.Set(0, P::kFilterEnvAmount, 50);
    p.Set(0, P::kFilterDecay, 20);
    p.Link(0, std::move(links));
    p.On(45, 0);
    return p.Play(24000);
  };
  const std::vector<float> still = play({});
  for (int d = 0; d < Modulation::kDestinations; ++d) {
    if (!Modulation::FollowsFrames(d)) continue;
    // At 1e-5 the link moves next to nothing but still makes the destination follow frame by
    // frame, so a larger difference would come from that way of computing.
    const std::vector<float> moved = play({{ModSource::kLfo, d, 1e-5f}});
    double apart = 0;
    for (size_t i = 0; i < still.size(); ++i) apart = std::max<double>(apart, std::fabs(moved[i] - still[i]));
    EXPECT_LT(apart, 0.01) << d;
  }
}

// Whatever is turned while notes come and go, the sound stays finite.
TEST(Engine, SurvivesAnyKnob) {
  Random random(5);
  Player p(300);
  for (int i = 0; i < 150; ++i) {
    for (int k = 0; k < 100; ++k) {
      const int param = random.Below(10) ? random.Below(P::kCount) : 2200 + random.Below(220);
      // Half of the draws reach to 10, a quarter to 200 and a quarter to 20000, so narrow ranges
      // are hit as well as wide ones. Values start a tenth of the reach below zero.
      const double reach = random.Below(2) ? 10 : random.Below(2) ? 200 : 20000;
      p.Set(random.Below(8), param,
            param == P::kOscOn ? random.Below(4) : random.Uniform(-0.1 * reach, reach));
    }
    std::vector<ModLink> links(10);
    for (ModLink& link : links) {
      link = {random.Below(ModSource::kCount), random.Below(Modulation::kDestinations),
              static_cast<float>(random.Bipolar())};
    }
    p.Link(random.Below(8), links);
    p.MakeRoom();
    for (int k = 0; k < 8; ++k) {
      p.On(random.Below(128), p.now + random.Below(300), random.Below(8), random.Below(128));
      // The key to release is drawn anew, so it often fits no note, and others go on sounding.
      p.Off(random.Below(128), p.now + random.Below(300), random.Below(8));
    }
    p.Play(300);
    for (int b = 0; b < SynthEngine::kBlocks; ++b) {
      // n % 2 takes the two channels in turn: even frames from 0, odd ones from 1.
      for (int n = 0; n < 300; ++n) ASSERT_TRUE(std::isfinite(p.engine.Output(b, n % 2)[n])) << b;
    }
  }
}

}  // namespace
