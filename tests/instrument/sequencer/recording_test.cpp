/*
 * Session plays a SongRecorder by hand: keys and controllers go to the recorder at moments of a
 * simulated clock, the recorder puts notes and curves into the song, and the cases read the song.
 * Two times matter throughout. The clock runs on from 0, while the beat jumps back at the end of
 * the recording range, so clock 9 in a loop from 0 to 8 is beat 1 of the second round. Calls have
 * to come in the order of the clock. Notes are put when Follow asks for it, on Put, or on Stop,
 * which also closes the clips.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <map>

#include "instrument/sequencer/clipboard.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/song_recorder.h"
#include "instrument/sequencer/song_rows.h"
#include "instrument/sequencer/songs.h"
#include "support/random.h"

namespace velmora_seq {
namespace {

// A song at 120 BPM that runs in its loop, and somebody who plays to it. The recorder is asked every 20 ms,
// as the window does.
class Session {
 public:
  explicit Session(Project itsSong, double from = 0) : song(std::move(itsSong)) {
    // The range is read from the song once. Only the beat starts at the given place, not the
    // clock.
    settings.range = RecordRange(song);
    now.beat = from;
    recorder.Begin(now);
  }
  // Tracks is a mask, so 1 is track 0 and 3 is the first two tracks.
  void Press(int key, int tracks = 1, int velocity = 100) {
    recorder.Press(0, {tracks, key, velocity}, now, settings, Steps());
  }
  void Release(int key) { recorder.Release(0, key, now, Steps()); }
  void Move(float value, int track = 0, int32_t target = 41, bool held = true) {
    recorder.Move(track, target, value, now, settings, held);
  }
  void RunTo(double clock) {
    // Does nothing for a moment that has passed. The margin keeps rounding errors from adding one
    // more tiny step.
    while (now.clock < clock - 1e-9) {
      const double step = std::min(0.04, clock - now.clock);
      now.clock += step;
      // Two beats are a second at 120 BPM, so a step of 0.04 beats takes 20 ms.
      now.seconds += step / 2;
      now.beat += step;
      // Wraps before Follow is called, so the recorder sees the new round at once.
      if (now.beat >= settings.range.end) now.beat -= settings.range.Length();
      if (recorder.Follow(now, settings)) Put();
    }
  }
  void Play(int key, double from, double to) {
    RunTo(from);
    Press(key);
    RunTo(to);
    Release(key);
  }
  void Put() { recorder.PutInto(song, now, settings, Name); }
  void Stop() {
    // The order matters: held keys need an end before they can be put, and the clips are closed
    // only when the last notes are in them.
    recorder.LetGoAll(now);
    recorder.PutInto(song, now, settings, Name, true);
    recorder.CloseClips(song);
  }

  Project song;
  SongRecorder recorder;
  SongRecorder::Settings settings;
  SongTime now;
  bool arpeggiates = false;  // in sixteenths

 private:
  // Tells the recorder how an arpeggio lies around this moment. On beat 2.02 the last sixteenth
  // was 0.02 ago: the key missed it by 0.019, and the next one is 0.23 ahead, given as -0.23.
  StepsBefore Steps() const {
    // Right on a step fmod gives 0 and since becomes 0.25, not 0, so the step at this very moment
    // isn't among those that were missed.
    const double since = 0.25 - std::fmod(64 - now.beat, 0.25);  // one at this moment counts a key
    return arpeggiates ? StepsBefore{since - 0.001, since - 0.25, 1} : StepsBefore();
  }
  static std::string Name(int32_t target) { return "lane " + std::to_string(target); }
};

Project Loop(float start, float end, float length = 64) {
  Project song;
  song.length = length;
  song.loopStart = start;
  song.loopEnd = end;
  return song;
}

// The notes of a track where they lie in the song.
std::vector<Note> NotesOf(const Project& song, int track = 0) {
  std::vector<Note> notes;
  for (const Item& item : song.tracks[track].items) {
    for (Note note : item.notes) {
      note.start += item.start;
      notes.push_back(note);
    }
  }
  // By start and then by pitch, so the order in the clip is lost here. Cases that ask for that
  // order read the item itself.
  std::sort(notes.begin(), notes.end(), [](const Note& a, const Note& b) {
    return std::pair(a.start, a.pitch) < std::pair(b.start, b.pitch);
  });
  return notes;
}

TEST(Recording, NotesBeginAndEndOnTheGrid) {
  constexpr auto kStraight = RecordGrid::kStraight;
  struct Case {
    RecordGrid grid;
    BeatRange range;
    double pressed, released;  // on the song's clock, from the beginning of the range
    double start, length;
  };
  // With the third number of the grid above 0, every other half beat comes later: 0.5 lies on 0.65
  // at 0.5 and on 0.8 at 1. The dotted grid and the one of two beats don't move. A note has at
  // least one step: pressed at 3.9 and released at 4.3 it lasts from 4 to 5. Its end follows from
  // how long it was held: 0.6 from a start on 0 comes nearest to 0.65, though the release at 0.9
  // was nearer to 1.
  const Case cases[] = {
      {{1}, {0, 16}, 3.9, 4.3, 4, 1},
      {{0.5f, kStraight, 0.5}, {0, 16}, 0.6, 1.1, 0.65, 0.5},
      {{0.5f, kStraight, 0.5}, {0, 16}, 0.3, 0.9, 0, 0.65},
      {{0.5f, kStraight, 1}, {0, 16}, 2.7, 3.3, 2.8, 0.5},
      {{0.5f, kStraight, 1}, {0, 16}, 2.35, 3, 2, 0.8},
      {{0.75f, RecordGrid::kDotted, 1}, {0, 16}, 2.7, 3.4, 3, 0.75},
      {{2, kStraight, 1}, {0, 16}, 0.9, 2.8, 0, 2},
      {{0}, {0, 16}, 1.234, 1.5, 1.234, 0.266},
      {{0.5f}, {4, 8}, 3.8, 5, 4, 1},          // the end of the loop is its beginning
      {{0.25f}, {4, 8}, 3.5, 4.25, 7.5, 0.5},  // released in the next round
      {{0.25f}, {8, 12}, 0, 5, 8, 4},          // held for more than a round
      {{0.25f}, {8, 12}, 1, 6, 9, 3},
      {{0}, {4, 8}, 3.95, 5, 4, 1.05},        // a downbeat that was struck too early
      {{0}, {4, 8}, 3.95, 3.98, 7.95, 0.03},  // and one that is none
  };
  for (const Case& c : cases) {
    Project song = Loop(static_cast<float>(c.range.start), static_cast<float>(c.range.end));
    Session session(song, c.range.start);
    session.settings.grid = c.grid;
    session.Play(60, c.pressed, c.released);
    session.Stop();
    const auto notes = NotesOf(session.song);
    ASSERT_EQ(notes.size(), 1u) << c.pressed;
    EXPECT_NEAR(notes[0].start, c.start, 1e-4) << c.pressed;
    EXPECT_NEAR(notes[0].length, c.length, 1e-4) << c.pressed;
  }
}

TEST(Recording, EachRoundOfALoopIsThereWhenTheNextOneBegins) {
  Project song = Loop(8, 12);
  song.tracks[0].items = {MakeItem(0, 32, {MakeNote(1, 1, 40), MakeNote(9, 0.5f, 41), MakeNote(20, 4, 42)})};
  const auto before = NotesOf(song);
  Session session(song, 8);
  for (int round = 0; round < 4; ++round) {
    session.Play(60 + round, 4 * round, 4 * round + 0.5);  // the first beat, the hardest
    session.Play(70 + round, 4 * round + 2, 4 * round + 3.5);
    // A moment before the turn, when both notes of the round must already be there, without a call
    // to Put or Stop.
    session.RunTo(4 * round + 3.999);
    EXPECT_EQ(NotesOf(session.song).size(), 3u + 2 * (round + 1)) << "in round " << round;
  }
  session.Stop();
  ASSERT_EQ(session.song.tracks[0].items.size(), 1u);
  EXPECT_EQ(session.song.tracks[0].items[0].length, 32) << "clips aren't cut";
  const auto notes = NotesOf(session.song);
  // The older notes lie before, in and behind the loop. Each one has to be found once, neither
  // changed nor doubled.
  for (const Note& old : before) {
    EXPECT_EQ(std::count_if(notes.begin(), notes.end(),
                            [&](const Note& n) {
                              return n.start == old.start && n.length == old.length && n.pitch == old.pitch;
                            }),
              1);
  }
}

// That would be another step to undo, without a note in it.
TEST(Recording, WhoeverStopsALittleLateAddsNothingToThePassBefore) {
  Session session(Loop(0, 8));
  session.Play(60, 0, 0.5);
  session.RunTo(7.999);
  const Project before = session.song;
  EXPECT_EQ(RowText(before, 0), "0+4");
  session.RunTo(8.4);
  session.Stop();
  // The second pass has run for 0.4 beats without a key. The strict comparison shows that not even
  // the clip has become longer.
  EXPECT_TRUE(Equal(session.song, before, true));
}

// It would sound a second time beside the key.
// Half a step behind the beat, one finger after the other.
TEST(Recording, AChordLiesOnOneStepOfTheGrid) {
  Session session(Project{});
  session.settings.grid.beats = 0.25;
  // The first finger at 1.11 goes to 1, the second at 1.14 would go to 1.25 alone. The last pair
  // is harder: 15.89 is nearest to 16, where the song starts over, but it has to stay on 15.75
  // with the other one.
  for (const double at : {1.11, 4.11, 15.86}) {
    for (const int key : {48, 52}) {
      session.RunTo(at + (key == 52 ? 0.03 : 0));
      session.Press(key);
    }
    session.RunTo(at + 0.7);
    for (const int key : {48, 52}) session.Release(key);
  }
  session.RunTo(18);
  session.Stop();
  std::string starts;
  for (const Note& note : NotesOf(session.song)) starts += std::to_string(note.start).substr(0, 4) + " ";
  EXPECT_EQ(starts, "1.00 1.00 4.00 4.00 15.7 15.7 ");
}

// An arpeggio may go by it.
TEST(Recording, AChordKeepsTheOrderInWhichItWasStruck) {
  Session session(Project{});
  for (const int key : {48, 52, 55}) session.Press(key);
  // The keys are let go and put one by one, the top one first, at 1, 3 and 5. Each has to find its
  // place among those that are there already, which is why the clip is read directly and not
  // through NotesOf.
  for (const int key : {55, 48, 52}) {
    session.RunTo(session.now.clock + 1);
    session.Release(key);
    session.RunTo(session.now.clock + 1);
    session.Put();
  }
  session.Stop();
  EXPECT_EQ(NotesText(session.song.tracks[0].items[0]), "48:0+3 52:0+5 55:0+1");
}

TEST(Recording, ANoteDoesntGoIntoTheSongWhileItSounds) {
  Session session(Project{});
  session.settings.grid = {1};
  // Released at 3.9, before its own start on the grid. If it were put now, the song would play it
  // on 4 while the recorder still counts it as sounding.
  session.Play(60, 3.8, 3.9);  // moved to 4, and lasts until 5
  for (const double clock : {3.95, 4.5}) {
    session.RunTo(clock);
    session.Put();
    EXPECT_TRUE(NotesOf(session.song).empty()) << clock;
  }
  session.RunTo(5.01);
  session.Put();
  EXPECT_EQ(NotesOf(session.song).size(), 1u);
}

TEST(Recording, OneRecordingIsOneClipOfWholeBars) {
  struct Case {
    std::vector<std::pair<double, double>> notes;
    double stop;
    std::string clips;
    float bar = 4;
    float grid = 0.25f;
  };
  // Start and length of the clip are expected, as in "4+8" for 4 to 12. The bar in which the last
  // note begins decides the end, not the moment of the stop: 10, 8 and 7.95 all give 8 beats. A
  // note held until 8.7 still ends with the bar, one held until 11 takes the next bar as well. The
  // start goes back to the bar line, 5.3 to 4, but a note shortly before the next line is an
  // upbeat, and the clip begins with it.
  const Case cases[] = {
      {{{0, 0.9}, {7, 7.9}}, 10, "0+8"},
      {{{0, 0.9}, {7, 7.9}}, 8, "0+8"},
      {{{0, 0.9}, {7, 7.9}}, 7.95, "0+8"},
      {{{0, 0.9}, {7, 8.7}}, 9, "0+8"},  // held a little over the line
      {{{0, 0.9}, {7, 11}}, 12, "0+12"},
      {{{0, 0.9}, {8, 8.2}}, 9, "0+12"},  // the last note is on the one
      {{{0, 0.9}, {7.97, 8.2}}, 9, "0+12", 4, 0},
      {{{5.3, 5.6}, {9.4, 9.7}}, 11.3, "4+8"},
      {{{5.3, 5.6}, {15, 15.5}}, 15.7, "4+12"},
      {{{7.5, 7.9}, {8, 11.5}}, 14, "7.5+4.5"},  // an upbeat
      {{{7.5, 7.6}}, 9, "7.5+0.5"},
      {{{0, 0.9}, {5.5, 6}}, 8, "0+6", 3},
      {{{0, 0.9}, {4, 4.4}}, 8, "0+7", 3.5},
  };
  for (const Case& c : cases) {
    Session session(Project{});
    session.settings.bar = c.bar;
    session.settings.grid.beats = c.grid;
    for (const auto& [from, to] : c.notes) session.Play(60, from, to);
    session.RunTo(c.stop);
    session.Stop();
    EXPECT_EQ(RowText(session.song, 0), c.clips);
  }
}

// Whoever switches REC off while the song goes on may have a chord in the other hand: that comes later.
TEST(Recording, ATuneOverAChordThatIsHeldLongerLiesInItsClip) {
  struct Case {
    double chord, tune;
    std::string clips;
    float there = 0;  // the end of an older clip
  };
  // The tune is put at 7.9 while the chord still sounds; the chord follows on Stop and must not
  // get a clip of its own. In the fifth case an older clip of 4 beats grows to 8 for both. In the
  // last one the chord comes at 3.96, a hair before the older clip ends, and so belongs to the new
  // clip on 4.
  const Case cases[] = {{1, 3.6, "0+8"},        {1, 6.5, "0+8"},  {5, 7.6, "4+4"},
                        {3.6, 3.61, "3.6+4.4"}, {2, 6, "0+8", 4}, {3.96, 3.97, "0+4 4+4", 4}};
  for (const Case& c : cases) {
    Project song;
    if (c.there > 0) song.tracks[0].items = {MakeItem(0, c.there, {MakeNote(0, 1, 40)})};
    Session session(song);
    session.settings.grid.beats = 0;
    session.RunTo(c.chord);
    session.Press(48);
    session.Play(60, c.tune, c.tune + 0.2);
    session.RunTo(7.9);
    session.Put();
    session.Stop();
    EXPECT_EQ(RowText(session.song, 0), c.clips) << c.chord << " " << c.tune;
  }
}

TEST(Recording, HoweverLateATakeWasStoppedItsCopyLiesRightBehindIt) {
  Random random(7);
  for (int take = 0; take < 600; ++take) {
    // Dividing by 2 first gives each bar length to an even and to an odd take, so it is tried with
    // linked rows and without them.
    const float bar = std::array{4.f, 3.f, 2.f, 5.f, 3.5f, 1.5f}[take / 2 % 6];
    Project song;
    song.length = 64;
    if (take % 2 == 1) {  // linked rows, of which one is played
      song.tracks[0].items = song.tracks[3].items = {MakeItem(0, bar)};
      song.tracks[0].items[0].linkId = song.tracks[3].items[0].linkId = 1;
      PrepareForEditing(song);
    }
    Session session(song);
    session.settings.bar = bar;
    session.settings.grid.beats = take % 3 == 0 ? 0 : 0.25f;
    // Starts in the first bar but not in its last two sixteenths, where it would be taken for an
    // upbeat and the clip wouldn't begin on 0.
    double at = 0.25 * random.Below(static_cast<int>(4 * bar) - 2), last = at;
    for (int note = 1 + random.Below(12); note > 0; --note) {
      const double length = 0.25 * (1 + random.Below(5));
      session.Play(48 + random.Below(30), last = at, at + length * 0.95);
      at += length;
    }
    // The end of the bar in which the last note begins: with bars of 3 and a last note on 4.5 that
    // is (1 + 1) * 3 = 6.
    const double line = (std::floor(last / bar) + 1) * bar;  // that ends its last bar
    // Stops up to a whole bar too late, which must not show in the clip.
    session.RunTo(std::max(at, line) + bar * random.Uniform());
    session.Stop();
    SCOPED_TRACE("take " + std::to_string(take) + ": " + RowText(session.song, 0));
    const Item& clip = session.song.tracks[0].items.at(0);
    ASSERT_EQ(session.song.tracks[0].items.size(), 1u);
    EXPECT_EQ(clip.start, 0);
    EXPECT_EQ(EndOf(clip), line);
    // The distance at which a copy would be laid down is the clip's whole length, so it neither
    // overlaps nor leaves a bar free.
    EXPECT_EQ(CopyClips(session.song, {clip.identity}).Stride(bar), line);
    EXPECT_EQ(RowText(session.song, 3), take % 2 == 1 ? RowText(session.song, 0) : "");
  }
}

// A note that came a hair early for an older clip is its first one, or it would be cut off.
TEST(Recording, OlderClipsAreLengthenedOnlyForWhatLiesBehindThem) {
  struct Case {
    double from, to;
    std::string clips;
  };
  // Where a note begins decides its clip. From 6.5 to 7.8 it hangs over the end on 7 by less than
  // a beat and the clip stays, but until 9.5 it takes the clip along. On 7 it is behind the clip
  // and gets a new one, on 7.95 it belongs to the one on 8.
  for (const Case& c :
       {Case{5, 5.5, "0+2 4+3 8+4"}, Case{6.5, 7.8, "0+2 4+3 8+4"}, Case{2.5, 3, "0+2 2+2 4+3 8+4"},
        Case{7, 7.5, "0+2 4+3 7+1 8+4"}, Case{7.95, 8.5, "0+2 4+3 8+4"}, Case{6, 9.5, "0+2 4+5.5 8+4"}}) {
    Project song;
    song.tracks[0].items = {MakeItem(0, 2), MakeItem(4, 3), MakeItem(8, 4)};
    Session session(song);
    session.settings.grid.beats = 0;
    session.Play(60, c.from, c.to);
    session.RunTo(13);
    session.Stop();
    // New clips needn't lie in order of time, while the text lists them as they lie.
    SortClips(session.song);
    EXPECT_EQ(RowText(session.song, 0), c.clips) << c.from;
  }
}

TEST(Recording, LinkedCopiesFollowThoughOnlyOneOfThemIsPlayed) {
  Project song;
  for (const int row : {0, 2}) {
    song.tracks[row].items = {MakeItem(0, 4, {MakeNote(0, 1, 50)}), MakeItem(8, 4, {MakeNote(0, 1, 50)})};
    for (const int clip : {0, 1}) song.tracks[row].items[clip].linkId = clip + 1;
  }
  Session session(song);
  session.Play(60, 1, 1.5);
  // Begins in the first clip and ends on 5.5, so the clip grows from 4 to 8 beats, and its copy in
  // row 2 with it.
  session.Play(62, 3.5, 5.5);
  session.Play(64, 9, 9.5);
  session.Stop();
  // Two old notes and the three that were played.
  ASSERT_EQ(NotesOf(session.song).size(), 5u);
  EXPECT_EQ(session.song.tracks[0].items[0].length, 8);
  for (const int clip : {0, 1}) {
    const Item &played = session.song.tracks[0].items[clip], &copy = session.song.tracks[2].items[clip];
    EXPECT_EQ(NotesText(copy), NotesText(played));
    EXPECT_EQ(copy.length, played.length);
  }
}

// As after a short phrase was pasted onto the beginning of a long one.
TEST(Recording, OfClipsThatBeginTogetherTheOneThatIsSeenTakesAllNotes) {
  // Both clips cover beat 1, and the later one in the list lies on top. It takes that note too, so
  // the phrase isn't spread over two clips.
  Project song;
  for (const int row : {0, 2}) {
    song.tracks[row].items = {MakeItem(0, 2), MakeItem(0, 8)};
    for (const int clip : {0, 1}) song.tracks[row].items[clip].linkId = clip + 1;
  }
  PrepareForEditing(song);
  Session session(song);
  session.Play(59, 1, 1.5);  // on both: the later one is seen
  session.Play(60, 3, 3.5);
  session.Play(62, 7, 9);
  session.Stop();
  for (const int row : {0, 2}) {
    EXPECT_EQ(RowText(session.song, row), "0+2 0+8");
    EXPECT_EQ(NotesText(session.song.tracks[row].items[1]), "59:1+0.5 60:3+0.5 62:7+2");
  }
}

TEST(Recording, TheNextStrikeOfAKeyIsHeard) {
  Session session(Loop(0, 4));
  session.Play(60, 0, 3);
  // Clock 5 is beat 1 of the second round. The old note from 0 to 3 is cut there; otherwise its
  // end on 3 would still belong to the same key.
  session.Play(60, 5, 5.5);  // into the long note of the first round
  session.RunTo(8.2);
  const auto notes = NotesOf(session.song);
  ASSERT_EQ(notes.size(), 2u);
  EXPECT_EQ(notes[0].length, 1);
  EXPECT_EQ(notes[1].start, 1);
}

// As it was heard: a key sounds until the last one lets go of it, the hand or the song.
TEST(Recording, AKeyThatAChordHoldsIsHeldOnWhenAMelodyStrikesIt) {
  for (const bool chordFirst : {true, false}) {
    for (const double strike : {0.0, 1.0}) {
      Project song = Loop(0, 8);
      song.tracks[0].items = {MakeItem(0, 8)};
      Session session(song);
      // Puts the melody into the round that the chord doesn't use: chord on 0 and melody on 8 +
      // strike, or chord on 8 and melody on strike. Both orders have to give the same song.
      const double chord = chordFirst ? 0 : 8, melody = 8 - chord + strike;
      if (!chordFirst) session.Play(67, melody, melody + 0.5);
      session.Play(67, chord, chord + 6);
      if (chordFirst) session.Play(67, melody, melody + 0.5);
      session.RunTo(16.5);
      session.Stop();
      const auto notes = NotesOf(session.song);
      // Struck together the two are one note of 6 beats. Struck on 1 the chord's note is cut
      // there, and the new one lasts until 6, not 1.5, because the chord still holds the key.
      ASSERT_EQ(notes.size(), strike == 0 ? 1u : 2u) << chordFirst;
      EXPECT_EQ(notes.back().start, strike);
      EXPECT_NEAR(notes.back().start + notes.back().length, 6, 1e-4) << chordFirst << " " << strike;
      EXPECT_NEAR(notes[0].length, strike == 0 ? 6 : strike, 1e-4);
    }
  }
}

// As the pedal lets one stroke ring until the next one.
TEST(Recording, NotesThatFollowEachOtherWithoutAGapDoSoInTheSong) {
  Session session(Project{});
  for (const double clock : {0.0, 0.6, 1.2, 1.8, 2.4}) {
    session.RunTo(clock);
    // Before the first stroke there is nothing to let go of, and the recorder has to bear that.
    session.Release(60);
    session.Press(60);
  }
  session.RunTo(3);
  session.Stop();
  const auto notes = NotesOf(session.song);
  ASSERT_EQ(notes.size(), 5u);
  // Compared exactly, since a gap or an overlap of a rounding error would be one too.
  for (size_t i = 1; i < notes.size(); ++i)
    EXPECT_EQ(notes[i - 1].start + notes[i - 1].length, notes[i].start) << i;
}

// Keys that joined an arpeggio after the step on the beat.
TEST(Recording, AKeyThatAStepHasMissedLiesRightBehindIt) {
  struct Case {
    float grid;
    double pressed, missed, start;
  };
  // At 2.04 a step was missed by 0.0395, so it was on 2.0005. The grid alone would move the key to
  // 2, before that step, and the song's arpeggio would play it there; so it begins on 2.0005. A
  // step missed by 0.2895 was on 1.7505, before 2, and the grid has its way. Without a grid the
  // key stays where it was struck.
  for (const Case& c : {Case{0.25f, 2.04, 0.0395, 2.0005}, Case{0.25f, 2.04, 0.2895, 2},
                        Case{0.25f, 1.96, 0.2095, 2}, Case{1, 2.3, 0.0495, 2}, Case{0, 2.04, 0.0395, 2.04}}) {
    SCOPED_TRACE(c.start);
    for (const int key : {48, 50}) {  // the same one, or one that takes its place
      Session session(Project{});
      session.settings.grid.beats = c.grid;
      session.Press(48);
      session.RunTo(c.pressed);
      session.Release(48);
      session.recorder.Press(0, {1, key, 100}, session.now, session.settings,
                             {.missed = c.missed, .arps = 1});
      session.RunTo(4);
      session.Stop();
      const auto notes = NotesOf(session.song);
      ASSERT_EQ(notes.size(), 2u);
      EXPECT_NEAR(notes[1].start, c.start, 1e-5);
      // The old key is let go at the same moment and has to last until the new one begins,
      // wherever that was moved.
      EXPECT_NEAR(notes[0].length, c.start, 2e-5) << "without a gap";
    }
  }
}

// Fingers that come and go around the beat, where an arpeggio steps.
TEST(Recording, AnArpeggioFindsTheSameKeysOnEachStep) {
  struct Case {
    double up, down;  // of the old key and the new one
    double end, start;
  };
  for (const Case& c :
       {Case{1.98, 1.99, 2, 2}, Case{1.99, 1.98, 2, 2}, Case{1.98, 2.02, 2, 2.001}, Case{2.02, 1.98, 2.02, 2},
        Case{2.02, 2.03, 2.001, 2.001}, Case{2.03, 2.02, 2.03, 2.001}}) {
    SCOPED_TRACE(std::to_string(c.up) + " " + std::to_string(c.down));
    Session session(Project{});
    session.arpeggiates = true;
    session.Press(48);
    for (const double beat : {std::min(c.up, c.down), std::max(c.up, c.down)}) {
      session.RunTo(beat);
      if (beat == c.up) session.Release(48);
      if (beat == c.down) session.Press(50);
    }
    session.RunTo(4);
    session.Stop();
    const auto notes = NotesOf(session.song);
    ASSERT_EQ(notes.size(), 2u);
    EXPECT_NEAR(notes[0].length, c.end, 2e-5);
    EXPECT_NEAR(notes[1].start, c.start, 1e-5);
    // Closer than the tolerances above: when the new key came first, the notes overlap at least by
    // a hair, even where both numbers are 2. Otherwise they don't.
    EXPECT_EQ(notes[0].length > notes[1].start, c.up > c.down) << "it begins anew when it holds nothing";
  }
}

// Somebody plays at random, while somebody else takes clips away, moves them and changes the loop.
TEST(Recording, NothingThatIsPlayedGetsLost) {
  for (int run = 0; run < 30; ++run) {
    Random random(run);
    // Loops of 2 to 9 beats with keys held for up to 5, so many notes go over the turn or last for
    // more than a round.
    Session session(Loop(4, static_cast<float>(6 + random.Below(8))), 4);
    session.settings.grid.beats = 0.25f * static_cast<float>(random.Below(3));
    session.arpeggiates = run % 2 == 1;
    int played = 0;
    std::map<int, double> held;  // and when to let go
    for (double clock = 0; clock < 40; clock += 0.13) {
      session.RunTo(clock);
      std::erase_if(held, [&](const auto& key) {
        if (clock < key.second) return false;
        session.Release(key.first);
        return true;
      });
      if (played < 127 && random.Below(3) == 0) {
        // Each press has a pitch of its own, so counting pitches in the end counts presses. That
        // is why it stops at 127.
        session.Press(played, 1 + random.Below(3));
        held[played++] = clock + 5 * random.Uniform();
      }
      if (random.Below(8) > 0) continue;
      session.Put();  // as before each edit
      auto& items = session.song.tracks[0].items;
      if (!items.empty()) items[random.Below(static_cast<int>(items.size()))].start += 0.5f;
    }
    session.Stop();
    EXPECT_TRUE(session.recorder.IsEmpty());
    EXPECT_EQ(WhyUnfit(session.song), "");
    std::map<int, int> tracks;
    for (int t = 0; t < 2; ++t) {
      for (const Note& note : NotesOf(session.song, t)) {
        // A key for both tracks is in both; one entry per pitch is enough to show that it wasn't
        // lost.
        tracks[note.pitch] |= 1 << t;
        EXPECT_GT(note.length, 0.009f);
      }
    }
    EXPECT_EQ(static_cast<int>(tracks.size()), played) << "run " << run;
  }
}

TEST(Recording, ACurveStaysWhereTheHandHasLeftItUntilTheOldOnesNextPoint) {
  Project song;
  // A knob that is let go doesn't jump back. The value 0.4 stays from 6 beyond the release on 8
  // until 10, where the old curve has its next point and takes over.
  AutomationEnvelope old = MakeEnvelope(41, {{0, 0}, {4, 0.5f, 0.8f}, {10, 1, 0, kShapeBezier}, {16, 0}});
  old.bypass = true;
  song.tracks[0].envelopes = {old};
  Session session(song);
  for (int i = 0; i <= 10; ++i) {
    session.RunTo(5 + i * 0.1);
    session.Move(0.9f - 0.05f * static_cast<float>(i));
  }
  session.RunTo(8);  // held without a move
  session.recorder.LetGo(41, session.now);
  session.Put();
  const AutomationEnvelope& lane = session.song.tracks[0].envelopes[0];
  EXPECT_FALSE(lane.bypass);
  EXPECT_TRUE(session.song.tracks[0].lanesShown);
  for (float beat = 0.01f; beat < 16; beat += 0.05f) {
    // Falls from 0.9 to 0.4 between 5 and 6, as the moves above do.
    const float drawn = beat < 6 ? 0.9f - (beat - 5) / 2 : 0.4f;
    const bool passed = beat >= 5 && beat < 10;
    EXPECT_NEAR(lane.Evaluate(beat, 16), passed ? drawn : old.Evaluate(beat, 16), 0.005) << beat;
  }
  EXPECT_LT(std::count_if(lane.points.begin(), lane.points.end(),
                          [](auto& p) { return p.beat > 4.99f && p.beat < 9.99f; }),
            7)
      << "straight runs are thinned";
}

TEST(Recording, ACurveGoesOnAtTheBeginningOfTheLoop) {
  Project song = Loop(4, 8);
  song.tracks[0].envelopes = {MakeEnvelope(41, {{0, 0.1f}})};
  // Starts on 4, so clock 3 is beat 7 and clock 5 is beat 5 of the next round. The value 0.6 lasts
  // over the turn until then, and 0.8 until 7, where this recording itself began.
  Session session(song, 4);
  session.RunTo(3);
  session.Move(0.6f);
  session.RunTo(5);
  session.Move(0.8f);
  session.recorder.LetGo(41, session.now);
  session.Put();
  const AutomationEnvelope& lane = session.song.tracks[0].envelopes[0];
  struct Case {
    float beat, value;
  };
  for (const Case& c : {Case{3.9f, 0.1f},
                        {4.1f, 0.6f},
                        {4.9f, 0.6f},
                        {5.1f, 0.8f},
                        {6.9f, 0.8f},
                        {7.1f, 0.6f},
                        {7.9f, 0.6f},
                        {8.1f, 0.1f}})  // nobody recorded there
    EXPECT_NEAR(lane.Evaluate(c.beat, 64), c.value, 0.001) << c.beat;
}

// Nobody lets go of "M.Vol" right at the song's end.
TEST(Recording, AFadeOutThatIsLetGoALittleLateLeavesTheBeginningAlone) {
  struct Case {
    double letGo;
    float atStart;
  };
  // The fade is over on 7. Letting go up to 0.9 beats into the next round counts as late, and the
  // level of 1 stays at the beginning; holding on for two beats is meant, and the zero goes there
  // as well.
  for (const Case& c : {Case{7.9, 1}, {8.4, 1}, {8.9, 1}, {10, 0}}) {
    Session session(Loop(0, 8));
    for (int i = 0; i <= 30; ++i) {
      session.RunTo(4 + 0.1 * i);
      session.Move(1 - static_cast<float>(i) / 30, kGlobalTrack);
    }
    session.RunTo(c.letGo);
    session.recorder.LetGo(41, session.now);
    session.RunTo(11);
    session.Stop();
    const AutomationEnvelope& lane = session.song.tracks[kGlobalTrack].envelopes.at(0);
    EXPECT_NEAR(lane.Evaluate(0.1f, 8), c.atStart, 0.001) << c.letGo;
    EXPECT_NEAR(lane.Evaluate(5.5f, 8), 0.5, 0.01);
    EXPECT_NEAR(lane.Evaluate(7.9f, 8), 0, 0.001);
  }
}

// A little early, as hands are.
TEST(Recording, AKnobThatIsTurnedForTheFirstBeatOfALoopIsThereOnIt) {
  Project song = Loop(0, 8);
  song.tracks[0].envelopes = {MakeEnvelope(41, {{0, 0.1f}})};
  Session session(song);
  session.RunTo(7.8);
  // Moved only 0.2 beats before the turn, so it is meant for what follows, though the hand lets go
  // as early in the new round as in the fade-out above. The old point on 0 gives way.
  session.Move(0.9f);
  session.RunTo(8.3);
  session.recorder.LetGo(41, session.now);
  session.RunTo(9);
  session.Stop();
  EXPECT_NEAR(session.song.tracks[0].envelopes[0].Evaluate(0.1f, 8), 0.9, 0.001);
}

TEST(Recording, AHeldWheelStaysBentOverTheOldCurve) {
  Project song;
  song.tracks[0].envelopes = {
      MakeEnvelope(kTargetPitchBend, {{0, 0.5f}, {5, 0.2f}, {5.5f, 0.5f}, {9, 0.5f}, {10, 0.3f}})};
  Session session(song);
  session.RunTo(4);
  session.Move(0.9f, 0, kTargetPitchBend, true);
  session.RunTo(8);
  session.Move(0.5f, 0, kTargetPitchBend, false);
  session.RunTo(9.5);
  session.Put();
  const AutomationEnvelope& lane = session.song.tracks[0].envelopes[0];
  for (const float beat : {4.1f, 5.1f, 7.9f}) EXPECT_NEAR(lane.Evaluate(beat, 16), 0.9, 0.001) << beat;
  EXPECT_NEAR(lane.Evaluate(8.1f, 16), 0.5, 0.001);
  EXPECT_NEAR(lane.Evaluate(9.5f, 16), 0.4, 0.001);
}

// Older notes would be bent that nobody has played with it. The value at the turn, a beat and two beats
// later.
TEST(Recording, AWheelThatIsOnlyHeldOverTheTurnWaitsForAKey) {
  struct Case {
    const char* what;
    std::function<void(Session&)> act;
    float atStart, later, last;
  };
  constexpr float kRest = 0.5f, kUp = 0.9f;
  const auto move = [](double clock, float to) {
    // Copies its values, since the function it returns is called long after this one has ended.
    return [=](Session& session) {
      session.RunTo(clock);
      session.Move(to, 0, kTargetPitchBend, to != kRest);
    };
  };
  // The first round has notes on 0 and 2 and the wheel goes up on 5. In the second round it stays
  // at rest in the song until a key of the same row is struck or the wheel is clearly moved; 0.01
  // is a tremble, 0.1 isn't. A key on 7.95 counts as the first beat and brings the bend to 0, and
  // one on 9.1 brings it to the beat just before it.
  const Case cases[] = {
      {"held", [](Session&) {}, kRest, kRest, kRest},
      {"let go", move(8.3, kRest), kRest, kRest, kRest},
      {"held by a hand that trembles", move(9, kUp + 0.01f), kRest, kRest, kRest},
      {"pulled on", move(9.2, 1), kRest, kRest, 1},
      {"a key", [](Session& session) { session.Play(50, 9, 9.5); }, kRest, kUp, kUp},
      {"a key that comes a little late", [](Session& session) { session.Play(50, 9.1, 9.5); }, kRest, kUp,
       kUp},
      {"a first beat that comes early", [](Session& session) { session.Play(50, 7.95, 8.5); }, kUp, kUp, kUp},
      {"a key of another row",
       [](Session& session) {
         session.RunTo(9);
         session.Press(50, 2);
       },
       kRest, kRest, kRest}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    Session session(Loop(0, 8));
    for (const double beat : {0.0, 2.0}) session.Play(60, beat, beat + 1);
    session.RunTo(5);
    session.Move(kUp, 0, kTargetPitchBend);
    c.act(session);
    session.RunTo(10.5);
    session.Stop();
    const AutomationEnvelope& lane = session.song.tracks[0].envelopes.at(0);
    const float values[] = {lane.Evaluate(0, 8), lane.Evaluate(1, 8), lane.Evaluate(2.2f, 8)};
    EXPECT_EQ(values[0], c.atStart);
    EXPECT_EQ(values[1], c.later);
    // Behind both the key on 1 and the pull at 9.2, which is beat 1.2.
    EXPECT_EQ(values[2], c.last);
    EXPECT_EQ(lane.Evaluate(7.9f, 8), kUp) << "in the pass before";
  }
}

// Who pulls it down in the next round hears that, and so does the song: from the first key on.
TEST(Recording, AWheelThatWasHeldOverTheTurnAndLetGoIsDownForTheNextKey) {
  Session session(Loop(0, 8));
  session.RunTo(1);
  session.Move(0.8f, 0, kTargetModWheel);
  session.RunTo(10);
  session.Move(0, 0, kTargetModWheel, false);
  // Clock 12 is beat 4. From there on the second round writes the wheel that is down, while 0.8
  // from the first round stays between 1 and 4.
  session.Play(50, 12, 12.5);
  session.RunTo(15);
  session.Stop();
  const AutomationEnvelope& lane = session.song.tracks[0].envelopes.at(0);
  for (const float beat : {1.1f, 3.9f}) EXPECT_NEAR(lane.Evaluate(beat, 8), 0.8, 0.001) << beat;
  for (const float beat : {0.f, 4.f, 7.f}) EXPECT_EQ(lane.Evaluate(beat, 8), 0) << beat;
}

TEST(Recording, AWheelThatIsLeftUpStaysSoUntilTheNextOlderNote) {
  Project song;
  // The note on 5 lies in what was played and keeps the bend. The one on 9 is the first behind it,
  // so the wheel goes back to rest there.
  song.tracks[0].items = {MakeItem(0, 16, {MakeNote(5, 1, 40), MakeNote(9, 1, 40), MakeNote(12, 1, 40)})};
  Session session(song);
  session.RunTo(4);
  session.Move(0.9f, 0, kTargetPitchBend);
  session.Move(0.7f, 0, 41);
  session.Play(60, 4, 7);
  session.Stop();
  const std::vector<AutomationEnvelope>& lanes = session.song.tracks[0].envelopes;
  ASSERT_EQ(lanes.size(), 2u);
  for (const float beat : {4.f, 5.f, 8.9f}) EXPECT_NEAR(lanes[0].Evaluate(beat, 16), 0.9, 0.001) << beat;
  for (const float beat : {0.f, 3.9f, 9.f, 12.f}) EXPECT_EQ(lanes[0].Evaluate(beat, 16), 0.5) << beat;
  EXPECT_NEAR(lanes[1].Evaluate(12, 16), 0.7, 0.001) << "a knob stays where the hand has left it";
}

// A switch that was on from the middle of the song isn't on before.
TEST(Recording, WhatJumpsLeavesTheValueThatWasThereBefore) {
  Session session(Project{});
  session.RunTo(4);
  // Two values at one moment. With no older lane to tell what was there before, the first of them
  // stands for all that lies before beat 4.
  session.Move(0.2f, 0, 41, false);
  session.Move(1, 0, 41, false);
  session.RunTo(6);
  session.Put();
  const AutomationEnvelope& lane = session.song.tracks[0].envelopes.at(0);
  EXPECT_NEAR(lane.Evaluate(3.9f, 16), 0.2, 0.001);
  EXPECT_NEAR(lane.Evaluate(4.1f, 16), 1, 0.001);
  EXPECT_NEAR(lane.Evaluate(15, 16), 1, 0.001);
}

TEST(Recording, AWheelThatRestsLeavesTheOldCurveBehindIt) {
  Session session(Project{});
  session.RunTo(4);
  session.Move(1, 2, kTargetModWheel, false);
  session.RunTo(6);
  session.Move(0.5f, 2, kTargetModWheel, false);
  session.RunTo(10);
  session.Put();
  const AutomationEnvelope& lane = session.song.tracks[2].envelopes.at(0);
  // The lane is new, so its name comes from the function that Session passes in.
  EXPECT_EQ(lane.name, "lane -5");
  for (const float beat : {0.0f, 2.0f, 3.9f})
    EXPECT_EQ(lane.Evaluate(beat, 16), 0) << "it was at rest before";
  EXPECT_NEAR(lane.Evaluate(4.01f, 16), 1, 0.001);
  EXPECT_NEAR(lane.Evaluate(6.01f, 16), 0.5, 0.001);
}

// Ten minutes at 100 messages a second.
// As keys on a screen do, which tell their bend with each note.
TEST(Recording, WheelsThatNobodyMovesLeaveNoLane) {
  Session session(Loop(0, 0));
  for (const int key : {60, 62}) {
    // The middle is where the bend rests, and the track has no lane that says otherwise, so there
    // is nothing to record.
    session.Move(0.5f, 0, kTargetPitchBend, false);
    session.Play(key, session.now.clock, session.now.clock + 1);
  }
  session.Stop();
  EXPECT_TRUE(session.song.tracks[0].envelopes.empty());
  EXPECT_FALSE(session.song.tracks[0].items.empty());
}

TEST(Recording, RestlessWheelsOnEightBlocksLeaveASongThatCanBeSaved) {
  Project song;
  song.length = 512;
  Session session(song);
  Random random(1);
  // 60000 * 0.02 are 1200 beats, or ten minutes, so the song of 512 beats is run through more than
  // twice. Eight tracks send 480000 values, while a song holds 65536 points.
  for (int i = 0; i < 60000; ++i) {
    session.RunTo(i * 0.02);
    const auto swing = static_cast<float>(0.5 + 0.4 * std::sin(i * 0.31) + 0.1 * random.Bipolar());
    for (int track = 0; track < 8; ++track) session.Move(swing, track, kTargetPitchBend, false);
    // Put now and then, so thinning has to work on a lane that is already there as well as on new
    // points.
    if (i % 5000 == 0) session.Put();
  }
  session.Stop();
  EXPECT_EQ(WhyUnfit(session.song), "");
  float low = 1, high = 0;
  for (float beat = 100; beat < 110; beat += 0.01f) {
    const float value = session.song.tracks[7].envelopes[0].Evaluate(beat, 512);
    low = std::min(low, value);
    high = std::max(high, value);
  }
  // The wheel swings by 0.8 without the random part, once in about 0.4 beats. Fewer points may
  // flatten that a little, but not to a line.
  EXPECT_GT(high - low, 0.6f) << "it is still a moving wheel";
}

}  // namespace
}  // namespace velmora_seq
