/*
 * Runs the edits on chosen clips (split, mirror, join, delete, copy and paste) on small songs and
 * checks rows, notes, links and automation afterwards; regions and song lengths follow at the end.
 * Songs are put together by hand and mostly go through PrepareForEditing before Pick() names clips
 * by row and index. Linked copies on other tracks are expected to follow an edit, or to lose their
 * link where they can't. Pasting takes a board from CopyClips, which may be adapted first to the
 * other song's tempo or free tracks, and a CarryLane that decides which automation comes along.
 */
#include "instrument/sequencer/clip_edits.h"

#include <gtest/gtest.h>

#include <optional>

#include "instrument/sequencer/clip_drag.h"
#include "instrument/sequencer/clipboard.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/links.h"
#include "instrument/sequencer/regions.h"
#include "instrument/sequencer/song_rows.h"

namespace velmora_seq {
namespace {

// Two linked clips on tracks 2 and 4, another one behind the first.
Project Song() {
  Project song;
  song.tracks[2].items = {MakeItem(4, 4, {MakeNote(0, 1, 60), MakeNote(1, 2, 62), MakeNote(3, 1, 64)}),
                          MakeItem(8, 2, {MakeNote(0, 1, 65)})};
  song.tracks[4].items = {song.tracks[2].items[0]};
  song.tracks[2].items[0].linkId = song.tracks[4].items[0].linkId = 3;
  PrepareForEditing(song);
  return song;
}

// Stands in for the rule of which lanes belong to a row: 241 belongs to row 2 and becomes 541 on
// row 5. The pitch bend goes to any row unchanged. The value returned is what a new lane holds
// outside the pasted clip, and an empty result leaves the lane behind.
const CarryLane kByHundreds = [](AutomationEnvelope& lane, int from, int to) -> std::optional<float> {
  if (lane.target == kTargetPitchBend) return 0.5f;
  // Division rounds toward zero, so without the first test a target such as -5 would count as one
  // of row 0.
  if (lane.target < 0 || lane.target / 100 != from) return {};
  lane.target += 100 * (to - from);
  return 0.1f;
};

// With all of them chosen.
TEST(ClipEdits, InAShorterSongAMirrorTurnsRoundWhatOneSees) {
  Project song;
  song.length = 8;
  song.tracks[0].items = {MakeItem(0, 2, {MakeNote(0, 1, 60)}),
                          MakeItem(2, 14, {MakeNote(0, 1, 62), MakeNote(9, 1, 64)})};
  PrepareForEditing(song);
  MirrorClips(song, Pick(song, {{0, 0}, {0, 1}}));
  // Only 6 beats of the second clip lie within the song's 8, so those are turned. Its note at 0
  // goes to 6 - 0 - 1 = 5, and the one at 9, out of sight, stays.
  EXPECT_EQ(RowText(song, 0), "0+6 6+2");
  EXPECT_EQ(NotesText(song.tracks[0].items[0]), "62:5+1 64:9+1");
  EXPECT_EQ(NotesText(song.tracks[0].items[1]), "60:1+1");
}

TEST(ClipEdits, SplitsNotesWithTheirClipAndCopiesLikewise) {
  Project song = Song();
  const ClipSet chosen = Pick(song, {{2, 0}, {2, 1}});
  ASSERT_TRUE(SplitClips(song, chosen, 6));
  // The cut at 6 misses the chosen clip at 8, which stays whole.
  EXPECT_EQ(RowText(song, 2), "4+2 6+2 8+2");
  EXPECT_EQ(RowText(song, 4), "4+2 6+2");
  for (const int row : {2, 4}) {
    EXPECT_EQ(NotesText(ClipsOf(song, row)[0]), "60:0+1 62:1+1");
    // Note 62 sounded from 1 to 3 and is cut at 2, so each part gets one beat of it. Note 64
    // counts from the new start, 3 - 2 = 1.
    EXPECT_EQ(NotesText(ClipsOf(song, row)[1]), "62:0+1 64:1+1");
  }
  // The first parts are linked with each other and so are the second ones, but under two ids, or
  // an edit to one half would change the other.
  for (const int part : {0, 1}) EXPECT_EQ(ClipsOf(song, 2)[part].linkId, ClipsOf(song, 4)[part].linkId);
  EXPECT_NE(ClipsOf(song, 2)[0].linkId, ClipsOf(song, 2)[1].linkId);
  EXPECT_TRUE(chosen.contains(ClipsOf(song, 2)[0].identity)) << "the first part is the one that was chosen";
  // So close to the cut just made there is nothing left to split.
  EXPECT_FALSE(SplitClips(song, chosen, 6.0005f));
}

TEST(ClipEdits, AnAudioClipThatIsCutSoundsOn) {
  for (const bool reverse : {false, true}) {
    Project song;
    song.audioTracks[0].items = {MakeClip(0, 4)};
    song.audioTracks[0].items[0].rate = 2;
    song.audioTracks[0].items[0].reverse = reverse;
    PrepareForEditing(song);
    SplitClips(song, Pick(song, {{9, 0}}), 1);
    // A beat takes 2 of the sample, so the parts hold 2 and 6. Played backwards, the first part
    // sounds the later piece and begins behind the other's 6.
    EXPECT_EQ(song.audioTracks[0].items[0].sourceOffset, reverse ? 6 : 0);
    EXPECT_EQ(song.audioTracks[0].items[1].sourceOffset, reverse ? 0 : 2);
  }
}

TEST(ClipEdits, TurnsClipsRoundAsOne) {
  Project song = Song();
  MirrorClips(song, Pick(song, {{2, 0}}));
  EXPECT_EQ(RowText(song, 2), "4+4 8+2");
  EXPECT_EQ(NotesText(ClipsOf(song, 4)[0]), "64:0+1 62:1+2 60:3+1");
  MirrorClips(song, Pick(song, {{2, 0}, {2, 1}}));
  // Both together span 4 to 10, so the clip of 2 beats comes first and the one of 4 goes to 6. The
  // copy on track 4 moves as well, though its track has no second clip.
  EXPECT_EQ(RowText(song, 2), "4+2 6+4");
  EXPECT_EQ(RowText(song, 4), "6+4");
}

TEST(ClipEdits, CopiesAreJoinedAlongAndStayLinked) {
  // On track 4 there is no copy of the second clip, on track 5 there are copies of both.
  Project song = Song();
  song.tracks[5].items = song.tracks[2].items;
  song.tracks[2].items[1].linkId = song.tracks[5].items[1].linkId = 7;
  // The copied list brought the identities of track 2 along, and Pick() could not tell the two
  // tracks apart.
  for (Item& clip : song.tracks[5].items) clip.identity = NewIdentity();
  const Project before = song;
  EXPECT_FALSE(CanJoinClips(song, Pick(song, {{2, 0}, {4, 0}})));
  // Two clips on one track, both pairs, or one clip from each track: in the last case it is the
  // links that supply the missing neighbours.
  for (const ClipSet& chosen : {Pick(song, {{2, 0}, {2, 1}}), Pick(song, {{2, 0}, {2, 1}, {5, 0}, {5, 1}}),
                                Pick(song, {{2, 0}, {5, 1}})}) {
    song = before;
    EXPECT_TRUE(CanJoinClips(song, chosen));
    // One joined clip is returned for each track that was chosen in full, so 2 for four clips. The
    // crosswise choice gives 1, although both tracks are joined.
    EXPECT_EQ(JoinClips(song, chosen).size(), chosen.size() == 4 ? 2u : 1u);
    EXPECT_EQ(RowText(song, 2), "4+6");
    EXPECT_EQ(RowText(song, 5), "4+6");
    EXPECT_EQ(NotesText(ClipsOf(song, 5)[0]), "60:0+1 62:1+2 64:3+1 65:4+1");
    EXPECT_NE(ClipsOf(song, 2)[0].linkId, 0);
    EXPECT_EQ(ClipsOf(song, 2)[0].linkId, ClipsOf(song, 5)[0].linkId);
    EXPECT_EQ(RowText(song, 4), "4+4") << "it sounds as before";
    // Its clip holds just the first half of the joined one, so it can't stay a copy.
    EXPECT_EQ(ClipsOf(song, 4)[0].linkId, 0);
  }
}

TEST(ClipEdits, CopiesThatLieOnEachOtherAreJoinedOnAllTracks) {
  Project song;
  for (const int track : {2, 5}) {
    for (const float start : {4.f, 8.f, 8.f}) {
      Item& clip = song.tracks[track].items.emplace_back(MakeItem(start, 4, {MakeNote(0, 1, 60)}));
      clip.identity = NewIdentity();
      // The two clips at 8 share link 7 on each track, so a link may stand for more than one clip
      // of a row.
      clip.linkId = start == 4 ? 6 : 7;
    }
  }
  JoinClips(song, Pick(song, {{2, 0}, {2, 2}}));
  // The second clip at 8 wasn't chosen, but it is a copy of one that was, and it must not be left
  // behind under the joined clip.
  EXPECT_EQ(RowText(song, 2), "4+8");
  EXPECT_EQ(RowText(song, 5), "4+8");
}

TEST(ClipEdits, DeletesCopiesToo) {
  Project song = Song();
  DeleteClips(song, Pick(song, {{4, 0}}));
  EXPECT_EQ(RowText(song, 2), "8+2");
  EXPECT_EQ(RowText(song, 4), "");
}

// A take from beat 4 to 8 bends and leaves the wheel up; another one begins at beat 9.
TEST(ClipEdits, WhatTheWheelsDidBelongsToTheirClip) {
  Project song;
  song.tracks[1].items = {MakeItem(4, 4), MakeItem(9, 4)};
  const auto left = [](float beat, float value) { return AutomationPoint{beat, value, 0, kShapeInstant}; };
  song.tracks[1].envelopes = {
      MakeEnvelope(141, {{4, 0.3f}, {8, 0.6f}}),
      {kTargetModWheel, "Mod Wheel", {{0, 0}, {4.9f, 0}, {5, 0.2f}, left(6, 0.8f), left(10, 0.1f)}}};
  PrepareForEditing(song);
  const auto wheel = [&](int row) {
    std::string text;
    for (const AutomationEnvelope& lane : song.tracks[row].envelopes)
      for (const float beat : {3.f, 5.f, 7.f, 8.5f, 9.f, 9.5f, 11.f, 15.f})
        if (lane.target == kTargetModWheel) text += NumberText(lane.Evaluate(beat, 0)) + " ";
    return text;
  };
  const Project before = song;
  ASSERT_EQ(wheel(1), "0 0.2 0.8 0.8 0.8 0.8 0.1 0.1 ");
  DeleteClips(song, Pick(song, {{1, 0}}));
  // The wheel rests at 0 up to beat 9, then takes up the 0.8 that the deleted take had left, since
  // the next one was played with it.
  EXPECT_EQ(wheel(1), "0 0 0 0 0.8 0.8 0.1 0.1 ") << "the next take sounds as before";
  // Lane 141 is no wheel and keeps its points, though they lie within the deleted clip.
  EXPECT_TRUE(EqualEnvelopes({before.tracks[1].envelopes[0]}, {song.tracks[1].envelopes[0]}));
  DeleteClips(song, Pick(song, {{1, 0}}));
  EXPECT_EQ(song.tracks[1].envelopes.size(), 1u) << "a wheel that rests needs no line";

  song = before;
  ClipDrag drag(song, Pick(song, {{1, 0}}));
  drag.Move(song, 1);
  ASSERT_TRUE(drag.ChangeRows(song, 2, RowKind::kBlock));
  EXPECT_EQ(wheel(1), "0 0 0 0 0.8 0.8 0.1 0.1 ");
  // The clip lies at 5 to 9 now and its curve one beat later than before: 0.8 from 7 to its end,
  // then rest.
  EXPECT_EQ(wheel(3), "0 0 0.8 0.8 0.8 0 0 0 ");
  EXPECT_EQ(song.tracks[3].envelopes.size(), 1u) << "its knobs stay where they are";
  song.tracks[5].items = {MakeItem(7, 4)};
  PrepareForEditing(song);
  ASSERT_TRUE(ClipDrag(song, Pick(song, {{3, 0}})).ChangeRows(song, 2, RowKind::kBlock));
  EXPECT_EQ(wheel(5), "0 0 0 0 0 0 0 0 ") << "another clip lies there";
  // The clip from 5 to 9 meets another at 7. Its wheel shows before that and rests from 7 on. The
  // slope from 0.2 to 0.8 is half way up at 6.5.
  EXPECT_NEAR(song.tracks[5].envelopes[0].Evaluate(6.5f, 0), 0.5f, 0.01f);
}

TEST(ClipEdits, ABendStaysOnItsNote) {
  Project song;
  song.tracks[1].items = {MakeItem(4, 4, {MakeNote(1, 0.5f, 60)}), MakeItem(14, 2)};
  song.tracks[1].envelopes = {
      {kTargetPitchBend,
       "Pitch",
       {{0, 0.5f}, {5, 0.5f}, {5.0001f, 0.8f, 0, kShapeInstant}, {5.5f, 0.5f}, {14, 0.5f}, {15, 1}}}};
  PrepareForEditing(song);
  const ClipSet clip = Pick(song, {{1, 0}});
  const auto bent = [&] {
    std::string text;
    // Samples lie 0.1 behind each quarter beat to keep clear of the jumps, and the text takes the
    // 0.1 off again.
    for (float beat = 4.1f; beat < 14; beat += 0.25f)
      if (song.tracks[1].envelopes[0].Evaluate(beat, 0) > 0.75f) text += NumberText(beat - 0.1f) + " ";
    return text;
  };
  ASSERT_EQ(bent(), "5 5.25 ");
  MirrorClips(song, clip);
  EXPECT_EQ(NotesText(song.tracks[1].items[0]), "60:2.5+0.5");
  // The note goes to 4 - 1 - 0.5 = 2.5 in its clip, beat 6.5 of the song, and the bend has to go
  // with it.
  EXPECT_EQ(bent(), "6.5 6.75 ");
  ClipDrag drag(song, clip);
  // The second pull counts from the original 4 beats and makes them 8, so the note doubles to 5+1
  // and the bend lasts from 9 to 10.
  for (const float beats : {1.f, 4.f}) drag.Pull(song, ClipDrag::Edge::kEnd, beats, 1, 4);
  EXPECT_EQ(NotesText(song.tracks[1].items[0]), "60:5+1");
  EXPECT_EQ(bent(), "9 9.25 9.5 9.75 ");
  drag.Pull(song, ClipDrag::Edge::kEnd, 0, 1, 4);
  EXPECT_EQ(bent(), "6.5 6.75 ");
  drag.Pull(song, ClipDrag::Edge::kEnd, -3, 1);
  EXPECT_EQ(bent(), "6.5 6.75 ") << "only stretching moves notes";
}

TEST(ClipEdits, AWheelThatIsHeldOverTheTurnGoesWithItsClip) {
  for (const bool hasPhrase : {false, true}) {
    Project song;
    song.length = 16;
    song.loopStart = 8;
    song.loopEnd = 16;
    song.tracks[1].items = {MakeItem(13, 3)};
    if (hasPhrase) song.tracks[1].items.push_back(MakeItem(8, 4));
    // The bend rises at 13.7, is held to the loop's end at 16 and goes on from its start at 8
    // until it falls before 8.9. What sounds at 8 can thus belong to the clip at 13.
    song.tracks[1].envelopes = {MakeEnvelope(
        kTargetPitchBend,
        {{0, 0.5f}, {7.9999f, 0.5f}, {8, 1}, {8.7f, 1}, {8.9f, 0.5f}, {13.5f, 0.5f}, {13.7f, 1}})};
    PrepareForEditing(song);
    // The bool serves as index and as count: alone, clip 0 goes and no lane is left, and with the
    // phrase, clip 1 goes and the lane stays.
    DeleteClips(song, Pick(song, {{1, hasPhrase}}));
    ASSERT_EQ(song.tracks[1].envelopes.size(), hasPhrase);
    if (!hasPhrase) continue;
    EXPECT_EQ(song.tracks[1].envelopes[0].Evaluate(8.5f, 0), 1) << "it may be the phrase's";
  }
}

TEST(ClipEdits, PastedClipsAreLinkedAmongEachOther) {
  Project song = Song();
  const ClipBoard board = CopyClips(song, Pick(song, {{4, 0}}));
  EXPECT_EQ(board.topRow, 4) << "the copy above wasn't chosen";
  EXPECT_EQ(board.length, 4);
  // The copy on row 2 comes along, two rows above the chosen one. The new pair gets a link of its
  // own, so that editing it leaves the originals alone.
  const auto pasted = PasteClips(song, board, 10, 0, kByHundreds);
  EXPECT_EQ(RowText(song, 2), "4+4 8+2 10+4");
  EXPECT_EQ(RowText(song, 4), "4+4 10+4");
  EXPECT_EQ(FindClip(song, pasted[0]), (ClipPlace{4, 1}));
  EXPECT_EQ(ClipsOf(song, 2)[2].linkId, ClipsOf(song, 4)[1].linkId);
  EXPECT_NE(ClipsOf(song, 2)[0].linkId, ClipsOf(song, 2)[2].linkId);

  // Four rows down, row 4 would become 8, which takes no blocks, while row 2 becomes 6.
  EXPECT_EQ(PasteClips(song, board, 0, 4, kByHundreds).size(), 1u) << "one of them finds no row there";
  EXPECT_EQ(RowText(song, 6), "0+4");
}

TEST(ClipEdits, SoundsComeAlongIntoAnotherSongAndKeepSpeedAndVolume) {
  Project song;
  song.tempo = 90;
  song.tracks[0].items = {MakeItem(0, 6)};
  song.audioTracks.resize(4, song.audioTracks[0]);
  song.audioTracks[1].items = {MakeClip(0, 3), MakeClip(3, 3)};
  song.audioTracks[1].items[1].sourceOffset = 3;
  song.audioTracks[1].envelopes = {MakeEnvelope(kTargetVolume, {{3, 0}, {6, 1}})};
  song.audioTracks[3].items = {MakeClip(1, 3), MakeClip(4, 3)};
  song.audioTracks[3].gain = 0.2f;
  PrepareForEditing(song);
  ClipBoard board = CopyClips(song, Pick(song, {{0, 0}, {10, 0}, {10, 1}, {12, 0}, {12, 1}}));
  Project other;
  other.tempo = 120;
  // From 90 to 120 the same seconds take 4/3 as many beats: the sounds of 3 beats become 4, and
  // the board's 6 become 8. The block keeps its 6 beats.
  board.KeepSpeed(other.tempo);
  EXPECT_EQ(board.length, 8);
  EXPECT_EQ(PasteClips(other, board, 0, 0, kByHundreds).size(), 5u);
  EXPECT_EQ(RowText(other, 0), "0+6");
  ASSERT_EQ(CountRows(other), 12) << "no empty ones between them";
  EXPECT_EQ(RowText(other, 10), "0+4 4+4") << "a voice that was split loses no word";
  // These two don't continue one sample, so the second keeps its start at 4 and the first is cut
  // back from 4 beats to 3.
  EXPECT_EQ(RowText(other, 11), "1+3 4+4") << "another sound begins on its beat";
  EXPECT_EQ(other.audioTracks[1].gain, 1);
  EXPECT_EQ(other.audioTracks[2].gain, 0.2f);
  const Item& clip = ClipsOf(other, 10)[1];
  EXPECT_EQ(clip.rate, 1);
  EXPECT_EQ(clip.sourceOffset, 4);
  // The volume's slope from 3 to 6 now runs from 4 to 8, with its middle at 6.
  EXPECT_NEAR(LanesOf(other, 10)[0].Evaluate(6, 0), 0.5f, 0.001f);
}

TEST(ClipEdits, ACopiedSoundStaysOnTheBeatInANewTempo) {
  Project song;
  song.audioTracks[0].items = {MakeClip(0, 4)};
  song.audioTracks[0].items[0].sourceOffset = 1;
  PrepareForEditing(song);
  const ClipBoard board = CopyClips(song, Pick(song, {{9, 0}}));
  for (const double tempo : {90.0, 120.0}) {
    SetTempo(song, tempo);
    PasteClips(song, board, 8, 0, kByHundreds);
    const std::vector<Item>& clips = ClipsOf(song, 9);
    ASSERT_EQ(clips.size(), 2u);
    EXPECT_EQ(clips[1].length, 4);
    EXPECT_EQ(clips[1].rate, clips[0].rate);
    EXPECT_EQ(clips[1].sourceOffset, clips[0].sourceOffset);
    // Takes the pasted clip away, so that the next tempo starts from one clip again.
    ClipsOf(song, 9).pop_back();
  }
}

TEST(ClipEdits, ASoundThatIsStoppedLateEndsWhereTheNextOneBegins) {
  const struct {
    Item there, copied;
    float beat;
    // Either sound may be the one that is cut: an overlap of 0.9 goes, whether the late one was
    // there before or is pasted. A full beat stays.
    const char* row;
  } cases[] = {{MakeClip(0, 8.9f), MakeClip(0, 4), 8, "0+8 8+4"},
               {MakeClip(8, 4), MakeClip(0, 8.9f), 0, "0+8 8+4"},
               {MakeClip(0, 9), MakeClip(0, 4), 8, "0+9 8+4"},       // a beat is meant to fade
               {MakeClip(0, 8), MakeClip(0, 0.5f), 7, "0+8 7+0.5"},  // it sounds on behind that
               {MakeClip(0, 4), MakeClip(0, 0.500001f), 3.5f, "0+4 3.5+0.500001"},  // both end with the loop
               {MakeClip(0, 1), MakeClip(0, 1), 0.25f, "0+1 0.25+1"}};
  for (const auto& [there, copied, beat, row] : cases) {
    Project song, other;
    song.audioTracks[0].items = {there};
    other.audioTracks[0].items = {copied};
    PrepareForEditing(song);
    PrepareForEditing(other);
    PasteClips(song, CopyClips(other, Pick(other, {{9, 0}})), beat, 0, kByHundreds);
    EXPECT_EQ(RowText(song, 9), row);
  }
  Project faded;  // by hand
  faded.audioTracks[0].items = {MakeClip(0, 4.5f), MakeClip(4, 4)};
  PrepareForEditing(faded);
  PasteClips(faded, CopyClips(faded, Pick(faded, {{9, 0}, {9, 1}})), 8, 0, kByHundreds);
  // The half beat of overlap lies within the copied clips themselves and is kept, both in the
  // originals and in the paste.
  EXPECT_EQ(RowText(faded, 9), "0+4.5 4+4 8+4.5 12+4");
}

// Which is the end of its piece.
TEST(ClipEdits, WhatIsHeardFirstOfAReversedSoundStaysWhenThereIsNoRoomForAll) {
  Project song;
  song.audioTracks[0].items = {MakeClip(0, 4)};
  song.audioTracks[0].items[0].sourceOffset = 1;
  song.audioTracks[0].items[0].reverse = true;
  PrepareForEditing(song);
  PasteClips(song, CopyClips(song, Pick(song, {{9, 0}})), 13, 0, kByHundreds);
  // Only 3 of the 4 beats fit before 16. Backwards, the beat that is lost comes from the front of
  // the piece, so the offset goes from 1 to 2.
  EXPECT_EQ(RowText(song, 9), "0+4 13+3");
  EXPECT_EQ(ClipsOf(song, 9)[1].sourceOffset, 2);
}

TEST(ClipEdits, CopiedVoicesFindTracksWhereTheyFadeOutNoOther) {
  Project song;
  song.audioTracks.resize(3, song.audioTracks[0]);
  song.audioTracks[0].items = song.audioTracks[1].items = song.audioTracks[2].items = {MakeClip(0, 4)};
  PrepareForEditing(song);
  const ClipBoard copied = CopyClips(song, Pick(song, {{9, 0}, {10, 0}, {11, 0}}));
  const struct {
    float voice;  // where there is one already, on the last audio track
    std::optional<int> chosen;
    // The third sound shares the last track with a voice at 8, but not with one at 2, which it
    // would meet. Then a fourth track is added, as it is for a choice of -1 even where there is
    // room.
    const char* rows[4];
  } cases[] = {{8, {}, {"0+4", "0+4", "0+4 8+4", ""}},
               {2, {}, {"0+4", "0+4", "2+4", "0+4"}},
               {8, -1, {"0+4", "0+4", "8+4", "0+4"}},
               {8, 11, {"0+4", "0+4", "0+4 8+4", ""}},
               {2, 11, {"0+4", "0+4", "2+4", "0+4"}}};
  for (const auto& [voice, chosen, rows] : cases) {
    Project other;
    other.audioTracks.resize(3, other.audioTracks[0]);
    other.audioTracks[2].items = {MakeClip(voice, 4)};
    // Finding room changes the board, so each case begins with a fresh copy.
    ClipBoard board = copied;
    FindRoomForSounds(other, board, 0, chosen);
    PasteClips(other, board, 0, 0, kByHundreds);
    for (int track = 0; track < 4; ++track)
      EXPECT_EQ(track < std::ssize(other.audioTracks) ? RowText(other, 9 + track) : "", rows[track])
          << voice << " " << chosen.value_or(0);
  }
}

TEST(ClipEdits, AutomationOfABlockFollowsTheClip) {
  Project song = Song();
  song.tracks[2].envelopes = {MakeEnvelope(241, {{4, 0.25f}, {8, 0.75f}}),
                              MakeEnvelope(kTargetPitchBend, {{4, 1}})};
  song.tracks[5].envelopes = {MakeEnvelope(541, {{0, 0}, {16, 0}})};
  const ClipBoard board = CopyClips(song, Pick(song, {{2, 0}}));
  PasteClips(song, board, 0, 3, kByHundreds);
  // Lane 541 was there and takes the curve in, while the bend is added as a second lane.
  ASSERT_EQ(song.tracks[5].envelopes.size(), 2u);
  EXPECT_FLOAT_EQ(song.tracks[5].envelopes[0].Evaluate(2, 0), 0.5f);
  EXPECT_FLOAT_EQ(song.tracks[5].envelopes[0].Evaluate(6, 0), 0);
  PasteClips(song, board, 4, 4, kByHundreds);
  const auto& lanes = song.tracks[6].envelopes;
  ASSERT_EQ(lanes.size(), 2u);
  EXPECT_EQ(lanes[0].target, 641);
  EXPECT_FLOAT_EQ(lanes[0].Evaluate(6, 0), 0.5f);
  EXPECT_FLOAT_EQ(lanes[1].Evaluate(6, 0), 1);
  for (const float outside : {0.f, 3.9f, 8.1f, 16.f}) {
    EXPECT_FLOAT_EQ(lanes[0].Evaluate(outside, 0), 0.1f) << outside;
    EXPECT_FLOAT_EQ(lanes[1].Evaluate(outside, 0), 0.5f) << "the rest of the track stays in tune";
  }
}

TEST(Regions, TakeTheFirstFreeNameAndStayInOrder) {
  Project song;
  EXPECT_EQ(AddRegion(song, 4, 8), 0);
  EXPECT_EQ(AddRegion(song, 0, 4), 0);
  // Regions are ordered by their start, and one with an equal start goes behind those already
  // there.
  EXPECT_EQ(AddRegion(song, 4, 6), 2);
  EXPECT_EQ(AddRegion(song, 4, 4), -1);
  EXPECT_EQ(song.regions[1].name, "R1");
  EXPECT_FALSE(NameRegion(song, 1, " \t"));
  EXPECT_TRUE(NameRegion(song, 1, " Verse "));
  EXPECT_EQ(song.regions[1].name, "Verse");
  // Renaming R1 to Verse has set its name free, and the next region takes it before any higher
  // number.
  EXPECT_EQ(song.regions[AddRegion(song, 8, 9)].name, "R1");
  while (song.regions.size() < kMaxRegions) AddRegion(song, 1, 2);
  EXPECT_EQ(AddRegion(song, 1, 2), -1);
  EXPECT_EQ(WhyUnfit(song), "");
}

TEST(Regions, ASongHasAWholeNumberOfBars) {
  for (const char* text : {"0", "129", "8 bars", "", "-1", "1.5"}) EXPECT_EQ(BarsFromText(text), 0) << text;
  EXPECT_EQ(BarsFromText(" 8 "), 8);
  Project song;
  EXPECT_EQ(LengthOfBars(song, 128), 512);
  song.meterNum = 7;
  // 128 bars of 7 would be 896 beats. The limit is 512, and 73 whole bars make 511.
  EXPECT_EQ(LengthOfBars(song, 128), 511);
}

}  // namespace
}  // namespace velmora_seq
