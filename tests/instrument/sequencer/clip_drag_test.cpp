/*
 * Drags clips about in small songs with ClipDrag and compares rows, notes and automation, mostly
 * spelled out as text, with what should be there. A test builds a Project, names clips by row and
 * index through Pick(), and usually lets one ClipDrag take several calls on the same song.
 * Distances count from where the drag began, not from the previous call, so a test can overshoot,
 * come back and expect the start again. Clips that share a linkId change together, though one of
 * them was picked.
 */
#include "instrument/sequencer/clip_drag.h"

#include <gtest/gtest.h>

#include <functional>

#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/song_rows.h"

namespace velmora_seq {
namespace {

using Edge = ClipDrag::Edge;

// Reads the row's first lane only, so the row must have one. Just the beats are listed, not the
// values.
std::string PointsText(const Project& song, int row) {
  std::string text;
  for (const AutomationPoint& point : LanesOf(song, row)[0].points)
    text += (text.empty() ? "" : " ") + NumberText(point.beat);
  return text;
}

// Row 0 has clips at 2 to 4 and 8 to 12, and row 3 a copy of the first. The pushed audio track is
// the project's second, which makes it row 10.
Project Song() {
  Project song;
  song.tracks[0].items = {MakeItem(2, 2, {MakeNote(0, 1, 60), MakeNote(1, 1, 62)}), MakeItem(8, 4)};
  song.tracks[3].items = {MakeItem(2, 2)};
  song.tracks[0].items[0].linkId = song.tracks[3].items[0].linkId = 5;
  song.tracks[0].envelopes = {MakeEnvelope(41, {{0}, {2}, {4}, {5}, {15}})};
  song.audioTracks.push_back({.name = "Drums", .items = {MakeClip(4, 4)}});
  song.audioTracks[1].items[0].sourceOffset = 1;
  // Linked clips share a linkId but each needs an identity of its own, or a set of chosen clips
  // couldn't tell them apart.
  for (int row : {0, 3, 10})
    for (Item& clip : ClipsOf(song, row)) clip.identity = NewIdentity();
  return song;
}

TEST(ClipDrag, TheGroupStopsAsOneAndAutomationTravelsAlong) {
  Project song = Song();
  const Project before = song;
  ClipDrag drag(song, Pick(song, {{0, 0}, {0, 1}}));
  EXPECT_EQ(drag.Move(song, 1), 1);
  EXPECT_EQ(RowText(song, 0), "3+2 9+4");
  EXPECT_EQ(RowText(song, 3), "3+2") << "the copy comes along";
  // The points at 2 and 4 lie in the first clip and go to 3 and 5, where one rests already. The
  // beat is listed once, so one of the two gives way.
  EXPECT_EQ(PointsText(song, 0), "0 3 5 15") << "the point that travels lies on the one that rests";
  // The last clip ends at 12 of 16 beats, so the whole group gets 4, counted from the start and
  // not from the 1 before.
  EXPECT_EQ(drag.Move(song, 100), 4);
  EXPECT_EQ(RowText(song, 0), "6+2 12+4");
  // The second clip now covers 12 to 16, and the resting point at 15 is gone from there. Move(0)
  // below has to bring it back.
  EXPECT_EQ(PointsText(song, 0), "0 5 6 8") << "the curve comes along to where another point lay";
  EXPECT_EQ(drag.Move(song, -100), -2);
  EXPECT_EQ(RowText(song, 0), "0+2 6+4");
  drag.Move(song, 0);
  EXPECT_TRUE(Equal(song, before, true));
}

TEST(ClipDrag, TheCurveIsCutAtTheClipsEndsAndHealsOnTheWayBack) {
  const std::vector<AutomationPoint> curves[] = {
      {{0, 1}, {32, 0}},
      {{0, 0.5f}, {16, 1}, {20, 0}, {32, 0.5f}, {64, 0.5f}},
      {{4, 0.2f, 0, kShapeInstant}, {24, 0.7f, 0, kShapeInstant}, {32, 0.1f}},
      {{18, 0.2f}},
      {{0, 1, 0.5f}, {20, 0, -0.5f}, {40, 1}},  // bent: what was cut is drawn in pieces from then on
  };
  for (const auto& curve : curves) {
    Project song;
    song.length = 64;
    song.tracks[0].items = {MakeItem(0, 16), MakeItem(16, 16)};
    song.tracks[0].envelopes = {MakeEnvelope(41, curve)};
    PrepareForEditing(song);
    const Project before = song;
    const auto value = [](const Project& song, float beat) {
      return song.tracks[0].envelopes[0].Evaluate(beat, 0);
    };
    // This drag is a temporary, and the way back uses a new one. What heals the curve must
    // therefore be in the song itself, not in the memory of a drag.
    ClipDrag(song, Pick(song, {{0, 1}})).Move(song, 24);
    // Samples lie half a beat off the clips' ends, where the curve may jump.
    for (float beat = 0.5f; beat < 16; ++beat) {
      EXPECT_NEAR(value(song, beat), value(before, beat), 0.001) << "the neighbour at " << beat;
      EXPECT_NEAR(value(song, 40 + beat), value(before, 16 + beat), 0.001) << "its own at " << beat;
    }
    ClipDrag(song, Pick(song, {{0, 1}})).Move(song, -24);
    for (const float beats : {0.f, 4.f}) {  // further on it lies partly over its own place
      ClipDrag(song, Pick(song, {{0, 1}})).Move(song, beats);
      ClipDrag(song, Pick(song, {{0, 1}})).Move(song, -beats);
      for (float beat = 0.5f; beat < 32; ++beat) EXPECT_NEAR(value(song, beat), value(before, beat), 0.001);
      // Straight and stepped curves must come back point for point. A bent one only has to sound
      // the same, which the loop above has checked.
      EXPECT_TRUE(Equal(song, before, true) || curve[0].curve != 0) << curve.size() << " by " << beats;
    }
  }
}

// It went up before the first note, and stayed up.
TEST(ClipDrag, AWheelRestsWhereItsClipWas) {
  Project song;
  song.tracks[0].items = {MakeItem(2, 4, {MakeNote(0, 1, 60)})};
  song.tracks[0].envelopes = {MakeEnvelope(kTargetModWheel, {{0, 0}, {1.5f, 0}, {1.5001f, 0.9f}})};
  PrepareForEditing(song);
  const auto wheel = [&] {
    std::string text;
    for (const float beat : {1.f, 1.7f, 3.f, 7.f, 9.f, 13.f})
      text += NumberText(song.tracks[0].envelopes[0].Evaluate(beat, 0)) + " ";
    return text;
  };
  const ClipSet clip = Pick(song, {{0, 0}});
  ClipDrag drag(song, clip);
  drag.Move(song, 3);
  drag.Move(song, 6);
  // The rise at 1.5 lies before the clip's start at 2 and still goes along: beat 1.7 reads 0 now,
  // and so does 13, behind the clip at 8 to 12.
  EXPECT_EQ(wheel(), "0 0 0 0 0.9 0 ");
  ClipDrag(song, clip).Move(song, -6);
  // Back at 2 the wheel is up inside the clip, but 1.7 stays 0: a new drag knows nothing of the
  // early rise.
  EXPECT_EQ(wheel(), "0 0 0.9 0 0 0 ");
  drag = ClipDrag(song, clip);
  drag.Move(song, 0);
  EXPECT_EQ(wheel(), "0 0 0.9 0 0 0 ");
  song.tracks[0].envelopes = {MakeEnvelope(kTargetModWheel, {{0, 0.9f}, {3, 0}})};  // up from the beginning
  DeleteClips(song, clip);
  EXPECT_TRUE(song.tracks[0].envelopes.empty());
}

TEST(ClipDrag, ItEndsWhenSomebodyElseChangesTheClipsBelow) {
  const std::function<void(Project&)> changes[] = {
      [](Project& song) { song.tracks[0].items.clear(); },
      [](Project& song) { song.tracks[0].items.insert(song.tracks[0].items.begin(), MakeItem(0, 1)); },
      [](Project& song) { song.tracks[0].envelopes.clear(); }};
  for (const auto& change : changes) {
    Project song = Song();
    ClipDrag drag(song, Pick(song, {{0, 0}}));
    drag.Move(song, 1);
    change(song);
    // Taken after the foreign change, so that the comparison shows the refused calls leave that
    // change alone.
    const Project after = song;
    EXPECT_EQ(drag.Move(song, 2), 0);
    EXPECT_EQ(drag.Pull(song, Edge::kEnd, 1, 1, 4), 0);
    EXPECT_FALSE(drag.ChangeRows(song, 1, RowKind::kBlock));
    EXPECT_TRUE(Equal(song, after, true));
  }
}

TEST(ClipDrag, ClipsFindRowsOfTheirKindOrStay) {
  Project song = Song();
  ClipDrag drag(song, Pick(song, {{0, 0}}));
  drag.Move(song, 1);
  EXPECT_FALSE(drag.ChangeRows(song, 5, RowKind::kBlock)) << "its copy would leave the blocks' tracks";
  EXPECT_TRUE(drag.ChangeRows(song, 2, RowKind::kBlock));
  EXPECT_EQ(RowText(song, 0), "8+4");
  EXPECT_EQ(RowText(song, 2), "3+2");
  EXPECT_EQ(RowText(song, 5), "3+2");
  // The lane for target 41 stays on row 0, and its points are back where they were before the move
  // by 1.
  EXPECT_EQ(PointsText(song, 0), "0 2 4 5 15");

  ClipDrag audio(song, Pick(song, {{10, 0}}));
  // Row 10 less 3 is a row for blocks, and there is no row 11. Row 9 is the empty first audio
  // track.
  EXPECT_FALSE(audio.ChangeRows(song, -3, RowKind::kAudio));
  EXPECT_FALSE(audio.ChangeRows(song, 1, RowKind::kAudio));
  EXPECT_TRUE(audio.ChangeRows(song, -1, RowKind::kAudio));
  EXPECT_EQ(RowText(song, kFirstAudioRow), "4+4");

  ClipDrag take(song, Pick(song, {{0, 0}, {kFirstAudioRow, 0}}));
  take.Move(song, 1);
  EXPECT_TRUE(take.ChangeRows(song, 1, RowKind::kAudio));
  EXPECT_EQ(RowText(song, kFirstAudioRow + 1), "5+4");
  EXPECT_EQ(RowText(song, 0), "9+4") << "the notes that were played with the voice keep their sound";
  EXPECT_EQ(RowText(song, 1), "");
}

TEST(ClipDrag, PullsAnEdgeWithOrWithoutTheNotes) {
  struct Case {
    Edge edge;
    float beats;
    bool stretch;
    const char *clip, *notes;
  };
  // Trimming the end keeps notes that lie beyond it, while trimming the start drops or cuts them:
  // 1.5 beats remove the first note and leave half of the second. Stretching scales them, so from
  // 2 beats to 0.25 each length of 1 becomes 0.125. The last case runs over the clip at 8 up to
  // the song's end.
  const Case cases[] = {
      {Edge::kEnd, 2, false, "2+4", "60:0+1 62:1+1"},
      {Edge::kEnd, -1.5f, false, "2+0.5", "60:0+1 62:1+1"},
      {Edge::kEnd, 2, true, "2+4", "60:0+2 62:2+2"},
      {Edge::kEnd, -9, true, "2+0.25", "60:0+0.125 62:0.125+0.125"},
      {Edge::kStart, 1.5f, false, "3.5+0.5", "62:0+0.5"},
      {Edge::kStart, -9, false, "0+4", "60:2+1 62:3+1"},
      {Edge::kStart, 1, true, "3+1", "60:0+0.5 62:0.5+0.5"},
      {Edge::kEnd, 90, false, "2+14", "60:0+1 62:1+1"},
  };
  for (const Case& c : cases) {
    Project song = Song();
    const Project before = song;
    ClipDrag drag(song, Pick(song, {{0, 0}}));
    drag.Pull(song, c.edge, 0.3f, 0.25f,
              c.stretch ? 2 : 0);  // what the hand did on its way counts for nothing
    drag.Pull(song, c.edge, c.beats, 0.25f, c.stretch ? 2 : 0);
    EXPECT_EQ(RowText(song, 0), std::string(c.clip) + " 8+4");
    EXPECT_EQ(NotesText(song.tracks[0].items[0]), c.notes) << c.clip;
    EXPECT_EQ(RowText(song, 3), c.clip);
    drag.PutBack(song);
    EXPECT_TRUE(Equal(song, before, true));
  }
}

TEST(ClipDrag, WhatIsStretchedTogetherStaysInTime) {
  Project song;
  song.length = 20;
  song.tracks[0].items = {MakeItem(4, 4, {MakeNote(2, 1, 60)})};
  song.tracks[1].items = {MakeItem(4, 6, {MakeNote(2, 1, 62)})};
  PrepareForEditing(song);
  ClipDrag drag(song, Pick(song, {{0, 0}, {1, 0}}));
  EXPECT_EQ(drag.Pull(song, Edge::kEnd, 2, 0.25f, 4), 2);
  // Both grow by the same factor, 6 / 4 = 1.5, so 6 beats become 9, and the notes at 2 in both
  // clips land on 3 together.
  EXPECT_EQ(RowText(song, 0), "4+6");
  EXPECT_EQ(RowText(song, 1), "4+9");
  EXPECT_EQ(NotesText(song.tracks[0].items[0]), "60:3+1.5");
  EXPECT_EQ(NotesText(song.tracks[1].items[0]), "62:3+1.5");
  drag.Pull(song, Edge::kEnd, 100, 0.25f, 4);
  EXPECT_EQ(RowText(song, 1), "4+16") << "the longer one comes to the end of the song";
  drag.Pull(song, Edge::kStart, -100, 0.25f, 4);
  EXPECT_EQ(RowText(song, 1), "0+10");
  EXPECT_EQ(WhyUnfit(song), "");
}

TEST(ClipDrag, AnAudioClipBeginsWhereItsSampleBegins) {
  for (const bool reverse : {false, true}) {
    Project song = Song();
    Item& clip = ClipsOf(song, 10)[0];
    clip.rate = 2;
    clip.reverse = reverse;
    const Edge sampleStart = reverse ? Edge::kEnd : Edge::kStart;
    const Edge other = reverse ? Edge::kStart : Edge::kEnd;
    const float out = reverse ? 1 : -1;
    ClipDrag drag(song, Pick(song, {{10, 0}}));
    // At rate 2 the sample's first unit lasts half a beat, so the edge stops after 0.5 however far
    // it is pulled.
    EXPECT_EQ(drag.Pull(song, sampleStart, 3 * out, 0.25f), 0.5f * out);
    EXPECT_EQ(clip.sourceOffset, 0);
    drag.Pull(song, sampleStart, -1 * out, 0.25f);
    // One beat inwards skips 2 of the sample, counted from the offset of 1 at the drag's start.
    EXPECT_EQ(clip.sourceOffset, 3);
    EXPECT_EQ(drag.Pull(song, other, -3 * out, 0.25f), -3 * out);
    EXPECT_EQ(clip.sourceOffset, 1);
    drag.Pull(song, other, -4 * out, 0.25f, 4);
    // Twice the length at half the rate plays the same piece of the sample, so its offset stays.
    EXPECT_EQ(clip.length, 8);
    EXPECT_EQ(clip.rate, 1);
    EXPECT_EQ(clip.sourceOffset, 1);
    EXPECT_EQ(WhyUnfit(song), "");
  }
}

}  // namespace
}  // namespace velmora_seq
