/*
 * Drives a whole instrument through its undo history: edits go in the way the interface sends
 * them, then undo and redo are run and the parameters, links, samples or saved sound are compared
 * with what was there before. A fixture holds the plug, a clock that the tests move by hand, and a
 * folder for sample files. Edits become steps in three ways: a drag between begin and end, loose
 * turns that join while they follow closely, and an edit scope that gathers whatever happens
 * inside it. The tests also settle what stays out of a step, such as a tapped tempo or the path of
 * a saved preset.
 */
#include "instrument/core/state/history.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/loaded_sample.h"
#include "instrument/core/state/sample_desk.h"

#include <gtest/gtest.h>

#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/saved_sound.h"
#include "instrument/effects/slots.h"
#include "instrument/links/link_model.h"
#include "instrument/numbers/param_ids.h"
#include "support/random.h"
#include "support/steady_clock.h"
#include "support/temporary_folder.h"
#include "support/wav_writer.h"

using P = BlockParam;

namespace {

class Undo : public ::testing::Test {
 protected:
  // Sends one change without the begin and end of a gesture, so that by itself it counts as a
  // loose turn, which the clock may join to the one before. Values are in the parameter's own
  // units and are normalized here.
  void Turn(int param, double value) {
    velmora->SendParameterValueFromUI(param, velmora->GetParam(param)->ToNormalized(value));
  }
  // The begin and the end make one gesture of all values between them, so the history compares
  // only where it started with where it ended.
  void Drag(int param, std::initializer_list<double> values) {
    velmora->BeginInformHostOfParamChangeFromUI(param);
    for (const double value : values) Turn(param, value);
    velmora->EndInformHostOfParamChangeFromUI(param);
  }
  double Value(int param) const { return velmora->GetParam(param)->Value(); }
  // Leaves the history with nothing to undo and tells how many steps it held; redo can then walk
  // the same number forward.
  int UndoAll() {
    int steps = 0;
    while (velmora->UndoParamChange()) ++steps;
    return steps;
  }
  std::string Sample(const std::string& name, float level) {
    const std::vector<float> samples(1000, level);
    const std::filesystem::path path = mFolder / name;
    EXPECT_TRUE(WriteWav(path, WavFormat::Float32, 1, 44100, samples.data(), samples.size()));
    return path.string();
  }

