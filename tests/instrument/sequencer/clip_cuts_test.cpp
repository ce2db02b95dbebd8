/*
 * Checks that cutting a clip, moving its beginning and copying it lose no notes and strike none
 * twice. CutNotes shares the notes out between two halves, JoinItems must bring back the whole,
 * and MoveStart hides notes and gives them back. Notes count from their clip's start, and
 * NotesText writes them as pitch:start+length.
 */
#include "instrument/sequencer/clip_cuts.h"

#include <gtest/gtest.h>

#include "instrument/sequencer/clipboard.h"
#include "instrument/sequencer/joining.h"
#include "instrument/sequencer/song_rows.h"

namespace velmora_seq {
namespace {

TEST(ClipCuts, ANoteThatReachesAHairOverACutIsStruckOnce) {
  struct Case {
    float start, length;
    const char *first, *second;
  };
  // A note 0.03 before the cut moves to the second clip and starts at 0, while one 0.125 before it
  // is split. A tail of 0.0625 behind the cut stays with the first clip and makes no new note.
  const Case cases[] = {
      {3.97f, 1.03f, "", "60:0+1"},          // came early
      {3.5f, 0.5625f, "60:3.5+0.5625", ""},  // rings on; the clip's end cuts it
      {3, 2, "60:3+1", "60:0+1"},
      {3.75f, 0.25f, "60:3.75+0.25", ""},
      {4, 1, "", "60:0+1"},
      {3.875f, 1, "60:3.875+0.125", "60:0+0.875"},  // a 32nd before the bar was meant
  };
  for (const Case& c : cases) {
    const Item whole = MakeItem(0, 8, {MakeNote(c.start, c.length, 60)});
    // Both halves still hold every note here, and CutNotes sorts out which keeps what.
    Item first = whole, second = whole;
    first.length = second.start = second.length = 4;
    CutNotes(first, second, 4);
    EXPECT_EQ(NotesText(first), c.first);
    ASSERT_EQ(second.notes.size(), *c.second ? 1u : 0u) << c.start;
    if (*c.second) {
      // Skips "60:0+" to reach the length, which rounding keeps from being exact.
      EXPECT_NEAR(second.notes[0].length, std::stof(std::string(c.second).substr(5)), 1e-5);
    }
    EXPECT_EQ(NotesText(JoinItems({first, second})), NotesText(whole));
  }
}

TEST(ClipCuts, AKeyThatIsStruckAgainAtTheCutStaysTwoNotes) {
  const Item whole = MakeItem(
      0, 8, {MakeNote(3, 1, 60), MakeNote(3, 1.0625f, 62), MakeNote(4, 1, 60), MakeNote(4.0625f, 1, 62)});
  Item first = whole, second = whole, pulled = whole;
  first.length = second.start = second.length = 4;
  CutNotes(first, second, 4);
  // Two strokes of one key that meet at the cut look much like one note that was split, but must
  // not be joined.
  EXPECT_EQ(NotesText(JoinItems({first, second})), NotesText(whole));
  MoveStart(pulled, 4);
  MoveStart(pulled, -4);
  EXPECT_EQ(NotesText(pulled), NotesText(whole));
}

TEST(ClipCuts, ACopyLiesRightBehindAShortenedClip) {
  struct Case {
    float start, length;
    float behind;
  };
  for (const Case& c : {Case{7.97f, 1, 8},  // the next bar's first note, which isn't played any more
                        {7.9f, 0.1f, 8},    // it swings, but no further than to the line
                        {7.97f, 0.04f, 8},  // a stroke
                        {3.97f, 1, 8}}) {
    Project song;
    song.tracks[0].items = {MakeItem(0, 8, {MakeNote(0, 1, 60), MakeNote(c.start, c.length, 60)})};
    PrepareForEditing(song);
    EXPECT_EQ(CopyClips(song, Pick(song, {{0, 0}})).Stride(4), c.behind) << c.start;
  }
  Project take;  // whose last stroke came early, and is still in it
  take.tracks[0].items = {MakeItem(0, 8.3f, {MakeNote(0, 1, 60), MakeNote(7.97f, 0.33f, 60)})};
  PrepareForEditing(take);
  // The clip itself runs to 8.3 here, so the copy goes to the next multiple of 4.
  EXPECT_EQ(CopyClips(take, Pick(take, {{0, 0}})).Stride(4), 12);
}

TEST(ClipCuts, WhatTheBeginningHidesComesBack) {
  const Item whole =
      MakeItem(0, 8, {MakeNote(0, 1, 60), MakeNote(1, 4, 62), MakeNote(4, 1, 62), MakeNote(6, 1, 64)});
  Item clip = whole;
  MoveStart(clip, 2);
  // The 62 that began at beat 1 and lasted 4 is still heard for 3 beats, so it stays, shortened,
  // at the new start.
  EXPECT_EQ(NotesText(clip), "62:0+3 62:2+1 64:4+1");
  MoveStart(clip, 3);
  EXPECT_EQ(NotesText(clip), "64:1+1");
  clip.notes[0].pitch = 65;
  MoveStart(clip, -5);
  EXPECT_EQ(NotesText(clip), "60:0+1 62:1+4 62:4+1 65:6+1");
  // What is hidden waits in before, which must be empty once everything is back, or notes would
  // return twice.
  EXPECT_TRUE(clip.before.empty());

  MoveStart(clip, 2);
  clip.notes[0].pitch = 70;  // what is heard of a note that began earlier
  MoveStart(clip, -2);
  // The changed part no longer matches its hidden beginning, so the old note comes back as two: 62
  // for one beat, then 70 for three.
  EXPECT_EQ(NotesText(clip), "60:0+1 62:1+1 70:2+3 62:4+1 65:6+1");
}

}  // namespace
}  // namespace velmora_seq
