/*
 * Checks that a sound saved as a state chunk or as the autosave preset comes back unchanged, and
 * that changing to another sound while notes play is neither heard as a click nor costly. Chunks
 * are compared through Difference, where the tests take -1 for equal, and rendered audio is
 * compared sample by sample. InstrumentPlayer keeps a running clock in now, so notes and changes
 * can be set to exact moments. Audio can only match if both runs put their notes at the same
 * moments.
 */
#include <gtest/gtest.h>

#include "allocations.h"
#include "instrument/core/editor_link.h"
#include "instrument/core/saved_sound.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/velmora.h"
#include "instrument/effects/slots.h"
#include "player/instrument_player.h"
#include "support/temporary_folder.h"

using iplug::IByteChunk;
using P = BlockParam;

namespace {

TEST(Restore, GivesAnotherInstrumentTheSameSound) {
  const auto first = MakePlug({}), second = MakePlug({});
  first->PutSound(RandomSound(1).Make());
  const IByteChunk chunk = Saved(*first);
  // The return value is the position after the last byte read, so it must equal the size when
  // reading began at 0.
  EXPECT_EQ(second->UnserializeState(chunk, 0), chunk.Size());
  EXPECT_EQ(Difference(Saved(*second), chunk), -1);
}

// Some work with everything that a sound can hold.
void Work(InstrumentPlayer& player, const std::string& sample) {
  Velmora& velmora = *player.velmora;
  for (int b = 0; b < 4; ++b) {
    player.Turn(b, P::kOscOn, 1);
    player.Turn(b, P::kVolume, 30);
    player.Turn(b, P::kFilterType, 1);
    // Cutoffs of 900, 1600, 2300 and 3000 make the blocks differ, so a restore that mixes them up
    // changes the phrase.
    player.Turn(b, P::kCutoff, 900 + 700 * b);
  }
  player.Turn(0, P::kWaveform, 7);
  velmora.SetWave(0, kOscillatorWave, {{{0, 0}, {0.3, 0.9, 0.6}, {0.5, -0.4, -0.5, 1}, {1, 0}}});
  velmora.SetWave(1, 2, {{{0, -1}, {0.5, 1, 0.4}, {1, -1}}, true});
  player.Turn(1, P::Lfo(2, P::kLfoWave), 7);
  velmora.SetLink(LinkSource::Lfo(1, 2), BlockParamIndex(1, P::kCutoff), 0.6);
  velmora.SetLink(LinkSource::Lfo(0, 1), GlobalParam::kMacro, 0.4);
  velmora.SetLink(LinkSource::Macro(0), BlockParamIndex(2, P::kPan), 0.8);
  player.Turn(GlobalParam::kMacro, 0.3);
  player.Turn(3, P::kArpOn, 1);
  velmora.SetLink(LinkSource::Arp(3, 2), BlockParamIndex(3, P::kResonance), 0.5);
  player.Turn(2, P::kWaveform, kSampleWave);
  // ASSERT_TRUE needs a function returning void, and on failure it leaves only Work, not the test
  // that called it.
  ASSERT_TRUE(velmora.Samples().LoadSampleFile(2, sample));
  velmora.SetRecordedChord({0, 4, 7}, true);
  velmora.SetScale(2, 1);
  velmora.SetFXStages({{8, 1}, {9}, {0}});
  for (const int slot : {8, 9}) player.Turn(FXSendParamNumber(slot, 1), 1);
  velmora.SetPedalSum(8, false);
}

Sound Phrase(InstrumentPlayer& player) {
  player.Restart(48000, 480);  // a stream begins
  // Notes 50, 54, 58 and 62 start 9000 apart and last 7000 each. The last one ends at 34000, which
  // leaves 26000 for its tail and the effects.
  for (int i = 0; i < 4; ++i) {
    player.Press(50 + 4 * i, player.now + 9000 * i);
    player.Release(50 + 4 * i, player.now + 9000 * i + 7000);
  }
  return player.Play(60000);
}

TEST(Restore, PlaysTheSamePhraseAfterARestart) {
  const TemporaryFolder folder;
  std::vector<float> samples(20000);
  for (int i = 0; i < 20000; ++i) samples[i] = static_cast<float>(std::sin(i * 0.05) * std::exp(i * -2e-4));
  const std::string file = (folder / "tone.wav").string();
  ASSERT_TRUE(WriteWav(file, WavFormat::Float32, 1, 44100, samples.data(), samples.size()));

  std::string autosave;
  Sound before;
  {
    InstrumentPlayer player;
    Work(player, file);
    before = Phrase(player);
    // The path is kept outside this block because the first player is gone by the time the file is
    // removed.
    autosave = player.velmora->GetAutosavePresetPath();
    player.velmora->SaveAutosavePreset();
  }
  // Two silent phrases would be equal too, so the first must be audible.
  EXPECT_GT(before.Peak(), 0.05);
  // Nothing hands the sound to this player, so it has to pick up the autosave while it is being
  // built. That is why the file is removed after this line and not before.
  InstrumentPlayer again;
  std::filesystem::remove(autosave);
  const Sound after = Phrase(again);
  // If all frames agree, mismatch stops at the end and the index equals Frames(). Otherwise the
  // failure shows the frame where the two part.
  const auto differs = std::mismatch(before.left.begin(), before.left.end(), after.left.begin());
  EXPECT_EQ(differs.first - before.left.begin(), before.Frames());
  EXPECT_EQ(after.right, before.right);
}

// How far a sound departs from a smooth line.
double Roughness(const std::vector<double>& row) {
  // Takes the largest second difference, which is 0 on a straight line. A step such as 0, 0, 1, 1
  // gives 1, while a slow wave stays far below that. Fewer than three values give 0.
  double most = 0;
  for (size_t i = 2; i < row.size(); ++i)
    most = std::max(most, std::fabs(row[i] - 2 * row[i - 1] + row[i - 2]));
  return most;
}

// Wherever in the wave it ends.
TEST(Restore, EndsTheOldSoundWithoutAClick) {
  IByteChunk other;
  WriteSound(*RandomSound(8).Make(), other);
  for (int moment = 0; moment < 20; ++moment) {
    InstrumentPlayer player(64);
    // Starts from 0 to 703 let the change, which comes at a fixed time, hit the wave at another
    // point in each round.
    player.Press(60, 37 * moment);
    // The undisturbed note sets the measure, since even a steady wave has some roughness.
    const double still = Roughness(player.Play(9600).left);
    player.Do([&] { player.velmora->UnserializeState(other, 0); }, player.now + 2000);
    const Sound change = player.Play(9600);
    EXPECT_LT(Roughness(change.left), 3 * still) << moment;
    // The change comes at 2000, so the old note must have died away entirely by 9000 and must not
    // go on in the new sound.
    EXPECT_EQ(change.Peak(9000, 9600), 0);
  }
}

TEST(Restore, EndsALoudSoundWithinFullScale) {
  InstrumentPlayer player(64);
  player.Turn(GlobalParam::kMasterVolume, 2);
  const IByteChunk loud = Saved(*player.velmora);
  IByteChunk other;
  WriteSound(*RandomSound(8).Make(), other);
  for (int i = 0; i < 12; ++i) {
    player.velmora->UnserializeState(loud, 0);
    player.Press(96, player.now);
    // Each round plays 64 frames more, so the change meets the note elsewhere. The peak above 0.9
    // makes sure that the limit below is really put to the test.
    EXPECT_GT(player.Play(9600 + 64 * i).Peak(), 0.9);
    player.velmora->UnserializeState(other, 0);
    EXPECT_LE(player.Play(960).Peak(), 1) << i;
  }
}

// The old sound is heard from its first block, which feeds the second one in the new sound.
TEST(Restore, BeginsANewSoundSettled) {
  IByteChunk chunk;
  {
    InstrumentPlayer maker;
    maker.Turn(1, P::kOscOn, 1);
    maker.Turn(0, P::kAM, 1);
    maker.Turn(0, P::kSendTo, 2);
    maker.Turn(FXSendParamNumber(8, 1), 1);
    chunk = Saved(*maker.velmora);
  }
  const auto strike = [&](int rest) {  // at the same moment, since that decides on the phases
    InstrumentPlayer player(64);
    player.Press(60);
    player.Release(60, 4800);
    // With a rest of 64000 the new sound arrives at 96000, with none at 160000, right before the
    // note. The note itself starts at 160000 both times.
    player.Play(160000 - rest);
    player.velmora->UnserializeState(chunk, 0);
    player.Play(rest);
    player.Press(48, player.now);
    return player.Play(2400);
  };
  const Sound atOnce = strike(0), later = strike(64000);
  EXPECT_GT(later.Peak(), 0.01);
  EXPECT_EQ(atOnce.left, later.left);
}

TEST(Restore, BlendsANewSoundFromItsFirstNoteOn) {
  IByteChunk chunk;
  {
    InstrumentPlayer maker;
    maker.Turn(1, P::kOscOn, 1);
    maker.Turn(0, P::kBlend, 23);
    maker.Turn(0, P::kSendTo, 2);
    chunk = Saved(*maker.velmora);
  }
  const auto strike = [&](bool rests) {
    InstrumentPlayer player(64);
    player.velmora->UnserializeState(chunk, 0);
    player.Play(64);
    // Idle work may or may not get its turn before the first note, and the result must not depend
    // on it.
    if (rests) player.velmora->IdleTick();
    player.Press(48, player.now);
    return player.Play(9600).left;
  };
  EXPECT_EQ(strike(false), strike(true));
}

#if !defined(VELMORA_SANITIZER_COUNTS)  // their own memory needs pages too
TEST(Restore, BringsWarmEffectsAndSoDoesPanic) {
  InstrumentPlayer player(64);
  for (const int slot : {4, 6, 8, 9, 28}) player.Turn(FXSendParamNumber(slot, 0), 1);
  player.Turn(FXSendParamNumber(9, 1), 1);
  player.Turn(0, P::kAM, 1);
  player.Turn(0, P::kSendTo, 2);  // so its effects are its own
  for (const int mix : {FXParamNumber(4, 3), FXParamNumber(6, 4), FXParamNumber(8, 3), FXParamNumber(9, 2)})
    player.Turn(mix, 50);
  player.Turn(1, P::kOscOn, 1);
  player.velmora->SetFXStages({{4, 28}, {6}, {8}, {9, 27}});
  player.Turn(FXParamNumber(27, 2), 50);
  player.Play(64);
  const IByteChunk chunk = Saved(*player.velmora);
  player.Press(60, player.now);
  player.Play(48000);

  std::vector<double> left(64), right(64);
  double* outputs[] = {left.data(), right.data()};
  const auto faults = [&](const std::function<void()>& change) {
    change();
    player.velmora->ProcessMidiMsg(iplug::IMidiMsg::NoteOn(60, 100));
    // Counting starts after the change and the note, so only page faults during the 750 blocks
    // count, which are 48000 frames.
    const AllocationCount count;
    for (int i = 0; i < 750; ++i) player.velmora->ProcessBlock(nullptr, outputs, 64);
    return count.PageFaults();
  };
  constexpr int kFew = 20;  // for code that runs for the first time; cold effects cost hundreds
  // These calls build on each other: every change meets the state that the one before has left.
  EXPECT_LE(faults([&] { player.velmora->UnserializeState(chunk, 0); }), kFew);
  EXPECT_LE(faults([&] { player.velmora->Panic(); }), kFew);
  EXPECT_LE(faults([&] { player.Turn(FXSendParamNumber(27, 1), 1); }), kFew);  // a second reverb
  player.Turn(2, P::kOscOn, 1);
  player.velmora->SetPedalSum(27, false);
  EXPECT_LE(faults([&] { player.Turn(FXSendParamNumber(27, 2), 1); }), kFew);  // the third block's own one
  EXPECT_LE(faults([&] { player.velmora->SetPedalSum(9, false); }), kFew);
}
#endif

TEST(Restore, LeavesEverythingAsItWasWhenTheSoundIsRefused) {
  InstrumentPlayer player;
  player.velmora->PutSound(RandomSound(2).Make());
  const IByteChunk before = Saved(*player.velmora);
  IByteChunk newer = before, cut = before, damaged = before;
  // Three ways to spoil a good chunk: a changed byte 4, an end after 5000 bytes and a cleared byte
  // 20.
  newer.GetData()[4] = 2;
  cut.Resize(5000);
  damaged.GetData()[20] = 0;
  for (const IByteChunk* chunk : {&newer, &cut, &damaged}) {
    // Cleared each time, so that a refused chunk that marks the preset as modified is noticed.
    player.velmora->mPresetModified = false;
    EXPECT_EQ(player.velmora->UnserializeState(*chunk, 0), -1);
    EXPECT_EQ(Difference(Saved(*player.velmora), before), -1);
    EXPECT_FALSE(player.velmora->mPresetModified);
  }
}

TEST(Restore, SavingDuringPlayIsNotHeard) {
  const auto play = [](bool saves) {
    InstrumentPlayer player(64);
    player.velmora->GetParam(P::kWaveform)->Set(2);
    player.Press(60);
    // Saves 39 times, from 500 to 19500, or not at all when saves is false.
    for (int at = 500; at < 20000 && saves; at += 500) {
      player.Do([&] { player.velmora->SaveAutosavePreset(); }, at);
    }
    const Sound sound = player.Play(20000);
    // Finishing comes before the removal, since a file written afterwards would be picked up by
    // the next player.
    player.velmora->FinishAutosave();
    std::filesystem::remove(player.velmora->GetAutosavePresetPath());
    return sound.left;
  };
  EXPECT_EQ(play(true), play(false));
}

TEST(Reset, LeavesNothingOfTheSound) {
  const auto velmora = MakePlug({});
  velmora->PutSound(RandomSound(9).Make());
  velmora->ResetToDefaults();
  const auto after = velmora->CurrentSound();
  // ASSERT stops at the first wrong parameter instead of reporting each of them.
  for (int i = 0; i < kNumParams; ++i) ASSERT_EQ(after->params[i], velmora->GetParam(i)->GetDefault()) << i;
  EXPECT_TRUE(velmora->Links().List().empty());
  EXPECT_EQ(after->details.macroNames[0], "Macro 1");
  EXPECT_EQ(after->details.fxStages, kDefaultFXStages);
  EXPECT_EQ(after->keys, SoundKeys());
  for (int b = 0; b < kNumBlocks; ++b) {
    EXPECT_EQ(after->samples[b], SampleSource());
    for (const WaveRecord& wave : after->details.blocks[b].waves) EXPECT_EQ(wave, WaveRecord());
    EXPECT_TRUE(after->project.tracks[b].items.empty());
  }
}

}  // namespace
