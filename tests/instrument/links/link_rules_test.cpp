
/*
 * Checks which links are offered and in what order they are listed. CanLink answers for a source
 * and a parameter, given the links that exist, while Set also takes links that CanLink would
 * refuse, as older sounds need. Toggle adds or removes a single link, and ListLinks turns links
 * into sorted names.
 */
#include <gtest/gtest.h>

#include "framework/plugin/plugin.h"
#include "instrument/links/link_list.h"

namespace {

using P = BlockParam;
using G = GlobalParam;

constexpr LinkSource kMacro = LinkSource::Macro(0), kWheel = LinkSource::Performance(LinkSource::kModWheel);

TEST(LinkRules, WhatWouldNotBeHeardIsNotOffered) {
  const LinkModel links;
  // Refused even for a macro, which is not tied to a block, so the reason lies in the parameter.
  const int none[] = {P::kWaveform,
                      P::kPulseWidthRandom,
                      P::kFilterType,
                      P::kFXType,
                      P::kVocBands,
                      P::kVocTrack,
                      P::kSendTo,
                      P::Lfo(2, P::kLfoWave),
                      G::kMasterVolume,
                      G::kPitchBendRange,
                      G::kPolyphony,
                      G::kMasterSwing,
                      2270 /* a send */};
  const int heard[] = {P::kCutoff,
                       P::kVolume,
                       P::Lfo(2, P::kLfoRate),
                       P::kAMGain,
                       G::kMasterCutoff,
                       G::kArpRandom + 4 * 3,
                       2214,
                       2473,
                       G::kMacro + 1,
                       G::kStepTrigger + 2};
  for (const int param : none) EXPECT_FALSE(links.CanLink(kMacro, param)) << param;
  for (const int param : heard) EXPECT_TRUE(links.CanLink(kWheel, param)) << param;
  // An LFO reaches the cutoff of its own block but not that of the next.
  EXPECT_TRUE(links.CanLink(LinkSource::Lfo(1, 0), BlockParamIndex(1, P::kCutoff)));
  EXPECT_FALSE(links.CanLink(LinkSource::Lfo(1, 0), BlockParamIndex(2, P::kCutoff)));
}

TEST(LinkRules, MacrosNeverMoveEachOtherInACircle) {
  LinkModel links;
  EXPECT_FALSE(links.CanLink(kMacro, G::kMacro));
  links.Set(kMacro, G::kMacro + 1, 0.5);
  links.Set(LinkSource::Macro(1), G::kMacro + 2, -0.5);
  // Macro 0 moves 1 and 1 moves 2, so a link from 2 back to 0 would close the circle. Macro 3
  // moves nothing and stays open.
  EXPECT_FALSE(links.CanLink(LinkSource::Macro(2), G::kMacro));
  EXPECT_TRUE(links.CanLink(LinkSource::Macro(2), G::kMacro + 3));
  links.Set(LinkSource::Macro(2), G::kMacro, 1);  // as an older sound has it
  // An existing link counts as possible even within a circle, since otherwise Toggle could not
  // take it away.
  EXPECT_TRUE(links.CanLink(LinkSource::Macro(2), G::kMacro));
  EXPECT_TRUE(links.Toggle(LinkSource::Macro(2), G::kMacro));
  EXPECT_FALSE(links.Has(LinkSource::Macro(2), G::kMacro));
}

// Factory sounds keep their level by macros that lower the volume.
TEST(LinkRules, AMacroComesAndGoesBesideTheOthers) {
  LinkModel links;
  links.Set(LinkSource::Macro(3), P::kPan, 0.4);
  links.Set(kWheel, P::kPan, 0.4);
  const std::vector<Link> before = links.List();
  EXPECT_TRUE(links.Toggle(kMacro, P::kPan));
  EXPECT_EQ(links.List().size(), 3u);
  EXPECT_TRUE(links.Toggle(kMacro, P::kPan));
  // Equal including order and amounts, so the links of macro 3 and the wheel must come through
  // both toggles untouched.
  EXPECT_EQ(links.List(), before);
}

TEST(LinkList, IsSortedByKindThenByNames) {
  iplug::Config config;
  config.nParams = kNumParams;
  iplug::Plugin plugin(iplug::InstanceInfo{}, config);
  plugin.GetParam(P::kPan)->InitDouble("Pan 1", 0, 0, 1, 0.1);
  plugin.GetParam(P::kCutoff)->InitDouble("Cutoff 1", 0, 0, 1, 0.1);
  LinkModel links;
  links.Set(kWheel, P::kPan, 0.1);
  links.Set(LinkSource::Arp(0, 1), P::kPan, 0.2);
  links.Set(LinkSource::Lfo(0, 1), P::kPan, 0.3);
  links.Set(LinkSource::Lfo(0, 1), P::kCutoff, 0.4);
  links.Set(LinkSource::Macro(1), P::kPan, 0.5);
  links.Set(LinkSource::Macro(0), P::kPan, 0.6);
  std::string order;
  // The links went in nearly in reverse. Macro 1 is called Bright and comes before macro 0, Warm,
  // so the name decides and not the number.
  for (const LinkEntry& entry : ListLinks(links.List(), plugin, {"Warm", "Bright"}))
    order += entry.source + " > " + entry.destination + "\n";
  EXPECT_EQ(order,
            "Bright > OSC1 Pan\nWarm > OSC1 Pan\nLFO 1-2 > OSC1 Cutoff\nLFO 1-2 > OSC1 Pan\n"
            "ARP 1 Note > OSC1 Pan\nModWheel > OSC1 Pan\n");
}

}  // namespace
