/*
 * Songs are written into a byte chunk and read back, and three things are compared: the position
 * that Read returns, the song it leaves and what WhyUnfit says about it. Read returns the end of
 * the section, the position it was given when no song begins there, or -1 when a song is there but
 * can't be taken; in the last two cases the song is left as a new one. FullSong supplies today's
 * format and OldSong builds sections of earlier versions byte by byte. Damaged sections and songs
 * right at a limit show that reader and limits agree.
 */
#include "instrument/sequencer/project_chunk.h"

#include <gtest/gtest.h>

#include <random>

#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/songs.h"

namespace velmora_seq {
namespace {

using iplug::IByteChunk;

// A song with one of everything.
Project FullSong() {
  // A new project already has one audio track, so the drums become audioTracks[1]. The cases on
  // limits count on what is here: two items and two notes on track 1, one lane on track 8, and one
  // point in the audio lanes.
  Project song;
  song.length = 24.5f;
  song.tempo = 133.25;
  song.loopStart = 4;
  song.loopEnd = 8;
  song.meterNum = 6;
  song.meterDen = 8;
  song.tracks[1].solo = true;
  song.tracks[1].linkGroup = 3;
  song.tracks[1].explicitLinkId = 4;
  song.tracks[1].unlinkMask = 0x81;
  song.tracks[1].items = {MakeItem(4, 4, {MakeNote(1, 9, 60, 90, 5), MakeNote(2, 0.5f, 127, 1)}),
                          MakeItem(9, 1)};
  song.tracks[1].items[0].linkId = 12;
  song.tracks[1].items[1].unique = true;
  song.tracks[8].envelopes = {MakeEnvelope(2300, {{0, 0.25f, 0.5f, kShapeBezier}, {4, 1, 0, kShapeInstant}})};
  song.tracks[8].envelopes[0].name = "Größe";
  song.tracks[8].envelopes[0].bypass = true;
  song.regions = {{0, 4, "Intro"}, {4, 24.5f, ""}};
  AudioTrack drums{.name = "Drums", .muted = true, .gain = 1.5f, .items = {MakeClip(-0.0f, 700, "/a/b.wav")}};
  drums.items[0].sourceOffset = -1.5f;
  drums.items[0].rate = 0.5f;
  drums.items[0].resample = false;
  drums.items[0].reverse = true;
  drums.envelopes = {MakeEnvelope(kTargetPan, {{1, 0.5f}}), MakeEnvelope(kTargetVolume, {})};
  drums.focusedEnvelope = 1;
  song.audioTracks.push_back(drums);
  return song;
}

// Sections as earlier versions of the instrument wrote them: one note, one lane with a point, one region, and
// an audio track with a clip that keeps its pitch at double speed.
struct OldSong {
  int version;
  float length = 16;
  float noteLength = 1;
  int audioTracks = 1;

