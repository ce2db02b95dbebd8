/*
 * Keeps two states of a song, the second built upon the first, and checks that unchanged tracks
 * are shared while each state still gives back its own song.
 */
#include "instrument/sequencer/kept_song.h"

#include <gtest/gtest.h>

#include "instrument/sequencer/songs.h"

namespace velmora_seq {
namespace {

TEST(KeptSong, HoldsOnlyWhatChangedAndGivesAllOfItBack) {
  Project song;
  song.length = 64;
  for (int t = 0; t < kOscTracks; ++t)
    song.tracks[t].items = {{.start = 1, .length = 4, .notes = {{.start = 0, .pitch = 60 + t}}}};
  song.audioTracks.push_back({.name = "Voice", .items = {{.samplePath = "a.wav"}}});
  const KeptSong first(song);
  song.tracks[2].items[0].notes[0].playing = true;  // shown, no edit
  song.tracks[3].items[0].notes[0].pitch = 10;
  song.regions = {{0, 8, "Intro"}};
  const KeptSong second(song, &first);
  // Only track 3 was edited; the playing flag on track 2 doesn't count as a change.
  for (int t = 0; t < kTracks; ++t) EXPECT_EQ(second.SharesTrack(t, first), t != 3) << t;
  EXPECT_TRUE(Equal(second.Song(), song, true));
  EXPECT_EQ(first.Song().tracks[3].items[0].notes[0].pitch, 63);
}

}  // namespace
}  // namespace velmora_seq
