/*
 * Checks how notes of one key, and clips as a whole, are merged into one. Notes are chosen by
 * index, and a joined note reaches from the earliest start to the latest end, as far as the clip
 * goes.
 */
#include "instrument/sequencer/joining.h"

#include <gtest/gtest.h>

#include "instrument/sequencer/songs.h"

namespace velmora_seq {
namespace {

TEST(Joining, NeedsTwoNotesOfOneKey) {
  const Item item = MakeItem(0, 4, {MakeNote(0, 1, 60), MakeNote(1, 1, 62), MakeNote(2, 1, 60)});
  EXPECT_TRUE(CanJoinNotes(item, {2, 0}));
  // An index given twice counts once, and those outside the list are passed over.
  EXPECT_FALSE(CanJoinNotes(item, {2, 2}));
  EXPECT_FALSE(CanJoinNotes(item, {0, 5, -1}));
  EXPECT_FALSE(CanJoinNotes(item, {0, 1}));
}

TEST(Joining, NotesOfEachKeyBecomeOne) {
  Item item = MakeItem(0, 4,
                       {MakeNote(2, 1, 60, 50, 3), MakeNote(0, 1, 60, 90, 5), MakeNote(3, 0.5f, 60),
                        MakeNote(1, 1, 64), MakeNote(3, 4, 70, 80), MakeNote(2.5f, 0.1f, 70, 70)});
  std::vector<int> selection;
  ASSERT_TRUE(JoinNotes(item, {0, 1, 3, 4, 5}, &selection));
  ASSERT_EQ(item.notes.size(), 4u);
  const Note& joined = item.notes[0];
  EXPECT_EQ(joined.start, 0);
  EXPECT_EQ(joined.length, 3);
  // Velocity and tag come from the note that starts first, not from the one listed first.
  EXPECT_EQ(joined.velocity, 90);
  EXPECT_EQ(joined.tag, 5);
  EXPECT_EQ(item.notes[2].pitch, 70);
  EXPECT_FLOAT_EQ(item.notes[2].length, 1.5f);  // cut where the clip ends
  // Notes are sorted by start afterwards. The unchosen one at 3 is last and isn't selected.
  EXPECT_EQ(selection, (std::vector<int>{0, 1, 2}));

  Item beyond = MakeItem(0, 4, {MakeNote(5, 1, 60), MakeNote(6, 1, 60)});
  ASSERT_TRUE(JoinNotes(beyond, {0, 1}));
  // Both lie behind the clip's end at 4, where cutting would leave less than nothing, so a least
  // length remains.
  EXPECT_FLOAT_EQ(beyond.notes[0].length, 0.01f);
}

TEST(Joining, ClipsBecomeOneThatSoundsTheSame) {
  const Item joined = JoinItems(
      {MakeItem(4, 4, {MakeNote(0, 1, 60)}), MakeItem(0, 2, {MakeNote(1.5f, 1, 62), MakeNote(2, 1, 64)})});
  EXPECT_EQ(joined.start, 0);
  EXPECT_EQ(joined.length, 8);
  EXPECT_FALSE(joined.unique);
  // In the clip of 2 beats, the note at 1.5 is cut to 0.5 and the one at 2 is dropped.
  ASSERT_EQ(joined.notes.size(), 2u);
  EXPECT_EQ(joined.notes[0].start, 1.5f);
  EXPECT_EQ(joined.notes[0].length, 0.5f);
  EXPECT_EQ(joined.notes[1].start, 4);
}

}  // namespace
}  // namespace velmora_seq
