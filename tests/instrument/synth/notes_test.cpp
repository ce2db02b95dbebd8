#include <gtest/gtest.h>

#include <cmath>

#include "instrument/synth/player.h"

using P = BlockParam;

namespace {

TEST(Notes, ANoteStartsOnItsOwnSample) {
  Player p(512);
  p.On(84, 300);
  const std::vector<float> sound = p.Play(2000);
  const auto first = std::find_if(sound.begin(), sound.end(), [](float x) { return x != 0; });
  EXPECT_NEAR(first - sound.begin(), 300, 1);
}

}  // namespace
