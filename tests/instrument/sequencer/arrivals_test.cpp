/*
 * Checks which rows of a song arriving tunes are laid on, which rows already there the user is
 * asked about, and what makes way when they go. Sets of rows are bit masks throughout, with bit 0
 * for row 1, and Text turns them into digits for comparison. A Stage tells which blocks are on,
 * plain, linked or chosen and which keys they play, a Project tells what lies there, and FindRows
 * weighs both for a list of tunes. Later tests cover remembering a file's own music and grouping
 * copied clips into tunes before they are pasted.
 */
#include "instrument/sequencer/arrivals.h"

#include <gtest/gtest.h>

#include <functional>

#include "instrument/sequencer/song_rows.h"

namespace velmora_seq {
namespace {

// One word for each tune, with the digits of its rows: {0b101, 0} gives "13 -".
std::string Text(const std::vector<int>& rows) {
  std::string text;
  for (const int its : rows) {
    if (!text.empty()) text += " ";
    for (int t = 0; t < kOscTracks; ++t)
      if (its >> t & 1) text += std::to_string(t + 1);
    if (its == 0) text += "-";
  }
  return text;
}

// What each row plays: a letter for a tune, a dot for silence.
Project SongOf(const std::string& tunes) {
  Project song;
  for (size_t t = 0; t < tunes.size(); ++t)
    if (tunes[t] != '.') song.tracks[t].items = {MakeItem(0, 4, {MakeNote(0, 1, tunes[t])})};
  return song;
}

// A home is the mask of the row where a tune lay before, and 0 says that none is known.
std::vector<Tune> TunesFrom(const std::vector<int>& homes) {
  std::vector<Tune> tunes;
  for (const int home : homes) tunes.push_back({home});
  return tunes;
}

struct Case {
  const char* what;
  int on, plain, linkedToFirst, chosen;
  const char* song;
  std::vector<int> homes;
  // In others, "-" means that there is nothing to ask about.
  const char *others, *beside, *alone;  // who is asked about; when these stay, and when they have gone
};

TEST(Arrivals, FindTheirRows) {
  constexpr int kAll = 0xFF;
  // An example is "two after a tune": row 1 is taken, so the tune at home there moves on, but the
  // second one keeps its home on row 2, and the first gets row 3. In "a pair is one instrument of
  // several", rows 1 and 2 go together to the first tune, so the one from row 2 has to take row 4.
  // From a chosen row 7, three tunes get 7, 8 and nothing.
  const Case cases[] = {
      {"one block plays all", 0b1, 0, 0, 0, "", {0, 0, 0}, "-", "1 1 1", "1 1 1"},
      {"so do linked ones, beside their tune",
       0b111,
       0,
       0b110,
       0,
       "AAA",
       {0, 0},
       "123",
       "123 123",
       "123 123"},
      {"and what was copied far below", 0b111, 0, 0b110, 0, "", {1 << 6}, "-", "123", "123"},
      {"but a row that was chosen", 0b111, 0, 0b110, 1 << 5, "AAA", {0}, "-", "6", "6"},
      {"a new sound", 0b1, kAll, 0, 0, "", {0}, "-", "1", "1"},
      {"one tune after the other", 0b1, kAll, 0, 0, "A", {0}, "1", "2", "1"},
      {"a band in a new sound, where it lay", 0b1, kAll, 0, 0, "", {1, 4, 16}, "-", "1 3 5", "1 3 5"},
      {"one tune after a band", 0b1111, kAll, 0, 0, "ABCD", {0}, "1234", "5", "1"},
      {"without a free row", kAll, kAll, 0, 0, "ABCDEFGH", {0}, "12345678", "-", "1"},
      {"two after a band", 0b1111, kAll, 0, 0, "ABCD", {1, 2}, "1234", "5 6", "1 2"},
      {"two after a tune", 0b1, kAll, 0, 0, "A", {1, 2}, "1", "3 2", "1 2"},
      {"one tune after instruments that somebody made", 0b111, 0, 0, 0, "ABC", {0}, "123", "4", "123"},
      {"layers that nobody linked", 0b1011, 0, 0, 0, "", {0}, "-", "124", "124"},
      {"the same with their last tune", 0b1011, 0, 0, 0, "AA.A", {0}, "124", "3", "124"},
      {"a piece for layers, as their last tune tells", 0b11, 0, 0, 0, "AA", {1, 2}, "12", "3 4", "12 12"},
      {"and for instruments that had their own", 0b11, 0, 0, 0, "AB", {1, 2}, "12", "3 4", "1 2"},
      {"the lead of the same band", 0b111, 0, 0, 0, "AB.", {4}, "12", "3", "3"},
      {"a lead whose row sleeps here", 0b11, 0, 0, 0, "", {16}, "-", "12", "12"},
      {"a pair is one instrument of several", 0b111, 0, 0b10, 0, "", {1, 2, 4}, "-", "12 4 3", "12 4 3"},
      {"a woken sine is none", 0b100111, 1 << 5, 0b110, 0, "AAA..B", {0}, "1236", "123", "123"},
      {"a plain layer is one", 0b11, 0b10, 0, 0, "", {0}, "-", "12", "12"},
      {"from the chosen row on", 0b11, 0, 0, 1 << 6, "", {1, 2, 4}, "-", "7 8 -", "7 8 -"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    Project song = SongOf(c.song);
    Stage stage{{}, c.on, c.plain, c.chosen};
    // The layers are found while the song still has its clips, and are not worked out again for
    // the last check. That is how "AA" and "AB" can end differently, with "12 12" and "1 2", once
    // both songs are empty.
    stage.layers = LayersOf(song, stage);
    stage.ties.feeds[0] = static_cast<uint8_t>(c.linkedToFirst);
    const std::vector<Tune> tunes = TunesFrom(c.homes);
    // Whoever chose a row isn't asked.
    const int others = c.chosen != 0 ? 0 : OthersThan(song, stage, tunes);
    EXPECT_EQ(Text({others}), c.others);
    EXPECT_EQ(Text(FindRows(song, stage, tunes, others != 0)), c.beside);
    // This has to come before EmptySong, as it looks at the clips to tell which blocks a piece has
    // woken.
    stage.on &= ~BlocksToSleep(song, stage);
    EmptySong(song);
    EXPECT_EQ(Text(FindRows(song, stage, tunes)), c.alone);
  }
}

// The notes all sound at once, since only their pitches matter here.
Tune TuneOf(std::initializer_list<int> pitches, int home = 0) {
  Tune tune{home};
  for (const int pitch : pitches) tune.Add({MakeNote(0, 1, pitch)});
  return tune;
}

TEST(Arrivals, EachTuneLiesOnTheRowThatPlaysMostOfIt) {
  Stage stage{{}, 0b1111, 0, 0};
  stage.keys = {{{96, 122}, {0, 51}, {52, 95}, {0, 127}, {0, 10}, {0, 10}, {0, 10}, {0, 10}}};
  const Tune melody = TuneOf({60, 64, 67}), bass = TuneOf({28, 40, 52});
  // Rows 3 and 4 play the whole melody, and the first of them gets it. The bass has 28, 40 and 52,
  // all of which lie on row 4. For the second bass row 2 is left, which plays two of the three.
  // The last melody finds no row that plays any of it.
  EXPECT_EQ(Text(FindRows({}, stage, {melody, bass, bass, melody})), "3 4 2 -");
  EXPECT_EQ(Text(FindRows(SongOf("..C"), stage, {melody}, true)), "4") << "the first free one that plays it";
  // Row 2 ends at key 51 and can't play 60, so the home doesn't count and the tune goes to all
  // four.
  EXPECT_EQ(Text(FindRows({}, stage, {TuneOf({60}, 0b10)})), "1234") << "its row was another instrument";
  EXPECT_TRUE(AreFor(stage, 0b10, bass)) << "all but one note";
  EXPECT_FALSE(AreFor(stage, 0b10, melody));
}

// A robot and a drum on the highest keys, a bass, and two that share the middle.
TEST(Arrivals, PartsOfOneKeyboardPlayEverythingUnlessItComesHome) {
  Stage stage{{}, 0b11111, 0b11100000, 0};
  stage.keys = {{{96, 122}, {0, 51}, {52, 95}, {52, 95}, {125, 125}}};
  const Project song;
  EXPECT_EQ(RowsOfInstrument(song, stage), 0b11111);
  EXPECT_EQ(Text(FindRows(song, stage, {TuneOf({60, 64}), TuneOf({40})})), "12345 12345");
  // Rows 3 and 4 have the same keys, so it is the home that decides for 4.
  EXPECT_EQ(Text(FindRows(song, stage, {TuneOf({60, 64}, 0b1000), TuneOf({40}, 0b10)})), "4 2");
  EXPECT_EQ(Text(FindRows(song, stage, {TuneOf({60, 64}, 0b1000)})), "12345") << "alone it wants to be heard";
  // Row 1 begins at key 96 and can't play 60 or 64. One home that doesn't fit is enough to send
  // both tunes to the whole instrument.
  EXPECT_EQ(Text(FindRows(song, stage, {TuneOf({60, 64}, 0b1), TuneOf({40}, 0b10)})), "12345 12345");
  EXPECT_EQ(Text(FindRows(SongOf("ABCDE"), stage, {TuneOf({60})}, true)), "6");
  EXPECT_EQ(Text({OthersThan(SongOf("ABCDE"), stage, {TuneOf({60})})}), "12345");
  // Row 4 is empty, but it is on and belongs to the instrument of rows 1 to 5, so the first free
  // row is 6.
  EXPECT_EQ(Text(FindRows(SongOf("ABC.E"), stage, {TuneOf({60})}, true)), "6") << "a layer is no instrument";
  EXPECT_EQ(Text(FindRows(SongOf("ABC.EFGH"), stage, {TuneOf({60})}, true)), "-") << "nor a free row";
  EXPECT_EQ(Text(FindRows(SongOf("ABC.E"), stage, {TuneOf({60}, 0b1000)}, true)), "4") << "it lay there";
}

TEST(Arrivals, OneIsAskedAboutWhatLiesInTheSamePlace) {
  const Stage stage{{}, 0b1, 0, 0};
  // The clip covers beats 0 to 4. A place that begins at 4 only touches it, while one that begins
  // at 3 overlaps it.
  EXPECT_EQ(OthersThan(SongOf("A"), stage, TunesFrom({0}), 4, 8), 0) << "it goes on behind that";
  EXPECT_EQ(OthersThan(SongOf("A"), stage, TunesFrom({0}), 3, 7), 1);
}

TEST(Arrivals, WhereNoRowIsFreeAFileLiesOverOthers) {
  const Stage stage{{}, 0xFF, 0xFF, 0};
  const std::vector<Tune> tunes = TunesFrom({0, 0});
  // Free rows are used up first, and only then does a tune lie over others, from row 1 on.
  EXPECT_EQ(Text(FindRowsOrLieOver(SongOf("ABC.EFG."), stage, tunes)), "4 8");
  EXPECT_EQ(Text(FindRowsOrLieOver(SongOf("ABC.EFGH"), stage, tunes)), "4 1");
  EXPECT_EQ(Text(FindRowsOrLieOver(SongOf("ABCDEFGH"), stage, tunes)), "1 2");
}

// Somebody listens to files, and then begins to work.
TEST(Arrivals, OnlyWhatAFileHasLeftMakesWay) {
  const auto tap = [](Project& song) { song.tracks[1].items = {MakeItem(0, 4, {MakeNote(0, 1, 70)})}; };
  FileMusic files;
  EXPECT_FALSE(files.IsAll(SongOf("A"))) << "it was played";
  const Project first = SongOf("AB");
  // The last argument is the mask of blocks that the file has woken, here row 2. A second file is
  // remembered after it, and the first one must still be known.
  files.Remember(first, {}, 0b10);
  files.Remember(SongOf("C"), {}, 0);
  // What only concerns listening or the view, such as solo, a loop or a bypassed flat lane, leaves
  // the music the file's own. A change to a row takes that row out of the mask. A macro line,
  // singing or a named part belongs to no row, so the mask stays whole while isAll becomes false.
  const struct {
    const char* what;
    std::function<void(Project& song)> change;
    bool isAll;
    int rows;
  } cases[] = {
      {"UNDO leads back to it", [](Project&) {}, true, 0b11},
      {"listened to in a loop",
       [](Project& song) {
         song.loopEnd = 4;
         song.tracks[0].solo = song.tracks[1].lanesShown = true;
       },
       true, 0b11},
      {"a lane was opened",
       [](Project& song) {
         song.tracks[0].envelopes = {MakeEnvelope(41, {{0, 0.5f}, {4, 0.5f}})};
         song.tracks[0].envelopes[0].bypass = true;
       },
       true, 0b11},
      {"a line was drawn",
       [](Project& song) {
         song.tracks[0].envelopes = {MakeEnvelope(41, {{0, 0}, {4, 1}})};
       },
       false, 0b10},
      {"and one for a macro",
       [](Project& song) {
         song.tracks[kGlobalTrack].envelopes = {MakeEnvelope(41, {{0, 0}, {4, 1}})};
       },
       false, 0b11},
      {"a note was moved", [](Project& song) { song.tracks[1].items[0].notes[0].start = 1; }, false, 0b1},
      {"a note is softer", [](Project& song) { song.tracks[1].items[0].notes[0].velocity = 9; }, false, 0b1},
      {"a clip was cut", [](Project& song) { song.tracks[0].items[0].length = 2; }, false, 0b10},
      {"something was played over it", tap, false, 0b1},
      {"something was sung", [](Project& song) { song.audioTracks[0].items = {MakeClip(0, 4)}; }, false,
       0b11},
      {"a part has a name",
       [](Project& song) {
         song.regions = {{0, 4, "Verse"}};
       },
       false, 0b11},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Project song = first;
    c.change(song);
    EXPECT_EQ(files.IsAll(song), c.isAll);
    EXPECT_EQ(files.RowsOf(song), c.rows);
    // The woken blocks are given back only while everything is still the file's.
    EXPECT_EQ(files.WokenBlocks(song), c.isAll ? 0b10 : 0);
  }

  Project beside = SongOf("A.D");
  PrepareForEditing(beside);
  files = {};
  // Clips named in the second argument were there before the file, so row 1 isn't counted as its
  // music. They are named by identity, so the song is prepared first.
  files.Remember(beside, {beside.tracks[0].items[0].identity}, 0);
  EXPECT_FALSE(files.IsAll(beside)) << "it has come beside a tune";
  EXPECT_EQ(files.RowsOf(beside), 0b100);
}

TEST(Arrivals, OnlyBlocksThatAPieceHasWokenGoBackToSleep) {
  Stage stage{{}, 0b1111, 0xFF, 0};
  // Row 1 stays awake though it is plain and has a tune, and row 4 stays because it has none. That
  // leaves rows 2 and 3.
  EXPECT_EQ(BlocksToSleep(SongOf("ABC"), stage), 0b110);
  stage.plain = 0b1000;
  EXPECT_EQ(BlocksToSleep(SongOf("AAAB"), stage), 0b1000);
  // Row 4 is as plain as before, but now plays what the others play.
  EXPECT_EQ(BlocksToSleep(SongOf("AAAA"), stage), 0) << "a layer";
}

TEST(Arrivals, LinkedClipsAreOneTune) {
  Project song = SongOf("AABC");
  for (const int row : {0, 1}) song.tracks[row].items[0].linkId = 7;
  song.tracks[1].items.push_back(MakeItem(4, 4, {MakeNote(0, 1, 90)}));
  PrepareForEditing(song);
  ClipSet all;
  ForEachClip(song, [&](int, const Item& clip) { all.insert(clip.identity); });
  const ClipBoard board = CopyClips(song, all);
  const std::vector<CopiedTune> tunes = TunesOf(board);
  ASSERT_EQ(tunes.size(), 3u);
  // The shared link joins rows 1 and 2, and the second clip of row 2 comes along with them.
  EXPECT_EQ(Text({tunes[0].rows, tunes[1].rows, tunes[2].rows}), "12 3 4");

  const auto paste = [&](const std::vector<int>& rows) {
    Project other;
    PasteClips(other, PutOnRows(board, tunes, rows), 0, 0, [](auto&, int, int) { return 0.f; });
    return other;
  };
  // Three tunes on the same two rows become one clip with the notes of all three, 65, 66 and 67.
  const Project together = paste({0b11, 0b11, 0b11});
  for (const int row : {0, 1}) {
    ASSERT_EQ(RowText(together, row), "0+4 4+4");
    EXPECT_EQ(NotesText(together.tracks[row].items[0]), "65:0+1 66:0+1 67:0+1");
  }
  // The linked tune goes to row 3 with both its clips, the B to row 1, and the tune with an empty
  // mask is left out.
  const Project apart = paste({0b100, 0b1, 0});
  EXPECT_EQ(RowText(apart, 2), "0+4 4+4");
  EXPECT_EQ(NotesText(apart.tracks[0].items.at(0)), "66:0+1");
  EXPECT_EQ(RowText(apart, 1) + RowText(apart, 3), "");
}

TEST(Arrivals, KnobsThatMovedOneInstrumentLeaveOthersAlone) {
  Project song = SongOf("A");
  song.tracks[0].envelopes = {MakeEnvelope(41, {{0, 0.2f}, {4, 0.8f}}),
                              MakeEnvelope(kTargetPitchBend, {{0, 0.5f}, {4, 1}})};
  PrepareForEditing(song);
  const ClipBoard board = CopyClips(song, Pick(song, {{0, 0}}));
  // On a single row both lanes come along, but on two rows only one of them does.
  for (const auto& [rows, lanes] : {std::pair(0b1, 2), std::pair(0b11, 1)})
    EXPECT_EQ(std::ssize(PutOnRows(board, TunesOf(board), {rows}).entries.at(0).lanes), lanes);
}

TEST(Arrivals, KeysThatWereRecordedOnSeveralBlocksAreOneTune) {
  // Equal rows become one tune only if every copied row plays the same. With a B among them, even
  // the two As stay apart.
  for (const auto& [song, rows] : {std::pair("AA.A", "124"), std::pair("AAB", "1 2 3")}) {
    ClipSet all;
    Project copied = SongOf(song);
    PrepareForEditing(copied);
    ForEachClip(copied, [&](int, const Item& clip) { all.insert(clip.identity); });
    std::vector<int> lay;
    ClipBoard board = CopyClips(copied, all);
    // Set by hand, as the grouping of unlinked rows is what this test is about.
    board.hasAllRows = true;
    for (const CopiedTune& tune : TunesOf(board)) lay.push_back(tune.rows);
    EXPECT_EQ(Text(lay), rows);
  }
}

}  // namespace
}  // namespace velmora_seq