  IByteChunk Section() const {
    IByteChunk chunk;
    // Writes its values in turn, but only from the given version on. The type of each argument
    // decides how many bytes it takes: an int in place of a char or a bool would shift all that
    // follows.
    const auto since = [&](int first, auto... values) {
      if (version >= first) (chunk.Put(values), ...);
    };
    since(0, 'Q', 'E', 'S', 'M', version, length, 120.0);
    since(3, 0.0f, 0.0f);
    since(14, 3, 4);
    // Version 1 had nine tracks, later ones ten. The last one is the only one that is muted, so
    // that it can be told from the others after loading.
    for (int t = 0; t < (version == 1 ? 9 : 10); ++t) {
      const bool last = t == (version == 1 ? 8 : 9);
      since(1, last, false);
      since(2, true, 0);
      since(4, 7);
      since(15, 0, char{0});
      since(1, 1);
      since(2, 1);
      // The note begins on 3 in a clip of 4 beats, so a noteLength above 1 sticks out of the clip.
      // Its pitch tells the track: 67 on track 7.
      since(1, 2.0f, 4.0f, 0, false, 1, 3.0f, noteLength, 60 + t, 100, -1);
      since(2, t, false, 0, 1, 0.0f, 0.5f, 0.0f);
      since(7, char{2});
    }
    since(5, 1, 0.0f, 4.0f, 1, 'A');
    since(6, audioTracks);
    for (int t = 0; t < audioTracks; ++t) {
      since(6, 1, 'B', false, false, 1.0f, 1, 0.0f, 4.0f, 0.0f, 2.0f);
      since(9, false);
      since(11, true);
      since(6, 1, 'c');
      since(13, false, 0, 0);
    }
    return chunk;
  }
  int Read(Project& song) const { return velmora_seq::Read(Section(), 0, song); }
};

TEST(ProjectChunk, ASongComesBackWhole) {
  IByteChunk chunk;
  chunk.PutStr("before");
  const int start = chunk.Size();
  Write(chunk, FullSong());
  const int end = chunk.Size();
  chunk.PutStr("behind");
  // The song lies between two strings, so a reader that starts or stops at the wrong byte is
  // noticed.
  Project song;
  ASSERT_EQ(Read(chunk, start, song), end);
  EXPECT_TRUE(Equal(song, FullSong(), true));
  // Equal doesn't look at lane names, so the name is compared by itself.
  EXPECT_EQ(song.tracks[8].envelopes[0].name, "Größe");
  IByteChunk again;
  Write(again, song);
  EXPECT_EQ(again.Size(), end - start);
}

TEST(ProjectChunk, AnEmptySongTakes313Bytes) {
  IByteChunk chunk;
  Write(chunk, Project());
  // The size is pinned because any field that is added or widened changes the format, and older
  // sections then need a version of their own to be told apart.
  EXPECT_EQ(chunk.Size(), 313);
  // Starts out full, to show that reading leaves nothing of the old song.
  Project song = FullSong();
  EXPECT_EQ(Read(chunk, 0, song), 313);
  EXPECT_TRUE(Equal(song, Project(), true));
}

TEST(ProjectChunk, OtherDataIsNoSong) {
  IByteChunk chunk;
  // PutStr puts a length of four bytes before the text, so position 0 holds no song mark and
  // position 4 only three letters of one. Each time the position comes back as it was given.
  chunk.PutStr("QES");
  Project song = FullSong();
  EXPECT_EQ(Read(chunk, 0, song), 0);
  EXPECT_EQ(Read(chunk, 4, song), 4);
  EXPECT_EQ(Read(chunk, -1, song), -1);
  EXPECT_TRUE(Equal(song, Project(), true));
}

TEST(ProjectChunk, EveryOlderVersionLoads) {
  for (int version = 1; version <= 15; ++version) {
    SCOPED_TRACE(version);
    const OldSong old{version};
    Project song;
    ASSERT_EQ(old.Read(song), old.Section().Size());
    EXPECT_EQ(song.tracks[7].items[0].notes[0].pitch, 67);
    // The last track of a section doesn't come back as a track. In version 1 that is the ninth, so
    // tracks[8] stays empty; from version 2 on it is the tenth, and tracks[8] has its clip.
    EXPECT_EQ(song.tracks[8].items.size(), version == 1 ? 0u : 1u);
    EXPECT_EQ(song.tracks[2].explicitLinkId, version < 15 ? -1 : 0);
    EXPECT_EQ(song.tracks[2].linkGroup, version < 4 ? 0 : 7);
    EXPECT_EQ(song.meterNum, version < 14 ? 4 : 3);
    if (version >= 2) {
      EXPECT_EQ(song.tracks[3].envelopes[0].points[0].shape, version < 7 ? kShapeLinear : kShapeBezier);
    }
    EXPECT_TRUE(song.tracks[9].items.empty());
    EXPECT_FALSE(song.tracks[9].muted);
    EXPECT_EQ(song.regions.size(), version < 5 ? 0u : 1u);
    // Up to version 11 the reader puts an audio track of its own before those in the section: 0 +
    // 1 before version 6, which has none, and 1 + 1 from 6 to 11. From 12 on the section's own
    // track is the only one.
    ASSERT_EQ(song.audioTracks.size(), version < 6 || version >= 12 ? 1u : 2u);
    if (version < 12) {
      EXPECT_EQ(song.audioTracks[0].name, "MIC SC");
      EXPECT_TRUE(song.audioTracks[0].muted);  // as the retired track was
    }
    if (version < 6) continue;
    // The clip of the section is in the last audio track, whether or not one was put before it.
    const Item& clip = song.audioTracks.back().items[0];
    EXPECT_EQ(clip.resample, version < 9);
    EXPECT_EQ(clip.reverse, version >= 11);
    // Each section says 2, but version 9 is read as 1.
    EXPECT_EQ(clip.rate, version == 9 ? 1 : 2);
  }
}

TEST(ProjectChunk, EachVersionKeepsItsOwnLimits) {
  Project song;
  // Zero and the number after the newest version are refused with -1, not taken for other data.
  EXPECT_EQ(OldSong{0}.Read(song), -1);
  EXPECT_EQ(OldSong{16}.Read(song), -1);
  EXPECT_EQ((OldSong{.version = 4, .length = 3.5f}.Read(song)), -1);
  EXPECT_GT((OldSong{.version = 14, .length = 4}.Read(song)), 0);
  // From 3 to 4.5 the note sticks out of its clip by half a beat, which is allowed from version 8
  // on.
  EXPECT_EQ((OldSong{.version = 7, .noteLength = 1.5f}.Read(song)), -1);
  EXPECT_GT((OldSong{.version = 8, .noteLength = 1.5f}.Read(song)), 0);
  EXPECT_GT((OldSong{.version = 11, .audioTracks = 64}.Read(song)), 0);
  // 64 tracks of the section and the one that is put before them. Version 12 counts that one
  // itself, so its limit is 65, and none at all is refused.
  EXPECT_EQ(song.audioTracks.size(), 65u);
  EXPECT_EQ((OldSong{.version = 11, .audioTracks = 65}.Read(song)), -1);
  EXPECT_GT((OldSong{.version = 12, .audioTracks = 65}.Read(song)), 0);
  EXPECT_EQ((OldSong{.version = 12, .audioTracks = 66}.Read(song)), -1);
  EXPECT_EQ((OldSong{.version = 12, .audioTracks = 0}.Read(song)), -1);
}

// The reader takes exactly what fits: what the instrument lets in, it can load again.
TEST(ProjectChunk, LimitsAreTheReaders) {
  // The counts leave room for what FullSong holds: 8190 + 2 items, 131070 + 2 notes, 1023 + 1
  // lanes. Audio clips and audio lanes don't count there, but audio points do: 65535 + 1 make the
  // 65536.
  const auto lanes = [](size_t count) { return std::vector<AutomationEnvelope>(count, MakeEnvelope(1, {})); };
  struct Case {
    const char* what;
    std::function<void(Project&)> change;
    bool fits;
  };
  const Case cases[] = {
      {"8192 items", [](Project& p) { p.tracks[0].items.resize(8190); }, true},
      {"8193 items", [](Project& p) { p.tracks[0].items.resize(8191); }, false},
      {"131072 notes", [](Project& p) { p.tracks[0].items = {MakeItem(0, 1, std::vector<Note>(131070))}; },
       true},
      {"131073 notes", [](Project& p) { p.tracks[0].items = {MakeItem(0, 1, std::vector<Note>(131071))}; },
       false},
      {"1024 lanes", [&](Project& p) { p.tracks[0].envelopes = lanes(1023); }, true},
      {"1025 lanes", [&](Project& p) { p.tracks[0].envelopes = lanes(1024); }, false},
      {"65536 points",
       [](Project& p) {
         p.tracks[8].envelopes[0].points.resize(65535, {5, 0});
       },
       true},
      {"65537 points",
       [](Project& p) {
         p.tracks[8].envelopes[0].points.resize(65536, {5, 0});
       },
       false},
      {"empty loop", [](Project& p) { p.loopStart = p.loopEnd = 2; }, false},
      {"late loop", [](Project& p) { p.loopEnd = 25; }, false},
      {"short song", [](Project& p) { p = Project(), p.length = 1.0f / 32; }, true},
      {"long lane name", [](Project& p) { p.tracks[8].envelopes[0].name.assign(257, 'x'); }, false},
      {"long path", [](Project& p) { p.audioTracks[1].items[0].samplePath.assign(1025, 'x'); }, false},
      {"two pan lanes", [](Project& p) { p.audioTracks[1].envelopes[1].target = kTargetPan; }, false},
      {"late item", [](Project& p) { p.tracks[0].items = {MakeItem(512, 1)}; }, false},
      {"silent note", [](Project& p) { p.tracks[1].items[0].notes[0].velocity = 0; }, false},
  };
  for (const Case& c : cases) {
    Project song = FullSong(), read;
    c.change(song);
    EXPECT_EQ(WhyUnfit(song).empty(), c.fits) << c.what;
    IByteChunk chunk;
    // Write doesn't check limits, so a song that is too large reaches the reader. It has to refuse
    // just the songs for which WhyUnfit gives a reason.
    Write(chunk, song);
    EXPECT_EQ(Read(chunk, 0, read), c.fits ? chunk.Size() : -1) << c.what;
    EXPECT_TRUE(Equal(read, c.fits ? song : Project(), true)) << c.what;
  }
  // View state is the one thing that is mended instead.
  Project song = FullSong();
  // The track has two lanes, so 1 is the last index that can be in focus.
  song.audioTracks[1].focusedEnvelope = 2;
  IByteChunk chunk;
  Write(chunk, song);
  EXPECT_EQ(Read(chunk, 0, song), -1);
  song = FullSong();
  song.audioTracks[1].focusedEnvelope = 2;
  ClampView(song);
  EXPECT_EQ(song.audioTracks[1].focusedEnvelope, 1);
}

TEST(ProjectChunk, PointsComeBackInOrder) {
  Project song;
  song.tracks[0].envelopes = {MakeEnvelope(1, {{4, 0.1f}, {2, 0.2f}, {4, 0.3f}, {0, 0.4f}})};
  IByteChunk chunk;
  Write(chunk, song);
  ASSERT_GT(Read(chunk, 0, song), 0);
  std::vector<float> values;
  for (const AutomationPoint& point : song.tracks[0].envelopes[0].points) values.push_back(point.value);
  // Sorted by beat, and the two points on beat 4 keep their order, 0.1 before 0.3: together they
  // are a jump, which would go the other way if they were swapped.
  EXPECT_EQ(values, (std::vector<float>{0.4f, 0.2f, 0.1f, 0.3f}));
}

TEST(ProjectChunk, DamagedSongsAreRefused) {
  IByteChunk whole;
  Write(whole, FullSong());
  // Below four bytes there is no whole mark, and the chunk would count as other data instead of a
  // damaged song.
  for (int size = 4; size < whole.Size(); ++size) {
    IByteChunk cut = whole;
    cut.Resize(size);
    Project song = FullSong();
    ASSERT_EQ(Read(cut, 0, song), -1) << size;
    ASSERT_TRUE(Equal(song, Project(), true));
  }
  std::mt19937 random(3);
  for (int i = 0; i < 20000; ++i) {
    IByteChunk bad = whole;
    for (int n = 0; n < 3; ++n)
      bad.GetData()[4 + random() % (bad.Size() - 4)] = static_cast<uint8_t>(random());
    Project song;
    const int end = Read(bad, 0, song);
    ASSERT_TRUE(end == -1 || (end > 4 && end <= bad.Size() && WhyUnfit(song).empty()));
  }
}

}  // namespace
}  // namespace velmora_seq
