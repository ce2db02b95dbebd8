/*
 * Runs the editor's file part in an open song window: MIDI files that come in, renders that go out
 * and sounds that are put on audio tracks. MIDI files are really written to a temporary folder,
 * while FakeFiles holds back renders and sounds until a test lets them finish. A test clicks,
 * advances the window so that dialogs and menus appear, answers them and then reads the FakeSong.
 * Much of it settles when an import replaces what is there, when it joins it and when it has to
 * ask, which depends on whether the old notes came from a file, from the factory or from the user.
 */
#include "editor/song/file_part.h"

#include <gtest/gtest.h>

#include "controls/cards/hint_overlay.h"
#include "editor/song/midi_import_dialog.h"
#include "editor/song/open_song.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/song_rows.h"
#include "support/files.h"
#include "support/temporary_folder.h"

namespace editor {
namespace {

using namespace velmora_seq;

// Nothing finishes by itself here: a sound waits for Follow with isReady set, and a render waits
// for End or a cancel.
class FakeFiles : public FileServices {
 public:
  SampleLibrary Samples() const override {
    return {{{.name = "User Samples", .files = {{"/x/Kick.wav"}}}}, {}};
  }
  void FetchSound(const std::string& path, bool, Then then) override {
    fetched = [path, then = std::move(then)] { then({path, "", 2}); };
  }
  void Follow() override {
    // The slot is emptied before the callback runs, so a sound is delivered once and the callback
    // may ask for another. While isReady is false the request stays.
    if (const auto now = isReady ? std::exchange(fetched, nullptr) : nullptr) now();
  }
  // A render runs exactly as long as its callback is held.
  bool IsRenderRunning() const override { return static_cast<bool>(done); }
  float RenderProgress() const override { return 0.25f; }
  bool StartOfflineRender(double start, double end, const std::string& path, Done then, RenderKind) override {
    from = start;
    to = end;
    file = path;
    done = std::move(then);
    return true;
  }
  // A cancelled render reports the same empty result as one that broke off, so the part itself has
  // to know who ended it.
  void CancelOfflineRender() override { End({}); }
  std::string RenderFolder() const override { return "/tmp"; }
  // The callback is taken out first, so IsRenderRunning is already false inside it. Without a
  // running render the call would throw.
  void End(const Rendered& rendered) { std::exchange(done, nullptr)(rendered); }

