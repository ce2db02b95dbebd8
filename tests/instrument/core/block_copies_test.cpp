/*
 * Checks what copying and resetting blocks does beyond plain values: which arpeggiator a block
 * follows, the loop of its sample, its modulation links and the undo of it. The tests turn knobs
 * the way the UI does, copy or reset, and read the state back from the instrument. The fixture
 * makes a new instrument for each test, so nothing carries over.
 */
#include <gtest/gtest.h>

#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"
#include "instrument/links/link_model.h"
#include "instrument/numbers/param_ids.h"

using P = BlockParam;

namespace {

class BlockCopies : public testing::Test {
 protected:
  // Takes the value in the parameter's own units, such as 9 steps, and normalises it, since the UI
  // entry expects it so.
  void Turn(int block, int param, double value) {
    const int number = BlockParamIndex(block, param);
    velmora->SendParameterValueFromUI(number, velmora->GetParam(number)->ToNormalized(value));
  }
  double Value(int block, int param) const { return velmora->BlockValue(block, param); }

  const std::unique_ptr<Velmora> velmora = MakePlug({});
};

TEST_F(BlockCopies, FollowTheArpeggiatorThatTheirSourceFollows) {
  Turn(0, P::kArpOn, 1);
  Turn(0, P::kArpSteps, 5);
  velmora->SetArpSource(1, 0);
  Turn(1, P::kArpSteps, 9);  // isn't heard
  velmora->CopyAllParams(1, 2);
  EXPECT_EQ(velmora->GetArpMidiSource(2), 0);
  velmora->CopyARPParams(1, 3);
  EXPECT_EQ(velmora->GetArpMidiSource(3), 0);
  // What it follows plays the pattern already.
  velmora->CopyAllParams(1, 0);
  EXPECT_EQ(velmora->GetArpMidiSource(0), 0);
  // Still 5 and not 9: the unheard pattern of block 1 must not overwrite the one it follows.
  EXPECT_EQ(Value(0, P::kArpSteps), 5);
}

TEST_F(BlockCopies, APastedOrResetArpeggiatorIsHeardAndItsSwitchIsLit) {
  velmora->SetArpSource(1, 0);
  velmora->SetArpSource(3, 0);
  Turn(2, P::kArpOn, 1);
  velmora->CopyARPParams(2, 1);
  EXPECT_EQ(velmora->GetArpMidiSource(1), 1) << "it follows nobody any more";
  EXPECT_EQ(Value(1, P::kArpOn), 1);
  velmora->CopyARPParams(2, 0);
  // Block 3 still follows block 0, so a paste into block 0 has to light this switch too.
  EXPECT_EQ(Value(3, P::kArpOn), 1) << "as the one that it follows";
  velmora->ResetOSCParameters(1);
  EXPECT_EQ(Value(3, P::kArpOn), 0);
  // The argument is a bit mask of blocks: 1 is block 0, 1 << 3 is block 3 and 0b11 is blocks 0 and
  // 1.
  velmora->ResetOSCParameters(1 << 3);
  EXPECT_EQ(velmora->GetArpMidiSource(3), 3);
  while (velmora->UndoParamChange()) continue;
  EXPECT_EQ(Value(3, P::kArpOn), 0);
}

TEST_F(BlockCopies, AnOscillatorBringsTheLoopOfItsSample) {
  const std::pair<int, double> loop[] = {
      {P::kSampleLoop, 1}, {P::kSampleLoopStart, 0.25}, {P::kSampleLoopEnd, 0.5}, {P::kSampleReverse, 1}};
  for (const auto& [param, value] : loop) Turn(0, param, value);
  velmora->CopyOSCParams(0, 1);
  velmora->CopyWaveform(0, false, -1, 2, false, -1);
  for (const auto& [param, value] : loop) {
    EXPECT_EQ(Value(1, param), value) << param;
    EXPECT_EQ(Value(2, param), value) << param;
  }
}

TEST_F(BlockCopies, AResetBlockMovesNothingAndNothingMovesIt) {
  const int trigger = BlockParamIndex(0, P::kStepTrigger);
  velmora->SetLink(LinkSource::Macro(0), P::kVolume, 1);
  velmora->SetLink(LinkSource::Lfo(0, 1), P::kPan, 1);
  velmora->SetLink(LinkSource::Lfo(0, 0), GlobalParam::kMasterCutoff, 1);
  velmora->SetLink(LinkSource::Lfo(0, 0), GlobalParam::kMacro, 1);
  velmora->SetLink(LinkSource::Lfo(0, 2), trigger, 1);
  velmora->CopyAllParams(0, 1);
  EXPECT_TRUE(velmora->Links().Has(LinkSource::Macro(0), BlockParamIndex(1, P::kVolume)));
  EXPECT_TRUE(velmora->Links().Has(LinkSource::Lfo(1, 1), BlockParamIndex(1, P::kPan)));
  EXPECT_TRUE(velmora->Links().Has(LinkSource::Lfo(1, 2), BlockParamIndex(1, P::kStepTrigger)))
      << "by its own LFO";
  velmora->ResetOSCParameters(0b11);
  EXPECT_TRUE(velmora->Links().List().empty());
  EXPECT_TRUE(velmora->UndoParamChange());
  // Five links were set and the copy added three for block 1. One undo step brings back all eight.
  EXPECT_EQ(velmora->Links().List().size(), 8u);
}

}  // namespace
