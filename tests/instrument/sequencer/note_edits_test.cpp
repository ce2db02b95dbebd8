/*
 * Checks the edits on the notes of one clip: dragging, mirroring, splitting, joining, copying and
 * adding. Notes are chosen by identity and not by index, because edits sort them anew. Each test
 * starts from the fixture's chord and single note and reads the result as text, with key, start
 * and length. The end of the clip limits what an edit may do, and notes hidden behind it keep
 * their values.
 */
#include "instrument/sequencer/note_edits.h"

#include <gtest/gtest.h>

#include "instrument/sequencer/song_rows.h"

namespace velmora_seq {
namespace {

class NoteEdits : public testing::Test {
 protected:
  static Item Clip(float length, std::vector<Note> notes) {
    Item clip = MakeItem(0, length, std::move(notes));
    for (Note& note : clip.notes) note.identity = NewIdentity();
    return clip;
  }
  // The indices count in the clip's present order, so a choice made after an edit may mean other
  // notes than the same numbers before.
  static NoteChoice Choose(const Item& clip, std::initializer_list<int> indices) {
    NoteChoice chosen;
    for (const int i : indices) chosen.insert(clip.notes[i].identity);
    return chosen;
  }
  // A chord and what follows.
  Item clip = Clip(4, {MakeNote(0.5f, 0.5f, 60), MakeNote(0.5f, 0.5f, 64), MakeNote(2, 1.5f, 67)});
};

TEST_F(NoteEdits, AGroupStopsAsOneAtTheBorders) {
  const NoteDrag all(clip, Choose(clip, {0, 1, 2}));
  // The last note ends at 3.5 in a clip of 4, so the whole group moves by 0.5. Each Move starts
  // from the places noted when the drag began, not from the last result.
  all.Move(clip, 9, 0);
  EXPECT_EQ(NotesText(clip), "60:1+0.5 64:1+0.5 67:2.5+1.5");
  all.Move(clip, 9, 0, 1);
  EXPECT_EQ(NotesText(clip), "60:0.5+0.5 64:0.5+0.5 67:2+1.5") << "there is no room for a whole step";
  // The chord can go back by 0.5 only, and 67 can rise by 60 to 127, so the others rise by 60 too.
  all.Move(clip, -9, 100);
  EXPECT_EQ(NotesText(clip), "120:0+0.5 124:0+0.5 127:1.5+1.5");
  all.Move(clip, 0, 0);
  EXPECT_EQ(NotesText(clip), "60:0.5+0.5 64:0.5+0.5 67:2+1.5") << "the way back leads back";
  NoteDrag(clip, Choose(clip, {0, 2})).Stretch(clip, 1, 0.25f);
  EXPECT_EQ(NotesText(clip), "60:0.5+1.5 64:0.5+0.5 67:2+2") << "each up to the clip's end";

  clip.length = 1.5f;  // while they are chosen
  // Key 60 is heard from 0.5 to 1.5, so shortening starts from that one beat and not from its
  // stored 1.5.
  NoteDrag(clip, Choose(clip, {0, 2})).Stretch(clip, -0.5f, 0.25f);
  EXPECT_EQ(NotesText(clip), "60:0.5+0.5 64:0.5+0.5 67:2+2") << "what it hides keeps its length";
}

TEST_F(NoteEdits, AChoiceStaysWithItsNotes) {
  const NoteChoice first = Choose(clip, {0});
  // An empty choice means the whole clip: 67 goes to 4 - 2 - 1.5 = 0.5.
  MirrorNotes(clip, {});
  EXPECT_EQ(NotesText(clip), "67:0.5+1.5 60:3+0.5 64:3+0.5");
  SetVelocity(clip, first, 20);
  EXPECT_EQ(clip.notes[1].velocity, 20);
  MirrorNotes(clip, Choose(clip, {0, 1}));
  EXPECT_EQ(NotesText(clip), "60:0.5+0.5 67:2+1.5 64:3+0.5") << "within their own time";
  EXPECT_TRUE(SplitNotes(clip, Choose(clip, {0, 1}), 2.5f));
  EXPECT_EQ(NotesText(clip), "60:0.5+0.5 67:2+0.5 67:2.5+1 64:3+0.5");
  EraseNotes(clip, first);
  EXPECT_EQ(NotesText(clip), "67:2+0.5 67:2.5+1 64:3+0.5");
  NoteChoice halves = Choose(clip, {0, 1, 2});
  // The joined note takes the place of its halves, and the choice is brought up to date with it.
  EXPECT_TRUE(JoinNotes(clip, halves));
  EXPECT_EQ(NotesText(clip), "67:2+1.5 64:3+0.5");
  EXPECT_EQ(halves, Choose(clip, {0, 1}));
}

TEST_F(NoteEdits, AMirrorLeavesOutWhatTheClipsEndHides) {
  Item trimmed =
      MakeItem(0, 2, {MakeNote(0, 0.5f, 60), MakeNote(1, 2, 62), MakeNote(2, 1, 64), MakeNote(3, 1, 65)});
  // Key 62 counts only up to the end at 2, so it becomes one beat long and lands at 0.
  MirrorNotes(trimmed, {});
  EXPECT_EQ(NotesText(trimmed), "62:0+1 60:1.5+0.5 64:2+1 65:3+1");
}

TEST_F(NoteEdits, CopiesFollowEachOtherUpToTheClipsEnd) {
  const auto copied = CopyNotes(clip, Choose(clip, {0, 2}));
  EXPECT_EQ(LengthOfNotes(copied), 3);
  clip.length = 4.5f;
  // The copy of 67 lies 1.5 after the first note: pasted at 3 it would start at 4.5, the clip's
  // end. From 2.5 it starts at 4 and is cut to 0.5.
  EXPECT_EQ(PasteNotes(clip, copied, 3).size(), 1u) << "the other one would begin at its end";
  EXPECT_EQ(PasteNotes(clip, copied, 2.5f).size(), 2u);
  EXPECT_EQ(NotesText(clip), "60:0.5+0.5 64:0.5+0.5 67:2+1.5 60:2.5+0.5 60:3+0.5 67:4+0.5");
}

// Both would be heard as a flam.
TEST_F(NoteEdits, ACopyTakesThePlaceOfTheSameNote) {
  const auto copied = CopyNotes(clip, Choose(clip, {0, 1}));  // 60 and 64
  clip.notes.push_back(MakeNote(3.06f, 1, 64));
  clip.notes.push_back(MakeNote(3.5f, 0.25f, 60));
  // The 64 at 3.06 is near enough to the copy at 3 to be replaced. The 60 at 3.5 begins where its
  // copy ends and stays.
  PasteNotes(clip, copied, 3);
  EXPECT_EQ(NotesText(clip), "60:0.5+0.5 64:0.5+0.5 67:2+1.5 60:3+0.5 64:3+0.5 60:3.5+0.25");
}

TEST_F(NoteEdits, ANewNoteIsOneStepLong) {
  // The result is the new note's identity, or 0 when it would begin at the clip's end. At 3.75
  // only 0.25 of the step is left.
  EXPECT_NE(AddNote(clip, 1, 0.5f, 72), 0u);
  EXPECT_NE(AddNote(clip, 3.75f, 0.5f, 74), 0u);
  EXPECT_EQ(AddNote(clip, 4, 0.5f, 76), 0u);
  EXPECT_EQ(NotesText(clip), "60:0.5+0.5 64:0.5+0.5 67:2+1.5 72:1+0.5 74:3.75+0.25");
}

}  // namespace
}  // namespace velmora_seq