  // Members are destroyed from last to first, so the plug goes while its clock and the folder with
  // its sample files still exist.
  TestClock mClock;
  TemporaryFolder mFolder;
  const std::unique_ptr<Velmora> velmora = MakePlug({});
};

TEST_F(Undo, TakesBackAnyRowOfEditsAndDoesThemAgain) {
  velmora->PutSound(RandomSound(3).Make());
  const std::string samples[] = {Sample("a.wav", 0.1f), Sample("b.wav", 0.2f), "/no/such/file.wav"};
  Random random(4);
  // Source and target are drawn separately, so a block is sometimes copied onto itself. Such edits
  // may change nothing.
  const auto block = [&] { return random.Below(8); };
  const std::function<void()> edits[] = {
      [&] { Turn(random.Below(3503), random.Uniform(0, 100)); },
      [&] {
        Drag(BlockParamIndex(block(), random.Below(219)), {random.Uniform(), random.Uniform(0, 9)});
      },
      [&] {
        velmora->SetWave(block(), random.Below(5), {{{0, random.Bipolar()}, {1, random.Bipolar()}}, true});
      },
      [&] {
        velmora->SetLink(LinkSource::Lfo(block(), random.Below(4)), 2200 + random.Below(1303),
                         random.Bipolar());
      },
      [&] { velmora->SetLink(LinkSource::Macro(random.Below(8)), random.Below(1752), random.Bipolar()); },
      [&] { velmora->Samples().LoadSampleFile(block(), samples[random.Below(3)]); },
      [&] { velmora->Samples().ClearSampleFile(block()); },
      [&] { velmora->CopyAllParams(block(), block()); },
      [&] { velmora->CopyOSCParams(block(), block()); },
      [&] { velmora->CopyLFOParams(block(), random.Below(4), block(), random.Below(4)); },
      [&] { velmora->CopyWaveform(block(), true, random.Below(4), block(), false, -1); },
      [&] { velmora->ResetOSCParameters(1 << block()); },
      [&] { velmora->SwapCarrierModulatorRouting(block(), block()); },
      [&] { velmora->SetArpSource(block(), block()); },
      [&] { velmora->SetPedalSum(random.Below(88), random.Below(2)); },
      [&] {
        velmora->SetFXStages({{random.Below(88), random.Below(88)}, {random.Below(88)}});
      },
  };
  const auto first = Saved(*velmora);
  for (int i = 0; i < 120; ++i) {
    // A whole second between edits keeps two turns of the same knob from joining into one step.
    mClock.Advance(1);
    edits[random.Below(std::size(edits))]();
  }
  const auto last = Saved(*velmora);
  // Difference gives -1 for two equal sounds. Without this check the test would also pass if the
  // edits had done nothing.
  EXPECT_NE(Difference(first, last), -1);
  const int steps = UndoAll();
  // Fewer than 120 steps are fine, because an edit that changes nothing leaves none; more than
  // half must count, or the walk back would prove little.
  EXPECT_GT(steps, 60);
  EXPECT_EQ(Difference(Saved(*velmora), first), -1);
  for (int i = 0; i < steps; ++i) EXPECT_TRUE(velmora->RedoParamChange());
  // The redo side must be used up after exactly as many steps as were undone.
  EXPECT_FALSE(velmora->RedoParamChange());
  EXPECT_EQ(Difference(Saved(*velmora), last), -1);
}

TEST_F(Undo, HasOneStepForADrag) {
  // Only 900, 700, 500 leaves a step, from 20000 to 500. The second drag starts and ends at 500,
  // so a single undo goes straight to 20000.
  Drag(P::kCutoff, {900, 700, 500});
  Drag(P::kCutoff, {800, 500});  // ends where it began
  EXPECT_TRUE(velmora->UndoParamChange());
  EXPECT_EQ(Value(P::kCutoff), 20000);
  EXPECT_FALSE(velmora->CanUndo());
  EXPECT_TRUE(velmora->RedoParamChange());
  EXPECT_EQ(Value(P::kCutoff), 500);
}

TEST_F(Undo, ADragThatComesToNothingLeavesNoTrace) {
  // Cleared by hand, so that the checks below see only what the drags do to it.
  velmora->mPresetModified = false;
  Drag(P::kCutoff, {900, 20000});
  EXPECT_FALSE(velmora->CanUndo());
  EXPECT_FALSE(velmora->mPresetModified);
  Drag(P::kCutoff, {900});
  EXPECT_TRUE(velmora->mPresetModified);
}

// The first two turns join, as 399 ms lie between them. After exactly 400 ms a new step begins.
// The turn of the pan is a third step, and volume, though only 100 ms later, makes a fourth,
// because the last step is no longer its own.
TEST_F(Undo, JoinsLooseTurnsOfOneKnobWithin400Milliseconds) {
  const auto turn = [&](double seconds, int param, double value) {
    mClock.Advance(seconds);
    Turn(param, value);
  };
  turn(1, P::kVolume, 10);
  turn(0.399, P::kVolume, 20);
  turn(0.4, P::kVolume, 30);
  turn(0.1, P::kPan, 5);
  turn(0.1, P::kVolume, 40);
  EXPECT_EQ(UndoAll(), 4);

  // Set back at once, it is as if nothing had been; but only the knob's own step goes.
  Drag(P::kCutoff, {900});
  velmora->CopyVCFParams(0, 1);
  Turn(P::kVolume, 60);
  mClock.Advance(0.1);
  // After UndoAll the volume stood at 50, so 60 and then 50 within 100 ms cancel out. The drag and
  // the copy made before them remain, which gives 2.
  Turn(P::kVolume, 50);
  EXPECT_EQ(UndoAll(), 2);
}

TEST_F(Undo, GathersAllThatHappensInOneEdit) {
  {
    // The inner braces close the scope before anything is undone. Four edits of different kinds,
    // with no time between them, then count as one step.
    const Velmora::EditScope edit(*velmora);
    Turn(P::kVolume, 10);
    velmora->SetWave(2, kOscillatorWave, {{{0, 1}, {1, -1}}});
    velmora->SetLink(LinkSource::Macro(1), P::kPan, 0.5);
    velmora->CopyAllParams(0, 3);
  }
  EXPECT_TRUE(velmora->UndoParamChange());
  EXPECT_FALSE(velmora->CanUndo());
  EXPECT_EQ(Value(P::kVolume), 50);
  EXPECT_FALSE(velmora->Links().Has(LinkSource::Macro(1), P::kPan));
}

// A tempo that is tapped stays; one that came with a whole song goes with it.
TEST_F(Undo, TakesBackTheTempoOfASongThatWasBrought) {
  const auto import = [&](double tempo, bool brings) {
    const Velmora::EditScope edit(*velmora);
    // This call makes tempo and time signature part of the step; without it they stay as they are
    // when the step is undone.
    if (brings) velmora->Song().KeepTimingInStep();
    velmora->Song().SetMidiSeqTempo(tempo);
    velmora->Song().SetMidiSeqTimeSignature(3, 4);
    // A parameter changes in both cases, so there is a step to undo even when the timing is no
    // part of it.
    Turn(P::kVolume, tempo);
  };
  import(90, true);
  EXPECT_TRUE(velmora->UndoParamChange());
  EXPECT_EQ(velmora->Song().GetMidiSeqTempo(), 120);
  EXPECT_EQ(velmora->Song().GetMidiSeqTimeSignature(), std::pair(4, 4));
  EXPECT_TRUE(velmora->RedoParamChange());
  EXPECT_EQ(velmora->Song().GetMidiSeqTempo(), 90);

  // Undo and redo each put back the tempo of the other side and remember the one they find. Undo
  // finds 100 and restores 120; 130 is tapped; redo finds 130 and restores 100, not the 90 that
  // was imported; the next undo restores 130.
  velmora->Song().SetMidiSeqTempo(100);
  EXPECT_TRUE(velmora->UndoParamChange());
  EXPECT_EQ(velmora->Song().GetMidiSeqTempo(), 120);
  velmora->Song().SetMidiSeqTempo(130);
  EXPECT_TRUE(velmora->RedoParamChange());
  EXPECT_EQ(velmora->Song().GetMidiSeqTempo(), 100) << "it was set after the song had come";
  EXPECT_TRUE(velmora->UndoParamChange());
  EXPECT_EQ(velmora->Song().GetMidiSeqTempo(), 130);
  EXPECT_TRUE(velmora->RedoParamChange());

  import(150, false);
  EXPECT_TRUE(velmora->UndoParamChange());
  EXPECT_EQ(velmora->Song().GetMidiSeqTempo(), 150);
}

// A long film would otherwise be read again while the window waits.
TEST_F(Undo, KeepsTheSampleThatItsLastStepReplaced) {
  const std::string kick = Sample("kick.wav", 0.5f), snare = Sample("snare.wav", 0.25f);
  velmora->Samples().LoadSampleFile(0, kick);
  // A weak pointer does not keep the buffer alive itself. If it has not expired after the second
  // load, something else still owns the buffer.
  const std::weak_ptr<const SampleBuffer> first = velmora->Samples().GetSample(0).buffer;
  velmora->Samples().LoadSampleFile(0, snare);
  EXPECT_FALSE(first.expired());
  EXPECT_TRUE(velmora->UndoParamChange());
  // The same object must come back, not an equal one read from the file again.
  EXPECT_EQ(velmora->Samples().GetSample(0).buffer, first.lock());
}

// What is no parameter, each in one place.
void ChangeDetails(SoundRecord& sound) {
  sound.details.fxStages = {{9}, {0, 4}};
  sound.details.pedalSums[1] = false;
  sound.details.blocks[2].arpSource = 5;
  sound.details.blocks[3].noteHighlight = true;
  sound.details.videoSpeeds[20] = 2;
  sound.details.macroNames[7] = "Breath";
  sound.keys.scale = 3;
}

TEST_F(Undo, TakesBackAllOfOneEditOfTheSound) {
  Turn(BlockParamIndex(2, P::kArpOn), 1);  // as long as it follows nobody
  // Takes the setup turn out of the history, so that UndoAll counts the edit alone.
  velmora->ClearHistory();
  const auto before = velmora->CurrentSound();
  velmora->mPresetModified = false;
  velmora->EditSound(ChangeDetails);
  EXPECT_TRUE(velmora->mPresetModified);
  // The record taken before the edit still holds the old state here, and serves again as the
  // yardstick after the undo.
  SoundRecord expected = *before;
  ChangeDetails(expected);
  const auto after = velmora->CurrentSound();
  EXPECT_EQ(after->details, expected.details);
  EXPECT_EQ(after->keys, expected.keys);
  EXPECT_EQ(velmora->GetArpMidiSource(2), 5);
  // Block 2 now follows block 5, which switches its own arpeggiator off. That belongs to the same
  // step, so the undo switches it on again and makes the block its own source, 2.
  EXPECT_EQ(Value(BlockParamIndex(2, P::kArpOn)), 0);

  EXPECT_EQ(UndoAll(), 1);
  EXPECT_EQ(velmora->CurrentSound()->details, before->details);
  EXPECT_EQ(velmora->CurrentSound()->keys, before->keys);
  EXPECT_EQ(velmora->GetArpMidiSource(2), 2);
  EXPECT_EQ(Value(BlockParamIndex(2, P::kArpOn)), 1);
  EXPECT_TRUE(velmora->RedoParamChange());
  EXPECT_EQ(velmora->CurrentSound()->details, expected.details);
}

TEST_F(Undo, TakesBackNothingButItsOwnStep) {
  velmora->EditSound([](SoundRecord& sound) { sound.details.macroNames[0] = "Breath"; });
  EXPECT_TRUE(velmora->Presets().SavePreset("Later than the name"));
  // This view flag and the scale change after the step was made and add none of their own. An undo
  // that put back a whole earlier record would wipe them out.
  velmora->mDetails->blocks[1].effectView = true;
  velmora->SetScale(2, 1);
  const auto before = velmora->CurrentSound();

  EXPECT_EQ(UndoAll(), 1);
  SoundRecord expected = *before;
  expected.details.macroNames[0] = "Macro 1";
  EXPECT_EQ(velmora->CurrentSound()->details, expected.details);
  EXPECT_EQ(velmora->CurrentSound()->keys, expected.keys);
}

TEST_F(Undo, LeavesWhereASoundWasSavedWhileAKnobWasHeld) {
  velmora->BeginInformHostOfParamChangeFromUI(P::kPan);
  Turn(P::kPan, 10);
  // The drag is still open, so the step starts before the save and ends after it. Undoing it must
  // not bring back the path from before the save.
  EXPECT_TRUE(velmora->Presets().SavePreset("In the middle"));
  velmora->EndInformHostOfParamChangeFromUI(P::kPan);
  const std::string path = velmora->Presets().GetCurrentPresetPath();
  EXPECT_EQ(UndoAll(), 1);
  EXPECT_EQ(velmora->Presets().GetCurrentPresetPath(), path);
}

TEST_F(Undo, HasOneStepForEachEditOfLinks) {
  const LinkSource macro = LinkSource::Macro(1), arp = LinkSource::Arp(4, 2);
  const int pedal = FXParamNumber(0, 2);
  velmora->mPresetModified = false;
  velmora->SetLink(macro, P::kPan, 0.5);
  EXPECT_TRUE(velmora->mPresetModified);
  // An equal amount leaves no step; otherwise the three undos below would not empty the history.
  velmora->SetLink(macro, P::kPan, 0.5);  // as it is already
  velmora->ToggleLink(arp, pedal);
  // Removes both links in one step, so the first undo has to bring back both with their amounts,
  // 0.5 and 1.
  velmora->SetLinks({});

  EXPECT_TRUE(velmora->UndoParamChange());
  EXPECT_EQ(velmora->Links().Get(macro, P::kPan), 0.5);
  EXPECT_EQ(velmora->Links().Get(arp, pedal), 1);
  EXPECT_TRUE(velmora->UndoParamChange());
  EXPECT_FALSE(velmora->Links().Has(arp, pedal));
  EXPECT_TRUE(velmora->UndoParamChange());
  EXPECT_TRUE(velmora->Links().List().empty());
  EXPECT_FALSE(velmora->CanUndo());
  // The last step redone is the one that cleared the links, so the list ends up empty again.
  while (velmora->RedoParamChange()) {
  }
  EXPECT_TRUE(velmora->Links().List().empty());
}

TEST_F(Undo, OfASwitchTakesBackWhatFollowedFromIt) {
  Turn(P::kSampleLoopShift, 0.25);
  mClock.Advance(1);
  Turn(P::kSampleZeroSnap, 1);  // moves the loop's markers
  EXPECT_EQ(Value(P::kSampleLoopShift), 0);
  // One undo takes back the switch and also the shift that it had set from 0.25 to 0.
  velmora->UndoParamChange();
  EXPECT_EQ(Value(P::kSampleLoopShift), 0.25);
  EXPECT_EQ(Value(P::kSampleLoopStart), 0);
}

TEST_F(Undo, Keeps256Steps) {
  // Each drag differs from the one before, also where the values wrap from 100 to 1, so 300 steps
  // are made and the oldest 44 are dropped. Undoing the other 256 stops at the value of i = 43,
  // which is 44.
  for (int i = 0; i < 300; ++i) Drag(P::kPan, {i % 100 + 1.0});
  EXPECT_EQ(UndoAll(), 256);
  EXPECT_EQ(Value(P::kPan), 44);
}

TEST_F(Undo, BeginsAnewWithEachSound) {
  Turn(P::kVolume, 10);
  // Putting in a sound and going back to the defaults both empty the history, so no step of the
  // former sound can be undone in the new one.
  velmora->PutSound(RandomSound(1).Make());
  EXPECT_FALSE(velmora->CanUndo());
  Turn(P::kVolume, 10);
  velmora->ResetToDefaults();
  EXPECT_FALSE(velmora->CanUndo());
}

}  // namespace
