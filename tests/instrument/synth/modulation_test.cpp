/*
 * Checks how links carry sources to parameters, first in Modulation alone and then in the sound of
 * a Player. A piece is summed in two steps: BeginPiece takes the sources that voices share, and
 * Sum adds those of one voice, starting at the frame where that voice begins.
 */
#include "instrument/synth/modulation.h"

#include <gtest/gtest.h>

#include "instrument/numbers/param_ids.h"
#include "instrument/synth/player.h"

using P = BlockParam;

namespace {

TEST(Modulation, SourcesReachWhatTheyAreLinkedTo) {
  const ModLink links[] = {{ModSource::kMacro, P::kGlissando, 0.3f},
                           {ModSource::kLfo, P::kCutoff, 0.5f},
                           {ModSource::kVelocity, P::kCutoff, -1},
                           {ModSource::kBlockOutput + 2, P::kUnison, 0.1f},
                           {ModSource::kLfo + 9, 400, 1},       // neither source nor destination
                           {ModSource::kLfo, P::kPan, 1e-7f}};  // nothing
  Modulation modulation(links);
  EXPECT_TRUE(modulation.Links(P::kCutoff));
  EXPECT_FALSE(modulation.Links(P::kPan));

  Row lfo;
  for (int i = 0; i < kPieceFrames; ++i) lfo[i] = static_cast<float>(i);
  ModSources sources{};
  sources[ModSource::kMacro] = {0.5f};
  sources[ModSource::kLfo] = {0, lfo};
  sources[ModSource::kBlockOutput + 2] = {0.2f};
  const uint32_t own = ModSource::Bit(ModSource::kVelocity);
  // The mask leaves out velocity, which belongs to the voice. Sum brings it in later.
  modulation.BeginPiece(sources, ~own, kPieceFrames);
  EXPECT_FLOAT_EQ(modulation.Shared(P::kGlissando).value, 0.3f);  // a macro reaches twice as far
  EXPECT_FLOAT_EQ(modulation.Shared(P::kUnison).value, 0.2f);     // an output ten times
  EXPECT_EQ(modulation.Shared(P::kPan).value, 0);

  // A voice from frame 100 on.
  ModSources voice{};
  voice[ModSource::kVelocity] = {0.25f};
  Row row;
  const ModValue cutoff = modulation.Sum(P::kCutoff, voice, row, 100, 8);
  // The LFO is a ramp that equals its frame number, so frame 100 at an amount of 0.5 gives 50.
  // Velocity takes away 0.25 * 1.
  EXPECT_FLOAT_EQ(cutoff.At(0), 50 - 0.25f);
  EXPECT_FLOAT_EQ(cutoff.At(7), 53.5f - 0.25f);
  EXPECT_FLOAT_EQ(modulation.Shared(P::kCutoff).At(100), 50);
}

// An LFO makes a tremolo; its slow envelope, turned up by a macro alone, holds it back.
TEST(Modulation, ALinkTurnsUpAnLfosEnvelope) {
  const auto quietest = [](float amount) {
    Player p;
    p.Set(0, P::kSustain, 100);
    p.Set(0, P::Lfo(0, P::kLfoWave), 4);
    p.Set(0, P::Lfo(0, P::kLfoRate), 10);
    p.Set(0, P::Lfo(0, P::kLfoAttack), 5000);
    p.Set(0, GlobalParam::kMacro, 1);
    p.Link(0,
           {{ModSource::kLfo, P::kVolume, 0.4f}, {ModSource::kMacro, P::Lfo(0, P::kLfoEnvAmount), amount}});
    p.On(69, 0);
    p.Play(2400);
    float least = 1;
    // Forty pieces of 240 frames cover two cycles of the LFO. Each holds more than two periods of
    // 440 Hz, so its maximum is the level and not a chance point of the wave.
    for (int i = 0; i < 40; ++i) {
      const std::vector<float> sound = p.Play(240);
      least = std::min(least, *std::max_element(sound.begin(), sound.end()));
    }
    return least;
  };
  EXPECT_LT(quietest(0), 0.2);
  // Only a quarter of a second of the five-second attack has passed, so the tremolo is still
  // shallow.
  EXPECT_GT(quietest(1), 0.4);
}

}  // namespace
