// Pedals in a row and side by side, as a player hears them.
#include "instrument/effects/chain/fx_chain.h"

#include <gtest/gtest.h>

#include <numeric>
#include <tuple>

#include "allocations.h"
#include "instrument/effects/chain/fx_modulation.h"
#include "instrument/effects/chain/fx_ring_out.h"
#include "instrument/effects/chain/fx_tails.h"
#include "instrument/synth/click.h"
#include "pedal.h"

namespace {

// The order gives the numbers of the chain's slots, from kEq at 0 to kDelay at 8 and kVolume1 at
// 10. A name put in between would shift all that follow.
enum Slot { kEq, kDist, kCrush, kComp, kPhaser, kFlanger, kChorus, kFilter, kDelay, kReverb, kVolume1 };

// The chain with blocks that play into it.
struct Board {
  explicit Board(const FXStages& stages = kDefaultFXStages, FXValues itsValues = {})
      : values(itsValues), chain({48000, 1024, 1}, stages, values) {}

  void Send(int slot, int block, double gain) { sends.Set(FXSendParamNumber(slot, block), gain); }
  // The signal runs on the board's clock: a sound given after 1280 frames is heard from its own
  // frame 1280 on, not from its beginning.
  void Play(int block, Sound sound) {
    signals[block] = std::move(sound);
    input.blocks[block].active = true;
  }
  // Prepares the new chain with the units that the present one has and installs it at once,
  // between two calls of Render.
  void Edit(const FXStages& stages) {
    FXChain::Slots had;
    for (int slot = 0; slot < kFXSlots; ++slot) had[slot] = chain.Unit(slot, 0);
    FXChain::Edit edit = FXChain::Prepare({48000, 1024, 1}, stages, values, had);
    chain.Install(edit);
  }
  void Stop(int block) { input.blocks[block].active = false; }

  // Renders the next frames in pieces of 128.
  Sound Render(int frames) {
    // The last piece may be shorter: 200 frames are rendered as 128 and 72. All pieces share one
    // clock, which moves on only after the last.
    Sound output(frames);
    for (int i = 0; i < frames; i += 128) {
      const int count = std::min(128, frames - i);
      for (int b = 0; b < kFXBlocks; ++b) {
        if (!input.blocks[b].active) continue;
        // Fills a signal that is too short with silence. The pointers are taken after this,
        // because growing a vector can move its data.
        signals[b].left.resize(std::max<size_t>(signals[b].left.size(), time + i + count));
        signals[b].right.resize(signals[b].left.size());
        input.blocks[b].left = &signals[b].left[time + i];
        input.blocks[b].right = &signals[b].right[time + i];
      }
      EXPECT_TRUE(chain.Render(sends, input, 0, count, &output.left[i], &output.right[i]));
    }
    time += frames;
    return output;
  }

