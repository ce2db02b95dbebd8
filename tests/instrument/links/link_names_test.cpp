/*
 * Checks the names shown for the two ends of a link. Indices count from 0 and names from 1, and a
 * block's number moves from the end of a parameter's name to an OSC prefix. Macros go by the names
 * given to them.
 */
#include "instrument/links/link_names.h"

#include <gtest/gtest.h>

#include "framework/plugin/plugin.h"

namespace {

iplug::Config ManyParams() {
  iplug::Config config;
  config.nParams = 3503;
  return config;
}

TEST(LinkNames, BothEndsAreNamedAsTheUserKnowsThem) {
  iplug::Plugin plugin(iplug::InstanceInfo{}, ManyParams());
  plugin.GetParam(2 * 219 + 41)->InitDouble("Cutoff 3", 0, 0, 1, 0.1);
  plugin.GetParam(2352 + 2 * 4)->InitDouble("Arp Rnd Speed 3", 0, 0, 1, 0.1);
  plugin.GetParam(2201)->InitDouble("Master Cutoff", 0, 0, 1, 0.1);
  const MacroNames macros{"Bright", "Warm"};
  EXPECT_EQ(NameOf(LinkSource::Lfo(3, 1), macros), "LFO 4-2");
  EXPECT_EQ(NameOf(LinkSource::Macro(1), macros), "Warm");
  EXPECT_EQ(NameOf(LinkSource::Performance(14), macros), "OSC 8");
  EXPECT_EQ(DestinationName(plugin, 2 * 219 + 41, macros), "OSC3 Cutoff");
  EXPECT_EQ(DestinationName(plugin, 2360, macros), "OSC3 Arp Rnd Speed");
  EXPECT_EQ(DestinationName(plugin, 2201, macros), "Master Cutoff");
  EXPECT_EQ(DestinationName(plugin, 2203, macros), "Bright");
  // This parameter was given no name, so a general word stands in.
  EXPECT_EQ(DestinationName(plugin, 5, macros), "OSC1 Parameter");
}

}  // namespace
