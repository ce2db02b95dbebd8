/*
 * Checks that nobody loses work without being told. Helpers of the fixture make one kind of work
 * each, such as a take, a drawn line or a turned knob, and the tests then reach for another sound,
 * a pack or a MIDI file and read the question that comes. Time passes only when the hands run, so
 * Rest stands between steps that the window has to notice. Presets lie in the user's folder, while
 * files that come from elsewhere lie in a folder of their own.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <random>
#include <set>

#include "editor/hands_on_time.h"
#include "editor/pictures/image_sample_overlay.h"
#include "editor/velmora/window_queries.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/sequencer/midi_file.h"
#include "support/files.h"
#include "support/wav_writer.h"

namespace editor {
namespace {

namespace fs = std::filesystem;
using namespace velmora_seq;
using P = BlockParam;

constexpr int kBeat = HandsOnTime::kBeat;

// All that somebody may have made, against all that brings another sound.
class KeptWork : public testing::Test {
 protected:
  // Saves three sounds and ends on "Mine", which has a neighbour on both sides, so both arrows
  // lead to another sound. One copy and one pack are put outside for the tests that bring in
  // files.
  KeptWork() {
    for (const char* name : {"First", "Mine", "Third"}) EXPECT_TRUE(Presets().SavePreset(name));
    const fs::path own = Presets().GetUserPresetsPath();
    fs::copy_file(own / "First.fxp", mOutside / "Friend's.fxp");
    EXPECT_TRUE(Presets().ExportUserPresetsToZip(mOutside / "Pack.zip"));
    // The export goes on after its call has returned, so it is awaited before another sound is
    // loaded.
    EXPECT_TRUE(Presets().GetTransfers().Finish().isDone);
    EXPECT_TRUE(Presets().LoadPreset(own / "Mine.fxp"));
    hands.OpenSong();
  }

  PresetManager& Presets() { return Window().velmora.Presets(); }
  OpenVelmora& Window() { return hands.open; }
  void Press(int tag) { Window().Window().Click(*Window().Graphics().GetControlWithTag(tag)); }
  void Rest() { hands.Run(kBeat / 4); }

  // --- What can be made
  void Play(bool isOver, int key = 60) {
    // The key goes down half a beat after the click and up after a whole one, frames 12,000 and
    // 24,000 from now, well within the two beats that run. Unless isOver is set, recording goes on
    // when this returns.
    hands.Click(SongButton::kRecord);
    hands.Strike(key, hands.now + kBeat / 2, hands.now + kBeat);
    hands.Run(2 * kBeat);
    if (isOver) hands.Click(SongButton::kPlay);
    Rest();
  }
  void Draw() {
    // The project is a copy, so a change counts only once it is handed back. An answer of 0 would
    // mean that it wasn't taken.
    Project song = hands.Song();
    song.tracks[0].envelopes = {{.target = P::kCutoff, .name = "Cut", .points = {{0, 0.2f}, {4, 0.9f}}}};
    EXPECT_NE(hands.Desk().UpdateMidiSequencerProject(song, 0), 0u);
  }
  void Listen() {
    const fs::path file = mOutside / "Listen.mid";
    EXPECT_TRUE(WriteFile(file, WriteMidiSong({{"A", {MakeNote(0, 1, 72)}}}, 90, 4, 4, 480)));
    Window().Graphics().OnDrop({file}, 700, 250);
    Rest();
    EXPECT_FALSE(hands.Notes().empty());
  }
  void Sing() {
    // The clip names a file that isn't written here. A clip in the song is enough to count as
    // work.
    Project song = hands.Song();
    song.audioTracks[0].items = {{.start = 0, .length = 4, .samplePath = mOutside / "Voice.wav"}};
    EXPECT_NE(hands.Desk().UpdateMidiSequencerProject(song, 0), 0u);
  }
  void Turn() {
    Window().velmora.SendParameterValueFromUI(P::kCutoff, 0.3);
    Rest();
  }
  void Save() {
    Press(Tag::kSave);
    Rest();
    Window().Graphics().AnswerDialog("Yes");
    Rest();
  }
  void WorkOnPhoto() {
    const fs::path file = mOutside / "Photo.svg";
    std::ofstream(file) << "<svg xmlns='http://www.w3.org/2000/svg' width='300' height='200'>"
                           "<rect width='300' height='200' fill='#123'/></svg>";
    Window().Graphics().OnDrop({file.string()}, 400, 500);
    Rest();
    Window().Choose("OSC 1");
    ImageSampleOverlay* card = nullptr;
    for (int i = 0; i < Window().Graphics().NControls() && !card; ++i)
      card = dynamic_cast<ImageSampleOverlay*>(Window().Graphics().GetControl(i));
    // The picture isn't there at once, so this waits for its width before the button is pressed,
    // and again below until the turned picture shows. The photo is left worked on but not
    // imported.
    ASSERT_TRUE(Window().Until([&] { return card->Shown().width > 0; }));
    const IRECT turn = card->Places().Of(PictureSpot::kRotateLeft);
    Window().Window().Click(turn.MidX(), turn.MidY());
    ASSERT_TRUE(Window().Until([&] { return card->Shown().turn != kUpright; }));
  }

  fs::path mOutside = [] {
    // The process number keeps tests that run side by side out of each other's folder.
    const fs::path folder = fs::temp_directory_path() / ("outside-" + std::to_string(getpid()));
    fs::create_directories(folder);
    return folder;
  }();
  ~KeptWork() override { fs::remove_all(mOutside); }
  HandsOnTime hands;
};

TEST_F(KeptWork, IsNamedBeforeAnotherSoundTakesIt) {
  const std::string knobs = "Unsaved changes will be lost. They were made to \"Mine\".";
  // This text begins with the one for knobs, so a check for its beginning tells work in the song
  // from a mere change of the sound. It fits "a take" but not "a knob" or "a photo".
  const std::string song = knobs + " Your work in the song would be lost, too.";
  const std::string file = "Its song would be lost, too.";
  const struct {
    const char* name;
    std::function<void()> make;
    // An entry that gives one text uses it for both. "A saved take" gives two: another sound costs
    // nothing as the file has it, but DELETE takes the file with its song.
    std::string lost, deleted = lost;  // by other sounds, and by DELETE
  } works[] = {
      {"nothing", [] {}, ""},
      {"a look at the song", [&] { Press(Tag::kSong), Rest(), Press(Tag::kSong), Rest(); }, ""},
      {"a knob", [&] { Turn(); }, knobs},
      {"a take", [&] { Play(true); }, song},
      {"a take that goes on", [&] { Play(false); }, song},
      {"a voice", [&] { Sing(); }, song},
      {"a drawn line", [&] { Draw(); }, song},
      {"a MIDI file", [&] { Listen(); }, knobs},
      {"a take beside it", [&] { Listen(), Play(true); }, song},
      {"a saved take", [&] { Play(true), Save(); }, "", file},
      {"a knob beside it", [&] { Play(true), Save(), Turn(); }, knobs, knobs + " " + file},
      {"a photo", [&] { WorkOnPhoto(); }, knobs + " The picture for OSC 1 isn't imported yet."},
  };
  // The ending of the file picks the menu entry, and the dialog that follows is answered with the
  // path.
  const auto load = [&](const char* file) {
    Press(Tag::kLoad);
    Window().Choose(fs::path(file).extension() == ".zip" ? "Import Zip (.zip)" : "Import File (.fxp)");
    Window().Window().Advance(0.05);
    Window().Graphics().AnswerDialog(mOutside / file);
  };
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"arrow down", [&] { Press(Tag::kNext); }},
      {"arrow up", [&] { Press(Tag::kPrevious); }},
      {"the menu", [&] { Press(Tag::kPreset), Window().Rest("User Presets"), Window().Choose("Third"); }},
      {"RESET", [&] { Press(Tag::kReset); }},
      {"LOAD", [&] { load("Friend's.fxp"); }},
      {"LOAD of a pack", [&] { load("Pack.zip"); }},
      {"a dropped sound", [&] { Window().Graphics().OnDrop({mOutside / "Friend's.fxp"}, 800, 400); }},
      {"a dropped pack", [&] { Window().Graphics().OnDrop({mOutside / "Pack.zip"}, 800, 400); }},
      {"Open with", [&] { Velmora_SetPendingShareURL((mOutside / "Friend's.fxp").c_str()); }},
      {"DELETE", [&] { Press(Tag::kDelete); }},
  };
  // An untouched copy is kept outside, because some works save over "Mine" and the next round
  // needs it as it was.
  const fs::path mine = fs::path(Presets().GetUserPresetsPath()) / "Mine.fxp", plain = mOutside / "Plain";
  fs::copy_file(mine, plain);
  // Puts everything back before each round. The transfers come first, since a pack that arrives
  // later could change the sounds under the test, and the file is restored before it is loaded.
  const auto begin = [&] {
    Presets().GetTransfers().Finish();  // a pack may still be on its way
    fs::copy_file(plain, mine, fs::copy_options::overwrite_existing);
    EXPECT_TRUE(Presets().LoadPreset(mine));
    Rest();
  };
  for (const auto& work : works) {
    SCOPED_TRACE(work.name);
    begin();
    work.make();
    // Closes and starts again by way of the autosave: a second instrument must know of the same
    // changes as the first, and must also know whether they are in the song.
    Window().velmora.SaveAutosavePreset();
    EXPECT_TRUE(Window().velmora.FinishAutosave());
    const auto restarted = MakePlug({});
    EXPECT_EQ(restarted->HasChanges(), Window().velmora.HasChanges());
    EXPECT_EQ(restarted->HasSongChanges(), work.lost.starts_with(song)) << "what was closed is there again";
    // Twelve works times ten ways make 120 rounds, each with fresh work, because the way before
    // may have replaced it.
    for (const auto& [way, take] : ways) {
      SCOPED_TRACE(way);
      begin();
      work.make();
      take();
      Rest();
      const std::string question = Window().Graphics().DialogText();
      const bool deletes = std::string_view(way) == "DELETE";
      const std::string& lost = deletes ? work.deleted : work.lost;
      // Where nothing would be lost the other sound comes without a question. DELETE asks even
      // then, but with no warning behind it.
      if (lost.empty()) {
        EXPECT_EQ(question, deletes ? "You are about to delete preset 'Mine'" : "");
      } else {
        // The ways begin their questions differently, so just the end is compared.
        EXPECT_TRUE(question.ends_with(" " + lost)) << question;
      }
      if (question.empty()) continue;
      // Return has to be the harmless answer: the sound stays, and so does the work in the song.
      Window().Window().Key(iplug::kVK_RETURN);  // by who doesn't read
      EXPECT_EQ(Presets().GetCurrentPresetPath(), mine);
      EXPECT_EQ(Window().velmora.HasSongChanges(), work.lost.starts_with(song));
    }
  }
}

TEST_F(KeptWork, IsAlsoAVoiceThatStillSings) {
  hands.Desk().SetMidiSeqMicArmed(true);
  hands.Click(SongButton::kRecord);
  hands.Run(2 * kBeat);
  // The recorded voice isn't counted at once, so the test waits until it is.
  ASSERT_TRUE(Window().Until([&] { return Window().velmora.HasSongChanges(); }));
  Press(Tag::kNext);
  Rest();
  EXPECT_TRUE(Window().Graphics().DialogText().ends_with("Your work in the song would be lost, too."));
  Window().Window().Key(iplug::kVK_RETURN);
  // The refusal must not stop the recording either.
  EXPECT_TRUE(hands.IsPlaying());
  EXPECT_EQ(Presets().GetCurrentPresetName(), "Mine");

  Press(Tag::kNext);
  Rest();
  Window().Graphics().AnswerDialog("Yes");
  EXPECT_EQ(Presets().GetCurrentPresetName(), "Third");
  EXPECT_FALSE(Window().velmora.HasChanges()) << "it sang for a song that is gone";
}

TEST_F(KeptWork, IsInTheFileWithAVoiceThatHasJustEnded) {
  hands.Desk().SetMidiSeqMicArmed(true);
  hands.Click(SongButton::kRecord);
  hands.Run(2 * kBeat);
  hands.Click(SongButton::kPlay);
  // No frames run between the end of the take and this press, so the file is saved while the voice
  // may still be on its way.
  Press(Tag::kSave);
  Window().Window().Key(iplug::kVK_RETURN);
  EXPECT_EQ(hands.Song().audioTracks[0].items.size(), 1u);
  // When the voice has arrived it must not count as a new change, because the saved file already
  // has its clip.
  EXPECT_TRUE(Window().Until([&] { return !hands.Desk().IsMidiSeqMicTakeWaiting(); }));
  EXPECT_FALSE(Window().velmora.HasChanges());
}

// Somebody looks through sounds, packs and MIDI files between his takes, and reads no question.
TEST_F(KeptWork, StaysWithWhoAnswersAllOfThemByReturn) {
  const auto write = [&](const char* name, int tracks) {
    // Keys 100 and 101 are far above those of the takes, which lie between 30 and 45 in 16 steps,
    // so a note in the song shows where it came from.
    const std::vector<ExportMidiTrack> same(tracks, {"A", {MakeNote(0, 1, 100), MakeNote(20, 1, 101)}});
    ASSERT_TRUE(WriteFile(mOutside / name, WriteMidiSong(same, 90, 3, 4, 480)));
  };
  write("Solo.mid", 1), write("Duo.mid", 2), write("Band.mid", 9);
  const fs::path own = Presets().GetUserPresetsPath();
  // A fixed seed, and a remainder in place of a distribution, give the same steps on each run and
  // with each standard library.
  std::mt19937 random(1);
  for (int sitting = 0; sitting < 8; ++sitting) {
    ASSERT_TRUE(Presets().LoadPreset(own / "Mine.fxp"));
    if (sitting % 2 == 0) Window().velmora.SendParameterValueFromUI(P::kCutoff, 0.3);  // no new sound
    Rest();
    std::string steps;
    int takes = 0;
    for (int step = 0; step < 16; ++step) {
      const char* files[] = {"Solo.mid", "Duo.mid", "Band.mid", "Friend's.fxp", "Pack.zip"};
      const int tags[] = {Tag::kNext, Tag::kPrevious, Tag::kReset, Tag::kDelete};
      // 0 to 4 drop a file, 5 to 8 press a button and 9 to 11 play a take, so 6 is the arrow up.
      // The first step is a take, so that there is something to lose from the start.
      const size_t what = step == 0 ? 9 : random() % 12;
      steps += " " + std::to_string(what);
      if (what < std::size(files)) {
        Window().Graphics().OnDrop({mOutside / files[what]}, 700, 250);
      } else if (what < std::size(files) + std::size(tags)) {
        Press(tags[what - std::size(files)]);
      } else {
        Play(true, 30 + takes++);
      }
      Rest();
      // One answer may lead to another question, so Return is pressed until none is left.
      for (; Window().Graphics().IsDialogOpen(); Rest()) Window().Window().Key(iplug::kVK_RETURN);
      std::set<int> keys;
      for (const Track& track : hands.Song().tracks)
        for (const Item& clip : track.items)
          for (const Note& note : clip.notes) keys.insert(note.pitch);
      // Each take has a key of its own, counted up from 30, and has to be found in some clip after
      // each step. On failure the list of steps tells how it was lost.
      for (int take = 0; take < takes; ++take)
        ASSERT_TRUE(keys.contains(30 + take)) << sitting << ":" << steps;
    }
  }
}

// The first start shows a song of the factory. The next file asks only if somebody has made something of it.
TEST_F(KeptWork, ASongOfTheFactoryMakesWayForAFile) {
  const fs::path own = fs::path(Presets().GetUserPresetsPath()) / "Mine.fxp";
  // Sounds of the factory lie one folder above those of the user.
  const fs::path factory = own.parent_path().parent_path() / "Lift Off.fxp";
  // Holds something of each kind that a file has to clear away: notes on two rows, a line, a voice
  // and a region.
  Project song;
  song.length = 64;
  for (const int row : {0, 2}) song.tracks[row].items = {MakeItem(0, 8, {MakeNote(0, 8, 40 + row)})};
  song.tracks[0].envelopes = {MakeEnvelope(P::kCutoff, {{0, 0.2f}, {4, 0.9f}})};
  const std::vector<float> voice(48000);
  ASSERT_TRUE(WriteWav(mOutside / "Voice.wav", WavFormat::Float32, 1, 48000, voice.data(), voice.size()));
  song.audioTracks[0].items = {{.start = 0, .length = 4, .samplePath = mOutside / "Voice.wav"}};
  song.regions = {{0, 32, "Countdown"}};
  ASSERT_NE(hands.Desk().UpdateMidiSequencerProject(song, 0), 0u);
  // The same file is put in both places, so the cases "nothing" and "a song of his own" differ
  // only in where the sound lies.
  ASSERT_TRUE(Presets().SavePreset("Mine"));
  fs::copy_file(own, factory);

  const fs::path file = mOutside / "solo.mid";
  ASSERT_TRUE(WriteFile(file, WriteMidiSong({{"A", {MakeNote(0, 1, 72)}}}, 90, 3, 4, 480)));
  const auto asks = [&] {
    Window().Graphics().OnDrop({file}, 700, 250);
    Rest();
    return Window().Graphics().IsDialogOpen();
  };
  const struct {
    const char* what;
    fs::path preset;
    std::function<void()> work;
    bool asks;
  } cases[] = {{"nothing", factory, [] {}, false},
               {"a knob", factory, [&] { Turn(); }, false},
               {"listening", factory, [&] { hands.Click(SongButton::kPlay), Rest(); }, false},
               {"a take", factory, [&] { Play(true); }, true},
               {"a take that goes on", factory, [&] { Play(false); }, true},
               {"a drawn line", factory, [&] { Draw(); }, true},
               {"a song of his own", own, [] {}, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ASSERT_TRUE(Presets().LoadPreset(c.preset));
    Rest();
    c.work();
    // Taken after the work, so that an undo is measured against the turned knob too. The history
    // is emptied next, which leaves the dropped file as its only step.
    const Project before = hands.Song();
    Window().velmora.ClearHistory();
    // Drops the file a second time after the undo, since the song that has come back must make way
    // again without a question.
    for (int i = 0; i < 2; ++i) {
      ASSERT_EQ(asks(), c.asks);
      if (c.asks) break;
      const Project now = hands.Song();
      EXPECT_EQ(hands.Notes().at(0).key, 72);
      // The file has a single track, so the note that the factory song had on this row must be
      // gone.
      EXPECT_EQ(hands.Notes(2).size(), 0u);
      EXPECT_TRUE(now.tracks[0].envelopes.empty() && now.regions.empty());
      EXPECT_TRUE(now.audioTracks[0].items.empty());
      EXPECT_EQ(now.meterNum, 3);
      EXPECT_TRUE(Window().velmora.UndoParamChange());
      Rest();
      EXPECT_FALSE(Window().velmora.CanUndo()) << "one step";
      EXPECT_TRUE(Equal(hands.Song(), before, true));
    }
    // Closes the question, so that the next case doesn't begin under an open dialog.
    if (c.asks) Window().Graphics().AnswerDialog("Cancel");
  }
}

// A factory sound is there for any number of songs.
TEST_F(KeptWork, OfASecondSongWithTheSameSoundIsAFileOfItsOwn) {
  const fs::path own = Presets().GetUserPresetsPath(), factory = own.parent_path() / "Organ.fxp";
  fs::copy_file(own / "Mine.fxp", factory);
  std::string files[2];
  // Both rounds start from the same factory sound. The first save makes "Organ.fxp" in the user's
  // folder, and the second finds that name in use.
  for (int song = 0; song < 2; ++song) {
    ASSERT_TRUE(Presets().LoadPreset(factory));
    Rest();
    Play(true);
    Press(Tag::kSave);
    Rest();
    EXPECT_EQ(Window().Graphics().DialogText(), "");
    // Reads the first file in both rounds, so the comparison below shows that the second save left
    // it alone.
    EXPECT_TRUE(ReadFile(own / "Organ.fxp", 1 << 20, files[song]));
  }
  EXPECT_EQ(files[0], files[1]);
  EXPECT_EQ(Presets().GetCurrentPresetPath(), own / "Organ 2.fxp");
  EXPECT_FALSE(Window().velmora.HasChanges());
}

}  // namespace
}  // namespace editor