  // Has to stand before the chain, which is made from it: members are initialized in the order of
  // their declaration.
  FXValues values;
  FXChain chain;
  FXSends sends;
  FXInput input;
  Sound signals[kFXBlocks];
  int time = 0;
};

// A delay of whole frames, mixed in fully: a pedal whose work is easy to see.
FXValues Delays(std::initializer_list<std::pair<int, int>> slotsAndMs) {
  FXValues values;
  for (const auto& [slot, ms] : slotsAndMs) {
    // Both times are the same, nothing is fed back and only the delayed sound comes out. At 48000
    // one millisecond is 48 frames, so a click at frame 0 returns once, at frame 48.
    double* v = values.at[slot];
    v[0] = v[1] = ms;
    v[2] = 0;
    v[3] = 100;
  }
  return values;
}
constexpr int kDelay2 = 26, kDelay3 = 36;

TEST(Chain, PedalsWithoutMixLeaveTheSoundAlone) {
  Board board;
  for (const auto& stage : kDefaultFXStages) board.Send(stage[0], 2, 1);
  EXPECT_TRUE(board.chain.Takes(board.sends, 2));
  EXPECT_FALSE(board.chain.Takes(board.sends, 1));
  const Sound noise = Sound::Noise(5000);
  board.Play(2, noise);
  EXPECT_EQ(board.Render(5000), noise);
}

TEST(Chain, ParallelPedalsHearTheSameAndTheNextStageHearsTheirSum) {
  for (const bool shared : {true, false}) {
    Board board({{kDelay, kDelay2}, {kDelay3}}, Delays({{kDelay, 1}, {kDelay2, 2}, {kDelay3, 10}}));
    for (bool& each : board.sends.shared) each = shared;
    board.Send(kDelay, 0, 1);
    board.Send(kDelay2, 0, 0.5);
    board.Send(kDelay3, 0, 1);
    board.Play(0, Sound::Click(2000));
    const Sound out = board.Render(2000);
    // The click leaves the first stage at 48 and 96 and the second one 480 frames later. The sum
    // of 1.5 leaves nothing for a part that went past the pedals.
    EXPECT_NEAR(out.left[48 + 480], 1, 1e-9) << shared;
    EXPECT_NEAR(out.left[96 + 480], 0.5, 1e-9) << shared;
    EXPECT_NEAR(std::accumulate(out.left.begin(), out.left.end(), 0.0), 1.5, 1e-6);
  }
}

// The effect goes with its send, the sound stays: whoever shares the pedal, and whatever comes behind it.
TEST(Chain, WhatIsNotSentGoesPastThePedal) {
  for (const bool shared : {true, false}) {
    for (const double send : {1.0, 0.25, 0.01, 0.0}) {
      SCOPED_TRACE(send);
      Board board({{kDelay}, {kDelay2}}, Delays({{kDelay, 1}, {kDelay2, 10}}));
      for (bool& each : board.sends.shared) each = shared;
      board.Send(kDelay, 0, send);
      board.Send(kDelay, 1, 1);
      board.Send(kDelay2, 0, 1);  // only this one goes on there
      board.Play(0, Sound::Click(2000));
      board.Play(1, Sound(2000));
      const Sound out = board.Render(2000);
      EXPECT_NEAR(out.left[480], 1 - send, 1e-7);
      // The pedal's output is divided among its blocks by what they send. A send of 0.25 beside a
      // full one has a share of 0.25 / 1.25 = 0.2, so 0.25 * 0.2 = 0.05 goes on to the second
      // delay and 0.2 comes out at frame 48. The unsent 0.75 skips the first delay and arrives at
      // 480. With units of their own the whole 0.25 goes on.
      const double share = shared && send > 0 ? send / (1 + send) : 1;  // of the pedal that both go through
      EXPECT_NEAR(out.left[48 + 480], send * share, 1e-7);
      EXPECT_NEAR(out.left[48], send * (1 - share), 1e-7);
    }
  }
}

TEST(Chain, ASendThatMovesOrEndsLeavesTheLevelAsItIs) {
  for (const int slot : {kEq, kDist}) {  // they do nothing here, but a distortion takes its time for it
    FXValues values;
    values.at[kDist][5] = 1;
    Board board({{slot}, {kReverb}}, values);
    board.Send(slot, 0, 1);
    board.Send(kReverb, 0, 1);
    board.Play(0, Sound::Tone(110. / 48000, 200000, 0.001));
    board.Render(12800);
    for (const double send : {0.3, 0.01, 0.0, 0.5, 1.0}) {
      board.Send(slot, 0, send);
      // Each piece is longer than a period of the tone, about 436 frames, so its peak is the
      // tone's level. Ten of them cover the change and what follows it.
      for (int i = 0; i < 10; ++i)
        EXPECT_NEAR(board.Render(512).Peak() / 0.001, 1, 0.05) << slot << " " << send;
    }
  }
}

TEST(Chain, AVolumePedalIsAFader) {
  Board board(FXStages{{kVolume1}});
  // The unsent 0.75 isn't passed by here, as it would be with other pedals, or the peak would
  // still be 1.
  board.Send(kVolume1, 0, 0.25);
  board.Play(0, Sound::Click(200));
  EXPECT_NEAR(board.Render(200).Peak(), 0.25, 1e-9);
}

TEST(Chain, ABlockSkipsStagesThatDoNotTakeIt) {
  Board board({{kDelay}, {kDelay2}, {kDelay3}}, Delays({{kDelay, 1}, {kDelay2, 100}, {kDelay3, 10}}));
  board.Send(kDelay, 3, 1);
  board.Send(kDelay3, 3, 1);
  board.Play(3, Sound::Click(1000));
  // 48 + 480 frames. Had the click gone through the second delay too, it would come 4800 frames
  // later.
  EXPECT_NEAR(board.Render(1000).left[528], 1, 1e-9);
}

TEST(Chain, ASharedPedalRunsOnceAndOthersHaveUnitsOfTheirOwn) {
  FXValues values;
  values.at[kComp][0] = -40;  // hears how much comes in
  values.at[kComp][1] = 20;
  values.at[kComp][4] = 100;
  const auto level = [&](bool shared) {
    Board board({{kComp}}, values);
    board.sends.shared[kComp] = shared;
    for (const int b : {1, 5}) {
      board.Send(kComp, b, 1);
      // Both tones have the same pitch and phase, so their peaks add. At 0.01, or -40 dB, the
      // quiet one isn't pressed down by a unit of its own and adds its whole 0.01; in the shared
      // unit it goes down with the loud one.
      board.Play(b, Sound::Tone(0.01, 48000, b == 1 ? 1 : 0.01));
    }
    // Looks at the frames from 40000 on, when the compressor has settled.
    return board.Render(48000).Peak(40000);
  };
  // Together both are pressed down, apart only the loud one.
  EXPECT_NEAR(level(false) - level(true), 0.01, 0.002);
}

TEST(Chain, WhoStopsTakesNothingFromTheOthers) {
  Board board({{kReverb}, {kDelay}}, Delays({{kDelay, 1}}));  // the reverb leaves the sound as it is
  for (const int b : {0, 1}) {
    board.Send(kReverb, b, 1);
    board.Send(kDelay, b, 1);
  }
  const Sound tone = Sound::Tone(0.01, 100000, 0.5);
  board.Play(0, tone);
  board.Play(1, Sound(100000));
  board.Render(9600);
  Sound all(0);
  for (double level = 1; level > 1e-6; level *= 0.9) {
    // Block 1 is silent but still has a part in the shared pedals while its tail fades. If that
    // part faded without returning to block 0, the tone would dip on the way down.
    board.input.blocks[1].tailLevel = level;
    EXPECT_NEAR(board.Render(200).Peak(), 0.5, 1e-3) << level;
  }
  board.Stop(1);
  EXPECT_NEAR(board.Render(9600).Peak(), 0.5, 1e-3);
}

TEST(Chain, WhoBeginsLeavesTheOthersAsTheyAre) {
  Board board({{kEq}, {kComp}, {kReverb}});  // all leave the sound as it is
  for (const int slot : {kEq, kComp, kReverb})
    for (const int b : {0, 1}) board.Send(slot, b, 1);
  const Sound tone = Sound::Tone(0.01, 20000, 0.5);
  board.Play(0, tone);
  board.Render(1280);
  board.Play(1, Sound(20000));
  const Sound out = board.Render(1280);
  // Block 1 brings only silence, so each sample has to be the tone's own. The tone is read from
  // frame 1280 because the board's clock stood there.
  for (int i = 0; i < 1280; ++i) ASSERT_NEAR(out.left[i], tone.left[1280 + i], 1e-9) << i;
}

TEST(Chain, SoloLeavesOnlyTheSoloedBlockAtItsFullLevel) {
  for (const bool shared : {true, false}) {
    Board board(FXStages{{kVolume1}});
    board.sends.shared[kVolume1] = shared;
    for (const int b : {0, 1, 2}) board.Play(b, Sound::Tone(0.005 * (b + 1), 20000, 0.3));
    board.Render(4800);
    for (const int b : {0, 2}) board.input.blocks[b].heard = false;
    // Gives the other blocks time to fade out. What is compared after it begins at frame 9600 of
    // block 1.
    board.Render(4800);
    const Sound out = board.Render(4800);
    for (int i = 0; i < 4800; ++i) ASSERT_NEAR(out.left[i], board.signals[1].left[9600 + i], 1e-6);
  }
}

// Parallel distortion thickens a bass. It shall keep its top.
TEST(Chain, AnEqualizerWaitsForTheDistortionBesideIt) {
  for (const bool shared : {true, false}) {
    for (const double mix : {0., 1., 50., 100.}) {
      FXValues values;
      values.at[kDist][3] = 100;  // its tone
      values.at[kDist][5] = mix;
      Board board({{kEq, kDist}}, values);
      for (const int slot : {kEq, kDist}) {
        board.sends.shared[slot] = shared;
        board.Send(slot, 0, 1);
      }
      board.Play(0, Sound::Tone(15000. / 48000, 9600, 0.01));
      // Both pedals pass the tone of 0.01, so together they should reach 0.02. A period has only
      // 3.2 frames here: if one path came a single frame early, the sum would fall by about 5 dB,
      // far below the limit of -1.
      EXPECT_GT(20 * std::log10(board.Render(9600).Peak(4800) / 0.02), -1) << shared << " " << mix;
    }
  }
}

// The largest jump between neighbouring samples while something is changed under a steady tone.
TEST(Chain, NothingClicksWhenRoutesChange) {
  const std::pair<const char*, void (*)(Board&)> changes[] = {
      {"send", [](Board& b) { b.Send(kVolume1, 0, 0.2); }},
      {"sum", [](Board& b) { b.sends.shared[kVolume1] = false; }},
      {"solo", [](Board& b) { b.input.blocks[0].heard = false; }},
      {"route", [](Board& b) { b.Send(kDelay, 0, 1); }},
      {"chain",
       [](Board& b) {
         b.Edit({{kDist}, {kVolume1}, {kDelay2}});
       }},
  };
  for (const auto& [name, change] : changes) {
    Board board({{kVolume1}, {kDelay}}, Delays({{kDelay, 7}, {kDelay2, 9}}));
    // Sent before the pedal is in the chain, so that the last change brings in one that is heard
    // at once.
    board.Send(kDelay2, 0, 1);
    board.Play(0, Sound::Tone(1. / 480, 48000));
    board.Render(4800 + 120);  // at its peak
    const double last = board.Render(128).left.back();
    change(board);
    const Sound after = board.Render(1000);
    // Compares the first new sample with the last old one, so a jump right at the change counts
    // too.
    double jump = std::abs(after.left[0] - last);
    for (int i = 1; i < after.Frames(); ++i)
      jump = std::max(jump, std::abs(after.left[i] - after.left[i - 1]));
    EXPECT_LT(jump, 0.06) << name;  // the tone itself moves by 0.013
  }
}

// Echoes of a leap would be leaps, and a distortion would bring it three frames later.
TEST(Chain, PedalsComeGoAndChangePlacesUnderANoteWithoutATick) {
  FXValues values;
  const std::tuple<int, int, double> knobs[] = {{kEq, 1, 12},    {kEq, 4, 100},    {kDist, 0, 50},
                                                {kDist, 5, 30},  {kDelay, 0, 100}, {kDelay, 3, 50},
                                                {kChorus, 4, 50}};
  for (const auto& [slot, param, value] : knobs) values.at[slot][param] = value;
  const std::pair<FXStages, FXStages> cases[] = {{{{kEq}, {kDist}}, {{kDist}, {kEq}}},
                                                 {{{kEq}}, {{kEq, kDist}}},
                                                 {{{kEq, kDist}}, {{kEq}, {kDist}}},
                                                 {{{kEq, kDist}}, {{kDist}}},
                                                 {{{kEq}, {kDist}, {kDelay}}, {{kDelay}, {kDist}, {kEq}}},
                                                 {{{kEq}, {kChorus}}, {{kChorus}, {kEq}}}};
  int number = 0;
  for (const auto& [first, second] : cases) {
    SCOPED_TRACE(++number);
    Board board(first, values);
    for (const int slot : {kEq, kDist, kDelay, kChorus}) board.Send(slot, 0, 1);
    board.Play(0, Sound::Tone(110. / 48000, 200000, 0.3));
    const auto play = [&](int frames) {
      const Sound sound = board.Render(frames);
      return std::vector<float>(sound.left.begin(), sound.left.end());
    };
    // Half a second is five times the delay of 100 ms, so echoes of the tone are sounding when the
    // pedals change places.
    play(24000);
    // Goes to the second order and back again, so each case tests both directions.
    for (const FXStages& stages : {second, first}) EXPECT_LT(ClickOf(play, [&] { board.Edit(stages); }), -60);
  }
}

TEST(Chain, AModulatorHasItsOwnWayThroughThePedals) {
  Board board({{kDelay}}, Delays({{kDelay, 1}}));
  board.Send(kDelay, 4, 0.5);
  // The output begins as noise. The checks below hold only if RenderModulator replaces what is
  // there and doesn't add to it.
  Sound click = Sound::Click(500), out = Sound::Noise(500);
  // Set by hand and not through Play, so block 4 isn't active: a modulator is rendered by its own
  // call and not mixed into the output.
  board.input.blocks[4].left = click.left.data();
  board.input.blocks[4].right = click.right.data();
  ASSERT_TRUE(
      board.chain.RenderModulator(board.sends, board.input, 4, 500, out.left.data(), out.right.data()));
  // Half goes past the pedal at frame 0 and the sent half returns after 48 frames.
  EXPECT_NEAR(out.left[0], 0.5, 1e-9);
  EXPECT_NEAR(out.left[48], 0.5, 1e-9);
  EXPECT_EQ(out.Peak(49), 0);
  // The pedal that the others share heard nothing of it.
  board.Send(kDelay, 0, 1);
  board.Play(0, Sound(500));
  EXPECT_EQ(board.Render(500).Peak(), 0);
}

TEST(Chain, RefusesWhatItWasNotMadeFor) {
  Board board(FXStages{{kVolume1}});
  board.Play(0, Sound::Noise(5000));
  // Filled with noise to show that a refused call leaves the output untouched.
  Sound out = Sound::Noise(5000, 1, 7);
  const Sound before = out;
  board.input.blocks[0].left = board.signals[0].left.data();
  board.input.blocks[0].right = board.signals[0].right.data();
  double *left = out.left.data(), *right = out.right.data();
  // One frame more than the 1024 that the chain was made for. No frames, a negative start and a
  // block beyond the last are refused as well.
  EXPECT_FALSE(board.chain.Render(board.sends, board.input, 0, 1025, left, right));
  EXPECT_FALSE(board.chain.Render(board.sends, board.input, 0, 0, left, right));
  EXPECT_FALSE(board.chain.Render(board.sends, board.input, -1, 10, left, right));
  EXPECT_FALSE(board.chain.RenderModulator(board.sends, board.input, 8, 10, left, right));
  EXPECT_EQ(out, before);
  EXPECT_TRUE(board.chain.Render(board.sends, board.input, 100, 10, left, nullptr));  // mono
  EXPECT_EQ(out.right, before.right);
  EXPECT_NE(out.left, before.left);

  // Neither a value that isn't a number nor a number beyond the parameters may open a send.
  board.sends.Set(2270, std::nan(""));
  board.sends.Set(99999, 1);
  EXPECT_FALSE(board.sends.Takes(0, 0));
}

TEST(Chain, NeverAllocatesWhileItPlays) {
  Board board({{kChorus, kFilter}, {kReverb, kDelay2}});
  const FXLinks links({{FXParamNumber(kReverb, 1), FXLink::kMacro, 0, 0, 1},
                       {FXParamNumber(kReverb, 4), FXLink::kMacro, 0, 0, 1}});
  board.values.at[kReverb][2] = 100;
  Sound sound = Sound::Noise(128), out(128);
  for (auto& block : board.input.blocks) block = {sound.left.data(), sound.right.data(), true};
  // Counts from here, when all buffers exist. The loop calls the chain itself, since the board's
  // Render makes a new Sound each time.
  const AllocationCount allocations;
  FXSources sources;
  for (int i = 0; i < 400; ++i) {
    sources.macros[0] = std::sin(i * 0.1);
    // Grouped as (i * b) % 3 * 0.5, so the sends jump between 0, 0.5 and 1 and pedals come and go.
    // On every fifth turn the reverb isn't shared, which brings the blocks' own units into play.
    for (int b = 0; b < kFXBlocks; ++b) board.Send(i % 2 ? kReverb : kFilter, b, i * b % 3 * 0.5);
    board.sends.shared[kReverb] = i % 5;
    FXKnobs{board.chain, board.sends, board.values, links}.Turn(sources, 0xff, i % 8 == 0);
    board.chain.Render(board.sends, board.input, 0, 128, out.left.data(), out.right.data());
    board.chain.RenderModulator(board.sends, board.input, i % 8, 128, out.left.data(), out.right.data());
  }
  EXPECT_EQ(allocations.Count(), 0);
}

TEST(Chain, AcceptsAnyStagesAndKeepsWhatMakesSense) {
  // There is no slot 88, -1 or 1000000, and a slot keeps only its first place: 3 stays in the
  // first stage, 4 is taken once, and stages left empty are dropped.
  EXPECT_EQ(CleanFXStages({{88, 3}, {}, {-1}, {3, 4, 4}, {1000000}}), FXStages({{3}, {4}}));
  Board board;
  board.Edit({{}, {25, 99}});
  EXPECT_EQ(board.chain.Stages(), FXStages({{25}}));
  EXPECT_NE(dynamic_cast<FXBase*>(board.chain.Unit(25, 8)), nullptr);
  EXPECT_EQ(board.chain.Unit(24, 8), nullptr);
  EXPECT_EQ(board.chain.Unit(88, 0), nullptr);
}

TEST(Chain, AnEditThatWasMadeForAnotherDeviceStillFits) {
  Board board(FXStages{{kEq}});
  // Prepared for 8000 frames a second and pieces of 16. After Install the 10 ms have to be 480
  // frames at the board's 48000 and not 80, and pieces of 128 have to fit.
  FXChain::Edit edit = FXChain::Prepare({8000, 16, 1}, {{kDelay}}, Delays({{kDelay, 10}}), {});
  board.chain.Install(edit);
  board.Send(kDelay, 0, 1);
  board.Play(0, Sound::Click(1000));
  EXPECT_NEAR(board.Render(1000).left[480], 1, 1e-9);
}

TEST(Chain, APedalThatComesBackBringsItsEchoes) {
  Board board({{kDelay}}, Delays({{kDelay, 100}}));
  board.Send(kDelay, 0, 1);
  board.Play(0, Sound::Click(20000));
  board.Render(1280);
  // Nothing is rendered between the two edits, so the click is still in the delay and returns at
  // frame 4800, within the next Render.
  for (const FXStages& stages : {FXStages(), FXStages({{kDelay}})}) {
    board.Edit(stages);
  }
  EXPECT_NEAR(board.Render(4800).Peak(), 1, 1e-6);
}

TEST(Chain, APedalThatWasAwayForAWhileComesBackEmpty) {
  Board board({{kDelay}}, Delays({{kDelay, 100}}));
  board.Send(kDelay, 0, 1);
  board.Play(0, Sound::Click(20000));
  board.Render(1280);
  board.Edit({});
  // Rendering without the pedal is the difference from the test above: now its echo, due at frame
  // 4800, must not come.
  board.Render(1280);
  board.Edit({{kDelay}});
  EXPECT_EQ(board.Render(9600).Peak(), 0);
}

// ---- tails

// A throw that was cut off isn't heard again with the next one.
TEST(Chain, APedalThatWasLeftWakesUpEmptyAndWithItsNewValues) {
  FXValues values = Delays({{kDelay, 100}});
  values.at[kDelay][2] = 90;
  Board board({{kEq}, {kDelay}}, values);
  board.Send(kEq, 0, 1);
  board.Send(kDelay, 0, 1);
  board.Play(0, Sound::Click(4000));
  board.Render(1280);
  board.Send(kDelay, 0, 0);
  // Long enough for the pedal to fall asleep, so that the new time is set while it isn't running.
  board.Render(12800);
  board.chain.Unit(kDelay, FXPedal::kShared)->SetParam(0, 50);
  board.Send(kDelay, 0, 1);
  board.signals[0].left.resize(30000);
  // A second click, 1280 frames into the next Render. With the new 50 ms its echo comes 2400
  // frames later; with the old time it would be 4800. Whatever is heard before it would be left
  // from the first click.
  board.signals[0].left[board.time + 1280] = 1;
  const Sound out = board.Render(9600);
  EXPECT_EQ(out.Peak(600, 1280 + 2399), 0);
  EXPECT_NEAR(out.left[1280 + 2400], 1, 1e-6);
}

TEST(Tails, LastAsLongAsTheSlowestPedal) {
  FXSends sends;
  FXValues values;
  const FXStages stages = {{kDelay}, {kReverb}, {kEq}};
  const auto tail = [&](int block) { return GetFXTail(stages, sends, values, {}, block, 120); };
  EXPECT_EQ(std::max(tail(0).delay, tail(0).reverb), 0);
  sends.Set(FXSendParamNumber(kDelay, 0), 1);
  sends.Set(FXSendParamNumber(kReverb, 1), 1);
  const auto set = [&](int slot, int param, double value) { values.Set(FXParamNumber(slot, param), value); };
  set(kDelay, 0, 250), set(kDelay, 1, 200), set(kDelay, 2, 70), set(kReverb, 0, 3);
  EXPECT_EQ(tail(0).Seconds(), 0);  // their mix is closed
  set(kDelay, 3, 50), set(kReverb, 2, 50);
  // These are 26 rounds of the longer time, 0.25 seconds. At 70 percent each, about a
  // ten-thousandth is left by then.
  EXPECT_NEAR(tail(0).delay, 6.5, 0.05);
  // The longer of the two times and a margin of 0.1.
  EXPECT_NEAR(tail(0).echoSpan, 0.35, 1e-9);
  EXPECT_EQ(tail(0).reverb, 0);
  EXPECT_NEAR(tail(1).reverb, 7.5, 1e-9);
  sends.Set(FXSendParamNumber(kDelay, 1), 1);
  EXPECT_NEAR(tail(1).echoSpan, 0.95, 1e-9);  // echoes in a room
  set(kDelay, 2, 0);
  EXPECT_NEAR(tail(0).delay, 0.5, 1e-9);
  set(kDelay, 2, 100), set(kDelay, 0, 1000);
  // Fed back in full the echo doesn't fade, so the tail needs a limit.
  EXPECT_EQ(tail(0).delay, 30);
  set(kDelay, 4, 1), set(kDelay, 0, 1), set(kDelay, 2, 1);  // "32/1"
  // At 120 beats a minute 32 beats last 16 seconds, and the margin of 0.1 comes on top.
  EXPECT_NEAR(tail(0).echoSpan, 16.1, 1e-9);
}

// A macro may have brought the echo further away than its knob says.
TEST(Tails, ReachAsFarAsTheLinksOfTheirKnobs) {
  FXValues values;
  double* const delay = values.at[kDelay];
  delay[0] = delay[1] = 200, delay[3] = 40;
  const int time = FXParamNumber(kDelay, 0);
  const auto span = [&](double amount) {
    return GetFXTail(kDelay, values, FXLinks({{time, FXLink::kMacro, 0, 0, amount}}), 120).echoSpan;
  };
  // The knob's range is in milliseconds, the span in seconds.
  const double longest = FXValues::Row(kDelay, 0).max / 1000;
  EXPECT_NEAR(span(0), 0.3, 1e-9);
  EXPECT_NEAR(span(0.1), 0.3 + 0.1 * longest, 0.01);
  EXPECT_NEAR(span(-0.1), span(0.1), 1e-9) << "the macro goes both ways";
  // The link would go beyond the range, so the span stops at the longest time and its margin.
  EXPECT_NEAR(span(1), longest + 0.1, 1e-9);
  delay[4] = 1;  // in steps of the tempo, the least value is the longest
  EXPECT_GT(span(1), 16);
}

TEST(RingOut, EndsWhenNothingHasReturnedForTheSpanOfAnEcho) {
  FXRingOut ring;
  EXPECT_FALSE(ring.Rings());
  // Reports pieces of 0.02 seconds with the given peak until the ringing ends or the time is up,
  // and returns how long that took.
  const auto seconds = [&](double peak, double most) {
    double all = 0;
    for (; ring.Rings() && all < most; all += 0.02) ring.Silence(peak, 0.02, {.echoSpan = 16});
    return all;
  };
  ring.Sound();
  EXPECT_NEAR(seconds(0, 100), 16.1, 0.05);
  ring.Sound();
  // 1e-6 counts as silence, but 10 seconds are less than the span, so it still rings.
  EXPECT_NEAR(seconds(1e-6, 10), 10, 0.05);
  EXPECT_GE(seconds(1e-4, 100), 100);  // an echo that repeats for ever
  // The louder 1e-4 has started the wait anew: the whole 16.1 seconds are needed, not the 6 that
  // were left before it.
  EXPECT_NEAR(seconds(1e-6, 100), 16.1, 0.05);
}

// ---- knobs that move

// Notes what it is told.
struct Listener : FXBase {
  std::vector<std::pair<int, double>> heard;
  void Clear() override {}
  void Apply(int index, double value) override { heard.emplace_back(index, value); }
  void Render(double*, double*, int) override {}
};

struct Knobs : testing::Test {
  Knobs() {
    // Only blocks 0 and 3 send to the equalizer, which decides whose units are told of a change.
    sends.Set(FXSendParamNumber(kEq, 0), 1);
    sends.Set(FXSendParamNumber(kEq, 3), 1);
  }
  using Heard = std::vector<std::pair<int, double>>;
  // Returns what the shared unit has heard and empties its list, so each call shows only what is
  // new.
  Heard Turn(bool firstPiece = true, int blocks = 1) {
    FXKnobs{chain, sends, values, links}.Turn(sources, blocks, firstPiece);
    return std::exchange(Of(FXPedal::kShared).heard, {});
  }
  // The cast holds because the chain below is given a function that makes nothing but Listeners.
  Listener& Of(int unit) { return static_cast<Listener&>(*chain.Unit(kEq, unit)); }

