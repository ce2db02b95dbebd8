/*
 * Checks playing, stopping and looping, short auditions, and the commands that copy, paste, cut
 * and clear clips, all against a fake song. No frames run here: tests set the beat, the seconds
 * and the jumps by hand, then call Tick or Follow where the code has to notice. Commands and
 * transport share one model, and a paste both reads the playhead and moves it, so the order of
 * choosing, moving and pasting decides where a copy lands. Results are read mostly as text, with
 * each clip of a row written as start+length.
 */
#include "editor/song/song_transport.h"

#include <gtest/gtest.h>

#include "editor/song/fake_song.h"
#include "editor/song/song_audition.h"
#include "editor/song/song_commands.h"
#include "instrument/sequencer/song_rows.h"

namespace editor {
namespace {

using namespace velmora_seq;

// The members depend on each other in the order of their declaration: the model needs the fake,
// the transport the model, and the commands both.
struct Desk {
  explicit Desk(Project song = {})
      : fake(std::move(song)), model(fake), transport(model), commands(model, transport) {
    model.Follow();
  }
  // Leaves the clip chosen as well as copied, so a paste that follows finds its row still chosen.
  // The row needs at least one clip.
  void CopyFirstClip(int row) {
    model.selection.Choose({ClipsOf(model.Song(), row)[0].identity});
    commands.Copy();
  }

