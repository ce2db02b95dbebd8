#include "instrument/sequencer/arrivals.h"

#include <gtest/gtest.h>

#include "instrument/sequencer/song_rows.h"

namespace velmora_seq {
namespace {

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

struct Case {
  const char* what;
  int on, plain, linkedToFirst, chosen;
  const char* song;
  std::vector<int> homes;
  const char *rows, *others, *besides;  // the last one: when the others stay
};

TEST(Arrivals, FindTheirRows) {
  constexpr int kAll = 0xFF;
  const Case cases[] = {
      {"one block plays all", 0b1, 0, 0, 0, "", {0, 0, 0}, "1 1 1", "", "1 1 1"},
      {"so do linked ones", 0b111, 0, 0b110, 0, "AAA", {0, 0}, "123 123", "", "123 123"},
      {"and what was copied far below", 0b111, 0, 0b110, 0, "", {1 << 6}, "123", "", "123"},
      {"but a row that was chosen", 0b111, 0, 0b110, 1 << 5, "AAA", {0}, "6", "", "6"},
      {"a new sound", 0b1, kAll, 0, 0, "", {0}, "1", "", "1"},
      {"one tune after the other", 0b1, kAll, 0, 0, "A", {0}, "1", "", "2"},
      {"a band in a new sound, where it lay", 0b1, kAll, 0, 0, "", {1, 4, 16}, "1 3 5", "", "1 3 5"},
      {"one tune after a band", 0b1111, kAll, 0, 0, "ABCD", {0}, "1", "234", "5"},
      {"without a free row", kAll, kAll, 0, 0, "ABCDEFGH", {0}, "1", "2345678", "-"},
      {"two after a band", 0b1111, kAll, 0, 0, "ABCD", {1, 2}, "1 2", "34", "1 2"},
      {"layers that nobody linked", 0b1011, 0, 0, 0, "", {0}, "124", "", "124"},
      {"the same with their last tune", 0b1011, 0, 0, 0, "AA.A", {0}, "124", "", "3"},
      {"the lead of the same band", 0b111, 0, 0, 0, "AB.", {4}, "3", "12", "3"},
      {"a pair is one instrument of several", 0b111, 0, 0b10, 0, "", {1, 2, 4}, "12 4 3", "", "12 4 3"},
      {"a woken sine is none", 0b100111, 1 << 5, 0b110, 0, "AAA..B", {0}, "123", "6", "123"},
      {"a plain layer is one", 0b11, 0b10, 0, 0, "", {0}, "12", "", "12"},
      {"from the chosen row on", 0b11, 0, 0, 1 << 6, "", {1, 2, 4}, "7 8 -", "", "7 8 -"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const Project song = SongOf(c.song);
    Stage stage{{}, c.on, c.plain, c.chosen};
    stage.ties.feeds[0] = static_cast<uint8_t>(c.linkedToFirst);
    const std::vector<int> rows = FindRows(song, stage, c.homes);
    EXPECT_EQ(Text(rows), c.rows);
    if (c.chosen == 0) {
      EXPECT_EQ(Text({OthersThan(song, stage, rows)}), *c.others ? c.others : "-");
    }
    EXPECT_EQ(Text(FindRows(song, stage, c.homes, true)), c.besides);
  }
}

TEST(Arrivals, NobodyIsAskedAboutARowThatIsLinkedToATakenOne) {
  Stage stage{{}, 0b111, 0, 0};
  stage.ties.feeds[1] = 0b1;
  EXPECT_EQ(OthersThan(SongOf("AAB"), stage, {0b1}), 0b100) << "chosen by its first row";
  EXPECT_EQ(OthersThan(SongOf("AAB"), stage, {0b1, 0b100}), 0);
}

TEST(Arrivals, OnlyBlocksThatAPieceHasWokenGoBackToSleep) {
  Stage stage{{}, 0b1111, 0xFF, 0};
  EXPECT_EQ(BlocksToSleep(SongOf("ABC"), stage), 0b110);
  stage.plain = 0b1000;
  EXPECT_EQ(BlocksToSleep(SongOf("AAAB"), stage), 0b1000);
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
  EXPECT_EQ(Text({tunes[0].rows, tunes[1].rows, tunes[2].rows}), "12 3 4");

  const auto paste = [&](const std::vector<int>& rows) {
    Project other;
    PasteClips(other, PutOnRows(board, tunes, rows), 0, 0, [](auto&, int, int) { return 0.f; });
    return other;
  };
  const Project together = paste({0b11, 0b11, 0b11});
  for (const int row : {0, 1}) {
    ASSERT_EQ(RowText(together, row), "0+4 4+4");
    EXPECT_EQ(NotesText(together.tracks[row].items[0]), "65:0+1 66:0+1 67:0+1");
  }
  const Project apart = paste({0b100, 0b1, 0});
  EXPECT_EQ(RowText(apart, 2), "0+4 4+4");
  EXPECT_EQ(NotesText(apart.tracks[0].items.at(0)), "66:0+1");
  EXPECT_EQ(RowText(apart, 1) + RowText(apart, 3), "");
}

}  // namespace
}  // namespace velmora_seq