  double from = 0, to = 0;
  std::string file;
  Done done;
  std::function<void()> fetched;
  bool isReady = true;
};

class Song : public OpenSong {
 public:
  Song() {
    song->AddPart(part);
    Window().Advance(0.05);
  }
  // Declared before part, which is built with a reference to it.
  FakeFiles files;
  FilePart part{song->Tools(), files, *song};
};

TEST(FilePart, MidiComesInWithTempoAndMeterAsOneEdit) {
  TemporaryFolder folder;
  const std::string path = (folder / "two.mid").string();
  ASSERT_TRUE(WriteFile(
      path, WriteMidiSong({{"A", {MakeNote(0, 1, 60)}}, {"B", {MakeNote(2, 1, 64)}}}, 90, 3, 4, 480)));
  Song song;
  song.part.ImportMidiFile(path);
  song.Window().Advance(0.1);
  // The number on the button is that of the tracks that would come in.
  ASSERT_TRUE(song.Graphics()->AnswerDialog("Import (2)"));
  song.Window().Advance(0.1);
  EXPECT_EQ(NotesText(song.fake.song.tracks[0].items.at(0)), "60:0+1");
  EXPECT_EQ(NotesText(song.fake.song.tracks[1].items.at(0)), "64:2+1");
  // MIDI stores whole microseconds per quarter note, about 666,667 for 90 bpm, so the tempo
  // doesn't come back exactly.
  EXPECT_NEAR(song.fake.song.tempo, 90, 0.01);
  EXPECT_EQ(song.fake.song.meterNum, 3);

  // A dropped file is taken or refused by its ending alone: the missing .mid is accepted, opens
  // the card and only then reports a problem.
  song.cards.Close(controls::CardId::kSong);
  EXPECT_FALSE(song.cards.TakeFile("/nowhere.txt"));
  EXPECT_TRUE(song.cards.TakeFile("/nowhere.mid"));
  EXPECT_NE(song.fake.told, "");
  EXPECT_TRUE(song.cards.IsOpen(controls::CardId::kSong));
}

// As a sound of several layers exports it.
TEST(FilePart, ATuneThatAFileHasSeveralTimesComesOnce) {
  TemporaryFolder folder;
  const std::string path = (folder / "layers.mid").string();
  const std::vector<Note> tune = {MakeNote(0, 1, 60), MakeNote(1, 1, 64)}, bass = {MakeNote(0, 2, 36)};
  Song song;
  // A failed ASSERT leaves only this lambda, not the test.
  const auto import = [&](const std::vector<ExportMidiTrack>& tracks) {
    ASSERT_TRUE(WriteFile(path, WriteMidiSong(tracks, 120, 4, 4, 480)));
    song.part.ImportMidiFile(path);
    song.Window().Advance(0.1);
  };
  import({{"OSC 1", tune}, {"OSC 2", tune}, { "OSC 3", tune }});
  EXPECT_FALSE(song.Graphics()->IsDialogOpen());
  EXPECT_EQ(song.fake.on, 1);
  EXPECT_EQ(NotesText(song.fake.song.tracks[0].items.at(0)), "60:0+1 64:1+1");

  import({{"OSC 1", tune}, {"OSC 2", tune}, { "OSC 3", bass }});
  ASSERT_TRUE(song.Graphics()->AnswerDialog("Import (2)"));
  song.Window().Advance(0.1);
  EXPECT_EQ(song.fake.on, 0b11);
  EXPECT_EQ(NotesText(song.fake.song.tracks[1].items.at(0)), "36:0+2");
}

TEST(FilePart, OfTwentyTracksTheNextEightComeInAndEscapeChangesNothing) {
  TemporaryFolder folder;
  const std::string path = (folder / "twenty.mid").string();
  std::vector<ExportMidiTrack> tracks;
  // Keys 40 to 59 tell the tracks apart: the ninth to the sixteenth have 48 to 55.
  for (int t = 0; t < 20; ++t) tracks.push_back({"T", {MakeNote(0, 1, 40 + t)}});
  ASSERT_TRUE(WriteFile(path, WriteMidiSong(tracks, 90, 3, 4, 480)));
  Song song;
  // The user's own notes in the last row show what happens when eight tracks meet seven empty
  // rows.
  song.fake.Change([](Project& its) { its.tracks[7].items = {MakeItem(4, 2, {MakeNote(0, 1, 99)})}; });
  const Project before = song.fake.song;
  const auto ask = [&] {
    song.part.ImportMidiFile(path);
    song.Window().Advance(0.1);
    ASSERT_TRUE(song.Graphics()->IsDialogOpen());
    // "9-16" stands in the upper right corner, left of "NONE".
    const IRECT window = song.Graphics()->GetBounds();
    // The offsets count from the middle of the window and follow the dialog's layout; if that
    // changes, they have to move with it.
    song.Window().Click(window.MidX() + 195, window.MidY() - 227);
    song.Window().Advance(0.1);
  };
  ask();
  song.Window().Key(kVK_ESCAPE);
  song.Window().Advance(0.1);
  EXPECT_FALSE(song.Graphics()->IsDialogOpen());
  EXPECT_TRUE(Equal(song.fake.song, before, true));
  EXPECT_EQ(song.fake.song.tempo, before.tempo);
  // Not even an empty step may be left behind, or Undo would seem to do nothing.
  EXPECT_TRUE(song.fake.steps.empty());

  ask();
  song.Window().Key(kVK_RETURN);
  song.Window().Advance(0.1);
  EXPECT_FALSE(song.Graphics()->IsDialogOpen());
  for (int b = 0; b < kOscTracks; ++b)
    EXPECT_EQ(NotesText(song.fake.song.tracks[b].items.at(0)), std::to_string(48 + b) + ":0+1");
  // The new item ends at beat 4, just where the old one begins, so both fit into the row.
  ASSERT_EQ(RowText(song.fake.song, 7), "0+4 4+2") << "no row is free";
  // Eight tracks, tempo and meter make one step, so a single Undo takes them all back.
  ASSERT_EQ(song.fake.steps.size(), 1u);
  song.fake.Undo();
  EXPECT_EQ(NotesText(song.fake.song.tracks[7].items.at(0)), "99:0+1");
  EXPECT_TRUE(song.fake.song.tracks[0].items.empty());
}

// In a new sound, where each track of a file has a sine of its own.
class AfterABand : public Song {
 public:
  AfterABand() {
    Write("band", 4, 30);
    Write("pair", 2, 10);
    Write("solo", 1, 10);
    Open("band", "Import (4)");
    fake.Change([](Project& its) {
      std::tie(its.loopStart, its.loopEnd) = std::tuple(8.f, 16.f);
      its.audioTracks.push_back({.name = "AUDIO 1", .items = {MakeClip(0, 4)}});
    });
    // Taken after the setup, and the steps are emptied, so that a test compares and counts only
    // what it does itself.
    before = fake.song;
    fake.steps.clear();
    SongModel& model = song->Tools().model;
    // The old function is copied into the new one before it is replaced. The question is noted and
    // the dialog still opens; calling model.ask in here would call itself without end.
    model.ask = [this, ask = model.ask](const std::string& question, SongModel::Then then) {
      asked = question;
      ask(question, std::move(then));
    };
  }
  void Write(const std::string& name, int tracks, float end) {
    std::vector<ExportMidiTrack> its;
    // Each track gets a key of its own, since equal tracks would be merged into one. "band" has 40
    // to 43, "pair" 40 and 41, "solo" 43.
    for (int t = 0; t < tracks; ++t)
      its.push_back({"T", {MakeNote(0, end, 10 * static_cast<int>(name.size()) + name[0] % 7 + t)}});
    EXPECT_TRUE(WriteFile((folder / (name + ".mid")).string(), WriteMidiSong(its, 90, 4, 4, 480)));
  }
  // Without a button a dialog that opens is left for the test to look at.
  void Open(const std::string& name, const std::string& button = "") {
    part.ImportMidiFile((folder / (name + ".mid")).string());
    Window().Advance(0.1);
    if (!button.empty()) Answer(button);
  }
  // Answers one dialog. An import may need two: which tracks, then whether the old notes stay.
  void Answer(const std::string& button) {
    ASSERT_TRUE(Graphics()->IsDialogOpen());
    ASSERT_TRUE(Graphics()->AnswerDialog(button));
    Window().Advance(0.1);
  }
  // Shows which oscillator rows hold anything, so four filled rows read "xxxx....". Audio tracks
  // don't appear.
  std::string Rows() const {
    std::string text;
    for (int t = 0; t < kOscTracks; ++t) text += fake.song.tracks[t].items.empty() ? '.' : 'x';
    return text;
  }
  TemporaryFolder folder;
  Project before;
  std::string asked;
};

// They have a voice beside them.
TEST(FilePart, TheNextPieceAsksWhetherTheOldOneMayPlayAlong) {
  AfterABand song;
  EXPECT_EQ(song.fake.on, 0b1111);
  song.Open("pair", "Import (2)");
  // Cancelling the second question drops the import too, though the first dialog was confirmed.
  song.Answer("Cancel");
  EXPECT_TRUE(Equal(song.fake.song, song.before, true));

  song.Open("pair", "Import (2)");
  EXPECT_EQ(song.asked,
            "OSC 1, 2, 3 and 4 still have notes. Should they play along? \"No\" empties the song.");
  song.Answer("Yes");
  // The pair goes into the free rows 4 and 5, counted from 0, and the band keeps its length of 30.
  EXPECT_EQ(song.Rows(), "xxxxxx..");
  EXPECT_EQ(song.fake.song.tracks[0].items[0].length, 30);
  EXPECT_EQ(song.fake.song.tracks[4].items[0].length, 10);
  EXPECT_EQ(song.fake.song.audioTracks.size(), 2u);
  song.fake.Undo();
  // Undo restores only the song, so the blocks that the import switched on are reset by hand.
  song.fake.on = 0b1111;

  song.Open("pair", "Import (2)");
  song.Answer("No");
  EXPECT_EQ(song.Rows(), "xx......");
  EXPECT_EQ(song.fake.on, 0b11);
  EXPECT_EQ(song.fake.song.audioTracks.size(), 1u);
  EXPECT_EQ(song.fake.song.length, 16) << "as a new song has it";
  EXPECT_FALSE(song.fake.song.HasLoop());
  // Emptying the song and importing count as one edit; the step of the "Yes" before was removed by
  // Undo.
  EXPECT_EQ(song.fake.steps.size(), 1u);
}

// Somebody looks through files, by Return alone.
TEST(FilePart, AFileMakesWayForTheNextOneAndATuneDoesnt) {
  AfterABand song;
  // Returns whether a question about the old notes came up, and answers it with "Yes". The dialog
  // has to be looked at before the answer closes it.
  const auto asks = [&](const std::string& name, const std::string& button = "") {
    song.Open(name, button);
    const bool asks = song.Graphics()->IsDialogOpen();
    if (asks) song.Answer("Yes");
    return asks;
  };
  song.fake.Change([](Project& its) { its = {}; });
  // The second round shows that the larger file replaces the smaller one just as quietly, and that
  // the blocks follow in both directions.
  for (int i = 0; i < 2; ++i) {
    EXPECT_FALSE(asks("band", "Import (4)"));
    EXPECT_EQ(song.Rows(), "xxxx....");
    EXPECT_EQ(song.fake.on, 0b1111);
    EXPECT_FALSE(asks("pair", "Import (2)"));
    EXPECT_EQ(song.Rows(), "xx......");
    EXPECT_EQ(song.fake.on, 0b11);
  }
  // This takes back the last "pair", so "band" is there again and must still be known as a file's
  // notes.
  song.fake.Undo();
  song.fake.on = 0b1111;
  EXPECT_FALSE(asks("solo")) << "after an undo, too";
  EXPECT_EQ(song.Rows(), "x.......");

  song.fake.Change([](Project& its) { its.tracks[0].items = {MakeItem(0, 4, {MakeNote(0, 1, 99)})}; });
  // The user's tune in row 0 makes each import ask. The first band fills rows 1 to 4; the second
  // finds three free rows for four tracks and has to share one; the third shares with all four.
  for (const char* rows : {"xxxxx...", "xxxxxxxx", "xxxxxxxx"}) {
    EXPECT_TRUE(asks("band", "Import (4)"));
    EXPECT_EQ(song.Rows(), rows);
  }
  EXPECT_EQ(RowText(song.fake.song, 0), "0+4 0+30 0+30") << "no row was free";
  EXPECT_EQ(NotesText(song.fake.song.tracks[0].items[0]), "99:0+1");
}

TEST(FilePart, OnAChosenRowOnlyAFileMakesWay) {
  AfterABand song;
  song.fake.Change([](Project& its) { its.tracks[0].items = {MakeItem(0, 4, {MakeNote(0, 1, 99)})}; });
  // Row 0 keeps the user's item and gets the new one beside it. In row 1 the band's item of 30
  // beats is replaced, and a repeated import replaces the one before it, as in row 6.
  for (const auto& [row, clips] :
       {std::pair(0, "0+4 0+10"), {1, "0+10"}, {1, "0+10"}, {6, "0+10"}, {6, "0+10"}}) {
    song.song->Tools().model.ChooseRow(row);
    song.Open("solo");
    EXPECT_FALSE(song.Graphics()->IsDialogOpen());
    EXPECT_EQ(RowText(song.fake.song, row), clips);
  }
  EXPECT_EQ(song.Rows(), "xxxx..x.");

  // The same for rows that are chosen in the dialog.
  song.fake.Change([](Project& its) { its.tracks[5].items = {MakeItem(0, 4, {MakeNote(0, 1, 99)})}; });
  // Row 4 holds only what the file brought and is replaced each time. In row 5 the user's item
  // stands, so nothing gives way there and the second import adds another copy.
  for (const char* clips : {"0+4 0+10", "0+4 0+10 0+10"}) {
    song.Open("pair");
    const IRECT window = song.Graphics()->GetBounds();
    song.Window().Click(window.MidX() + 267, window.MidY() - 227);  // "NONE"
    // The dialog counts rows from 1, so these are rows 4 and 5 of the song.
    for (const float x : {-290, -139})
      song.Window().Click(window.MidX() + x, window.MidY() - 171);  // 5 and 6
    song.Answer("Import (2)");
    EXPECT_FALSE(song.Graphics()->IsDialogOpen());
    EXPECT_EQ(RowText(song.fake.song, 4), "0+10");
    EXPECT_EQ(RowText(song.fake.song, 5), clips);
  }
}

TEST(FilePart, OnAChosenRowTheFactorysNotesMakeWayToo) {
  AfterABand song;
  song.fake.Change([](Project& its) {
    its = {};
    for (const int row : {0, 1, 2}) its.tracks[row].items = {MakeItem(0, 4, {MakeNote(0, 1, 60 + row)})};
  });
  song.fake.factory = song.fake.song;
  // After the first import the song no longer equals the factory's as a whole, yet rows 2 and 0
  // still give way: what counts is the chosen row's own notes. Rows that aren't chosen stay
  // untouched.
  for (const auto& [row, rows] :
       {std::pair(1, "0+4 0+10 0+4"), {2, "0+4 0+10 0+10"}, {0, "0+10 0+10 0+10"}}) {
    song.song->Tools().model.ChooseRow(row);
    song.Open("solo");
    EXPECT_FALSE(song.Graphics()->IsDialogOpen());
    const Project& now = song.fake.song;
    EXPECT_EQ(RowText(now, 0) + " " + RowText(now, 1) + " " + RowText(now, 2), rows);
  }
}

TEST(FilePart, LinesAndPartsThatWereDrawnStay) {
  AfterABand song;
  song.fake.Change([](Project& its) {
    its = {};
    its.tracks[0].envelopes = {MakeEnvelope(kTargetPitchBend, {{0, 0}, {4, 1}})};
    its.regions = {{0, 4, "Verse"}};
  });
  // The first import finds no notes and asks nothing. The second finds the first one's notes
  // beside the drawn line and part, so it has to ask, and "Yes" keeps both.
  for (const char* button : {"", "Yes"}) {
    song.Open("solo", button);
    EXPECT_FALSE(song.Graphics()->IsDialogOpen());
    EXPECT_EQ(song.fake.song.tracks[0].envelopes.size(), 1u);
    EXPECT_EQ(song.fake.song.regions.size(), 1u);
  }
}

TEST(FilePart, WhoeverStaysKeepsTempoAndMeter) {
  AfterABand song;
  // Rounded, because a tempo read from MIDI is only close to 90.
  const auto time = [&] { return std::pair(std::lround(song.fake.song.tempo), song.fake.song.meterNum); };
  const std::pair own(66L, 3), files(90L, 4);
  song.fake.Change([](Project& its) {
    SetTempo(its, 66);
    SetMeter(its, 3, 4);
  });
  song.Open("pair", "Import (2)");
  song.Answer("Yes");
  EXPECT_EQ(time(), own);
  song.song->Tools().model.ChooseRow(2);
  song.Open("solo");
  EXPECT_EQ(time(), own) << "in a row that was chosen";
  song.Open("band", "Import (4)");
  song.Answer("Yes");
  EXPECT_EQ(time(), own) << "beside a sound";
  song.Open("band", "Import (4)");
  // Only with the old song gone do the file's tempo and meter apply.
  song.Answer("No");
  EXPECT_EQ(time(), files);
}

TEST(FilePart, ARenderOfTheOldPieceIsAskedAboutToo) {
  AfterABand song;
  song.Open("band", "Import (4)");
  song.Answer("Yes");
  EXPECT_EQ(song.fake.song.audioTracks.size(), 2u);
  // The notes all come from files, but the audio track remains and the question is still due. "No"
  // removes that track, after which the same import passes without asking.
  song.Open("band", "Import (4)");
  song.Answer("No");
  EXPECT_EQ(song.fake.song.audioTracks.size(), 1u);
  EXPECT_EQ(song.Rows(), "xxxx....");
  song.Open("band", "Import (4)");
  EXPECT_FALSE(song.Graphics()->IsDialogOpen());
}

TEST(FilePart, WhoeverHasChosenAllRowsThatAreOnHasChosenNone) {
  AfterABand song;
  // Arming each row that is on singles none out. Were it taken for a choice, the tune would go
  // there without a question.
  song.song->Tools().model.Arm(song.fake.on);
  song.Open("solo");
  EXPECT_TRUE(song.Graphics()->IsDialogOpen());
}

TEST(FilePart, ASingleTuneComesBesideABandOrInItsPlace) {
  AfterABand song;
  song.Open("solo");
  EXPECT_EQ(song.asked,
            "OSC 1, 2, 3 and 4 still have notes. Should they play along? \"No\" empties the song.");
  song.Answer("Yes");
  // With four rows taken the tune goes to the fifth, and its block is switched on.
  EXPECT_EQ(song.Rows(), "xxxxx...");
  EXPECT_EQ(song.fake.on, 0b11111);
  song.Open("solo");
  song.Answer("No");
  EXPECT_EQ(song.Rows(), "x.......");
  EXPECT_EQ(song.fake.on, 1);
  song.Open("solo");
  EXPECT_FALSE(song.Graphics()->IsDialogOpen()) << "there is nothing else any more";

  song.Open("band", "Import (4)");
  song.song->Tools().model.ChooseRow(2);
  song.Open("solo");
  EXPECT_FALSE(song.Graphics()->IsDialogOpen()) << "somebody has chosen its row";
  EXPECT_EQ(song.Rows(), "xxxx....");
  EXPECT_EQ(song.fake.song.tracks[2].items[0].length, 10);

  // Recording uses up the choice: afterwards the row no longer counts as picked for an import.
  song.song->Tools().model.ChooseRow(2);
  song.song->Tools().model.SetRecording(true);
  song.song->Tools().model.SetRecording(false);
  song.Open("solo");
  EXPECT_TRUE(song.Graphics()->IsDialogOpen()) << "its row was chosen for a take";
}

// Others could, but they sleep.
TEST(FilePart, AFileThatNoOscillatorWouldPlayStaysOut) {
  AfterABand song;
  song.fake.Change([](Project& its) { its = {}; });
  // Only block 0 is on, and it plays keys 100 to 127, while the note of "solo" is 43. The other
  // blocks could play it but are off.
  song.fake.on = 1;
  song.fake.split = 0;
  song.fake.splitKeys = {100, 127};
  song.Open("solo");
  EXPECT_EQ(song.Rows(), "........");
  EXPECT_EQ(song.fake.told, "No oscillator plays these keys. Look at SPLIT and at the notes under MIDI.");
}

TEST(FilePart, OneInstrumentPlaysAllTracks) {
  AfterABand song;
  song.fake.Change([](Project& its) { its = {}; });
  song.fake.on = 0b111;
  song.fake.plain = 0xF0;
  // Block 0 feeds blocks 1 and 2, which ties the three into one instrument. Both tracks therefore
  // go into each of the three rows, two notes apiece, and no further block is switched on.
  song.fake.ties.feeds[0] = 0b110;
  song.Open("pair", "Import (2)");
  EXPECT_EQ(song.Rows(), "xxx.....");
  for (int row = 0; row < 3; ++row) EXPECT_EQ(song.fake.song.tracks[row].items.at(0).notes.size(), 2u) << row;
  EXPECT_EQ(song.fake.on, 0b111);
}

TEST(FilePart, MidiThatDoesntFitIsRefusedWithTheReason) {
  TemporaryFolder folder;
  const std::string path = (folder / "one.mid").string();
  ASSERT_TRUE(WriteFile(path, WriteMidiSong({{"A", {MakeNote(0, 1, 60)}}}, 90, 3, 4, 480)));
  Project full;
  // Exactly as many notes as a song may hold, so the single note of the file is one too many.
  full.tracks[3].items = {MakeItem(4, 2, std::vector<Note>(kMaxNotes, MakeNote(0, 1, 99)))};
  Song song;
  song.fake.Change([&](Project& its) { its = full; });
  song.part.ImportMidiFile(path);
  song.Window().Advance(0.1);
  EXPECT_EQ(song.fake.told, "The song holds more than 131072 notes.");
  EXPECT_TRUE(song.fake.song.tracks[0].items.empty());
  // The file's 90 bpm and 3/4 must not slip in when its notes are refused.
  EXPECT_EQ(song.fake.song.tempo, full.tempo);
  EXPECT_EQ(song.fake.song.meterNum, full.meterNum);
  EXPECT_TRUE(song.fake.steps.empty());
}

TEST(FilePart, OfALongMidiFileTheEndIsLeftOutAndTold) {
  TemporaryFolder folder;
  const std::string path = (folder / "long.mid").string();
  std::string bytes = WriteMidiSong({{"A", {MakeNote(0, 1, 60), MakeNote(600, 1, 64)}}}, 90, 4, 4, 480);
  // Turns the tempo event into a sequencer-specific one. Both carry three bytes here, so the file
  // keeps its length and stays readable.
  bytes.replace(bytes.find("\xFF\x51\x03"), 2, "\xFF\x7F");  // it names no tempo
  ASSERT_TRUE(WriteFile(path, bytes));
  Song song;
  song.fake.Change([](Project& its) { SetTempo(its, 77); });
  song.part.ImportMidiFile(path);
  EXPECT_EQ(song.fake.told, "The file is longer than a song can be: its end was left out.");
  EXPECT_EQ(NotesText(song.fake.song.tracks[0].items.at(0)), "60:0+1");
  // Without a tempo in the file the song keeps its own.
  EXPECT_EQ(song.fake.song.tempo, 77);
}

TEST(FilePart, ARenderBecomesATrackThatIsAsLoud) {
  Song song;
  // The loop sets the range of the render: beats 4 to 12 become a clip at 4 that is 8 long.
  song.fake.Change([](Project& its) { std::tie(its.loopStart, its.loopEnd) = std::tuple(4.f, 12.f); });
  song.Window().Advance(0.1);
  song.Click(SongButton::kRender);
  song.Choose("Render to Track");
  EXPECT_EQ(song.files.from, 4);
  EXPECT_EQ(song.files.to, 12);
  song.Window().Advance(0.1);
  EXPECT_EQ(song.part.LabelOf(SongButton::kRender), "RENDER 25%");
  // The tempo drops while the render runs. Eight beats now last 1/0.75 times as long, so the clip
  // has to play at rate 0.75 to fill them.
  song.fake.SetMidiSeqTempo(0.75 * song.fake.song.tempo);
  song.files.End({true, "", 0.5});
  EXPECT_EQ(RowText(song.fake.song, kFirstAudioRow + 1), "4+8");
  EXPECT_FLOAT_EQ(song.fake.song.audioTracks[1].items.at(0).rate, 0.75f) << "it stays on the beat";
  EXPECT_EQ(song.fake.song.audioTracks[1].gain, 0.5f);
  EXPECT_EQ(song.fake.steps.size(), 1u);
  const SongModel& model = song.song->Tools().model;
  EXPECT_EQ(model.selection.Focused(), model.Song().audioTracks[1].items.at(0).identity) << "it is chosen";
}

TEST(FilePart, ARenderThatEndsEarlySaysSoUnlessTheUserEndedIt) {
  // Both ways deliver the same empty result. Pressing the button again is the user's cancel and
  // stays silent; an end from outside has to be told.
  for (const bool isCancelled : {true, false}) {
    Song song;
    song.Window().Advance(0.1);
    song.Click(SongButton::kRender);
    song.Choose("Render to File");
    ASSERT_TRUE(song.Graphics()->AnswerDialog("/tmp/Early.wav"));
    song.Window().Advance(1);
    if (isCancelled) {
      song.Click(SongButton::kRender);
    } else {
      song.files.End({});
    }
    EXPECT_EQ(song.fake.told.empty(), isCancelled);
  }
}

TEST(FilePart, ARenderSaysThatItHoldsOnlyTheLoop) {
  constexpr ParamMap params(0);
  const controls::HintBook book{{}, params};
  // In bars of four beats, beat 4 begins bar 2. The end is exclusive: 12 closes bar 3 and 8 closes
  // bar 2. Equal start and end mean no loop.
  for (const auto& [start, end, part] : {std::tuple{0.f, 0.f, ""},
                                         {4.f, 12.f, " It holds only the loop: bars 2 to 3."},
                                         {4.f, 8.f, " It holds only the loop: bar 2."}}) {
    Song song;
    // The graphics own the control once it is attached, so the pointer is good only as long as
    // this song's window.
    auto* hints = new controls::HintOverlay(song, {.book = book});
    song.Graphics()->AttachControl(hints);
    song.fake.Change([&](Project& its) { std::tie(its.loopStart, its.loopEnd) = std::pair(start, end); });
    song.Window().Advance(0.1);
    song.Click(SongButton::kRender);
    song.Choose("Render to File");
    ASSERT_TRUE(song.Graphics()->AnswerDialog("/tmp/Part.wav"));
    song.Window().Advance(0.1);
    song.files.End({.isComplete = true, .raised = 1.5});
    EXPECT_EQ(hints->ShownText(),
              std::string("\"Part.wav\" is in /tmp.") + part + " It is 1.5 dB louder than the song.");
  }
}

TEST(FilePart, ASoundFindsItsTrackThoughAnotherOneIsGone) {
  Song song;
  for (int i = 0; i < 2; ++i) song.part.AddAudioTrack();
  const int row = kFirstAudioRow + 2;
  // Holds the sound back so that the tracks can change while it is being fetched.
  song.files.isReady = false;
  song.song->Tools().model.view.scrollY = 1000;
  song.Window().Advance(0.1);
  song.Click(IRECT::Around(song.X(5.2), song.Y(row), 2, 2));
  song.Choose("User Samples");
  song.Window().Advance(0.5);
  song.Choose("Kick");
  // The chosen track moves up by one. A row number remembered from the click would now point past
  // the last track.
  song.part.RemoveAudioTrack(row - 1);
  song.files.isReady = true;
  song.Window().Advance(0.1);
  EXPECT_EQ(RowText(song.fake.song, row - 1), "5+4");
}

TEST(FilePart, AClickOnAnAudioRowOffersSounds) {
  Song song;
  song.Click(song.song->Tools().places.addAudioTrack);
  song.Window().Advance(1);
  ASSERT_EQ(song.fake.song.audioTracks.size(), 2u);
  const int row = kFirstAudioRow + 1;
  song.song->Tools().model.view.scrollY = 1000;
  song.Window().Advance(0.1);
  // The click falls at beat 5.2, and the clip starts on the whole beat, 5.
  song.Click(IRECT::Around(song.X(5.2), song.Y(row), 2, 2));
  song.Choose("User Samples");
  song.Window().Advance(0.5);
  song.Choose("Kick");
  EXPECT_EQ(RowText(song.fake.song, row), "5+4");
  song.Window().Advance(1);
  // The place is looked up after the window has advanced, since it depends on the layout.
  const RowPlace place = *song.song->Tools().places.Find(row);
  // On an audio row the arm button removes the track.
  song.Click(song.song->Tools().places.Button(place, HeaderButton::kArm));
  EXPECT_EQ(song.fake.song.audioTracks.size(), 1u);
}

}  // namespace
}  // namespace editor
