#include <gtest/gtest.h>

#include <thread>

#include "allocations.h"
#include "instrument/numbers/param_ids.h"
#include "player/instrument_player.h"
#include "support/sample_buffer.h"

using P = BlockParam;

namespace {

double Value(Velmora& velmora, int param) {
  return velmora.BlockValue(1, param);
}

TEST(ParamChanges, ZeroSnapPutsTheShiftedLoopOnCrossings) {
  InstrumentPlayer player;
  Velmora& velmora = *player.velmora;
  player.Turn(1, P::kSampleLoopStart, 0.2);
  player.Turn(1, P::kSampleLoopEnd, 0.6);
  player.Turn(1, P::kSampleLoopShift, 0.1);
  player.Turn(1, P::kSampleZeroSnap, 1);  // without a sample only the shift moves over
  EXPECT_NEAR(Value(velmora, P::kSampleLoopStart), 0.3, 1e-9);
  EXPECT_NEAR(Value(velmora, P::kSampleLoopEnd), 0.7, 1e-9);
  EXPECT_EQ(Value(velmora, P::kSampleLoopShift), 0);

  // Rises through zero every 1,000 frames.
  std::vector<float> wave(10001);
  for (int i = 0; i <= 10000; ++i) wave[i] = static_cast<float>(std::sin(2 * M_PI * i / 1000));
  velmora.Block(1).mSample.sampleBuffer.Replace(MakeSampleBuffer(wave, {}, 48000));
  player.Turn(1, P::kSampleZeroSnap, 0);
  player.Turn(1, P::kSampleLoopShift, 0.03);
  player.Turn(1, P::kSampleZeroSnap, 1);
  EXPECT_NEAR(Value(velmora, P::kSampleLoopStart), 0.3, 0.0002);
  EXPECT_NEAR(Value(velmora, P::kSampleLoopEnd), 0.7, 0.0002);
  player.Play(512);
  EXPECT_EQ(velmora.Engine().BlockValue(1, P::kSampleLoopStart), Value(velmora, P::kSampleLoopStart));
}

// The host's thread is that of the sound: it must not allocate, nor write into what a hand is doing.
TEST(ParamChanges, AHostMovesThemAtOnceAndUndoHearsOfHandsOnly) {
  InstrumentPlayer player;
  Velmora& velmora = *player.velmora;
  velmora.SetArpSource(2, 1);
  player.Turn(1, P::kSampleLoopStart, 0.2);
  player.Turn(1, P::kSampleLoopShift, 0.1);
  velmora.ClearHistory();
  const int cutoff = BlockParamIndex(1, P::kCutoff), arp = BlockParamIndex(1, P::kArpOn);
  const double before = Value(velmora, P::kCutoff);
  velmora.BeginInformHostOfParamChangeFromUI(cutoff);
  player.Turn(cutoff, 500);
  int allocations = 0;
  std::thread host([&] {
    const AllocationCount count;
    for (const double value : {1., 0., 1.})
      for (int param = 0; param < velmora.ParamCount(); ++param)
        if (param != cutoff)
          velmora.SetParameterFromHost(param,
                                       param == arp ? value : velmora.GetParam(param)->GetNormalized());
    velmora.SetParameterFromHost(BlockParamIndex(1, P::kSampleZeroSnap), 1);
    allocations = count.Count();
  });
  host.join();
  EXPECT_EQ(allocations, 0);
  EXPECT_TRUE(velmora.BlockSwitch(2, P::kArpOn));  // it follows at once
  velmora.EndInformHostOfParamChangeFromUI(cutoff);
  velmora.IdleTick();
  EXPECT_NEAR(Value(velmora, P::kSampleLoopStart), 0.3, 1e-9);  // looked for by the idle tick

  EXPECT_TRUE(velmora.UndoParamChange());
  EXPECT_NEAR(Value(velmora, P::kCutoff), before, 1e-6);
  EXPECT_TRUE(velmora.BlockSwitch(1, P::kArpOn));
  EXPECT_TRUE(velmora.BlockSwitch(2, P::kArpOn));
  EXPECT_FALSE(velmora.CanUndo());
}

// They lie behind all blocks in the instrument's list.
TEST(ParamChanges, TheWayOfASpectralBlendAndOfResamplingAreHeard) {
  const auto play = [](bool blends, int param, double value) {
    InstrumentPlayer player;
    std::vector<float> wave(48000);
    for (int i = 0; i < 48000; ++i) wave[i] = 0.5f * std::sin(0.05f * i);
    player.velmora->Block(1).mSample.sampleBuffer.Replace(MakeSampleBuffer(wave, {}, 48000));
    player.Turn(0, BlockParam::kWaveform, 2);
    player.Turn(1, BlockParam::kWaveform, 10);
    player.Turn(1, BlockParam::kOscOn, 1);
    player.Turn(1, BlockParam::kPulseWidth, 25);
    player.Turn(1, BlockParam::kSendTo, blends);
    player.Turn(1, BlockParam::kBlend, 23);
    player.Turn(param + 1, value);
    player.velmora->IdleTick();
    player.Play(512);
    player.velmora->IdleTick();
    player.Press(67, player.now);
    return player.Play(24000).left;
  };
  EXPECT_TRUE(play(true, GlobalParam::kSpectralBlend, 1) != play(true, GlobalParam::kSpectralBlend, 3));
  EXPECT_TRUE(play(false, GlobalParam::kSampleResample, 0) != play(false, GlobalParam::kSampleResample, 1));
}

TEST(ParamChanges, AWholeStateArrivesInOneBufferAndWritesNothingElse) {
  InstrumentPlayer player;
  Velmora& velmora = *player.velmora;
  player.Play(512);
  {
    const Velmora::WholeState state(velmora);
    player.Turn(1, P::kSampleLoopShift, 0.1);
    player.Turn(1, P::kSampleZeroSnap, 1);
    velmora.GetParam(GlobalParam::kTune)->Set(432);
    player.Press(69);
    EXPECT_EQ(player.Play(512).Peak(), 0);
    EXPECT_EQ(velmora.Engine().Param(GlobalParam::kTune), 440);
  }
  EXPECT_NEAR(Value(velmora, P::kSampleLoopShift), 0.1, 1e-9);
  const Sound sound = player.Play(48000);
  EXPECT_NEAR(sound.Frequency(24000, 48000), 432, 0.1);
}

}  // namespace
