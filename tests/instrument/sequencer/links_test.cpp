/*
 * Checks how tracks that belong together keep their clips alike. UpdateLinks works out the groups
 * from the routes in BlockTies and the user's own links, and returns a mask of the tracks it has
 * newly brought together. SpreadTracks or SpreadClips then put copies on the related rows, and
 * copies that play the same share a linkId. Clips are named by identity, so songs written by hand
 * go through PrepareForEditing before clips are picked. Most of the state under test is in the
 * Project: linkGroup, explicitLinkId and unlinkMask on tracks, linkId on clips.
 */
#include "instrument/sequencer/links.h"

#include <gtest/gtest.h>

#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/song_rows.h"

namespace velmora_seq {
namespace {

// The mask is cast to eight bits, so a block number above 7 would leave it empty.
BlockTies Feeds(int from, int to) {
  BlockTies ties;
  ties.feeds[from] = static_cast<uint8_t>(1 << to);
  return ties;
}

Item& Clip(Project& song, int row, int index = 0) {
  return song.tracks[row].items[index];
}
const Item& Clip(const Project& song, int row, int index) {
  return song.tracks[row].items[index];
}

TEST(Links, TracksOfBlocksThatFeedEachOtherAreRelated) {
  BlockTies ties = Feeds(0, 1);
  ties.feeds[1] = 1 << 2;
  ties.arpSource[5] = 2;
  Project song;
  // The routes are 0 to 1 and 1 to 2, yet asking from any end gives all three: the relation goes
  // both ways and through the block between.
  for (const int track : {0, 1, 2}) EXPECT_EQ(RelatedTracks(song, ties, 1 << track), 0b111);
  EXPECT_EQ(RelatedTracks(song, ties, 1 << 4), 1 << 4);
  // Only with the last argument does the arpeggiator source count: track 5 takes its notes from
  // block 2, which adds bit 5 to 0b111.
  EXPECT_EQ(RelatedTracks(song, ties, 1, true), 0b100111);

  // Bit 1 in the mask of track 2 cuts the tie between 1 and 2, while 0 and 1 stay together.
  song.tracks[2].unlinkMask = 1 << 1;
  EXPECT_EQ(RelatedTracks(song, ties, 1), 0b11);
}

TEST(Links, AClipThatArrivesStandsOnRelatedTracksIfThereIsRoom) {
  Project song;
  song.tracks[1].items = {MakeItem(4, 2, {MakeNote(0, 1, 40)})};
  song.tracks[0].items = {MakeItem(0, 2, {MakeNote(0, 1, 60)}), MakeItem(5, 2, {MakeNote(0, 1, 62)})};
  PrepareForEditing(song);
  EXPECT_EQ(UpdateLinks(song, Feeds(0, 1)), 0b11);
  EXPECT_EQ(RowText(song, 1), "4+2") << "a song that is only opened gets no clips";

  // The clip at 0 to 2 finds row 1 free and is copied. The one at 5 to 7 would overlap the clip at
  // 4 to 6, so it gets no copy and keeps linkId 0.
  SpreadClips(song, Pick(song, {{0, 0}, {0, 1}}));
  EXPECT_EQ(RowText(song, 1), "0+2 4+2");
  EXPECT_EQ(NotesText(Clip(song, 1)), "60:0+1");
  EXPECT_NE(Clip(song, 0).linkId, 0);
  EXPECT_EQ(Clip(song, 0).linkId, Clip(song, 1).linkId);
  EXPECT_EQ(Clip(song, 0, 1).linkId, 0);
}

TEST(Links, AClipThatArrivesOnTheMusicOfAnInstrumentLiesOnAllItsTracks) {
  Project song;
  for (const int row : {0, 1}) song.tracks[row].items = {MakeItem(0, 8, {MakeNote(0, 1, 40)})};
  song.tracks[0].items.push_back(MakeItem(2, 2, {MakeNote(0, 1, 60)}));
  PrepareForEditing(song);
  UpdateLinks(song, Feeds(0, 1));
  const ClipSet arrived = Pick(song, {{0, 1}});
  // The long clip on row 1 is in the way, but it is linked to the one on row 0, so the new clip
  // lies over both alike. The second round must recognise the copy and add nothing.
  for (int times = 0; times < 2; ++times) {
    SpreadClips(song, arrived);
    EXPECT_EQ(RowText(song, 0), "0+8 2+2");
    EXPECT_EQ(RowText(song, 1), "0+8 2+2");
  }
}

TEST(Links, OnlyClipsThatPlayTheSameAreLinked) {
  Project song;
  song.tracks[0].items = {MakeItem(0, 4, {MakeNote(0, 1, 36)}), MakeItem(4, 4, {MakeNote(0, 1, 36)})};
  song.tracks[1].items = {MakeItem(0, 4, {MakeNote(0, 1, 64)}), MakeItem(4, 4, {MakeNote(0, 1, 36)})};
  PrepareForEditing(song);
  UpdateLinks(song, Feeds(0, 1));
  EXPECT_EQ(Clip(song, 0).linkId, 0);
  EXPECT_EQ(Clip(song, 0, 1).linkId, Clip(song, 1, 1).linkId);

  // Only one clip is changed by hand. The 38 must reach its partner on row 1, and the 64 of the
  // unlinked pair must survive.
  Clip(song, 0, 1).notes[0].pitch = 38;
  CopyNotesToLinked(song, {0, 1});
  EXPECT_EQ(NotesText(Clip(song, 1, 1)), "38:0+1");
  EXPECT_EQ(NotesText(Clip(song, 1)), "64:0+1");

  // Older songs have such links, and the next edit would replace one part by the other.
  Clip(song, 0).linkId = Clip(song, 1).linkId = 99;
  PrepareForEditing(song);
  EXPECT_NE(Clip(song, 0).linkId, 99);
  EXPECT_NE(Clip(song, 1).linkId, 99);
}

TEST(Links, ANewRouteBringsTheMusicAlongAndItsEndPartsTheCopies) {
  Project song;
  song.tracks[3].items = {MakeItem(0, 4, {MakeNote(0, 1, 60)})};
  PrepareForEditing(song);
  // UpdateLinks has to run first, since its result tells which tracks need copies. With the same
  // routes again it returns 0, so nothing would be spread twice.
  SpreadTracks(song, UpdateLinks(song, Feeds(3, 6)));
  EXPECT_EQ(RowText(song, 6), "0+4");
  EXPECT_EQ(UpdateLinks(song, Feeds(3, 6)), 0);

  UpdateLinks(song, {});
  EXPECT_EQ(RowText(song, 6), "0+4");
  EXPECT_EQ(Clip(song, 3).linkId, 0);
  EXPECT_EQ(song.tracks[3].linkGroup, 0);
}

TEST(Links, ATuneOnRowsWithoutAGroupStaysLinked) {
  Project song;
  for (const int row : {0, 3, 6}) song.tracks[row].items = {MakeItem(0, 4, {MakeNote(0, 1, 60)})};
  song.tracks[5].items = song.tracks[0].items;
  PrepareForEditing(song);
  // Each mask is one tune: rows 0, 3 and 6 in the first, row 5 alone in the second. Equal notes
  // are therefore not enough to link row 5.
  LinkTunes(song, {0b1001001, 0b100000}, {});
  for (const BlockTies& ties : {BlockTies{}, Feeds(0, 3), BlockTies{}}) {
    UpdateLinks(song, ties);
    EXPECT_NE(Clip(song, 0).linkId, 0);
    for (const int row : {3, 6}) EXPECT_EQ(Clip(song, row).linkId, Clip(song, 0).linkId);
    EXPECT_EQ(Clip(song, 5).linkId, 0) << "another tune that happens to be the same";
  }
}

TEST(Links, ATakeIsOneTuneButForRowsThatTheUserHasUnlinked) {
  const BlockTies ties = Feeds(0, 1);
  const Item take = MakeItem(4, 4, {MakeNote(0, 1, 60)}), older = MakeItem(8, 4, {MakeNote(0, 1, 60)});
  const auto linksOf = [](const Project& song, int index) {
    std::string links;
    for (int row = 0; row < 5; ++row) links += std::to_string(Clip(song, row, index).linkId);
    return links;
  };
  const auto record = [&](Project& song) {
    ClipSet clips;
    for (int row = 0; row < 5; ++row) {
      song.tracks[row].items = {older, take};  // as it is written
      // Copies of one Item share its identity, and the set would take five takes for one clip.
      for (Item& clip : song.tracks[row].items) clip.identity = NewIdentity();
      clips.insert(Clip(song, row, 1).identity);
    }
    LinkTake(song, clips);
  };
  Project song;
  record(song);
  // The take is at index 0 now: it was written second, but starts at beat 4, before the older clip
  // at 8.
  EXPECT_EQ(linksOf(song, 0) + " " + linksOf(song, 1), "11111 00000");

  UpdateLinks(song, ties);
  UnlinkTracks(song, song.tracks[0].linkGroup);
  UpdateLinks(song, ties);
  EXPECT_EQ(linksOf(song, 0), "00111") << "what was there";
  // Rows 0 and 1 were unlinked by the user, so a new take links rows 2 to 4 only.
  record(song);
  EXPECT_EQ(linksOf(song, 0), "00111") << "and the next one";
}

TEST(Links, TheUsersOwnLinksHoldUntilHeUnlinks) {
  const BlockTies ties = Feeds(0, 1);
  Project song;
  UpdateLinks(song, ties);
  LinkTracks(song, 0b110);  // the group of track 1 comes along
  UpdateLinks(song, ties);
  UpdateLinks(song, {});
  EXPECT_EQ(RelatedTracks(song, {}, 1), 0b111);

  // Unlinking outlasts the route: track 0 stays alone although it still feeds track 1, until
  // LinkTracks joins them again.
  UnlinkTracks(song, song.tracks[0].linkGroup);
  UpdateLinks(song, ties);
  EXPECT_EQ(RelatedTracks(song, ties, 1), 1) << "a route doesn't bring it back";
  LinkTracks(song, 0b11);
  UpdateLinks(song, ties);
  EXPECT_EQ(RelatedTracks(song, ties, 1), 0b11);
}

TEST(Links, OldGroupsAreTheUsersUnlessARouteExplainsThem) {
  Project song;
  for (const int track : {0, 1, 4, 5}) {
    song.tracks[track].linkGroup = track < 4 ? 7 : 8;
    // The -1 marks groups whose origin isn't settled yet. The route between 0 and 1 accounts for
    // group 7, which gets 0, while group 8 has no route and is kept as the user's.
    song.tracks[track].explicitLinkId = -1;
  }
  UpdateLinks(song, Feeds(1, 0));
  EXPECT_EQ(song.tracks[0].explicitLinkId, 0);
  EXPECT_EQ(song.tracks[4].explicitLinkId, 8);
  EXPECT_EQ(song.tracks[5].linkGroup, 8);
}

TEST(Links, AnErasedCopyDoesNotComeBack) {
  BlockTies ties = Feeds(0, 1);
  ties.feeds[1] = 1 << 2;
  Project song;
  UpdateLinks(song, ties);
  SpreadClips(song, {PlaceClip(song, 0, 0, 4)});
  const ClipSet copy = Pick(song, {{1, 0}});
  UnlinkClips(song, copy);
  DeleteClips(song, copy);
  UpdateLinks(song, ties);
  // Even spreading all three tracks must leave row 1 empty, as the copy was unlinked before it was
  // deleted.
  SpreadTracks(song, 0b111);
  EXPECT_EQ(RowText(song, 1), "");
  EXPECT_EQ(Clip(song, 0).linkId, Clip(song, 2).linkId) << "the others stay alike";
  EXPECT_NE(Clip(song, 0).linkId, 0);

  UnlinkClips(song, Pick(song, {{0, 0}}));
  EXPECT_EQ(Clip(song, 2).linkId, 0) << "a last one is no copy";
}

}  // namespace
}  // namespace velmora_seq
