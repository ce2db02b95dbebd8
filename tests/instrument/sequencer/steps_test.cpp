/*
 * Checks how keys become notes in a clip: when a strike begins a new chord, how the cursor steps
 * through a clip and wraps, and where a track gets a new clip. Note starts count from the start of
 * their clip, not of the track.
 */
#include "instrument/sequencer/steps.h"

#include <gtest/gtest.h>

#include "instrument/sequencer/songs.h"

namespace velmora_seq {
namespace {

TEST(Steps, KeysThatAreStruckTogetherAreOneChord) {
  ChordTimer timer;
  // The gap counts from the last strike, not from the chord's first: 0.1 is 0.06 after 0.04 and
  // still belongs, while 0.29 is 0.09 after 0.2 and begins anew.
  const double strikes[] = {0, 0.04, 0.1, 0.2, 0.29, 0.33};
  const bool begins[] = {true, false, false, true, true, false};
  for (int i = 0; i < 6; ++i) {
    EXPECT_EQ(timer.IsOver(strikes[i]), begins[i]) << i;
    timer.Add(strikes[i]);
  }
  EXPECT_FALSE(timer.IsOver(0.4));
  EXPECT_TRUE(timer.IsOver(0.42));
}

TEST(Steps, FillAClipAndBeginAnewAtItsEnd) {
  Item clip = MakeItem(8, 1.25f);
  float cursor = 0;
  // The cursor goes 0, 0.5, 1 and then back to 0, as 1.5 lies past the end, so the second 60 meets
  // the first.
  for (const int key : {60, 62, 64, 60}) {
    EnterStep(clip, cursor, 0.5f, key, 90);
    cursor = NextStep(cursor, 0.5f, clip.length);
  }
  ASSERT_EQ(clip.notes.size(), 3u);
  EXPECT_EQ(clip.notes[2].start, 1);
  EXPECT_EQ(clip.notes[2].length, 0.25f) << "cut at the end";
  EXPECT_EQ(clip.notes[0].velocity, 90) << "struck again";
  cursor = 1.25f;  // the clip was cut meanwhile
  EnterStep(clip, cursor, 0.5f, 70, 90);
  EXPECT_EQ(clip.notes.back().start, 0);
}

TEST(Steps, MakeAClipWhereNoneLies) {
  Track track;
  track.items = {MakeItem(0, 5), MakeItem(6.5f, 4)};
  EXPECT_EQ(EnterStep(track, 5.5f, 0.5f, 4, 16, 60, 100), 2);
  EXPECT_EQ(track.items[2].start, 5);
  EXPECT_EQ(track.items[2].length, 1.5f) << "between the others";
  EXPECT_EQ(track.items[2].notes[0].start, 0.5f);
  EXPECT_EQ(EnterStep(track, 7, 0.5f, 4, 16, 60, 100), 1);
  EXPECT_EQ(EnterStep(track, 15, 2, 4, 16, 60, 100), 3);
  EXPECT_EQ(track.items[3].start + track.items[3].length, 16);
}

TEST(Steps, AChordIsCapturedKeyByKey) {
  Item clip = MakeItem(0, 4);
  // The second round finds both keys there already and must change their velocity, not add notes.
  for (const int velocity : {50, 80}) {
    for (const int key : {48, 52}) CaptureNote(clip, key, velocity);
  }
  ASSERT_EQ(clip.notes.size(), 2u);
  EXPECT_EQ(clip.notes[1].length, 4);
  EXPECT_EQ(clip.notes[1].velocity, 80);
}

}  // namespace
}  // namespace velmora_seq
