/*
 * Puts the song's model between a fake host and the edits made on it, and checks what passes from
 * one to the other. The tests wrap a Project in a FakeSong, call Follow() once so that the model
 * has the song, and then open a SongEdit, which works on its own edit.song. When its scope ends,
 * or Finish() is called, the result goes to the fake as an install and an undo step, unless it is
 * refused or lost. Changes from the other side come by fake.Change() or fake.Undo(), and the model
 * learns of them with the next Follow().
 */
#include "editor/song/song_model.h"

#include <gtest/gtest.h>

#include "editor/song/fake_song.h"
#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/song_rows.h"

namespace editor {
namespace {

using namespace velmora_seq;

// Row 0 holds two clips that touch, from 0 to 4 and from 4 to 8, with a note in the first alone.
// The audio track is appended behind one that a Project already has, which is why the tempo test
// finds its clip at audioTracks[1].
Project Song() {
  Project song;
  song.tracks[0].items = {MakeItem(0, 4, {MakeNote(0, 1, 60)}), MakeItem(4, 4)};
  song.audioTracks.push_back({.name = "Drums", .items = {MakeClip(0, 4)}});
  return song;
}

TEST(SongModel, AnEditReachesTheSoundAsOneStep) {
  FakeSong fake(Song());
  SongModel model(fake);
  model.Follow();
  const int installs = fake.installs;
  {
    SongEdit edit(model);
    DeleteClips(edit.song, Pick(model.Song(), {{0, 1}}));
    {
      // An edit inside another joins it: this scope ends without an install, and the outer one
      // brings the deletion and the new clip over together, as one step.
      SongEdit inner(model);
      PlaceClip(inner.song, 2, 0, 1);
    }
    EXPECT_EQ(fake.installs, installs);
  }
  EXPECT_EQ(fake.installs, installs + 1);
  EXPECT_EQ(fake.steps.size(), 1u);
  EXPECT_EQ(RowText(fake.song, 0), "0+4");
  EXPECT_EQ(RowText(fake.song, 2), "0+1");
  { SongEdit nothing(model); }
  EXPECT_EQ(fake.installs, installs + 1);
}

TEST(SongModel, WhatTheSongCantHoldIsRefusedWithTheReason) {
  FakeSong fake(Song());
  SongModel model(fake);
  model.Follow();
  const Project before = model.Song();
  {
    SongEdit edit(model);
    // This row alone would just reach the limit. The two clips on row 0 count as well, since the
    // limit is the song's, so the sum is two too many.
    edit.song.tracks[7].items.assign(kMaxItems, MakeItem(0, 1));
    // Finish() is called by hand because the end of a scope can't return whether the song was
    // refused.
    EXPECT_FALSE(edit.Finish());
  }
  EXPECT_EQ(fake.told, "The song holds more than 8192 clips with notes.");
  EXPECT_TRUE(Equal(model.Song(), before, true));
  EXPECT_TRUE(fake.steps.empty());
}

TEST(SongModel, AnEditOutlivesANewTempoAndASoloSwitch) {
  FakeSong fake(Song());
  SongModel model(fake);
  model.Follow();
  {
    SongEdit edit(model);
    edit.song.tracks[0].items[0].start = 1;
    fake.Change([](Project& song) {
      SetTempo(song, 60);
      song.tracks[3].solo = true;
    });
    model.Follow();
    EXPECT_FALSE(edit.IsLost());
  }
  EXPECT_EQ(fake.song.tracks[0].items[0].start, 1);
  // The new tempo changes the rate of audio clips too. The edit was opened before that, so it must
  // not write the earlier rate back along with its moved clip.
  EXPECT_EQ(fake.song.audioTracks[1].items[0].rate, 0.5f);
  EXPECT_TRUE(fake.song.tracks[3].solo);
  EXPECT_EQ(fake.song.tempo, 60);
}

TEST(SongModel, AnotherSongTakesOverWhateverIsOpen) {
  FakeSong fake(Song());
  SongModel model(fake);
  model.Follow();
  SongEdit edit(model);
  edit.song.tracks[0].items.clear();
  // Clips that change from outside end an open edit, unlike tempo and solo above: its empty row 0
  // never reaches the song.
  fake.Change([](Project& song) { song.tracks[5].items = {MakeItem(2, 2)}; });
  model.Follow();
  EXPECT_TRUE(edit.IsLost());
  EXPECT_FALSE(edit.Finish());
  EXPECT_EQ(RowText(fake.song, 0), "0+4 4+4");
  EXPECT_EQ(RowText(model.Song(), 5), "2+2");
}

TEST(SongModel, TheSameClipsStayChosenThroughSplitAndUndo) {
  FakeSong fake(Song());
  SongModel model(fake);
  model.Follow();
  const uint32_t second = model.Song().tracks[0].items[1].identity;
  model.selection.Choose({second});
  {
    SongEdit edit(model);
    // The split makes 0+2 and 2+2 of the first clip, so the chosen one moves from index 1 to 2. It
    // stays chosen because the selection holds identities, not places.
    SplitClips(edit.song, Pick(model.Song(), {{0, 0}}), 2);
  }
  EXPECT_EQ(model.Place(second), (ClipPlace{0, 2}));
  fake.Undo();
  model.Follow();
  EXPECT_EQ(model.Place(second), (ClipPlace{0, 1}));
  EXPECT_EQ(model.selection.Focused(), second);
  {
    SongEdit edit(model);
    DeleteClips(edit.song, model.selection.Set());
  }
  EXPECT_TRUE(model.selection.IsEmpty());
  EXPECT_EQ(RowText(fake.song, 0), "0+4");
}

TEST(SongModel, KeysFollowAChosenClipThatAnUndoTakesBack) {
  FakeSong fake(Song());
  SongModel model(fake);
  model.Follow();
  model.selection.Choose({model.Song().tracks[0].items[1].identity});
  model.ArmChosenTracks();
  {
    SongEdit edit(model);
    // The item is copied with its identity, so for the selection it is the same clip on another
    // row. After the undo the keys go back to row 0 without another ArmChosenTracks().
    edit.song.tracks[2].items = {edit.song.tracks[0].items[1]};
    edit.song.tracks[0].items.pop_back();
  }
  model.ArmChosenTracks();
  ASSERT_EQ(model.KeyTracks(), 1 << 2);
  fake.Undo();
  model.Follow();
  EXPECT_EQ(model.KeyTracks(), 1 << 0);
}

TEST(SongModel, ATapOnASleepingRowThatIsTakenBackLeavesTheKeysToTheSound) {
  FakeSong fake(Song());
  SongModel model(fake);
  model.Follow();
  ASSERT_EQ(model.KeyTracks(), 1 << 0);
  // Row 4 had no clip before, so once its new one is undone or deleted no row has the focus and
  // the keys return to row 0. In the third case row 0 still has its other clips and keeps the
  // focus.
  for (const auto& [row, isDeleted] : {std::pair(4, false), {4, true}, {0, false}}) {
    uint32_t clip = 0;
    {
      SongEdit edit(model);
      clip = PlaceClip(edit.song, row, 12, 1);
    }
    model.selection.Choose({clip});
    model.ArmChosenTracks();
    EXPECT_EQ(model.KeyTracks(), 1 << row);
    if (isDeleted) {
      SongEdit edit(model);
      DeleteClips(edit.song, {clip});
    } else {
      fake.Undo();
    }
    model.Follow();
    EXPECT_EQ(model.KeyTracks(), 1 << 0);
    EXPECT_EQ(model.FocusedRow(), row == 0 ? 0 : -1);
  }
}

TEST(SongModel, CopiesStayAlikeUntilUnlinked) {
  FakeSong fake;
  // Bit 1 ties track 1 to track 0, so a clip placed on row 0 turns up on row 1 as well.
  fake.ties.feeds[0] = 1 << 1;
  SongModel model(fake);
  model.Follow();
  {
    SongEdit edit(model);
    edit.arrived = {PlaceClip(edit.song, 0, 0, 4)};
  }
  EXPECT_EQ(RowText(fake.song, 1), "0+4");
  EXPECT_EQ(model.RelatedTracks(1), 0b11);
}

// As after the import of a file with four tracks. Layers that were switched off by hand stay so.
TEST(SongModel, NewMusicSwitchesOnBlocksThatSleep) {
  Project song;
  song.tracks[5].items = {MakeItem(0, 4, {MakeNote(0, 1, 60)})};
  FakeSong fake(song);
  fake.ties.feeds[7] = 1;  // it belongs to the first one, which is on
  SongModel model(fake);
  model.Follow();
  const auto write = [&](std::initializer_list<int> rows) {
    SongEdit edit(model);
    for (const int row : rows) edit.song.tracks[row].items.push_back(MakeItem(8, 4, {MakeNote(0, 1, 62)}));
  };
  write({0, 1, 2, 3});
  EXPECT_EQ(fake.on, 0b1111);
  write({5, 7});
  // Row 5 had notes before this edit and row 7 is fed by track 0, so neither counts as newly
  // woken.
  EXPECT_EQ(fake.on, 0b1111);
  {
    SongEdit edit(model);
    edit.song.tracks[6].items = {MakeItem(0, 4)};
  }
  EXPECT_EQ(fake.on, 0b1111) << "an empty clip is no music";
}

TEST(SongModel, APlainBlockThatWakesInAFinishedSoundIsNoLouderThanTheOthers) {
  FakeSong fake;
  fake.plain = 0b11111110;
  fake.levels[0] = 0.15;
  fake.levels[2] = fake.levels[3] = 0.4;
  SongModel model(fake);
  model.Follow();
  {
    SongEdit edit(model);
    edit.song.tracks[2].items = {MakeItem(0, 4, {MakeNote(0, 1, 60)})};
  }
  EXPECT_EQ(fake.on, 0b101);
  // Block 2 comes down from 0.4 to the 0.15 of block 0, which was sounding. Block 3 got no notes
  // and keeps its level.
  EXPECT_EQ(fake.levels[2], 0.15);
  EXPECT_EQ(fake.levels[3], 0.4);
  {
    SongEdit edit(model);
    std::swap(edit.song.tracks[2].items, edit.song.tracks[0].items);
  }
  EXPECT_EQ(fake.on, 0b1) << "pulled back";
}

}  // namespace
}  // namespace editor
