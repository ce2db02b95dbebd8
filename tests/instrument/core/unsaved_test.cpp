/*
 * Asks the instrument whether something would be lost, after edits, undo, playing, saving,
 * restarts and moved folders. HasChanges speaks of the whole sound and HasSongChanges of the music
 * alone; a saved preset is mostly the state to compare with. Knobs are turned as by a hand, while
 * lanes turn them through rendered audio, and the tests keep these two apart. Tests that restart
 * finish the autosave first, because the next instrument starts from that file.
 */
#include "instrument/core/preset_fixture.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/autosave_file.h"
#include "instrument/numbers/block_params.h"
#include "instrument/sequencer/links.h"
#include "instrument/synth/velmora_dsp.h"

namespace fs = std::filesystem;
using P = BlockParam;

namespace {

// What is asked before another sound comes, after all that can be done to this one.
struct Unsaved : PresetsTest {
  // Takes the value in the knob's own units and sends it normalized, the way the interface does.
  // This is what counts as a turn by hand, unlike one by a lane.
  void Turn(int param, double value) {
    mVelmora->SendParameterValueFromUI(param, mVelmora->GetParam(param)->ToNormalized(value));
  }
  // Renders whole blocks of 512 frames, so it plays a little longer than asked: 0.1 seconds at
  // 48000 are 4800 frames, which become 10 blocks or 5120 frames.
  void PlayFor(double seconds) {
    std::vector<double> left(512), right(512);
    double* outputs[] = {left.data(), right.data()};
    for (double played = 0; played < seconds; played += 512 / mVelmora->SampleRate())
      mVelmora->ProcessBlock(nullptr, outputs, 512);
  }
  // Replaces the whole song by one with a single lane, which climbs from 0.2 to 0.9 and so moves
  // its knob while the song plays. A failed ASSERT in here ends only this helper, not the test
  // that called it.
  void PutLane(int param) {
    velmora_seq::Project song;
    song.tracks[0].envelopes = {{.target = param, .name = "Cutoff", .points = {{0, 0.2f}, {4, 0.9f}}}};
    ASSERT_NE(mVelmora->Song().UpdateMidiSequencerProject(song, 0), 0u);
  }
};

TEST_F(Unsaved, IsWhatNoFileHolds) {
  EXPECT_FALSE(mVelmora->HasChanges()) << "a new instrument";
  Turn(P::kCutoff, 700);
  EXPECT_TRUE(mVelmora->HasChanges());
  mVelmora->UndoParamChange();
  EXPECT_FALSE(mVelmora->mPresetModified) << "the star goes at once";
  mVelmora->RedoParamChange();
  EXPECT_TRUE(mVelmora->mPresetModified);
  ASSERT_TRUE(Presets().SavePreset("Mine"));
  EXPECT_FALSE(mVelmora->HasChanges());

  // Two more steps in the history, but the value is the saved one again: what counts is the state,
  // not the number of edits.
  Turn(P::kCutoff, 300);
  Turn(P::kCutoff, 700);
  EXPECT_FALSE(mVelmora->HasChanges()) << "back where it was";
  mVelmora->UndoParamChange();
  // Switching a view isn't an edit. It must leave the redo of the turn to 700 in place, and that
  // redo then brings back the saved sound.
  mVelmora->EditSound([](SoundRecord& sound) { sound.details.blocks[2].effectView = true; });
  EXPECT_TRUE(mVelmora->CanRedo()) << "looked at";
  mVelmora->RedoParamChange();
  EXPECT_FALSE(mVelmora->HasChanges());
  // A macro's name belongs to the sound, so it counts as a change and can be undone, unlike the
  // view above.
  mVelmora->EditSound([](SoundRecord& sound) { sound.details.macroNames[1] = "Breath"; });
  EXPECT_TRUE(mVelmora->HasChanges());
  mVelmora->UndoParamChange();
  EXPECT_FALSE(mVelmora->HasChanges());

  // Nothing in the instrument changes here. The answer has to depend on the file still being
  // there, not just on a flag that was set when it was saved.
  fs::remove(mFolders.userPresets / "Mine.fxp");
  EXPECT_TRUE(mVelmora->HasChanges()) << "nothing else holds it any more";
  Presets().LoadInitPreset();
  EXPECT_FALSE(mVelmora->HasChanges());
}

TEST_F(Unsaved, ArentTheTurnsOfTheSongButThoseOfAHandAre) {
  mVelmora->SetSampleRate(48000);
  mVelmora->OnReset();
  Turn(P::kCutoff, 700);
  PutLane(P::kCutoff);
  ASSERT_TRUE(Presets().SavePreset("Moving"));
  mVelmora->Song().SetMidiSequencerTransport(true, 0);
  PlayFor(1);
  // Makes sure that the lane has really moved the knob. Without this the next line would pass for
  // a song that does nothing.
  ASSERT_NE(std::round(mVelmora->GetParam(P::kCutoff)->Value()), 700);
  EXPECT_FALSE(mVelmora->HasChanges());
  Turn(P::kCutoff, 900);
  PlayFor(0.1);
  EXPECT_TRUE(mVelmora->HasChanges()) << "wherever the song has taken it since";
  // The hand is back at the saved 700, so nothing is left to save, wherever the lane had taken the
  // knob in between.
  Turn(P::kCutoff, 700);
  mVelmora->Song().SetMidiSequencerTransport(false, 0);
  PlayFor(0.1);
  EXPECT_FALSE(mVelmora->HasChanges());
  // Leaves the turn to 5000 as the only step. Its undo has to lead to the hand's 700 and not to a
  // value that the lane had set.
  mVelmora->ClearHistory();
  Turn(P::kCutoff, 5000);
  EXPECT_TRUE(mVelmora->HasChanges());
  mVelmora->UndoParamChange();
  EXPECT_FALSE(mVelmora->HasChanges());
}

TEST_F(Unsaved, ArentTheTurnsOfTheSongAfterARestartEither) {
  mVelmora->SetSampleRate(48000);
  mVelmora->OnReset();
  PutLane(P::kCutoff);
  ASSERT_TRUE(Presets().SavePreset("Moving"));
  // Writes the autosave and asks a second instrument that starts from it, while the first one
  // stays open and can go on with the test.
  const auto askedAfterRestart = [&] {
    mVelmora->SaveAutosavePreset();
    EXPECT_TRUE(mVelmora->FinishAutosave());
    return MakePlug({})->HasChanges();
  };
  mVelmora->Song().SetMidiSequencerTransport(true, 0);
  PlayFor(0.5);
  mVelmora->Song().SetMidiSequencerTransport(false, 0);
  PlayFor(0.1);
  EXPECT_FALSE(askedAfterRestart());
  Turn(P::kCutoff, 5000);
  EXPECT_TRUE(askedAfterRestart());
}

TEST_F(Unsaved, IsNoLaneThatNobodyHasDrawnIn) {
  ASSERT_TRUE(Presets().SavePreset("Plain"));
  velmora_seq::Project song;
  // Flat and bypassed, the lane has no effect on the sound. Once the bypass is taken away the same
  // two points count as a change.
  song.tracks[0].envelopes = {
      {.target = P::kCutoff, .name = "Cutoff", .points = {{0, 0.2f}, {16, 0.2f}}, .bypass = true}};
  ASSERT_NE(mVelmora->Song().UpdateMidiSequencerProject(song, 0), 0u);
  EXPECT_FALSE(mVelmora->HasChanges());
  song.tracks[0].envelopes[0].bypass = false;
  ASSERT_NE(mVelmora->Song().UpdateMidiSequencerProject(song, 0), 0u);
  EXPECT_TRUE(mVelmora->HasChanges());
}

// The song's editor links what plays the same on blocks that feed each other.
TEST_F(Unsaved, IsNoSongThatWasOnlyLookedAt) {
  // The mask 1 is block 0, so block 1 feeds block 0 and their tracks are relatives.
  Turn(BlockParamIndex(1, P::kSendTo), 1);
  Turn(BlockParamIndex(1, P::kDFM), 1);
  velmora_seq::Project song;
  // Both tracks get the same items, with the later one first. That gives PutInOrder something to
  // do, and the ASSERT on Equal below proves that it did it; otherwise putting the song back would
  // show nothing.
  for (const int row : {0, 1})
    song.tracks[row].items = {{.start = 4, .length = 4}, {.start = 0, .length = 4}};
  ASSERT_NE(mVelmora->Song().UpdateMidiSequencerProject(song, 0), 0u);
  ASSERT_TRUE(Presets().SavePreset("Plain"));
  velmora_seq::Project seen = mVelmora->Song().GetMidiSequencerProject();
  velmora_seq::PutInOrder(seen, mVelmora->Song().GetBlockTies());
  ASSERT_FALSE(velmora_seq::Equal(seen, song, true));
  ASSERT_NE(mVelmora->Song().UpdateMidiSequencerProject(seen, 0), 0u);
  EXPECT_FALSE(mVelmora->HasChanges());
  // Taking the link apart is a decision that the editor doesn't make by itself, so it has to count
  // although the same notes are played.
  velmora_seq::UnlinkTracks(seen, seen.tracks[0].linkGroup);
  ASSERT_NE(mVelmora->Song().UpdateMidiSequencerProject(seen, 0), 0u);
  EXPECT_TRUE(mVelmora->HasChanges()) << "somebody did that";
}

// Only what somebody has made there: the question before another sound names it.
TEST_F(Unsaved, SongIsWhatWasPlayedOrDrawnInIt) {
  const auto isLost = [&] { return mVelmora->HasSongChanges(); };
  velmora_seq::Project song;
  // Holds the song by reference and so puts whatever the test has last built in it.
  const auto put = [&] { ASSERT_NE(mVelmora->Song().UpdateMidiSequencerProject(song, 0), 0u); };
  EXPECT_FALSE(isLost());
  Turn(P::kCutoff, 700);
  Turn(P::kSolo, 1);
  mVelmora->Song().SetMidiSeqTempo(97);
  mVelmora->Song().SetMidiSeqTimeSignature(3, 4);
  EXPECT_TRUE(mVelmora->HasChanges());
  EXPECT_FALSE(isLost()) << "knobs";
  // Fetched from the instrument, so that put adds the lane to the song as it is now, with the
  // meter set above, and doesn't bring back the defaults.
  song = mVelmora->Song().GetMidiSequencerProject();
  song.tracks[0].envelopes = {
      {.target = P::kCutoff, .name = "Cutoff", .points = {{0, 0.2f}, {16, 0.2f}}, .bypass = true}};
  put();
  EXPECT_FALSE(isLost()) << "a lane that was only opened";
  song.tracks[0].items = {{.start = 0, .length = 4, .notes = {{}}}};
  put();
  EXPECT_TRUE(isLost());
  ASSERT_TRUE(Presets().SavePreset("Tune"));
  EXPECT_FALSE(isLost());
  Turn(P::kCutoff, 900);
  EXPECT_TRUE(mVelmora->HasChanges());
  EXPECT_FALSE(isLost()) << "the file has it";
  // Block 1 now feeds block 0 and gets a copy of its items. The instrument made this copy itself,
  // so it isn't work that could be lost.
  Turn(BlockParamIndex(1, P::kSendTo), 1);
  Turn(BlockParamIndex(1, P::kDFM), 1);
  EXPECT_FALSE(mVelmora->Song().GetMidiSequencerProject().tracks[1].items.empty())
      << "a copy that came along";
  EXPECT_FALSE(isLost());
  // Fetched again because track 1 has its copy since the last put. The old local song would remove
  // it, and the lane wouldn't be the only difference.
  song = mVelmora->Song().GetMidiSequencerProject();
  song.tracks[0].envelopes[0] = {.target = P::kCutoff, .name = "Cutoff", .points = {{0, 0.2f}, {16, 0.9f}}};
  put();
  EXPECT_TRUE(isLost()) << "a drawn line";
}

// Earlier versions stored songs whose last bar wasn't full.
TEST_F(Unsaved, IsNoOldSongInAnotherMeter) {
  // Only the first pair names its type; the ones in braces take theirs from it.
  for (const auto& [beats, unit] : {std::pair(3, 4), {5, 4}, {6, 8}, {7, 8}}) {
    velmora_seq::Project song;
    song.meterNum = beats;
    song.meterDen = unit;
    song.tracks[0].items = {{.start = 0, .length = 3, .notes = {{}}}};
    ASSERT_NE(mVelmora->Song().UpdateMidiSequencerProject(song, 0), 0u);
    ASSERT_TRUE(Presets().SavePreset("Waltz"));
    ASSERT_TRUE(Presets().LoadPreset(mFolders.userPresets / "Waltz.fxp"));
    // Proves that loading has lengthened the song, so the check after it really covers a song that
    // differs from the one put in.
    EXPECT_GT(mVelmora->Song().GetMidiSequencerProject().length, song.length);
    EXPECT_FALSE(mVelmora->HasChanges()) << beats << "/" << unit;
  }
}

// Earlier versions left knobs where the song had turned them, and remembered which ones these were.
TEST_F(Unsaved, IsNoKnobThatAnEarlierVersionHasLeftWhereTheSongWas) {
  Turn(P::kCutoff, 700);
  PutLane(P::kCutoff);
  ASSERT_TRUE(Presets().SavePreset("Moving"));
  Turn(P::kCutoff, 5000);
  mVelmora->SaveAutosavePreset();
  ASSERT_TRUE(mVelmora->FinishAutosave());
  const std::string file = mVelmora->GetAutosavePresetPath(), bytes = Get(file);
  EXPECT_TRUE(MakePlug({})->HasChanges()) << "a hand did that";

  iplug::IByteChunk chunk;
  chunk.PutBytes(bytes.data(), static_cast<int>(bytes.size()));
  // The trailer has to stay at the end of the file. It is taken off, the list that ends with the
  // cutoff's number is added, and then the trailer is written back behind it.
  const auto trailer = BlendTrailer::Take(chunk);
  ASSERT_TRUE(trailer);
  for (const int32_t each : {0x564D5341, 1, int32_t{P::kCutoff}}) chunk.Put(each);
  trailer->Write(chunk);
  Put(file, {reinterpret_cast<const char*>(chunk.GetData()), static_cast<size_t>(chunk.Size())});
  mVelmora = nullptr;
  Restart();
  // The knob stood at 5000 in the same autosave that counted as changed above. Being on the list
  // makes it the song's turn, and the knob goes back to the 700 of the preset.
  EXPECT_FALSE(mVelmora->HasChanges());
  EXPECT_EQ(std::round(mVelmora->GetParam(P::kCutoff)->Value()), 700);
}

TEST_F(Unsaved, SongsThatPlayArentSavedAgainAndAgain) {
  mVelmora->SetSampleRate(48000);
  mVelmora->OnReset();
  PutLane(P::kCutoff);
  mVelmora->SaveAutosavePreset();
  ASSERT_TRUE(mVelmora->FinishAutosave());
  const fs::path file = mVelmora->GetAutosavePresetPath();
  // Sets the file's time to a fixed mark, saves, and looks whether the mark is still there. This
  // works however quickly the saves follow each other, which comparing two real times wouldn't.
  const auto isWritten = [&] {
    fs::last_write_time(file, {});
    mVelmora->SaveAutosavePreset();
    EXPECT_TRUE(mVelmora->FinishAutosave());
    return fs::last_write_time(file) != fs::file_time_type{};
  };
  EXPECT_FALSE(isWritten());
  mVelmora->Song().SetMidiSequencerTransport(true, 0);
  PlayFor(0.5);
  EXPECT_FALSE(isWritten()) << "while its lane turns a knob";
  // A turn by hand has to be written even while the song plays. After that the file is up to date
  // again, and the lane alone causes no further writing.
  Turn(P::kVolume, 20);
  EXPECT_TRUE(isWritten());
  PlayFor(0.5);
  EXPECT_FALSE(isWritten());
  // The sound is the one saved last, so comparing it with that alone would skip the save. The
  // missing file has to be noticed as well.
  fs::remove(file);
  mVelmora->Song().SetMidiSequencerTransport(false, 0);
  mVelmora->SaveAutosavePreset();
  EXPECT_TRUE(mVelmora->FinishAutosave());
  EXPECT_TRUE(fs::exists(file)) << "somebody has deleted it";
}

// It is in no file of this version, but nobody has touched it.
TEST_F(Unsaved, IsNoFactorySoundThatANewerVersionReplaced) {
  const fs::path before = fs::current_path(), factory = mBase / "program/resources/Factory Presets";
  // Makes a factory sound by saving it as a user preset and moving the file. A copy would leave a
  // user preset that holds the same sound, and HasChanges would be false for the wrong reason. The
  // open instrument keeps the new tuning, so the tests load again what they want to autosave.
  const auto put = [&](const std::string& name, double hz) {
    Tune(hz);
    ASSERT_TRUE(Presets().SavePreset("Deep"));
    fs::create_directories((factory / name).parent_path());
    fs::rename(mFolders.userPresets / "Deep.fxp", factory / name);
  };
  const auto restart = [&] {
    EXPECT_TRUE(mVelmora->FinishAutosave());
    mVelmora = nullptr;
    Restart();
  };
  put("Bass/Deep.fxp", 431);
  // Set before the restart, since the starts that follow bring the factory presets from the
  // program's folder into the data folder.
  fs::current_path(mBase / "program");
  restart();
  ASSERT_TRUE(Presets().LoadPreset(mFolders.presets / "Bass/Deep.fxp"));
  mVelmora->SaveAutosavePreset();
  EXPECT_TRUE(mVelmora->FinishAutosave());

  // Plays a newer version: the sound has moved from Bass to Basses and is tuned to 432 instead of
  // 431. The data folder still has the old file until the next start.
  fs::remove_all(factory / "Bass");
  put("Basses/Deep.fxp", 432);
  ASSERT_TRUE(Presets().LoadPreset(mFolders.presets / "Bass/Deep.fxp"));
  mVelmora->SaveAutosavePreset();
  // The first start replaces the files and the second finds only the new ones. Both must keep the
  // 431 that was open.
  for (int start = 0; start < 2; ++start) {
    restart();
    EXPECT_FALSE(fs::exists(mFolders.presets / "Bass/Deep.fxp"));
    EXPECT_EQ(Tuning(), 431);
    EXPECT_FALSE(mVelmora->HasChanges());
  }

  // In its place, and then again, while the same sound is open.
  ASSERT_TRUE(Presets().LoadPreset(mFolders.presets / "Basses/Deep.fxp"));
  mVelmora->SaveAutosavePreset();
  for (const double hz : {433, 434}) {
    EXPECT_TRUE(mVelmora->FinishAutosave());
    // The instrument with 432 stays open while another one makes the new version. It saves after
    // put, so the starts below open its sound and not the one just tuned.
    const auto open = std::move(mVelmora);
    Restart();
    put("Basses/Deep.fxp", hz);
    open->SaveAutosavePreset();
    for (int start = 0; start < 3; ++start) {
      restart();
      EXPECT_EQ(Tuning(), 432);
      EXPECT_FALSE(mVelmora->HasChanges()) << "version " << hz << ", start " << start;
    }
  }
  Turn(P::kCutoff, 700);
  EXPECT_TRUE(mVelmora->HasChanges());
  // The current folder belongs to the whole process, so later tests would run in this one.
  fs::current_path(before);
}

// Its file lies elsewhere then, and a newer version may have replaced it.
TEST_F(Unsaved, IsNoSoundWhoseDataFolderWasMovedOrCopied) {
  const fs::path before = fs::current_path(), factory = mBase / "program/resources/Factory Presets/Bass";
  PutTone(mBase / "program/resources/Factory Samples/Tone.wav", 440);
  mVelmora->Block(0).mSample.samplePath = "Tone.wav";  // as the factory's sounds have it
  for (const int hz : {431, 432}) {
    Tune(hz);
    ASSERT_TRUE(Presets().SavePreset(std::to_string(hz)));
  }
  fs::create_directories(factory);
  fs::copy_file(mFolders.userPresets / "431.fxp", factory / "Deep.fxp");
  fs::current_path(mBase / "program");
  // Saves and closes before the folder goes, then points the environment to the new place and
  // restarts. The old root is needed as the source, so mFolders changes only after the move. With
  // a copy the old folder stays, and a path that still led there would find its file.
  const auto moveTo = [&](const char* name, bool copies = false) {
    mVelmora->SaveAutosavePreset();
    EXPECT_TRUE(mVelmora->FinishAutosave());
    mVelmora = nullptr;
    const fs::path root = mBase / name / "Velmora";
    fs::create_directories(root.parent_path());
    if (copies) {
      fs::copy(mFolders.root, root, fs::copy_options::recursive);
    } else {
      fs::rename(mFolders.root, root);
    }
    setenv("VELMORA_DATA_ROOT", root.parent_path().c_str(), 1);
    mFolders = DataFolders(root);
    Restart();
  };
  moveTo("first");
  EXPECT_FALSE(mVelmora->HasChanges());
  EXPECT_EQ(fs::path(Presets().GetCurrentPresetPath()).parent_path(), mFolders.userPresets);

  ASSERT_TRUE(Presets().LoadPreset(mFolders.presets / "Bass/Deep.fxp"));
  // The data folder still has 431 in Bass/Deep, and that is what is open. The next start finds 432
  // under the same name in the factory's folder, at the same time as the data folder has a new
  // place.
  fs::copy_file(mFolders.userPresets / "432.fxp", factory / "Deep.fxp", fs::copy_options::overwrite_existing);
  moveTo("second");
  EXPECT_EQ(Tuning(), 431);
  EXPECT_FALSE(mVelmora->HasChanges());

  moveTo("copy", true);
  EXPECT_EQ(Tuning(), 431);
  EXPECT_FALSE(mVelmora->HasChanges());
  EXPECT_EQ(Presets().GetCurrentPresetPath(), mFolders.presets / "Bass/Deep.fxp");
  ASSERT_TRUE(Presets().LoadPreset(mFolders.userPresets / "432.fxp"));
  moveTo("another copy", true);
  EXPECT_FALSE(mVelmora->HasChanges());
  EXPECT_EQ(Presets().GetCurrentPresetPath(), mFolders.userPresets / "432.fxp");
  fs::current_path(before);
}

// A pack is somebody else's, and goes as a whole.
TEST_F(Unsaved, OwnSoundsStayWhenThePackGoesThatTheyCameFrom) {
  Tune(450);
  ASSERT_TRUE(Presets().SavePreset("Theirs"));
  const fs::path pack = mFolders.importedPresets / "Friends";
  fs::create_directories(pack);
  // Moved behind the instrument's back, which is why ScanPresets follows.
  fs::rename(mFolders.userPresets / "Theirs.fxp", pack / "Theirs.fxp");
  Presets().ScanPresets();
  ASSERT_TRUE(Presets().LoadPreset(pack / "Theirs.fxp"));
  Tune(460);
  // Has the same name as the pack's preset but has to land in the user's folder. Loading the
  // pack's file afterwards gives 450 and not 460, so it wasn't overwritten.
  ASSERT_TRUE(Presets().SavePreset("Theirs"));
  ASSERT_TRUE(Presets().LoadPreset(pack / "Theirs.fxp"));
  EXPECT_EQ(Tuning(), 450) << "the pack's own one";
  ASSERT_TRUE(Presets().SavePreset("My own work"));
  EXPECT_EQ(Presets().DeletePresetsInFolder(pack), 1);
  EXPECT_EQ(FilesIn(mFolders.userPresets), "My own work.fxp, Theirs.fxp, ");
}

TEST_F(Unsaved, ExportsSayWhatTheyLeaveOut) {
  fs::remove_all(mFolders.userPresets);
  EXPECT_FALSE(Done(Presets().ExportUserPresetsToZip(mBase / "All.zip")));
  EXPECT_FALSE(fs::exists(mBase / "All.zip"));
  EXPECT_NE(Messages().find("no presets of your own"), std::string::npos);
  ASSERT_TRUE(Presets().SavePreset("Mine"));
  ASSERT_TRUE(Done(Presets().ExportUserPresetsToZip(mBase / "All.zip")));
  EXPECT_EQ(Messages(), "");
  // A zip under a preset's name. The export still succeeds, but its message has to name the file
  // that it left out.
  fs::copy_file(mBase / "All.zip", mFolders.userPresets / "A pack.fxp");
  ASSERT_TRUE(Done(Presets().ExportUserPresetsToZip(mBase / "All.zip")));
  EXPECT_NE(Messages().find("\"A pack.fxp\""), std::string::npos);
}

}  // namespace
