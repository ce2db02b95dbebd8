/*
 * Plays small songs through a Transport and checks which notes come out, at which frames, and
 * where position and loop end up. A test hands its song to a Player, which compiles and installs
 * it, then starts the transport and runs it for some beats. The Player cuts that time into
 * buffers, writes the callback's notes down on an absolute frame count and tracks the keys that
 * are down. At its default tempo and rate a beat is 24000 frames, on which most expected numbers
 * rest. The last test mixes random commands with edits and compares the keys that are down with
 * the installed plan.
 */
#include "instrument/sequencer/transport.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/songs.h"

namespace velmora_seq {
namespace {

struct Played {
  int64_t frame;
  int block, key, velocity;  // velocity 0: the note ends
  // Takes part in the comparison, so an expected note written without it also demands kBeginning.
  NoteEntry entry = NoteEntry::kBeginning;
  bool operator==(const Played&) const = default;
};

// Plays a song in buffers and writes down its notes; complains about keys that are released twice.
struct Player {
  // It outlives the plans: Install() can swap the song while this one keeps its position and its
  // held keys.
  Transport transport;
  double tempo = 120, sampleRate = 48000;
  int64_t now = 0;
  std::vector<Played> notes;
  std::set<std::pair<int, int>> held;
  std::vector<double> beats;  // of the last buffer

