/*
 * Song makes a small project with a clip, lanes, a region and a second audio track; the cases
 * change one thing in it and look at what Equal, RestoreEdit, SetTempo, SetMeter, SetSongLength,
 * EnabledTrackMask and WhyUnfit make of it. Tempo and meter run through several of them: SetTempo
 * and SetMeter rescale what depends on them, and RestoreEdit has to do the same to an older state,
 * because an undo leaves tempo and meter as they are now. After changes of length or meter,
 * WhyUnfit is asked whether the song could still be saved.
 */
#include "instrument/sequencer/project.h"

#include <gtest/gtest.h>

#include <limits>
#include <tuple>

#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/songs.h"

namespace velmora_seq {
namespace {

Project Song() {
  Project song;
  song.tracks[2].items = {MakeItem(4, 4, {MakeNote(1, 1, 60), MakeNote(2, 1, 64)})};
  song.tracks[2].envelopes = {MakeEnvelope(41, {{0, 0.2f}, {4, 0.8f}})};
  song.regions = {{2, 6, "Verse"}};
  song.audioTracks.push_back({.name = "Drums", .items = {MakeClip(0, 4)}});
  song.audioTracks[1].envelopes = {MakeEnvelope(kTargetPan, {{0, 0.5f}})};
  return song;
}

TEST(Project, ComparesWhatWasEdited) {
  struct Case {
    const char* what;
    void (*change)(Project&);
    bool equal, strictlyEqual;
  };
  // Three kinds of change: those that count for both comparisons, those that count only for the
  // strict one, such as the tempo, and those that count for neither. Regions and gains may differ
  // by 0.00005 but not by 0.0002; the start of a note has no such margin. The lane in focus counts
  // on audio tracks only.
  const Case cases[] = {
      {"nothing", [](Project&) {}, true, true},
      {"tempo", [](Project& p) { p.tempo = 90; }, true, false},
      {"meter", [](Project& p) { p.meterNum = 3; }, true, false},
      {"lanes shown", [](Project& p) { p.tracks[0].lanesShown = true; }, true, false},
      {"audio lanes shown", [](Project& p) { p.audioTracks[0].lanesShown = true; }, true, false},
      {"focused audio lane", [](Project& p) { p.audioTracks[1].focusedEnvelope = 1; }, true, false},
      {"focused lane", [](Project& p) { p.tracks[2].focusedEnvelope = 1; }, true, true},
      {"lane name", [](Project& p) { p.tracks[2].envelopes[0].name = "Cutoff"; }, true, true},
      {"display flag", [](Project& p) { p.tracks[2].items[0].notes[0].playing = true; }, true, true},
      {"identity", [](Project& p) { p.tracks[2].items[0].notes[0].identity = 7; }, true, true},
      {"region by a hair", [](Project& p) { p.regions[0].start = 2.00005f; }, true, true},
      {"region", [](Project& p) { p.regions[0].start = 2.0002f; }, false, false},
      {"gain by a hair", [](Project& p) { p.audioTracks[0].gain = 1.00005f; }, true, true},
      {"gain", [](Project& p) { p.audioTracks[0].gain = 1.0002f; }, false, false},
      {"note by a hair", [](Project& p) { p.tracks[2].items[0].notes[0].start = 1.00001f; }, false, false},
      {"velocity", [](Project& p) { p.tracks[2].items[0].notes[1].velocity = 1; }, false, false},
      {"note count", [](Project& p) { p.tracks[2].items[0].notes.pop_back(); }, false, false},
      {"unlinked", [](Project& p) { p.tracks[2].unlinkMask = 2; }, false, false},
      {"point", [](Project& p) { p.tracks[2].envelopes[0].points[0].curve = 1; }, false, false},
      {"bypass", [](Project& p) { p.audioTracks[1].envelopes[0].bypass = true; }, false, false},
      {"reversed clip", [](Project& p) { p.audioTracks[1].items[0].reverse = true; }, false, false},
      {"audio track", [](Project& p) { p.audioTracks.pop_back(); }, false, false},
      {"loop", [](Project& p) { p.loopEnd = 4; }, false, false},
  };
  for (const Case& c : cases) {
    Project changed = Song();
    c.change(changed);
    EXPECT_EQ(Equal(Song(), changed, false), c.equal) << c.what;
    EXPECT_EQ(Equal(Song(), changed, true), c.strictlyEqual) << c.what;
  }
}

TEST(Project, UndoKeepsTempoMeterAndView) {
  Project current = Song(), stored = Song();
  current.tempo = 90;
  current.meterDen = 8;
  // Neither focus fits the restored song. Track 2 gets three lanes, so 5 becomes 2; track 3 has
  // none, so -1 becomes 0.
  current.tracks[2].focusedEnvelope = 5;
  current.tracks[3].focusedEnvelope = -1;
  // Without a second audio track here there is no present view to keep for it, so the stored
  // lanesShown comes back.
  current.audioTracks.pop_back();
  stored.tracks[2].envelopes.resize(3);
  stored.tracks[2].items[0].notes[0].playing = true;
  stored.audioTracks[1].lanesShown = true;

  const Project restored = RestoreEdit(current, stored);
  EXPECT_EQ(restored.tempo, 90);
  EXPECT_EQ(restored.meterDen, 8);
  EXPECT_EQ(restored.tracks[2].focusedEnvelope, 2);
  EXPECT_EQ(restored.tracks[3].focusedEnvelope, 0);
  EXPECT_FALSE(restored.tracks[2].items[0].notes[0].playing);
  EXPECT_TRUE(restored.audioTracks[1].lanesShown);
}

TEST(Project, ClipsStayOnTheBeatWhenTheTempoChanges) {
  Project song = Song();
  // Refers into the song, so it shows each change of tempo made below. The copy in before keeps
  // the old values.
  Item& clip = song.audioTracks[1].items[0];
  clip.sourceOffset = 2;
  const Project before = song;
  SetTempo(song, 60);
  // Half the tempo is half the rate, 1 * 60 / 120, and the offset shrinks alike, from 2 to 1.
  EXPECT_FLOAT_EQ(clip.rate, 0.5f);
  EXPECT_FLOAT_EQ(clip.sourceOffset, 1);
  // Out of range, so it is ignored and not brought to the nearest tempo that is allowed.
  SetTempo(song, 1000);
  EXPECT_EQ(song.tempo, 60);

  // An undone edit from the old tempo sounds as the clips do now.
  const Project restored = RestoreEdit(song, before);
  EXPECT_FLOAT_EQ(restored.audioTracks[1].items[0].rate, 0.5f);

  for (const double tempo : {97.0, 33.3, 211.0, 120.0}) SetTempo(song, tempo);
  // Compared exactly: after a round of odd tempos no rounding error may be left in the rate.
  EXPECT_EQ(clip.rate, 1);
}

TEST(Project, HasWholeBarsInAnyMeter) {
  struct Case {
    int num, den;
    float empty, full;
  };
  Project empty, full;
  std::tie(empty.loopStart, empty.loopEnd) = std::pair(8.f, 16.f);
  full.tracks[2].items = {MakeItem(0, 4, {MakeNote(0, 1, 60)})};
  full.regions = {{14, 16, "end"}};
  // The empty song keeps its four bars: 4 * 3 = 12, 4 * 5 = 20, 4 * 3.5 = 14. The full one takes
  // as many bars as reach its region's end on 16: six of 3 beats make 18, five of 3.5 make 17.5.
  // Both are changed again and again, so a meter must not add to the length that the one before
  // has left.
  for (const Case& c : {Case{3, 4, 12, 18}, Case{5, 4, 20, 20}, Case{6, 8, 12, 18}, Case{7, 8, 14, 17.5f},
                        Case{4, 4, 16, 16}}) {
    SCOPED_TRACE(std::to_string(c.num) + "/" + std::to_string(c.den));
    for (Project* song : {&empty, &full}) SetMeter(*song, c.num, c.den);
    EXPECT_EQ(empty.length, c.empty);
    // The loop begins after two of four bars in each meter, which is half the song.
    EXPECT_NEAR(empty.loopStart, c.empty / 2, 0.0001);
    EXPECT_EQ(full.length, c.full);
    EXPECT_TRUE(WhyUnfit(empty).empty() && WhyUnfit(full).empty());
  }

  // An undo brings back what was there in the meter of today.
  Project waltz = full;
  SetMeter(waltz, 3, 4);
  Project restored = RestoreEdit(waltz, full);
  // The stored song has 16 beats, but in three-four time it needs six bars. Back in four-four time
  // nothing of that is left.
  EXPECT_EQ(restored.length, 18);
  SetMeter(restored, 4, 4);
  EXPECT_EQ(restored.length, 16);

  // This clip ends on 18, so four bars of 4 are too few and a fifth is added.
  waltz.tracks[2].items.push_back(MakeItem(15, 3, {MakeNote(2, 1, 60)}));
  SetMeter(waltz, 4, 4);
  EXPECT_EQ(waltz.length, 20) << "no note is lost";
  SetSongLength(waltz, 512);
  SetMeter(waltz, 3, 4);
  // 170 bars of 3 beats. One more would end on 513, beyond the 512 that were set.
  EXPECT_EQ(waltz.length, 510);
  EXPECT_TRUE(WhyUnfit(waltz).empty());
}

TEST(Project, MutedAndSoloedTracks) {
  Project song;
  song.tracks[0].muted = song.tracks[9].muted = true;
  // Bits 1 to 8 of ten; bits 0 and 9 are muted.
  EXPECT_EQ(EnabledTrackMask(song), 0x1FE);
  song.tracks[1].solo = song.tracks[3].solo = song.tracks[3].muted = true;
  // Track 3 is soloed and muted, and muted wins.
  EXPECT_EQ(EnabledTrackMask(song), 1 << 1);
  Project other;
  other.audioTracks[0].solo = true;
  // A solo on an audio track silences the other tracks too.
  EXPECT_EQ(EnabledTrackMask(other), 0);
}

TEST(Project, SaysWhatIsTooMuchOrOutOfRange) {
  EXPECT_EQ(WhyUnfit(Project()), "");
  EXPECT_EQ(WhyUnfit(Song()), "");
  const float nan = std::numeric_limits<float>::quiet_NaN();
  Project song = Song();
  // Song already has two notes on track 2, so the limit is reached exactly and one more note is
  // too many.
  song.tracks[1].items = {MakeItem(0, 4, std::vector<Note>(kMaxNotes - 2, MakeNote(0, 1, 60)))};
  EXPECT_EQ(WhyUnfit(song), "");
  song.tracks[1].items[0].notes.push_back(MakeNote(0, 1, 60));
  EXPECT_EQ(WhyUnfit(song), "The song holds more than 131072 notes.");
  song = Song();
  // NaN is neither below a minimum nor above a maximum, so a check that only looks for those two
  // would let it pass.
  song.tracks[2].items[0].notes[0].start = nan;
  EXPECT_NE(WhyUnfit(song), "");
  song = Song();
  song.audioTracks[1].items[0].rate = nan;
  EXPECT_NE(WhyUnfit(song), "");
  song = Song();
  song.regions[0].name.assign(65, 'x');
  EXPECT_EQ(WhyUnfit(song), "The name of a region is longer than 64 bytes.");
  song = Song();
  // A song needs at least one audio track.
  song.audioTracks.clear();
  EXPECT_NE(WhyUnfit(song), "");
}

TEST(Project, AShorterSongCutsLoopAndRegions) {
  Project song;
  song.loopStart = 4;
  song.loopEnd = 12;
  song.regions = {{0, 4, "A"}, {4, 16, "B"}, {8, 12, "C"}};
  SetSongLength(song, 8);
  // The loop from 4 to 12 and region B are cut at 8. Region C begins there, so nothing of it is
  // left and it goes.
  EXPECT_EQ(song.loopEnd, 8);
  ASSERT_EQ(song.regions.size(), 2u);
  EXPECT_EQ(song.regions[1].end, 8);
  SetSongLength(song, 4);
  // The loop would begin at the song's end and is removed rather than left empty.
  EXPECT_FALSE(song.HasLoop());
  EXPECT_EQ(WhyUnfit(song), "");
}

}  // namespace
}  // namespace velmora_seq
