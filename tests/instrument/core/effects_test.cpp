/*
 * Plays notes through the pedals of the instrument and checks levels, steps in the waveform,
 * echoes and the moment at which the effects come to rest. Sends lead single blocks into pedals,
 * stages set the order of the pedals, and a pedal may work on the sum of blocks or on each block
 * for itself. Many tests play the same notes twice with one difference and compare the two sounds;
 * others change the routing under a held note. Whether the effects still ring is read from the
 * engine, because silence in one buffer may just be the gap between two echoes.
 */
#include <gtest/gtest.h>

#include "allocations.h"
#include "instrument/core/audio/effects_part.h"
#include "instrument/synth/click.h"
#include "player/instrument_player.h"

namespace {

constexpr int kDelay = 8, kReverb = 9;

int Knob(int slot, int param) {
  return FXParamNumber(slot, param);
}

TEST(EffectsInTheInstrument, PedalsWithoutMixLeaveTheSoundAsItIs) {
  const auto play = [](bool throughPedals) {
    InstrumentPlayer player;
    if (throughPedals) {
      // One pedal of each stage gets block 0, so the note passes through every stage in turn.
      for (const auto& stage : player.velmora->GetFXStages()) player.Turn(FXSendParamNumber(stage[0], 0), 1);
    }
    // The sends get 1024 frames to settle before the note, so a fade can't hide in the comparison.
    player.Play(1024);
    player.Press(60, player.now + 100);
    player.Release(60, player.now + 9000);
    return player.Play(24000);
  };
  EXPECT_EQ(play(true).left, play(false).left);
}

TEST(EffectsInTheInstrument, ANoteThatIsSentIntoAPedalKeepsItsLevelOnTheWay) {
  InstrumentPlayer player;
  player.Press(36);
  const double before = player.Play(48000).Peak(24000, 48000);
  player.Turn(FXSendParamNumber(0, 0), 1.0, player.now + 512);
  player.Turn(FXSendParamNumber(0, 0), 0.0, player.now + 9000);
  const Sound change = player.Play(24000);
  // Key 36 has a period of about 734 frames, so each stretch of 1000 holds a full one and its peak
  // is the true level. A dip or a doubling while the send opens and closes would show.
  for (int64_t at = 0; at < 24000; at += 1000) EXPECT_NEAR(change.Peak(at, at + 1000) / before, 1, 0.1) << at;
}

TEST(EffectsInTheInstrument, EchoesRingOutAndThenTheInstrumentRests) {
  InstrumentPlayer player;
  player.Turn(FXSendParamNumber(kDelay, 0), 1);
  player.Turn(Knob(kDelay, 0), 250);
  player.Turn(Knob(kDelay, 2), 70);
  player.Turn(Knob(kDelay, 3), 50);
  player.Turn(0, BlockParam::kRelease, 1);
  player.Play(1024);
  player.Press(72, player.now);
  player.Release(72, player.now + 4800);
  const Sound sound = player.Play(10 * 48000);
  // A delay of 250 ms is 12000 frames. The note lasts 4800, so the first echo lies between 12000
  // and 16800.
  const double first = sound.Peak(12000, 16800);
  EXPECT_GT(first, 0.05);
  for (int echo = 2; echo < 12; ++echo)
    EXPECT_NEAR(sound.Peak(12000 * echo, 12000 * echo + 4800) / first, std::pow(0.7, echo - 1), 0.05) << echo;

  bool rests = false;
  // Asks once a second and allows a minute, as the time until the echoes count as silent depends
  // on the feedback.
  for (int second = 0; second < 60 && !rests; ++second) {
    player.Play(48000);
    rests = !player.velmora->Engine().effects->Rings();
  }
  EXPECT_TRUE(rests);
}

// What has fallen silent keeps no part of a pedal in which another block sounds: that part would miss what
// comes behind it.
TEST(EffectsInTheInstrument, AShortSoundLeavesTheCompressorToTheLongOne) {
  constexpr int kEq = 0, kComp = 3;
  const auto play = [](bool both) {
    InstrumentPlayer player;
    player.velmora->SetFXStages({{kEq}, {kComp}});
    // Both blocks go through the equaliser, but only block 1 goes on into the compressor behind
    // it.
    for (const int block : {0, 1}) player.Turn(FXSendParamNumber(kEq, block), 1.0);
    player.Turn(FXSendParamNumber(kComp, 1), 1.0);
    player.Turn(Knob(kComp, 0), -40);
    player.Turn(Knob(kComp, 1), 20);
    player.Turn(Knob(kComp, 4), 100);
    // The one difference between the runs. Block 0 decays to nothing long before the level is
    // measured, so it may not change how block 1 is compressed.
    player.Turn(0, BlockParam::kOscOn, both);
    player.Turn(0, BlockParam::kSustain, 0);
    player.Turn(0, BlockParam::kDecay, 20);
    player.Turn(1, BlockParam::kOscOn, 1);
    player.Press(60);
    player.Play(48000);
    return player.Play(4800).Peak();
  };
  EXPECT_NEAR(play(true) / play(false), 1, 0.02);
}

TEST(EffectsInTheInstrument, AfterTheLastNoteAFilterFallsSilentAndTheInstrumentRests) {
  constexpr int kFilter = 7;
  InstrumentPlayer player;
  player.Turn(FXSendParamNumber(kFilter, 0), 1.0);
  player.Turn(Knob(kFilter, 1), 100);
  player.Turn(Knob(kFilter, 4), 100);
  player.Turn(0, BlockParam::kRelease, 1);
  player.Press(60);
  player.Release(60, 4800);
  player.Play(4800 + 2 * 48000);
  // Exactly 0 and not merely quiet: what rings in the filter has to be cut off for the instrument
  // to rest.
  EXPECT_EQ(player.Play(4800).Peak(), 0);
  EXPECT_FALSE(player.velmora->Engine().effects->Rings());
}

TEST(EffectsInTheInstrument, EchoesBehindAFilterOutliveItsRinging) {
  constexpr int kFilter = 7;
  InstrumentPlayer player;
  for (const int slot : {kFilter, kDelay}) player.Turn(FXSendParamNumber(slot, 0), 1.0);
  player.Turn(Knob(kFilter, 1), 100);
  player.Turn(Knob(kFilter, 4), 100);
  // Echoes one second apart leave long gaps in which the filter before the delay is already
  // silent. It must not put the delay to rest with it.
  player.Turn(Knob(kDelay, 0), 1000);
  player.Turn(Knob(kDelay, 2), 60);
  player.Turn(Knob(kDelay, 3), 50);
  player.Turn(0, BlockParam::kRelease, 1);
  player.Press(60);
  player.Release(60, 4800);
  player.Play(3 * 48000);
  // This is the fourth second, in which the third echo arrives with 0.36 of the first one's level.
  EXPECT_GT(player.Play(48000).Peak(), 0.01);
  // At 0.6 an echo loses 4.4 dB, so more than 40 of them fall by some 190 dB.
  player.Play(40 * 48000);
  EXPECT_FALSE(player.velmora->Engine().effects->Rings());
}

TEST(EffectsInTheInstrument, EchoesEndWhenTheirWayIsClosed) {
  // Two ways to cut off the delay: its send goes to 0, or all effects are bypassed.
  const std::function<void(InstrumentPlayer&)> closings[] = {
      [](InstrumentPlayer& player) { player.Turn(FXSendParamNumber(kDelay, 0), 0.0); },
      [](InstrumentPlayer& player) { player.velmora->SetFXBypassed(true); },
  };
  // Also with a block that feeds another one, where the echoes go into that block and not straight
  // into the mix.
  for (const bool modulates : {false, true}) {
    for (const auto& close : closings) {
      InstrumentPlayer player;
      player.Turn(1, BlockParam::kOscOn, 1);
      player.Turn(0, BlockParam::kSendTo, 2);
      player.Turn(0, BlockParam::kAM, modulates);
      player.Turn(FXSendParamNumber(kDelay, 0), 1.0);
      player.Turn(Knob(kDelay, 3), 50.0);
      player.Press(72);
      player.Release(72, 4800);
      player.Play(24000);
      // Without echoes before the closing, their absence afterwards would prove nothing.
      EXPECT_TRUE(player.velmora->Engine().effects->Rings());
      close(player);
      // 100 ms for the way to fade out, far less than the echoes would need by themselves.
      player.Play(4800);
      EXPECT_FALSE(player.velmora->Engine().effects->Rings()) << modulates;
    }
  }
}

TEST(EffectsInTheInstrument, AModulatorsEffectsAreHeardOnlyInTheBlockItFeeds) {
  const auto play = [](bool am, bool echo) {
    InstrumentPlayer player;
    player.Turn(1, BlockParam::kOscOn, 1);
    player.Turn(1, BlockParam::kOctave, 1);
    player.Turn(0, BlockParam::kRelease, 1);
    player.Turn(0, BlockParam::kSustain, 0);  // the modulator gives a short hit
    player.Turn(0, BlockParam::kDecay, 20);
    if (am) {
      player.Turn(0, BlockParam::kAM, 1);
      player.Turn(0, BlockParam::kSendTo, 2);
    }
    if (echo) {
      player.Turn(FXSendParamNumber(kDelay, 0), 1);
      player.Turn(Knob(kDelay, 3), 50);
    }
    player.Play(1024);
    player.Press(60, player.now);
    return player.Play(48000);
  };
  const Sound plain = play(true, false), echo = play(true, true);
  // The largest difference between single samples of the two runs from one frame up to another.
  const auto difference = [&](int64_t from, int64_t to) {
    double most = 0;
    for (int64_t i = from; i < to; ++i) most = std::max(most, std::abs(plain.left[i] - echo.left[i]));
    return most;
  };
  // Up to here both runs must agree: the echo comes at frame 24000, and block 1 itself has no send
  // into the delay.
  EXPECT_LT(difference(12000, 23500), 0.01);
  EXPECT_GT(difference(24000, 26000), 0.05);  // the echo of the hit modulates the other block
  EXPECT_LT(difference(30000, 47000), 0.01);
}

// Through one pedal all notes of a modulator are one signal: each note would be shaped by all others.
TEST(EffectsInTheInstrument, AChordKeepsItsNotesWhereBlocksShapeEachOther) {
  constexpr int kEq = 0, kVolume1 = 10;
  // The order counts: the test for kByHand and above takes in kLouderByHand as well.
  enum Case { kPlain, kVolumePedal, kByHand, kLouderByHand };
  const auto play = [](Case which, int way) {
    InstrumentPlayer player;
    player.Turn(1, BlockParam::kOscOn, 1);
    player.Turn(1, BlockParam::kOctave, 1);
    player.Turn(1, BlockParam::kSendTo, 1);
    player.Turn(1, way, 1);
    if (which == kVolumePedal) player.velmora->SetFXStages({{kVolume1}});
    if (which >= kByHand) player.Turn(FXSendParamNumber(kEq, 1), 1);
    if (which == kLouderByHand) {
      player.Turn(Knob(kEq, 4), 100);
      for (int band = 1; band < 4; ++band) player.Turn(Knob(kEq, band), 6);
    }
    player.Play(1024);
    for (int i = 0; i < 10; ++i) player.velmora->IdleTick();  // a blend gets its room
    for (const int key : {60, 64, 67}) player.Press(key, player.now);
    return player.Play(24000);
  };
  for (const int way : {BlockParam::kDFM, BlockParam::kAFM, BlockParam::kAM, BlockParam::kBlend}) {
    const Sound plain = play(kPlain, way);
    // How far a run strays at most from the one without pedals, over the whole sound.
    const auto apart = [&](Case which) {
      const Sound sound = play(which, way);
      double most = 0;
      for (size_t i = 0; i < sound.left.size(); ++i)
        most = std::max(most, std::abs(sound.left[i] - plain.left[i]));
      return most;
    };
    // A neutral pedal may change almost nothing. If it merged the three notes into one signal,
    // each would be modulated by the others and the sound would be quite different.
    EXPECT_LT(apart(kVolumePedal), 1e-5) << way;
    EXPECT_LT(apart(kByHand), 1e-5) << way;
    // Compares two truths: a louder signal must change the result by more than 0.01 for the three
    // kinds of modulation, and must not for a blend.
    EXPECT_EQ(apart(kLouderByHand) > 0.01, way != BlockParam::kBlend) << way;
  }
}

TEST(EffectsInTheInstrument, AMacroThatLengthensTheDelayLeavesItsEchoes) {
  InstrumentPlayer player;
  player.Turn(FXSendParamNumber(kDelay, 0), 1);
  player.Turn(Knob(kDelay, 3), 40);
  player.velmora->SetLink(LinkSource::Macro(0), Knob(kDelay, 0), 1);
  player.Turn(GlobalParam::kMacro, 0.4);
  player.Turn(0, BlockParam::kRelease, 1);
  // The macro reaches the delay time before the note begins.
  player.Play(4800);
  player.Press(60, player.now);
  player.Release(60, player.now + 4800);
  // Passes over the note itself, which ends at frame 4800 with a release of 1 ms. What is heard
  // afterwards can only be echoes.
  player.Play(12000);
  EXPECT_GT(player.Play(4 * 48000).Peak(), 0.02);
}

TEST(EffectsInTheInstrument, TheChainChangesWhileItPlaysWithoutAGap) {
  InstrumentPlayer player;
  player.Turn(FXSendParamNumber(kReverb, 0), 1);
  player.Press(48);
  player.Play(24000);
  // From here on something changes every 6000 frames, under one held note.
  player.Do([&] { player.velmora->SetFXStages({{25, 4}, {kReverb}, {12}, {99, 4}}); }, player.now + 6000);
  player.Do([&] { player.velmora->SetPedalSum(kReverb, false); }, player.now + 12000);
  player.Do([&] { player.velmora->SetFXBypassed(true); }, player.now + 18000);
  player.Do([&] { player.velmora->SetFXBypassed(false); }, player.now + 24000);
  player.Do([&] { player.velmora->RenewEffects(); }, player.now + 30000);
  const Sound sound = player.Play(48000);
  // 99 is no pedal and 4 already stands in the first stage, so the last stage is empty and
  // disappears.
  EXPECT_EQ(player.velmora->GetFXStages(), FXStages({{25, 4}, {kReverb}, {12}}));
  // A period of key 48 is about 367 frames, so each stretch of 500 reaches the full peak unless
  // there is a gap.
  for (int64_t at = 0; at < 48000; at += 500) EXPECT_GT(sound.Peak(at, at + 500), 0.1) << at;
  // The steepest step of the tone is 0.35 * 2 * pi * 130.8 / 48000, or 0.006. A hard switch would
  // stand out far above it.
  double jump = 0;
  for (int i = 1; i < 48000; ++i) jump = std::max(jump, std::abs(sound.left[i] - sound.left[i - 1]));
  EXPECT_LT(jump, 0.03);  // the tone itself moves by 0.006
}

// A block's own pedal takes over from the one of all blocks, and gives back, without a step.
TEST(EffectsInTheInstrument, SumChangesUnderAHeldNoteWithoutATick) {
  constexpr int kEq = 0;
  InstrumentPlayer player(128);
  player.Turn(0, BlockParam::kSustain, 100);
  player.Turn(Knob(kEq, 3), -12);
  player.Turn(Knob(kEq, 4), 100);
  player.Turn(FXSendParamNumber(kEq, 0), 1);
  player.velmora->SetFXStages({{kEq}});
  player.Play(4800);
  const auto largest = [&] {
    const Sound sound = player.Play(9640);
    double step = 0;
    for (size_t i = 1; i < sound.left.size(); ++i)
      step = std::max(step, std::fabs(sound.left[i] - sound.left[i - 1]));
    return step;
  };
  player.Press(33, player.now);
  player.Play(24000);
  // The largest step of the undisturbed tone, as the measure for the changes that follow.
  const double own = largest();
  for (int i = 0; i < 8; ++i) {
    // Goes back and forth, beginning with the block's own pedal. No idle tick is called in
    // between, so the change has to succeed within the audio callback alone.
    player.velmora->SetPedalSum(kEq, i % 2 == 1);
    EXPECT_LT(largest(), 2 * own) << i;
  }

  // The same once more with a higher key and a finer measure, which finds clicks that are smaller
  // than the steps of the wave.
  player.Release(33, player.now);
  player.Press(48, player.now);
  player.Play(48000);
  // ClickOf gets the left channel as floats, rendered on from where the player stands.
  const auto play = [&](int frames) {
    const Sound sound = player.Play(frames);
    return std::vector<float>(sound.left.begin(), sound.left.end());
  };
  for (int i = 0; i < 8; ++i)
    EXPECT_LT(ClickOf(play, [&] { player.velmora->SetPedalSum(kEq, i % 2 == 1); }), -65) << i;
}

// The loudest and the softest of the stretches in which a slow LFO turns the middle of the equaliser.
TEST(EffectsInTheInstrument, AnLfoTurnsAKnobDirectlyOrThroughAMacro) {
  const auto swing = [](const std::function<void(Velmora&)>& link) {
    InstrumentPlayer player;
    player.Turn(FXSendParamNumber(0, 0), 1);
    player.Turn(Knob(0, 4), 100);
    player.Turn(0, BlockParam::Lfo(0, BlockParam::kLfoGain), 100);
    player.Turn(0, BlockParam::Lfo(0, BlockParam::kLfoRate), 2);
    link(*player.velmora);
    player.Press(83);  // near 1 kHz
    player.Play(24000);
    // Start values that the first stretch replaces, so least and most begin with the same peak.
    double least = 1e9, most = 0;
    for (int i = 0; i < 20; ++i) {
      const double peak = player.Play(2400).Peak();
      least = std::min(least, peak);
      most = std::max(most, peak);
    }
    return 20 * std::log10(most / least);
  };
  const LinkSource lfo = LinkSource::Lfo(0, 0), macro = LinkSource::Macro(2);
  const int middle = Knob(0, 2);
  EXPECT_LT(swing([](Velmora&) {}), 0.1);
  // An amount of 0.25 turns this knob by 12 dB. The LFO swings to both sides, so loudest and
  // softest lie 24 dB apart.
  EXPECT_NEAR(swing([&](Velmora& v) { v.SetLink(lfo, middle, 0.25); }), 24, 2);
  EXPECT_NEAR(swing([&](Velmora& v) {
                // The LFO moves the macro at full depth and the macro passes on a quarter, so the
                // detour must give the same swing.
                v.SetLink(lfo, GlobalParam::kMacro + 2, 1);
                v.SetLink(macro, middle, 0.25);
              }),
              24, 2);
}

TEST(EffectsInTheInstrument, TheStepsOfAnArpeggiatorTurnAKnobForOthers) {
  InstrumentPlayer player;
  player.Turn(FXSendParamNumber(0, 0), 1);
  player.Turn(Knob(0, 4), 100);
  player.Turn(5, BlockParam::kOscOn, 1);
  // Block 5 isn't heard itself. Its arpeggiator still has to step, as the knob depends on it.
  player.Turn(5, BlockParam::kVolume, 0);
  // Without sync the rate is in steps per second: 4 make a step 12000 frames long.
  player.Turn(5, BlockParam::kArpSync, 0);
  player.Turn(5, BlockParam::kArpRate, 4);
  player.Turn(5, BlockParam::kArpOn, 1);
  player.velmora->SetLink(LinkSource::Arp(5, 3), Knob(0, 2), 0.25);  // each step's pulse: 12 dB
  player.Press(83);                                                  // near 1 kHz
  const Sound sound = player.Play(96000);
  for (int step = 2; step < 7; ++step) {
    const int64_t at = 12000 * step;
    // Compares the first half of a step, with the pulse, to the second half without it. Both
    // windows keep clear of the edges at 0 and 6000 frames, where the knob is still moving.
    EXPECT_NEAR(20 * std::log10(sound.Peak(at + 3000, at + 5500) / sound.Peak(at + 9000, at + 11500)), 12, 1)
        << step;
  }
}

TEST(EffectsInTheInstrument, PanicEndsAllEchoes) {
  InstrumentPlayer player;
  for (const int slot : {kDelay, kReverb}) player.Turn(FXSendParamNumber(slot, 0), 1);
  player.Turn(Knob(kDelay, 3), 50);
  player.Turn(Knob(kReverb, 2), 50);
  player.Press(60);
  EXPECT_GT(player.Play(24000).Peak(), 0.1);
  player.velmora->Panic();
  // The key is still down and both pedals were full of sound. After 240 frames, 5 ms for a fade,
  // there must be true silence.
  EXPECT_EQ(player.Play(96000).Peak(240, 96000), 0);
}

TEST(EffectsInTheInstrument, NothingAllocatesWhileKnobsAndRoutesMove) {
  InstrumentPlayer player(256);
  for (int b = 0; b < 8; ++b) player.Turn(FXSendParamNumber(kReverb, b), 1);
  player.Press(60);
  // What is set up once, when the first note and the reverb start, is over before the counting
  // begins.
  player.Play(4800);
  // Made outside the loop, and ProcessBlock is called directly instead of Play, so no memory of
  // the test itself is counted.
  std::vector<double> left(256), right(256);
  double* outputs[] = {left.data(), right.data()};
  int count = 0;
  for (int i = 0; i < 200; ++i) {
    player.Turn(Knob(kReverb, 1), 0.1 + i % 40 * 0.1);
    player.Turn(Knob(kReverb, 4), i % 5);
    player.Turn(FXSendParamNumber(kDelay, i % 8), i % 3 * 0.5);
    // Counts from here on: the turns above may allocate, the audio callback may not.
    const AllocationCount allocations;
    player.velmora->ProcessBlock(nullptr, outputs, 256);
    count += allocations.Count();
  }
  EXPECT_EQ(count, 0);
}

}  // namespace
