#include "instrument/synth/modulation.h"

#include <gtest/gtest.h>

#include "instrument/numbers/block_params.h"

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
  modulation.BeginPiece(sources, ~own, kPieceFrames);
  EXPECT_FLOAT_EQ(modulation.Shared(P::kGlissando).value, 0.3f);  // a macro reaches twice as far
  EXPECT_FLOAT_EQ(modulation.Shared(P::kUnison).value, 0.2f);     // an output ten times
  EXPECT_EQ(modulation.Shared(P::kPan).value, 0);

  // A voice from frame 100 on.
  ModSources voice{};
  voice[ModSource::kVelocity] = {0.25f};
  Row row;
  const ModValue cutoff = modulation.Sum(P::kCutoff, voice, row, 100, 8);
  EXPECT_FLOAT_EQ(cutoff.At(0), 50 - 0.25f);
  EXPECT_FLOAT_EQ(cutoff.At(7), 53.5f - 0.25f);
  EXPECT_FLOAT_EQ(modulation.Shared(P::kCutoff).At(100), 50);
}

}  // namespace