  FakeSong fake;
  SongModel model;
  SongTransport transport;
  SongCommands commands;
};

Project WithRegions() {
  Project song;
  song.regions = {{0, 4, "A"}, {8, 12, "B"}};
  return song;
}

TEST(SongTransport, StopsWhereItBegan) {
  Desk desk;
  desk.transport.MoveTo(5.3);
  desk.transport.Play();
  EXPECT_EQ(desk.fake.now.beat, 5.3);
  desk.fake.now.beat = 9;
  desk.transport.Stop();
  EXPECT_EQ(desk.fake.now.beat, 5.3);
  desk.transport.MoveTo(40);
  // A position past the end is held just inside the song of 16 beats, so that there is still
  // something to play from.
  EXPECT_FLOAT_EQ(desk.fake.now.beat, 15.999f);
}

TEST(SongTransport, ARegionWaitsForTheBoundary) {
  Desk desk(WithRegions());
  const uint32_t second = desk.model.Song().regions[1].identity;
  desk.transport.Play();
  // With the song running, this only asks for the region. The jump happens in the fake below, and
  // the Tick after it turns the waiting region into the playing one.
  desk.transport.PlayRegion(1);
  desk.transport.Tick();
  EXPECT_EQ(desk.transport.WaitingRegion(), second);
  EXPECT_EQ(desk.transport.PlayingRegion(), 0u);
  EXPECT_EQ(desk.fake.waitingEnd, 12);
  desk.fake.Jump();
  desk.transport.Tick();
  EXPECT_EQ(desk.transport.PlayingRegion(), second);

  // The second region moves from index 1 to 2. What plays is remembered by identity, so the shift
  // doesn't matter.
  desk.commands.AddRegion(0, 2);  // it comes before: the mark stays where it was
  EXPECT_EQ(desk.transport.PlayingRegion(), desk.model.Song().regions[2].identity);
  // Removing the region that plays gives the loop back to the whole song, whose end is at 16.
  desk.commands.RemoveRegion(2);
  desk.transport.Tick();
  EXPECT_EQ(desk.transport.PlayingRegion(), 0u);
  EXPECT_EQ(desk.fake.loopEnd, 16);

  desk.transport.PlayRegion(1);
  desk.transport.MoveTo(2);
  EXPECT_EQ(desk.transport.WaitingRegion(), 0u) << "the song goes elsewhere";
  desk.transport.PlayRegion(1);
  desk.commands.RemoveRegion(1);
  desk.transport.Tick();
  // A jump of -1 means that none is pending. Tick has to withdraw it, or the player would still go
  // to the removed region.
  EXPECT_EQ(desk.fake.now.jump, -1) << "nor does it jump to what is gone";
}

TEST(SongTransport, WithALoopARegionComesOnce) {
  Desk desk(WithRegions());
  {
    SongEdit edit(desk.model);
    // The loop is set in the transport as well as in the song, inside one edit.
    desk.transport.Loop(4, 8);
    edit.song.loopStart = 4;
    edit.song.loopEnd = 8;
  }
  desk.transport.Play();
  desk.transport.PlayRegion(0);
  desk.fake.Jump();
  desk.transport.Tick();
  // The song's own loop at 4 to 8 doesn't hinder the region at 0 to 4. It plays for one pass and
  // is then no longer marked as playing.
  EXPECT_NE(desk.transport.PlayingRegion(), 0u);
  desk.fake.now.once = false;  // the pass has ended
  desk.transport.Tick();
  EXPECT_EQ(desk.transport.PlayingRegion(), 0u);
}

TEST(SongAudition, EndsByItself) {
  Desk desk;
  // Block 4 takes its notes from block 2, so a note for block 2 alone sounds on two.
  desk.fake.ties.arpSource[4] = 2;
  SongAudition audition(desk.model);
  audition.Play(1 << 2, 60, 100, -1);
  EXPECT_EQ(desk.fake.sounding, 2) << "with the block that follows";
  // No time has passed yet, so this Tick must leave the notes alone. The one after 0.2 seconds
  // ends them.
  audition.Tick();
  EXPECT_EQ(desk.fake.sounding, 2);
  desk.fake.seconds += 0.2;
  audition.Tick();
  EXPECT_EQ(desk.fake.sounding, 0);
  desk.transport.Play();
  // While the song plays, an audition stays silent.
  audition.Play(1, 60, 100, -1);
  EXPECT_EQ(desk.fake.sounding, 0);
}

TEST(SongCommands, EachCopyComesBehindTheLast) {
  Project song;
  song.tracks[2].items = {MakeItem(0, 2)};
  song.tracks[3].items = {MakeItem(0, 2)};
  Desk desk(song);
  desk.model.selection.Choose(
      {desk.model.Song().tracks[2].items[0].identity, desk.model.Song().tracks[3].items[0].identity});
  desk.model.selection.Add(desk.model.Song().tracks[3].items[0].identity);  // the lower one has the focus
  desk.commands.Copy();
  // Each paste moves the playhead behind the new copy: 10, 12, 14. The third copy reaches the end
  // at 16, so the playhead rests just before it and a fourth paste finds no room.
  desk.transport.MoveTo(10);
  desk.commands.Paste();
  desk.commands.Paste();
  EXPECT_EQ(RowText(desk.fake.song, 2), "0+2 10+2 12+2");
  EXPECT_EQ(RowText(desk.fake.song, 3), "0+2 10+2 12+2");
  desk.commands.Paste();
  EXPECT_EQ(desk.fake.now.beat, 15.999);
  desk.commands.Paste();
  EXPECT_EQ(RowText(desk.fake.song, 2), "0+2 10+2 12+2 14+2") << "there is no room behind the end";

  desk.transport.MoveTo(4);
  // The upper of the copied rows goes to the chosen one and the other keeps its distance, so rows
  // 2 and 3 become 5 and 6.
  desk.model.ChooseRow(5);
  desk.commands.Paste();
  desk.commands.Paste();
  EXPECT_EQ(RowText(desk.fake.song, 5), "4+2 6+2");
  EXPECT_EQ(RowText(desk.fake.song, 6), "4+2 6+2");
}

// OSC 1 and 2 are one instrument, OSC 4 is another.
TEST(SongCommands, ACopyStaysOnItsRowsWhicheverOfThemIsChosen) {
  Project song;
  // Integer division gives rows 0 and 1 the same key, 60, and row 3 key 61. The linked rows thus
  // hold the same tune and the third row another.
  for (const int row : {0, 1, 3}) song.tracks[row].items = {MakeItem(0, 2, {MakeNote(0, 1, 60 + row / 2)})};
  for (const int row : {0, 1}) song.tracks[row].explicitLinkId = 1;
  const auto clip = [](Desk& desk, int row) { return desk.model.Song().tracks[row].items[0].identity; };
  for (const int chosen : {0, 1, 3}) {
    Desk desk(song);
    desk.commands.Choose({clip(desk, 0), clip(desk, 3)});
    desk.commands.Copy();
    desk.commands.Choose({clip(desk, chosen)});
    desk.commands.Paste();
    // Every row that had a clip gets exactly one copy, whether the chosen row is one of the linked
    // pair or the other instrument.
    for (int row = 0; row < kOscTracks; ++row)
      EXPECT_EQ(RowText(desk.fake.song, row), song.tracks[row].items.empty() ? "" : "0+2 2+2") << chosen;
  }
}

TEST(SongCommands, ACopyComesToAnotherInstrumentOnce) {
  Project song;
  for (const int row : {0, 1}) {
    song.tracks[row].items = {MakeItem(0, 2, {MakeNote(0, 1, 60)})};
    song.tracks[row].explicitLinkId = 1;
  }
  Desk desk(song);
  desk.commands.Choose({desk.model.Song().tracks[0].items[0].identity});
  desk.commands.Copy();
  const auto rows = [&] {
    std::string text;
    // One dot closes each row from 2 to 7. In "..2+2...." rows 2 and 3 are empty, row 4 has the
    // clip, and three empty rows follow.
    for (int row = 2; row < kOscTracks; ++row) text += RowText(desk.fake.song, row) + ".";
    return text;
  };
  desk.model.ChooseRow(4);
  desk.commands.Paste();
  EXPECT_EQ(rows(), "..2+2....") << "one tune for one oscillator";
  desk.fake.Undo();
  // Row 4 now feeds row 6, so the two form one instrument and both get the tune.
  desk.fake.ties.feeds[4] = 1 << 6;
  desk.model.ChooseRow(4);
  desk.commands.Paste();
  EXPECT_EQ(rows(), "..2+2..2+2..") << "and for those that belong to it";
}

// A phrase of a bar and a half in a new song. What hangs over is the end of its last note.
TEST(SongCommands, ACopyMayRingOverTheEndOfTheSong) {
  Project song;
  song.tracks[0].items = {MakeItem(2, 6.5f, {MakeNote(0, 1, 60), MakeNote(5.5f, 1, 62)})};
  Desk desk(song);
  desk.CopyFirstClip(0);
  desk.commands.Paste();
  // The copy begins eight beats after the first, at 10, and would end at 16.5. It is cut to 6
  // beats because its last note is struck at 15.5, still inside the song. Another copy would have
  // to begin at 18.
  EXPECT_EQ(RowText(desk.fake.song, 0), "2+6.5 10+6");
  desk.commands.Paste();
  EXPECT_EQ(RowText(desk.fake.song, 0), "2+6.5 10+6") << "there is no room for another one";
}

TEST(SongCommands, WhatWasCopiedAndDeletedComesBackToItsPlace) {
  Project song;
  song.tracks[2].items = {MakeItem(5, 6, {MakeNote(0, 1, 60), MakeNote(5, 1, 62)})};
  Desk desk(song);
  desk.CopyFirstClip(2);
  desk.commands.Delete();
  // With the original gone its place is free, so the copy returns to 5 instead of going behind it.
  desk.commands.Paste();
  EXPECT_EQ(RowText(desk.fake.song, 2), "5+6");
  EXPECT_EQ(desk.fake.told, "");
  // Eight bars are 32 beats. In the 16 beats from before, a copy at 13 would have had its last
  // note at 18, behind the end.
  desk.commands.SetLength("8");
  desk.commands.Paste();
  EXPECT_EQ(RowText(desk.fake.song, 2), "5+6 13+6");
}

TEST(SongCommands, ACopyThatIsUndoneLeavesItsPlaceToTheNext) {
  Project song;
  song.tracks[2].items = {MakeItem(0, 2)};
  Desk desk(song);
  desk.CopyFirstClip(2);
  desk.commands.Paste();
  desk.commands.Paste();
  desk.fake.Undo();
  // The copy at 4 was taken back, so this one goes there and not to 6.
  desk.commands.Paste();
  EXPECT_EQ(RowText(desk.fake.song, 2), "0+2 2+2 4+2");
  desk.fake.Undo();
  desk.fake.Undo();
  // The model has to take in the undone song first; only then can the commands see that their
  // copies are gone and put the playhead back.
  desk.model.Follow();
  desk.commands.FollowCopies();
  EXPECT_EQ(desk.fake.now.beat, 0) << "where it rested before";
  desk.commands.Paste();
  EXPECT_EQ(RowText(desk.fake.song, 2), "0+2 2+2");
}

// Whoever repeats a take and then switches another block on plays that, too.
TEST(SongCommands, CopiesLeaveTheKeysToAllUntilSomebodyChooses) {
  Project song;
  song.tracks[0].items = {MakeItem(0, 2)};
  Desk desk(song);
  desk.CopyFirstClip(0);
  desk.commands.Paste();
  desk.fake.on = 0b11;
  // Pasting chooses the new clip, but that must not narrow the keys to its row: both blocks that
  // are on still get them. ChooseRow and Place are choices of the user and do narrow them.
  EXPECT_EQ(desk.model.KeyTracks(), 0b11);
  desk.model.ChooseRow(1);
  desk.commands.Paste();
  EXPECT_EQ(desk.model.KeyTracks(), 1 << 1);
  desk.commands.Place(3, 8);
  EXPECT_EQ(desk.model.KeyTracks(), 1 << 3);
}

TEST(SongCommands, ACopyGoesBehindAClipThatWasMovedMeanwhile) {
  Project song;
  song.length = 64;
  song.tracks[0].items = {MakeItem(16, 8)};
  Desk desk(song);
  desk.CopyFirstClip(0);
  // The temporary edit is finished at the end of this line. Counting from the place where the clip
  // was copied would put the first paste at 24, right on top of the moved clip.
  SongEdit(desk.model).song.tracks[0].items[0].start = 24;
  for (int i = 0; i < 2; ++i) desk.commands.Paste();
  EXPECT_EQ(RowText(desk.fake.song, 0), "24+8 32+8 40+8");
}

TEST(SongCommands, WhatFindsNoRowIsNamed) {
  Project song;
  for (const int row : {2, 3, 4}) song.tracks[row].items = {MakeItem(0, 2)};
  Desk desk(song);
  for (const int row : {2, 3, 4}) desk.model.selection.Add(desk.model.Song().tracks[row].items[0].identity);
  desk.commands.Copy();
  desk.model.ChooseRow(7);
  desk.commands.Paste();
  EXPECT_EQ(RowText(desk.fake.song, 7), "2+2");
  // Row 7 is the last one for oscillators, so just the first of the three copied rows fits. The
  // message counts from 1, which makes rows 3 and 4 OSC 4 and 5.
  EXPECT_EQ(desk.fake.told, "There is no row left for what was copied from OSC 4 and 5.");
}

// A tune of three rows comes to a sound that has two, at its own tempo.
TEST(SongCommands, WhatWasCopiedInAnotherSongFitsTheSoundHere) {
  Project song;
  song.length = 48;
  song.tempo = 90;
  song.meterNum = 3;
  for (const int row : {0, 1, 2}) song.tracks[row].items = {MakeItem(6, 32, {MakeNote(0, 1, 60)})};
  Desk desk(song);
  desk.fake.on = 0b111;
  desk.fake.ties.feeds[0] = 0b110;
  desk.fake.Change([](Project&) {});
  desk.model.Follow();
  desk.CopyFirstClip(0);

  // Model and transport begin anew, but the commands don't, which is how the copy outlives the
  // change of sound.
  const auto enter = [&] {  // another sound, with a song of its own
    desk.fake.Change([](Project& its) { its = {}; });
    desk.fake.on = 0b11;
    desk.fake.plain = 0;
    desk.fake.ties = {};
    // Here row 1 feeds row 0, the reverse of the first sound, so the rows can't simply be matched
    // by their number.
    desk.fake.ties.feeds[1] = 0b1;
    desk.fake.steps.clear();
    desk.fake.now = {};
    desk.model.BeginAnew();
    desk.transport.BeginAnew();
  };
  for (const int beat : {0, 1}) {
    enter();
    desk.transport.MoveTo(beat);
    EXPECT_TRUE(desk.commands.Can(SongCommand::kPaste));
    desk.commands.Paste();
    EXPECT_EQ(desk.fake.told, "");
    const std::string place = std::to_string(beat) + "+32";
    EXPECT_EQ(RowText(desk.fake.song, 0), place);
    EXPECT_EQ(RowText(desk.fake.song, 1), place);
    EXPECT_EQ(RowText(desk.fake.song, 2), "");
    EXPECT_EQ(desk.fake.on, 0b11);
    // Bars have three beats here. 32 beats round up to 11 bars, or 33, and a clip at 1 ends
    // exactly there, so both places give the same length.
    EXPECT_EQ(desk.fake.song.length, 33);
    EXPECT_EQ(desk.fake.song.tempo, 90);
    EXPECT_EQ(desk.fake.song.meterNum, 3);
  }
  // 30 bars of three beats make 90, enough for a clip from 36 to 68.
  desk.commands.SetLength("30");
  desk.transport.MoveTo(36);
  desk.commands.Paste();
  EXPECT_EQ(RowText(desk.fake.song, 1), "1+32 36+32") << "it is at home now";
}

TEST(SongCommands, ATuneInAnEmptySongIsHeardFirstAndTheNextCopyGoesBehindIt) {
  const struct {
    const char* what;
    float songLength, start, length;
    const char *first, *second;
    // The copy keeps its place within the bar: a start at 7.5 becomes 3.5, and 5.5 becomes 1.5. A
    // tune that fills its song of 8 beats brings that length along, and what went past the end is
    // cut. The short phrases from a song of 64 leave the new one at 16. Where no copy fits behind
    // the first, the second text equals the first.
    float newLength;
  } cases[] = {{"a loop of two bars", 8, 0, 8, "0+8", "0+8", 8},
               {"a phrase", 64, 8, 4, "0+4", "0+4 4+4", 16},
               {"with a last chord that rings on", 20, 0, 16.25f, "0+16.25", "0+16.25", 20},
               {"with an upbeat", 64, 7.5f, 4.5f, "3.5+4.5", "3.5+4.5 7.5+4.5", 16},
               {"from the middle of a bar", 64, 5.5f, 4, "1.5+4", "1.5+4 5.5+4", 16},
               {"longer than its song was in the end", 8, 0, 16, "0+8", "0+8", 8},
               {"to the end of its last bar", 64, 4.5f, 19.5f, "0.5+19.5", "0.5+19.5", 20},
               {"a loop whose first beat is silent", 8, 1.5f, 6.5f, "1.5+6.5", "1.5+6.5", 8}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Project song;
    song.length = c.songLength;
    song.tracks[0].items = {MakeItem(c.start, c.length, {MakeNote(0, 1, 60), MakeNote(c.length - 1, 1, 60)})};
    Desk desk(song);
    desk.CopyFirstClip(0);
    desk.fake.Change([](Project& its) {
      // This clip has no notes, so it counts as nothing and gives way to the copy.
      its = {};
      its.tracks[0].items = {MakeItem(2, 1)};  // somebody has tapped there
    });
    desk.model.BeginAnew();
    desk.transport.BeginAnew();
    desk.commands.Paste();
    EXPECT_EQ(RowText(desk.fake.song, 0), c.first);
    EXPECT_EQ(desk.fake.song.length, c.newLength);
    // Usually the playhead goes behind a copy. Here it stays at the start, so that PLAY begins
    // with the tune.
    EXPECT_EQ(desk.fake.now.beat, 0);
    desk.commands.Paste();
    EXPECT_EQ(RowText(desk.fake.song, 0), c.second);
  }
}

// Somebody has a riff here, and wants a longer tune beside it.
TEST(SongCommands, ATuneBesideOthersKeepsItsPlaceInTheBarAndFindsRoom) {
  for (const auto& [line, place, length] : {std::tuple(0, "1+30", 32), {8, "9+30", 40}, {10, "10+30", 40}}) {
    Project song;
    song.length = 64;
    song.tracks[0].items = {MakeItem(5, 30, {MakeNote(0, 1, 60), MakeNote(29, 1, 60)})};
    Desk desk(song);
    desk.CopyFirstClip(0);
    desk.fake.Change([](Project& its) {
      its = {};
      // This riff has a note, so its row is taken and the tune goes to row 1.
      its.tracks[0].items = {MakeItem(0, 16, {MakeNote(0, 1, 50)})};
      its.loopEnd = 16;
    });
    desk.model.BeginAnew();
    desk.transport.BeginAnew();
    // Answers every question with yes at once, which keeps the notes that are there.
    desk.model.ask = [](const std::string&, const SongModel::Then& then) { then(true); };
    desk.transport.MoveTo(line);
    desk.commands.Paste();
    EXPECT_EQ(desk.fake.told, "");
    EXPECT_EQ(RowText(desk.fake.song, 1), place);
    EXPECT_EQ(desk.fake.song.length, length);
    // The loop ended at 16, in the middle of the tune, so the paste takes it away.
    EXPECT_FALSE(desk.fake.song.HasLoop());
    EXPECT_EQ(desk.fake.now.beat, line) << "PLAY begins with it";
  }
}

TEST(SongCommands, WhoeverHasOnlyLookedAtAClipIsAskedAboutTheSong) {
  // Makes a song with one clip in each row, starting with the first, and one note of the given
  // pitch in each.
  const auto with = [](const std::vector<int>& pitches) {
    Project song;
    for (size_t row = 0; row < pitches.size(); ++row)
      song.tracks[row].items = {MakeItem(0, 4, {MakeNote(0, 1, pitches[row])})};
    return song;
  };
  constexpr char kQuestion[] =
      "OSC 1, 2 and 3 still have notes. Should they play along? \"No\" empties the song.";
  enum class Did { kTapAClip, kUnlinkRows, kChooseARow };
  const struct {
    const char* what;
    Did did;
    int highestKey;
    const char* question;
    // The row where the copy of key 60 is expected. Only a row chosen on purpose takes it without
    // a question, behind the clip that is there. Otherwise it goes to the first free row, 3, or
    // nowhere (-1) when the keys end at 40.
    int row;
  } cases[] = {{"a clip was tapped", Did::kTapAClip, 127, kQuestion, 3},
               {"its row was unlinked", Did::kUnlinkRows, 127, kQuestion, 3},
               {"its row was chosen", Did::kChooseARow, 127, "", 2},
               {"a row that doesn't play these keys", Did::kChooseARow, 40, kQuestion, -1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Desk desk(with({60}));
    desk.CopyFirstClip(0);
    desk.fake.Change([&](Project& its) { its = with({30, 31, 32}); });
    std::tie(desk.fake.on, desk.fake.plain, desk.fake.keys) =
        std::tuple(0b111, 0, std::pair(0, c.highestKey));
    desk.model.BeginAnew();
    desk.model.Follow();
    if (c.did == Did::kChooseARow) {
      desk.model.ChooseRow(2);
    } else {
      desk.model.selection.Choose({desk.model.Song().tracks[2].items[0].identity});
      // Tapping a clip also arms its track, and clearing the selection below is meant to leave
      // that behind. It must not pass for a deliberate choice of the row.
      desk.model.ArmChosenTracks();
      if (c.did == Did::kUnlinkRows) desk.commands.UnlinkTracks(1);
      desk.model.selection.Clear();  // the ruler was tapped
    }
    std::string question;
    desk.model.ask = [&](const std::string& text, const SongModel::Then& then) {
      question = text;
      then(true);
    };
    desk.transport.MoveTo(8);
    desk.commands.Paste();
    EXPECT_EQ(question, c.question);
    // The first three rows keep their own clip at 0, so a copy there follows after a space. In an
    // empty row it stands alone.
    for (int row = 0; row < kOscTracks; ++row)
      EXPECT_EQ(RowText(desk.fake.song, row), std::string(row < 3 ? "0+4" : "") + (row != c.row ? ""
                                                                                   : row < 3    ? " 8+4"
                                                                                                : "8+4"));
  }
}

// Somebody has looked at the macros' lanes, or at the voice, in between.
TEST(SongCommands, CopiesGoBackToTheirRowsWhenTheChosenOneCannotTakeThem) {
  // Neither of these rows can hold a clip of notes, so the copy falls back to row 2, from which it
  // came, at the playhead.
  for (const int other : {kGlobalRow, kFirstAudioRow}) {
    Project song;
    song.tracks[2].items = {MakeItem(0, 2)};
    Desk desk(song);
    desk.CopyFirstClip(2);
    desk.model.ChooseRow(other);
    desk.transport.MoveTo(4);
    desk.commands.Paste();
    EXPECT_EQ(RowText(desk.fake.song, 2), "0+2 4+2") << other;
  }
}

TEST(SongCommands, OnlyANumberOfBarsIsALength) {
  Desk desk;
  // Zero, too many bars and a number with text behind it are all refused, and the song keeps its
  // 16 beats.
  for (const char* text : {"0", "129", "8 bars"}) desk.commands.SetLength(text);
  EXPECT_EQ(desk.fake.song.length, 16);
  desk.transport.MoveTo(14);
  // Two bars are 8 beats, so the playhead at 14 would be outside the song.
  desk.commands.SetLength("2");
  EXPECT_EQ(desk.fake.song.length, 8);
  EXPECT_EQ(desk.fake.now.beat, 0) << "a take goes on in time";
  EXPECT_EQ(desk.commands.Bars(), 2);
}

// A take of two bars ran on for a moment, and one from a file ends with its last note.
TEST(SongCommands, CopiesOfATakeStayInTime) {
  // Both lengths count as two bars: 8.25 is rounded down and 7 up. Eight clips then fill 64 beats
  // exactly, and the last, at 56, has to be shortened if it would end at 64.25.
  for (const float length : {8.25f, 7.f}) {
    Project song;
    song.length = 64;
    song.tracks[2].items = {MakeItem(0, length)};
    Desk desk(song);
    desk.CopyFirstClip(2);
    for (int i = 0; i < 7; ++i) desk.commands.Paste();
    const std::vector<Item>& clips = desk.fake.song.tracks[2].items;
    ASSERT_EQ(clips.size(), 8u);
    for (int i = 0; i < 8; ++i) EXPECT_EQ(clips[i].start, 8 * i);
    EXPECT_LE(EndOf(clips.back()), 64);
    EXPECT_EQ(desk.fake.told, "");
  }
}

TEST(SongCommands, ACopyOfAVoiceCoversNoWord) {
  // A tail of 0.3 beats over two bars may be covered, so the copy comes at 8. With 9.8 beats too
  // much would be lost, and it waits for the bar line at 12. A clip shorter than a bar is followed
  // directly, at 2.5.
  for (const auto& [length, next] : {std::pair(8.3f, 8.f), {9.8f, 12.f}, {2.5f, 2.5f}}) {
    Project song;
    song.length = 64;
    song.audioTracks[0].items = {MakeItem(0, length)};
    song.audioTracks[0].items[0].samplePath = "voice.wav";
    Desk desk(song);
    desk.CopyFirstClip(kFirstAudioRow);
    desk.commands.Paste();
    ASSERT_EQ(desk.fake.song.audioTracks[0].items.size(), 2u);
    EXPECT_EQ(desk.fake.song.audioTracks[0].items[1].start, next) << length;
  }
}

TEST(SongCommands, ACopyOfABeatGoesOnBesideAVoice) {
  Project song;
  song.length = 64;
  song.audioTracks.resize(2, song.audioTracks[0]);
  song.audioTracks[1].items = {MakeItem(0, 16), MakeItem(16, 16)};
  for (Item& clip : song.audioTracks[1].items) clip.samplePath = "any.wav";
  Desk desk(song);
  desk.CopyFirstClip(kFirstAudioRow + 1);
  desk.commands.Paste();
  // The next place, 16 to 32, is taken on this track. The clip there stays untouched and the copy
  // goes to a new track below, at the same time.
  EXPECT_EQ(RowText(desk.fake.song, kFirstAudioRow + 1), "0+16 16+16");
  EXPECT_EQ(RowText(desk.fake.song, kFirstAudioRow + 2), "16+16");

  desk.fake.Change([](Project& its) {  // the first one was pulled to a track of its own
    its.audioTracks.push_back(its.audioTracks[2]);
    // The clip is copied to its new track before the next line erases it from the old one.
    its.audioTracks[3].items = {its.audioTracks[1].items[0]};
    its.audioTracks[1].items.erase(its.audioTracks[1].items.begin());
  });
  desk.model.Follow();
  desk.model.selection.Choose({desk.model.Song().audioTracks[3].items[0].identity});
  desk.commands.Paste();
  // The copies go on at 32, behind the one at 16, but now on the track where the original lies.
  EXPECT_EQ(RowText(desk.fake.song, kFirstAudioRow + 3), "0+16 32+16");
}

// How long a clip rings on doesn't count, but what is struck there does.
TEST(SongCommands, ACopyCoversNoNoteOfTheOneBefore) {
  struct Case {
    float length, lastNote, next;
  };
  // A note struck at 4 pushes the copy on to the next bar line, 8, and so does one at 3.95, which
  // counts as on the line. At 3 or 3.75 the note merely rings over, so the copy comes at 4. A clip
  // of 3 beats is followed directly.
  for (const auto& [length, lastNote, next] : {Case{5, 4, 8}, Case{5, 3, 4}, Case{5, 3.95f, 8},
                                               Case{5, 3.75f, 4}, Case{3.95f, 3, 4}, Case{3, 2, 3}}) {
    Project song;
    song.tracks[2].items = {MakeItem(0, length, {MakeNote(0, 1, 60), MakeNote(lastNote, 1, 62)})};
    Desk desk(song);
    desk.CopyFirstClip(2);
    desk.commands.Paste();
    desk.commands.Paste();
    const std::vector<Item>& clips = desk.fake.song.tracks[2].items;
    ASSERT_EQ(clips.size(), next == 8 ? 2u : 3u) << length;  // of 16 beats
    EXPECT_EQ(clips[1].start, next) << length << " " << lastNote;
    // With copies eight beats apart a third would begin at 16, where the song ends, so the last
    // one is still the one at 8.
    EXPECT_EQ(clips.back().start, next == 8 ? 8 : 2 * next);
  }
}

// The next one would begin two bars on, but this one needs less.
TEST(SongCommands, ACopyHasRoomWhereItFits) {
  Project song;
  song.tracks[2].items = {MakeItem(1, 6, {MakeNote(0, 1, 60), MakeNote(5, 1, 60)})};
  Desk desk(song);
  desk.CopyFirstClip(2);
  desk.commands.Paste();
  // The copy starts at 9 and ends at 15, inside the 16 beats. Reserving two full bars for it would
  // reach 17 and wrongly refuse it.
  EXPECT_EQ(RowText(desk.fake.song, 2), "1+6 9+6");
  EXPECT_EQ(desk.fake.told, "");
}

// Somebody played along from a sixteenth before the beat.
TEST(SongCommands, ACopyKeepsItsPlaceBesideTheBeat) {
  Project song;
  song.length = 128;
  song.tracks[2].items = {MakeItem(20.75f, 7.25f, {MakeNote(0, 1, 60)})};
  song.tracks[3].items = {MakeItem(21, 7, {MakeNote(0, 1, 60)})};
  Desk desk(song);
  desk.model.selection.Choose(
      {desk.model.Song().tracks[2].items[0].identity, desk.model.Song().tracks[3].items[0].identity});
  desk.commands.Copy();
  desk.transport.MoveTo(64);
  desk.commands.Paste();
  // The lower clip, which is on the beat, lands on 64, and the upper one a quarter beat before it.
  // The playhead moves on by whole bars, to 72, and not by the 7.25 beats of the clips, so the
  // next copy keeps the same offset.
  EXPECT_EQ(desk.fake.now.beat, 72);
  desk.commands.Paste();
  EXPECT_EQ(RowText(desk.fake.song, 2), "20.75+7.25 63.75+7.25 71.75+7.25");
  EXPECT_EQ(RowText(desk.fake.song, 3), "21+7 64+7 72+7");
  desk.transport.MoveTo(90.75);
  desk.commands.Paste();
  // At 90.75, off the beat, the earlier clip starts exactly at the playhead, which puts the lower
  // one at 91.
  EXPECT_EQ(desk.fake.song.tracks[3].items.back().start, 91) << "the playhead was put there on purpose";

  // A start at 19.5 is half a beat before the bar line at 20 and stays half a beat before 64. One
  // at 17.5 keeps its half beat after the line, and 17, being on a beat, starts at 64 itself.
  for (const auto& [start, place] : {std::pair{19.5f, 63.5f}, {17.5f, 64.5f}, {17.f, 64.f}}) {
    Project other;
    other.length = 128;
    other.tracks[2].items = {MakeItem(start, 4)};
    Desk desk(other);
    desk.CopyFirstClip(2);
    desk.transport.MoveTo(64);
    desk.commands.Paste();
    EXPECT_EQ(desk.fake.song.tracks[2].items.back().start, place);
  }
}

// The hand comes a little late. Who has put the position somewhere means it.
TEST(SongCommands, AClipIsCutOnTheGridWhileTheSongPlays) {
  struct Case {
    bool plays;
    double beat;
    const char* rows;
  };
  // While the song plays, a cut at 20.6 goes back to 20 and one at 9.1 to 9. When it stands still,
  // 20.25 is taken as it is. The two parts together still make the 16 beats from 8 to 24.
  for (const Case& c : {Case{true, 20.6, "8+12 20+4"}, Case{true, 9.1, "8+1 9+15"},
                        Case{false, 20.25, "8+12.25 20.25+3.75"}}) {
    Project song;
    song.length = 256;
    song.tracks[2].items = {MakeItem(8, 16)};
    Desk desk(song);
    desk.model.selection.Choose({desk.model.Song().tracks[2].items[0].identity});
    desk.fake.now = {.playing = c.plays, .beat = c.beat};
    desk.commands.Split();
    EXPECT_EQ(RowText(desk.fake.song, 2), c.rows);
  }
}

TEST(SongCommands, ClearsWhatIsChosen) {
  Project song;
  for (Track& track : song.tracks) track.items = {MakeItem(0, 2)};
  song.tracks[8].items.clear();
  song.tracks[9].items.clear();
  Desk desk(song);
  desk.model.selection.Choose({desk.model.Song().tracks[2].items[0].identity});
  // The argument is a mask, so this arms row 0. Together with the chosen clip in row 2 it makes
  // 0b101: armed and selected rows are both cleared, and row 1 keeps its clip.
  desk.model.Arm(1);
  desk.commands.ClearSong(SongCommands::kChosenTracks);
  EXPECT_EQ(desk.fake.wasReset, 0b101);
  EXPECT_EQ(RowText(desk.fake.song, 0) + RowText(desk.fake.song, 2), "");
  EXPECT_EQ(RowText(desk.fake.song, 1), "0+2");
  // Clearing several rows is a single step, so one undo brings them all back.
  EXPECT_EQ(desk.fake.steps.size(), 1u);
}

}  // namespace
}  // namespace editor