  FXValues values;
  FXSends sends;
  FXLinks links;
  FXSources sources;
  FXChain chain{{48000, 1024, 1, [](int) { return std::unique_ptr<FXBase>(new Listener); }}, {{kEq}}, values};
};

TEST_F(Knobs, AUnitHearsOnlyOfValuesThatChanged) {
  // Takes away what the first turn reports, so the next one has to be silent.
  Turn();
  EXPECT_EQ(Turn(), Heard{});
  values.Set(FXParamNumber(kEq, 1), 6);
  EXPECT_EQ(Turn(), Heard({{1, 6}}));
  EXPECT_EQ(Turn(), Heard{});
}

TEST_F(Knobs, MoveWithTheirSourcesAndStayInTheirRange) {
  const int low = FXParamNumber(kEq, 1), mid = FXParamNumber(kEq, 2), high = FXParamNumber(kEq, 3);
  // After the kind come the number of the source and the block it belongs to, then the amount: the
  // LFO here is lfos[5][1]. The last two links lead nowhere and must do no harm.
  links = FXLinks({{high, FXLink::kOutput, 2, 0, 0.1},
                   {low, FXLink::kMacro, 3, 0, 0.25},
                   {low, FXLink::kLfo, 1, 5, -0.5},
                   {low, FXLink::kArp, 3, 6, 0.25},
                   {mid, FXLink::kPerformance, 2, 0, 1},
                   {mid, FXLink::kMacro, 9, 0, 1},  // no such macro
                   {2200, FXLink::kMacro, 0, 0, 1}});
  Turn();
  sources.macros[3] = 7;  // counts as 1
  // The knob's range is 48 wide, so a full macro at 0.25 moves it by 12.
  EXPECT_EQ(Turn(), Heard({{1, 12}}));
  sources.lfos[5][1] = 0.5;
  sources.performance[2] = 0.1;
  sources.arps[6][3] = 0.5;
  // 12 from the macro, 0.5 * -0.5 * 48 = -12 from the LFO and 0.5 * 0.25 * 48 = 6 from the steps.
  // The performance source has changed too but waits for the next first piece.
  EXPECT_EQ(Turn(false), Heard({{1, 6}}));  // within a slice only macros, LFOs and steps move
  sources.outputs[2] = 0.25;
  EXPECT_EQ(Turn(), Heard({{2, 4.800000000000001}, {3, 12}}));
  sources.lfos[5][1] = -9;
  sources.performance[2] = std::nan("");
  // The LFO counts as -1 and gives 24, which with 12 and 6 would be 42, so the knob stops at its
  // end. The source that isn't a number leaves its knob where it was; a return to 0 would be
  // heard.
  EXPECT_EQ(Turn(), Heard({{1, 24}}));
}

TEST_F(Knobs, ReachTheUnitsThatPlay) {
  Turn();
  sends.shared[kEq] = false;
  values.Set(FXParamNumber(kEq, 4), 50);
  // Blocks 0, 1 and 3 play, but block 1 sends nothing here, so only the units of 0 and 3 are told.
  // The shared one hears nothing while it isn't in use.
  EXPECT_EQ(Turn(true, 0b1011), Heard{});
  for (int unit = 0; unit < kFXBlocks; ++unit)
    EXPECT_EQ(Of(unit).heard.back().second, unit == 0 || unit == 3 ? 50 : 0) << unit;

  sends.shared[kEq] = true;
  values.Set(FXParamNumber(kEq, 4), 70);
  // A modulator uses its block's own unit even when the pedal is shared, so only unit 3 moves to
  // 70 and unit 0 keeps its 50.
  FXKnobs{chain, sends, values, links}.TurnForModulator(sources, 3);
  EXPECT_EQ(Of(3).heard.back().second, 70);
  EXPECT_EQ(Of(0).heard.back().second, 50);
}

TEST_F(Knobs, MoveUpToEightTimesInASlice) {
  // One piece for each full 32 frames, at least one and at most eight: 100 frames give 3, and 1024
  // would give 32 but stay at 8.
  for (const auto& [frames, pieces] : {std::pair(1, 1), {31, 1}, {32, 1}, {100, 3}, {256, 8}, {1024, 8}})
    EXPECT_EQ(FXPieces(frames), pieces) << frames;
}

}  // namespace
