#include <gtest/gtest.h>

#include "instrument/links/link.h"
#include "instrument/numbers/param_ids.h"
#include "player/instrument_player.h"

using P = BlockParam;

namespace {

constexpr int kMacro3 = GlobalParam::kMacro + 2;
constexpr int kRandomNote = GlobalParam::kArpRandom + 1;  // of the first block

double MasterCutoff(InstrumentPlayer& player) {
  return player.velmora->Engine().master.Now().Value(GlobalParam::kMasterCutoff);
}

TEST(Modulation, AnLfoMovesTheMasterFilterInEveryBufferAlsoWhileItsBlockRests) {
  InstrumentPlayer player(64);
  player.Turn(4, P::Lfo(1, P::kLfoRate), 5);
  player.velmora->SetLink(LinkSource::Lfo(4, 1), GlobalParam::kMasterCutoff, 0.25);
  player.Play(4800);
  double least = 1, most = -1, last = 9;
  for (int i = 0; i < 300; ++i) {
    player.Play(128);
    const double now = MasterCutoff(player);
    EXPECT_NE(now, last);
    last = now;
    least = std::min(least, now);
    most = std::max(most, now);
  }
  EXPECT_NEAR(least, -0.5, 0.01);
  EXPECT_NEAR(most, 0.5, 0.01);
}

TEST(Modulation, OneTurnOfTheMasterFilterArrivesFullyWhateverTheBuffer) {
  for (const int buffer : {32, 480, 1024}) {
    InstrumentPlayer player(buffer);
    player.Play(9600);
    player.Turn(GlobalParam::kMasterCutoff, 1);
    player.Play(960);
    EXPECT_NEAR(MasterCutoff(player), 1 - std::exp(-1), 0.05) << buffer;
    player.Play(24000);
    EXPECT_EQ(MasterCutoff(player), 1) << buffer;
  }
}

TEST(Modulation, AMacroIsHeardWithAllThatMovesIt) {
  InstrumentPlayer player;
  player.Turn(0, P::kVolume, 0);
  player.velmora->SetLink(LinkSource::Macro(2), P::kVolume, 0.5);
  player.Press(69);
  EXPECT_LT(player.Play(24000).Peak(), 0.01);
  player.Turn(kMacro3, 0.5);
  player.Play(24000);
  const double knob = player.Play(24000).Peak();
  EXPECT_GT(knob, 0.1);
  EXPECT_NEAR(player.velmora->GetLiveMacroValue(2), 0.5, 1e-6);
  // Another macro adds its part.
  player.velmora->SetLink(LinkSource::Macro(0), kMacro3, 0.25);
  player.Turn(GlobalParam::kMacro, 0.5);
  player.Play(24000);
  EXPECT_NEAR(player.Play(24000).Peak(), 1.5 * knob, 0.01 * knob);
  EXPECT_NEAR(player.velmora->GetLiveMacroValue(2), 0.75, 1e-6);

  player.velmora->SetLink(LinkSource::Macro(2), P::kVolume, 0);
  player.Play(24000);
  EXPECT_LT(player.Play(24000).Peak(), 0.01);
}

TEST(Modulation, APedalsKnobFollowsAMacro) {
  constexpr int kFilter = 7, kCutoff = 2248, kMix = 2252, kSend = 2270 + 8 * kFilter;
  InstrumentPlayer player;
  player.velmora->SetFXStages({{kFilter}});
  player.Turn(kSend, 1);
  player.Turn(kMix, 100);
  player.Turn(kCutoff, 20000);
  player.velmora->SetLink(LinkSource::Macro(5), kCutoff, -1);
  player.Press(96);
  player.Play(24000);
  EXPECT_GT(player.Play(4800).Peak(), 0.2);
  player.Turn(GlobalParam::kMacro + 5, 1);
  player.Play(24000);
  EXPECT_LT(player.Play(4800).Peak(), 0.01);
}

// A phrase in which everything moves that can be a source.
std::vector<double> Phrase(const LinkSource& source, int param, double amount) {
  constexpr int kEqualiser = 0;
  InstrumentPlayer player;
  Velmora& velmora = *player.velmora;
  player.Turn(0, P::kFilterType, 1);
  player.Turn(0, P::kCutoff, 1000);
  player.Turn(0, P::Lfo(0, P::kLfoRate), 7);
  player.Turn(0, P::kArpSync, 0);
  player.Turn(0, P::kArpRate, 40);
  player.Turn(0, P::kArpOn, 1);
  for (int step = 0; step < 16; ++step) player.Turn(0, P::kArpPitch + step, 12);
  player.Turn(GlobalParam::kMacro, 0.5);
  player.Turn(FXSendParamNumber(kEqualiser, 0), 1);
  player.Turn(FXParamNumber(kEqualiser, 4), 100);
  velmora.SetLink(LinkSource::Macro(2), P::kPan, 0.5);
  velmora.SetLink(source, param, amount);
  using iplug::IMidiMsg;
  for (const int controller : {IMidiMsg::kModWheel, IMidiMsg::kBreath})
    player.Send(IMidiMsg::ControlChange(controller, 100));
  player.Send({0, IMidiMsg::kPitchWheel << 4, 0, 100});
  player.Send({0, IMidiMsg::kChannelAftertouch << 4, 100, 0});
  player.Press(72);
  return player.Play(9600).left;
}

TEST(Modulation, EveryKindOfSourceIsHeardInEveryKindOfDestination) {
  const std::pair<const char*, LinkSource> sources[] = {
      {"macro", LinkSource::Macro(0)},
      {"LFO", LinkSource::Lfo(0, 0)},
      {"pitch bend", LinkSource::Performance(LinkSource::kPitchBend)},
      {"mod wheel", LinkSource::Performance(LinkSource::kModWheel)},
      {"velocity", LinkSource::Performance(LinkSource::kVelocity)},
      {"aftertouch", LinkSource::Performance(LinkSource::kAftertouch)},
      {"key", LinkSource::Performance(LinkSource::kKeytrack)},
      {"flip flop", LinkSource::Performance(LinkSource::kFlipFlop)},
      {"breath", LinkSource::Performance(LinkSource::kBreath)},
      {"output", LinkSource::Performance(kFirstOutputSource)},
      {"step length", LinkSource::Arp(0, 0)},
      {"step note", LinkSource::Arp(0, 1)},
      {"step velocity", LinkSource::Arp(0, 2)},
      {"step pulse", LinkSource::Arp(0, 3)},
  };
  const std::pair<const char*, int> destinations[] = {
      {"block", P::kPan},
      {"master cutoff", GlobalParam::kMasterCutoff},
      {"master resonance", GlobalParam::kMasterResonance},
      {"macro", kMacro3},
      {"pedal", FXParamNumber(0, 2)},
      {"arpeggiator random", kRandomNote},
  };
  const std::vector<double> plain = Phrase(LinkSource::Macro(0), P::kPan, 0);
  for (const auto& [sourceName, source] : sources) {
    for (const auto& [destinationName, param] : destinations) {
      // Chance decides when a step begins, and pulses rest until then.
      if (source == LinkSource::Arp(0, 3) && param == kRandomNote) continue;
      const std::vector<double> moved = Phrase(source, param, 0.5);
      double difference = 0;
      for (size_t i = 0; i < plain.size(); ++i)
        difference = std::max(difference, std::fabs(moved[i] - plain[i]));
      EXPECT_GT(difference, 0.003) << sourceName << " to " << destinationName;
    }
  }
}

TEST(Modulation, ABlockFeedsAnotherWhenSomeRouteIsOn) {
  const auto velmora = MakePlug({});
  const auto set = [&](int param, double value) { velmora->GetParam(BlockParamIndex(2, param))->Set(value); };
  EXPECT_FALSE(velmora->IsBlockModulator(2));
  set(P::kAM, 1);
  set(P::kSendTo, 4);  // itself
  EXPECT_FALSE(velmora->IsBlockModulator(2));
  set(P::kSendTo, 5);
  EXPECT_TRUE(velmora->IsBlockModulator(2));
  set(P::kAM, 0);
  EXPECT_FALSE(velmora->IsBlockModulator(2));
  velmora->SetLink(LinkSource::Performance(LinkSource::kVelocity), BlockParamIndex(2, P::kBlend), 0.5);
  EXPECT_TRUE(velmora->IsBlockModulator(2));
  EXPECT_FALSE(velmora->IsBlockModulator(8));
}

}  // namespace