  explicit Player(const Project& song) { Install(song); }
  void Install(const Project& song) {
    Plan plan = Compile(song, true);
    transport.Install(plan);
  }
  void Run(int64_t frames, int buffer = 64) {
    for (; frames > 0; frames -= buffer) {
      const int count = static_cast<int>(std::min<int64_t>(frames, buffer));
      // Frames that Process() leaves alone read as -1, which no song position can be mistaken for.
      beats.assign(count, -1);
      transport.Process(
          count, tempo, sampleRate,
          [&](int block, const iplug::IMidiMsg& msg, int tag, NoteEntry entry) {
            // A failed ASSERT leaves only this callback, so the bad message is not recorded and
            // the buffer goes on.
            ASSERT_TRUE(msg.mOffset >= 0 && msg.mOffset < count);
            ASSERT_GE(tag, 0);
            const std::pair key{block, msg.NoteNumber()};
            // A strike on a key that is already down is allowed, since overlapping notes strike
            // again without a release. A release must find its key down.
            if (msg.IsNoteOn())
              held.insert(key);
            else
              EXPECT_EQ(held.erase(key), 1u) << "key " << key.second << " at frame " << now + msg.mOffset;
            notes.push_back({now + msg.mOffset, block, msg.NoteNumber(), msg.Velocity(), entry});
          },
          beats.data());
      now += count;
    }
  }
  void RunBeats(double length, int buffer = 64) {
    // Rounded to whole frames: 2.003 beats at 120 and 48000 are 48072 frames.
    Run(std::llround(length * sampleRate * 60 / tempo), buffer);
  }
  std::vector<int64_t> Starts(int key) const {
    std::vector<int64_t> frames;
    for (const Played& note : notes)
      if (note.key == key && note.velocity > 0) frames.push_back(note.frame);
    return frames;
  }
};

// One item on the first track covers the whole song, so note times within the item are song times
// as well.
Project SongWith(std::vector<Note> notes, float length = 16) {
  Project song;
  song.length = length;
  song.tracks[0].items = {MakeItem(0, length, std::move(notes))};
  return song;
}

TEST(Transport, NotesFallOnTheSameFramesWhateverTheBuffers) {
  const Project song =
      SongWith({MakeNote(1, 0.5f, 60), MakeNote(2.0f / 3, 0.25f, 62), MakeNote(3.75f, 1, 64)}, 4);
  for (const auto& [tempo, rate] : {std::pair{100.0, 44100.0}, {120.0, 48000.0}}) {
    std::vector<Played> first;
    // The first size sets the reference for the others. They include sizes that divide a beat and
    // sizes that don't, and 13 beats wrap the four-beat song three times.
    for (const int buffer : {37, 441, 512, 64, 480, 1000, 4096, 24000}) {
      Player player(song);
      player.tempo = tempo;
      player.sampleRate = rate;
      player.transport.Start(0);
      player.RunBeats(13, buffer);
      if (first.empty()) first = player.notes;
      EXPECT_EQ(player.notes, first) << buffer;
    }
    // The first two entries are the start and end of key 62, so the third is key 60 at beat 1:
    // 44100 * 60 / 100 = 26460 frames, or 24000 at the other tempo and rate.
    EXPECT_EQ(first[2], (Played{tempo == 100 ? 26460 : 24000, 0, 60, 100}));
  }
}

TEST(Transport, EveryFrameKnowsItsBeat) {
  Project song = SongWith({});
  song.loopStart = 4;
  song.loopEnd = 8;
  Player player(song);
  player.Run(10);
  // Not started yet, so the frames have no beat.
  EXPECT_EQ(player.beats[0], -1);
  player.transport.Start(7.99);
  player.Run(512, 512);
  EXPECT_EQ(player.beats[0], 7.99);
  EXPECT_NEAR(player.beats[239], 7.99 + 239 / 24000.0, 1e-9);
  // From 7.99 to the loop's end at 8 is 0.01 beat, or 240 frames. Frame 240 is therefore the
  // loop's start, in the middle of the buffer.
  EXPECT_EQ(player.beats[240], 4);
  EXPECT_NEAR(player.beats[511], 4 + 271 / 24000.0, 1e-9);
  EXPECT_NEAR(player.transport.Position(), 4 + (512 - 240) / 24000.0, 1e-9);
  // Unlike the position, the elapsed beats run on over the loop's end without wrapping.
  EXPECT_NEAR(player.transport.Elapsed(), 7.99 + 512 / 24000.0, 1e-9);
}

TEST(Transport, ALoopHoldsNotesThatSpanItsStartAndCutsThoseThatSpanItsEnd) {
  Project song =
      SongWith({MakeNote(2, 4, 60, 70), MakeNote(7, 4, 62), MakeNote(4, 1, 64), MakeNote(1, 3, 65)});
  song.loopStart = 4;
  song.loopEnd = 8;
  Player player(song);
  player.transport.Start(4);
  player.RunBeats(12);
  // Key 60 lasts from 2 to 6, so each pass finds it under way at 4 and strikes it there. A pass is
  // 4 beats, or 96000 frames.
  EXPECT_EQ(player.Starts(60), (std::vector<int64_t>{0, 96000, 192000}));
  EXPECT_EQ(player.Starts(64), (std::vector<int64_t>{0, 96000, 192000}));
  EXPECT_TRUE(player.Starts(65).empty());  // ends where the loop starts
  // Key 62 would last until 11 but is cut at 8, on the frame where the second pass begins.
  EXPECT_EQ(std::count(player.notes.begin(), player.notes.end(), Played{96000, 0, 62, 0}), 1);
  // A note that is entered in its middle keeps its own velocity.
  EXPECT_EQ(player.notes[0].velocity, 70);
}

TEST(Transport, EachNoteStrikesItsKeyAndTheLastOneLetsItGo) {
  // The first note holds the key from 1 to 5, so the notes that end at 3 and 4 release nothing.
  // The one at 2.0005 comes 12 frames after those at 2 and belongs to their strike. At 5 the last
  // holder ends just as another note begins, so a release comes before the strike.
  Player player(SongWith({MakeNote(1, 4, 60), MakeNote(2, 1, 60, 80), MakeNote(2, 2, 60, 90),
                          MakeNote(2.0005f, 1, 60), MakeNote(4, 1, 60), MakeNote(5, 1, 60)}));
  player.transport.Start(0);
  player.RunBeats(8);
  EXPECT_EQ(player.notes, (std::vector<Played>{{24000, 0, 60, 100},
                                               {48000, 0, 60, 80},  // what begins together is one strike
                                               {96000, 0, 60, 100},
                                               {120000, 0, 60, 0},
                                               {120000, 0, 60, 100},
                                               {144000, 0, 60, 0}}));
}

// Hands play a hair early and let go a hair late.
TEST(Transport, ALoopHasNeitherTheNextBarsFirstNoteNorTheEndOfTheLastOne) {
  // With the loop from 4 to 8, key 62 hangs over the start by 0.05 beat and key 60 begins 0.03
  // before the end: both stay silent. Key 64 begins 0.03 before the start and counts as the loop's
  // first note.
  Project song = SongWith({MakeNote(3, 1.05f, 62), MakeNote(3.97f, 1, 64), MakeNote(7.97f, 1, 60)});
  song.loopStart = 4;
  song.loopEnd = 8;
  Player player(song);
  player.transport.Start(4);
  // Stops at 7.98 in the second pass, just behind the beginning of key 60 at 7.97.
  player.RunBeats(7.98);
  EXPECT_TRUE(player.Starts(60).empty());
  EXPECT_TRUE(player.Starts(62).empty());
  EXPECT_EQ(player.Starts(64), (std::vector<int64_t>{0, 96000}));
  // Without the loop's end at 8 ahead, key 60 is no longer a stray and is struck late, though its
  // beginning has passed. It ends at 8.97, within the next 1.5 beats.
  player.transport.SetLoop({}, 4);  // now the next bar follows
  player.RunBeats(0.5);
  EXPECT_EQ(player.Starts(60).size(), 1u);
  player.RunBeats(1);
  EXPECT_TRUE(player.held.empty());
}

TEST(Transport, StoppingReleasesEverything) {
  Player player(SongWith({MakeNote(0, 8, 60), MakeNote(0, 8, 64)}));
  player.transport.Start(1);
  player.RunBeats(1);
  EXPECT_EQ(player.held.size(), 2u);
  player.transport.Stop(1);
  // Stop() has no callback to send notes through, so the releases come with the next buffer.
  player.Run(64);
  EXPECT_TRUE(player.held.empty());
  EXPECT_EQ(player.transport.Position(), 1);
}

TEST(Transport, AnEditIsNotHeardWhereNothingChanged) {
  Project song = SongWith({MakeNote(0, 8, 60), MakeNote(0, 8, 64)});
  Player player(song);
  player.transport.Start(0);
  // Both keys are down here, a little past a beat, when the edit comes.
  player.RunBeats(2.003);
  song.tracks[0].items[0].notes[1].pitch = 67;
  song.tracks[0].items[0].notes.push_back(MakeNote(4, 1, 72));
  player.Install(song);
  player.RunBeats(3);
  // Key 60 is the same in both songs and must not be struck again. Key 67 is entered in its middle
  // in place of 64, and the new note at 4 still comes on its own frame.
  EXPECT_EQ(player.Starts(60).size(), 1u);
  EXPECT_EQ(player.Starts(67).size(), 1u);
  EXPECT_EQ(player.Starts(72), (std::vector<int64_t>{96000}));
  EXPECT_EQ(player.held, (std::set<std::pair<int, int>>{{0, 60}, {0, 67}}));
}

TEST(Transport, ALongerSongPlaysOn) {
  Project song = SongWith({MakeNote(0, 1, 60), MakeNote(17, 1, 62)}, 16);
  Player player(song);
  player.transport.Start(14);
  player.RunBeats(1);
  song.length = 32;
  // The item has to grow with the song, or its note at 17 would lie behind its end.
  song.tracks[0].items[0].length = 32;
  player.Install(song);
  player.RunBeats(3);
  // The position passes 16 without wrapping, so the note at 0 is not heard.
  EXPECT_TRUE(player.Starts(60).empty());
  EXPECT_EQ(player.Starts(62).size(), 1u);
}

TEST(Transport, OnlyALoopFromACommandOutlivesTheProject) {
  Project plain = SongWith({}), looped = plain, shorter = plain;
  looped.loopStart = 4;
  looped.loopEnd = 8;
  shorter.length = 10;
  Player player(looped);
  player.Install(plain);  // the loop was undone
  // The plain song has no loop of its own, so the whole song is the loop.
  EXPECT_EQ(player.transport.Loop(), (BeatRange{0, 16}));
  player.transport.SetLoop({8, 12}, 4);  // a region
  player.Install(plain);
  // This loop was set by a command, so installing a song without a loop keeps it. A shorter song
  // trims its end from 12 to 10, and a song with a loop of its own replaces it.
  EXPECT_EQ(player.transport.Loop(), (BeatRange{8, 12}));
  player.Install(shorter);
  EXPECT_EQ(player.transport.Loop(), (BeatRange{8, 10}));
  player.Install(looped);
  EXPECT_EQ(player.transport.Loop(), (BeatRange{4, 8}));
  // A range that is played once goes on; what follows it is the new project's.
  player.transport.Start(4);
  // Plays on to 6 and would then loop from 4 to 8. The install changes only what follows, which
  // becomes the whole plain song.
  player.transport.SetPlayOnce(6, {4, 8});
  player.Install(plain);
  EXPECT_EQ(player.transport.Loop(), (BeatRange{4, 6}));
  player.RunBeats(3);
  EXPECT_EQ(player.transport.Loop(), (BeatRange{0, 16}));
}

TEST(Transport, AScheduledJumpWaitsForItsBoundary) {
  Player player(SongWith({MakeNote(12, 2, 60)}));
  struct Case {
    double from, fires;
  };
  // Boundaries lie 4 beats apart. One frame after 7.99995 the position is still some 0.000008 beat
  // short of 8, which is too close, so the jump waits for 12. From 13 it falls on the song's end
  // at 16.
  for (const Case& c : {Case{5.2, 8}, {7.99995, 12}, {8, 12}, {13, 16}}) {
    player.transport.Start(c.from);
    player.Run(1, 1);
    player.transport.Schedule(1.4, 4);
    // The target 1.4 comes out as the whole beat 1.
    EXPECT_EQ(player.transport.ScheduledBeat(), 1);
    // Runs to about 0.01 beat before the boundary. The next 0.02 beat crosses it and ends 0.01
    // behind the target.
    player.RunBeats(c.fires - c.from - 0.01);
    EXPECT_FALSE(player.transport.TakeJumped());
    player.RunBeats(0.02);
    EXPECT_TRUE(player.transport.TakeJumped());
    EXPECT_NEAR(player.transport.Position(), 1.01, 0.001);
  }
}

TEST(Transport, ARegionPlaysOnceAndGivesTheLoopBack) {
  Player player(SongWith({MakeNote(8, 1, 60), MakeNote(0, 1, 62)}));
  player.transport.Start(0);
  // The next boundary of 2 beats is at 2, where playback jumps to 8. The region ends at 10, 4
  // beats after the start, and the loop from 0 to 4 takes over. So key 62 sounds at 0, 4 and 8
  // elapsed beats.
  player.transport.SchedulePlayOnce(8, 2, 10, {0, 4});
  EXPECT_TRUE(player.transport.IsPlayOnceActive());
  player.RunBeats(12);
  EXPECT_FALSE(player.transport.IsPlayOnceActive());
  EXPECT_EQ(player.Starts(60), (std::vector<int64_t>{2 * 24000}));
  EXPECT_EQ(player.Starts(62), (std::vector<int64_t>{0, 4 * 24000, 8 * 24000}));
}

TEST(Transport, ALoopBehindThePositionWaitsForTheBar) {
  Player player(SongWith({}));
  player.transport.Start(9);
  player.Run(64);
  player.transport.SetLoop({0, 4}, 4);
  // The position, just past 9, lies behind the new loop's end. Until the boundary at 12 the old
  // loop stays in force.
  EXPECT_EQ(player.transport.Loop(), (BeatRange{0, 16}));
  player.RunBeats(4);
  EXPECT_EQ(player.transport.Loop(), (BeatRange{0, 4}));
  EXPECT_LT(player.transport.Position(), 4);
}

TEST(Transport, StrangeLoopsAndBeatsDoNoHarm) {
  Project song = SongWith({MakeNote(0, 1, 60)});
  song.loopStart = 1;
  // The smallest step above 1 that a float can hold. Such a loop would wrap many times within a
  // frame, so it is widened to 0.01 beat.
  song.loopEnd = std::nextafter(1.0f, 2.0f);
  Player player(song);
  player.transport.Start(0);
  player.RunBeats(2);
  EXPECT_NEAR(player.transport.Loop().Length(), 0.01, 1e-9);
  const double nan = std::numeric_limits<double>::quiet_NaN();
  player.transport.Start(nan);
  player.transport.Schedule(nan, nan, {nan, nan});
  player.transport.SetPlayOnce(nan, {});
  // Goes around the Player, whose frame count stays as it is. With a tempo that is no number, not
  // one message may come out.
  player.transport.Process(
      64, nan, 48000, [](int, const iplug::IMidiMsg&, int, NoteEntry) { FAIL(); }, nullptr);
  player.RunBeats(1);
  EXPECT_TRUE(std::isfinite(player.transport.Position()));
  player.transport.SetLoop({nan, 4}, 4);
  // A loop with an unusable start gives the whole song, not the project's tiny loop.
  EXPECT_EQ(player.transport.Loop(), (BeatRange{0, 16}));
}

TEST(Transport, AFollowerPlaysItsLeadersTrack) {
  Player player(SongWith({MakeNote(0, 4, 60)}));
  player.transport.Start(0);
  player.RunBeats(1);
  // The mapping is followed by an install, as in the random test below. Block 0 plays the same
  // note on and is not struck again, which leaves block 3's entry as the second one.
  player.transport.SetTrackOfBlock(3, 0);
  player.Install(SongWith({MakeNote(0, 4, 60)}));
  player.Run(64);
  ASSERT_EQ(player.notes.size(), 2u);
  EXPECT_EQ(player.notes[1].block, 3);
  EXPECT_EQ(player.notes[1].entry, NoteEntry::kJoined) << "its leader holds it";
  // The mask has one bit per block. With only bit 0 set, block 3 falls silent and its key is
  // released.
  player.transport.SetAudible(1);
  player.Run(64);
  EXPECT_EQ(player.held, (std::set<std::pair<int, int>>{{0, 60}}));
}

TEST(Transport, LiveInputKnowsItsPlace) {
  Project song = SongWith({});
  song.loopStart = 4;
  song.loopEnd = 8;
  Player player(song);
  player.transport.Stop(2);
  EXPECT_EQ(player.transport.InputBeat(0, -1), 2);
  EXPECT_EQ(player.transport.InputBeat(0, 20), 4);
  player.transport.Start(4);
  // 9.25 beats from 4 give 13.25 elapsed beats and, after two wraps, position 5.25. InputBeat()
  // counts on without wrapping, to 13.5, while SongBeat() folds into the loop: 5.25 + 3 = 8.25
  // becomes 4.25.
  player.RunBeats(9.25);
  EXPECT_NEAR(player.transport.InputBeat(0.25, -1), 13.5, 0.001);
  EXPECT_NEAR(player.transport.SongBeat(0.25), 5.5, 0.001);
  EXPECT_NEAR(player.transport.SongBeat(3), 4.25, 0.001);
}

// Whatever happens, the keys that are held are those that the song holds at the position.
TEST(Transport, NoKeyHangsWhateverHappens) {
  std::mt19937 random(8);
  const auto pick = [&](int count) { return static_cast<int>(random() % count); };
  // Twelfths of a beat, so that ends of notes, loops and jumps often coincide.
  const auto beat = [&](int last) { return static_cast<float>(pick(last * 12)) / 12; };
  const auto randomSong = [&] {
    Project song;
    song.length = static_cast<float>(4 + pick(28));
    if (pick(2)) {
      song.loopStart = beat(2);
      song.loopEnd = song.loopStart + 0.25f + beat(2) / 2;
    }
    for (int t = 0; t < 3; ++t) {
      song.tracks[t].muted = pick(5) == 0;
      song.tracks[t].items = {MakeItem(beat(8), 0.5f + beat(12))};
      // Up to 39 notes on five pitches overlap a lot, so many keys have several holders at once.
      for (int n = pick(40); n > 0; --n)
        song.tracks[t].items[0].notes.push_back(MakeNote(beat(12), 1.0f / 24 + beat(4), 60 + pick(5)));
    }
    return song;
  };
  Project song = randomSong();
  Player player(song);
  Transport& transport = player.transport;
  for (int step = 0; step < 20000; ++step) {
    // Only 10 of the 24 numbers do something; with the others the song just plays on.
    switch (pick(24)) {
      case 0:
        transport.Start(beat(30));
        break;
      case 1:
        if (pick(3) == 0) transport.Stop(beat(30));
        break;
      case 2:
        // The start may lie at or behind the end, so empty and reversed loops are tried too.
        transport.SetLoop({beat(8), 4 + beat(20)}, 4);
        break;
      case 3:
        transport.Schedule(beat(8), beat(4));
        break;
      case 4:
        transport.Schedule(beat(8), 1, {beat(8), 8 + beat(8)});
        break;
      case 5:
        transport.SchedulePlayOnce(beat(4), 1, 4 + beat(4), {0, 4});
        break;
      case 6:
        transport.SetPlayOnce(beat(20), {0, 4});
        break;
      case 7:
        // The song is kept, because case 8 installs it again with another mapping.
        player.Install(song = randomSong());
        break;
      case 8:
        transport.SetTrackOfBlock(pick(3), pick(3)), player.Install(song);
        break;
      case 9:
        player.tempo = 20 + pick(340);
        break;
      default:
        break;
    }
    player.Run(1 + pick(3000), 1024);
    // The Player's own checks don't end the test, so it stops here and names the step.
    if (::testing::Test::HasFailure()) FAIL() << "step " << step;

    std::set<std::pair<int, int>> held, meant;  // the latter reach more than a hair over here, or a jump
    // A fiftieth of a frame, in beats. This close to an end or a loop's start, rounding decides on
    // which side the position is, so such steps are skipped.
    const double edge = 0.02 * player.tempo / 60 / player.sampleRate;
    bool onEdge = false;
    for (const Span& span : transport.InstalledPlan().spans) {
      for (const double end : {span.on, span.off}) onEdge |= std::fabs(end - transport.Position()) < edge;
      onEdge |= std::fabs(transport.Loop().start - transport.Position()) < edge;
      for (int block = 0; block < 3; ++block) {
        if (!(span.on < transport.Position() && transport.Position() < span.off && transport.IsPlaying() &&
              transport.TrackOfBlock(block) == span.track &&
              (transport.InstalledPlan().audibleMask >> block & 1)))
          continue;
        held.insert({block, span.pitch});
        if (transport.Position() - span.on > kBeside && span.off - transport.Position() > kBeside)
          meant.insert({block, span.pitch});
      }
    }
    if (onEdge) continue;
    // Two bounds: a key that is down needs a span around the position, and a span that reaches
    // more than kBeside to both sides needs its key down. In between, either is right. When
    // stopped, both sets are empty.
    ASSERT_TRUE(std::includes(held.begin(), held.end(), player.held.begin(), player.held.end())) << step;
    ASSERT_TRUE(std::includes(player.held.begin(), player.held.end(), meant.begin(), meant.end())) << step;
  }
}

}  // namespace
}  // namespace velmora_seq
