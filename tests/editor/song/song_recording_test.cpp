/*
 * Plays keys, knobs and wheels into a fake song and checks which notes, clips and curves come out,
 * with no sound involved. A desk joins the fake song and player to the real model, transport and
 * recording, and moves their clocks on frame by frame. In each frame the model takes in the song
 * first and the recording follows it, so an action shows its result after a run of frames. The
 * tests then read the fake song itself, not the model's view of it.
 */
#include "editor/song/song_recording.h"

#include <gtest/gtest.h>

#include <functional>

#include "editor/song/fake_player.h"
#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/song_rows.h"

namespace editor {
namespace {

using namespace velmora_seq;

// Seconds in one simulated frame. At 120 beats a minute there are two beats in a second, so a
// frame moves the song by 0.04 beats.
constexpr double kFrame = 0.02;

// Members are built in the order they are declared, and each takes references to earlier ones, so
// this order must stay. The constructor follows the song once so that tests can read the model
// before any frame has run.
class Desk {
 public:
  explicit Desk(Project song = {}) : fake(std::move(song)) { model.Follow(); }

  // At 120 beats a minute.
  void Run(double seconds, bool isOpen = true) {
    // The small margin absorbs rounding in the sum. Run(0.1) has to give five frames; without it,
    // a sum slightly below 0.1 would add a sixth.
    for (double t = 0; t < seconds - 0.001; t += kFrame) {
      fake.seconds += kFrame;
      if (fake.now.playing) {
        // The player's clock counts beats and stands still with the song, whereas the seconds
        // above run on. Tests of a count-in rely on that difference.
        player.clock += 2 * kFrame;
        fake.now.beat += 2 * kFrame;
        // Subtracting the loop's length instead of setting the start keeps the bit by which the
        // frame went past the end.
        if (fake.now.beat >= fake.loopEnd) fake.now.beat -= fake.loopEnd - fake.loopStart;
      }
      model.Follow();
      recording.Follow(isOpen);
    }
  }
  // No frame runs after the release, so the recording learns of it in the next run. Two calls in a
  // row give keys that touch without a gap.
  void Play(int key, double seconds) {
    player.Press(key);
    Run(seconds);
    player.Release(key);
  }
  // Returns a copy, which later edits can't change. The clip has to exist, as the index isn't
  // checked.
  std::vector<Note> Notes(int track, int clip = 0) const { return fake.song.tracks[track].items[clip].notes; }

  FakeSong fake;
  FakePlayer player{fake};
  SongModel model{fake};
  SongTransport transport{model};
  SongRecording recording{model, transport, player, player};
};

TEST(SongRecording, WhatIsPlayedIsInTheSongOnceItIsOver) {
  Desk desk;
  desk.recording.Toggle();
  EXPECT_TRUE(desk.fake.now.playing && desk.player.records);
  desk.Run(0.5);
  desk.Play(60, 0.5);
  desk.Play(64, 0.25);
  desk.Run(0.5);
  desk.recording.Toggle();
  desk.Run(0.5);
  EXPECT_TRUE(desk.fake.now.playing);
  EXPECT_FALSE(desk.player.records);
  const auto notes = desk.Notes(0);
  ASSERT_EQ(notes.size(), 2u);
  // A note's start counts from its clip, so the clip's own start is added. The key went down after
  // 0.5 seconds, which is beat 1, and was held for another beat.
  EXPECT_NEAR(desk.fake.song.tracks[0].items[0].start + notes[0].start, 1, 0.01);
  EXPECT_NEAR(notes[0].length, 1, 0.01);
  EXPECT_NEAR(notes[1].start, notes[0].start + 1, 0.01);
}

TEST(SongRecording, WhoeverEditsMeanwhileLosesNothing) {
  Desk desk;
  desk.recording.Toggle();
  desk.Play(60, 0.5);
  desk.Run(0.5);
  {
    // The edit lives in a scope of its own so that it is over before the next key is played.
    SongEdit edit(desk.model);
    PlaceClip(edit.song, 3, 8, 2);
  }
  desk.Play(62, 0.5);
  desk.Run(0.3);
  // Here the transport ends the take instead of REC. The frames after it let the recording notice
  // this, write the last note and switch itself off.
  desk.transport.Stop();
  desk.Run(0.1);
  EXPECT_EQ(desk.recording.Now(), SongRecording::State::kOff);
  EXPECT_EQ(desk.Notes(0).size(), 2u);
  EXPECT_EQ(RowText(desk.fake.song, 3), "8+2");
}

TEST(SongRecording, ACountInTakesKeysAlong) {
  Desk desk;
  desk.player.countsIn = true;
  desk.recording.Toggle();
  EXPECT_FALSE(desk.fake.now.playing);
  EXPECT_TRUE(desk.player.counts);
  desk.Run(1);
  desk.player.Press(60);
  desk.Run(0.2);
  desk.player.counts = false;  // the instrument begins by itself
  desk.player.records = true;
  desk.transport.Play();
  desk.Run(0.5);
  desk.player.Release(60);
  desk.Run(0.3);
  desk.transport.Stop();
  desk.Run(0.1);
  const auto notes = desk.Notes(0);
  ASSERT_EQ(notes.size(), 1u);
  // The key went down 0.2 seconds before the song began. That part is cut off: the note starts at
  // 0 and keeps the one beat that was held while the song ran.
  EXPECT_EQ(notes[0].start, 0);
  EXPECT_NEAR(notes[0].length, 1, 0.01);
  EXPECT_EQ(notes[0].velocity, 90);
}

TEST(SongRecording, GoesOnWhileTheEditorIsClosed) {
  Desk desk;
  desk.recording.Toggle();
  desk.Run(0.5, false);
  // The key goes down and up without a single frame in which the editor is open.
  desk.player.Press(60);
  desk.Run(0.5, false);
  desk.player.Release(60);
  desk.Run(0.5, false);
  desk.transport.Stop();
  desk.Run(0.1, false);
  EXPECT_EQ(desk.Notes(0).size(), 1u);
}

TEST(SongRecording, AnotherSongGetsNothingOfIt) {
  Desk desk;
  desk.recording.Toggle();
  desk.player.Press(60);
  desk.Run(0.5);
  // The song is replaced while a key is still held. The note that was under way must not end up in
  // the new song, so its first row has to stay empty.
  desk.fake.Change([](Project& song) { song = {}; });
  ++desk.player.installs;
  desk.player.records = false;
  desk.Run(0.5);
  EXPECT_EQ(desk.recording.Now(), SongRecording::State::kOff);
  EXPECT_EQ(RowText(desk.fake.song, 0), "");
}

TEST(SongRecording, KnobsOfArmedRowsLeaveCurves) {
  Desk desk;
  desk.player.armed = 1;
  desk.recording.OnArmed();
  EXPECT_TRUE(desk.fake.now.playing);
  for (int i = 0; i <= 10; ++i) {
    desk.recording.OnMove(0, 11, static_cast<float>(i) / 10, true);
    desk.Run(0.1);
  }
  desk.recording.OnLetGo(11);
  const auto& lanes = desk.fake.song.tracks[0].envelopes;
  ASSERT_EQ(lanes.size(), 1u);
  EXPECT_EQ(lanes[0].name, "Knob 11");
  // The knob rises by 0.1 every 0.1 seconds, which is 0.2 beats. It reaches 0.5 at beat 1, and the
  // tolerance is a little more than half a step.
  EXPECT_NEAR(lanes[0].PointOnCurve(1).value, 0.5, 0.06);
  desk.player.armed = 0;
  desk.recording.OnArmed();
  EXPECT_FALSE(desk.player.records);
}

TEST(SongRecording, RecGoesOnWithWhatAnArmedRowHasBegun) {
  struct Case {
    const char* what;
    std::function<void(Desk&)> before, meanwhile;
    bool records, counts;
    double beat;
  };
  const auto nothing = [](Desk&) {};
  // The last three values say what holds after REC is pressed one beat into what arming began at
  // beat 4. If nothing was played, the song returns to 4 and counts in. If it ran before or the
  // microphone is armed, recording goes on at 5. If there is a note or a knob's movement already,
  // REC ends the recording.
  const Case cases[] = {
      {"the song stood still", nothing, nothing, false, true, 4},
      {"it played", [](Desk& desk) { desk.transport.Play(); }, nothing, true, false, 5},
      {"somebody sings", [](Desk& desk) { desk.player.micArmed = true; }, nothing, true, false, 5},
      {"a key was played", nothing, [](Desk& desk) { desk.Play(60, 0.02); }, false, false, 5},
      {"a key was played by mistake", nothing,
       [](Desk& desk) {
         desk.Play(60, 0.02);
         desk.recording.Store(true);  // as UNDO does
         // With the note taken back there is nothing left to keep, so this case ends like the
         // first one.
         desk.fake.Undo();
       },
       false, true, 4},
      {"a knob was moved", nothing, [](Desk& desk) { desk.recording.OnMove(0, 11, 0.5f, false); }, false,
       false, 5},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    Desk desk;
    desk.player.countsIn = true;
    desk.transport.MoveTo(4);
    c.before(desk);
    desk.player.armed = 1;
    desk.recording.OnArmed();
    c.meanwhile(desk);
    // Runs up to beat 5, whatever time the case has used already: from 4 that is half a second,
    // from 4.04 it is 0.48.
    desk.Run((5 - desk.fake.now.beat) / 2);
    desk.recording.Toggle();
    EXPECT_EQ(desk.player.records, c.records);
    EXPECT_EQ(desk.player.counts, c.counts);
    EXPECT_NEAR(desk.fake.now.beat, c.beat, 0.1);
    if (!c.records) continue;
    desk.recording.Toggle();
    EXPECT_FALSE(desk.player.records) << "now it is REC's own";
  }
}

TEST(SongRecording, StepsEndWhatAnArmedRowHasBegun) {
  Desk desk;
  desk.player.armed = 1;
  desk.recording.OnArmed();
  desk.Run(0.5);
  desk.recording.ToggleSteps();
  EXPECT_EQ(desk.recording.Now(), SongRecording::State::kOff);
  EXPECT_TRUE(desk.recording.steps.AreOn());
}

// As a mod wheel that is up since the last piece.
TEST(SongRecording, AWheelThatWasUpBeforeCountsFromTheFirstKeyOnOrWhenItIsMoved) {
  struct Case {
    bool isDown;  // a key
    // Where the wheel is moved to at beat 1.8. The value 0.8 means that it isn't touched.
    double later;
    float values[3];  // after one beat, two and three
  };
  // The second key goes down at beat 2.8, and the lane is read at 1.1, 2.1 and 3.1. An untouched
  // wheel therefore shows only in the third value, unless a key was held from the start. Moved to
  // 0.4 at 1.8, it shows from the second value on.
  for (const Case& c : {Case{false, 0.8, {0, 0, 0.8f}}, Case{true, 0.8, {0.8f, 0.8f, 0.8f}},
                        Case{false, 0.4, {0, 0.4f, 0.4f}}, Case{false, 0, {0, 0, 0}}}) {
    Desk desk;
    desk.player.wheels[kTargetModWheel] = 0.8;
    if (c.isDown) desk.player.Press(60);
    desk.Run(0.1);
    desk.recording.Toggle();
    desk.Run(0.9);
    if (c.later != 0.8) desk.player.Modulate(c.later);
    desk.Run(0.5);
    desk.Play(64, 0.5);
    desk.transport.Stop();
    desk.Run(0.1);
    const auto& lanes = desk.fake.song.tracks[0].envelopes;
    for (int i = 0; i < 3; ++i) {
      const float value = lanes.empty() ? 0 : lanes[0].Evaluate(static_cast<float>(i) + 1.1f, 0);
      EXPECT_NEAR(value, c.values[i], 0.01) << c.later << " " << i;
    }
  }
}

TEST(SongRecording, StepsMoveTheCursorOnce) {
  Desk desk;
  desk.recording.ToggleSteps();
  const double step = desk.model.Grid().step;
  desk.player.Press(60);
  desk.player.Press(64);
  desk.Run(0.2);
  // Two keys pressed together share one step, so the cursor moves by one and not by two. The third
  // key then lands on the next step.
  EXPECT_NEAR(desk.recording.steps.Cursor(), step, 0.001);
  desk.player.Press(67);
  desk.Run(0.2);
  const auto notes = desk.Notes(0);
  ASSERT_EQ(notes.size(), 3u);
  EXPECT_EQ(notes[0].start, notes[1].start);
  EXPECT_NEAR(notes[2].start, step, 0.001);

  desk.transport.MoveTo(8.1);
  desk.Run(0.1);
  EXPECT_NEAR(desk.recording.steps.Cursor(), 8, 0.001) << "where the playhead was put";
  desk.player.Press(60);
  desk.Run(0.2);
  EXPECT_EQ(RowText(desk.fake.song, 0), "0+4 8+4");
}

TEST(SongRecording, StepsBehindADrawnNoteThatSwingsGoOnWithTheGrid) {
  Project song;
  song.tracks[0].items = {MakeItem(4, 8)};
  Desk desk(song);
  desk.fake.swing = 1;
  desk.model.view.openClip = desk.model.Song().tracks[0].items[0].identity;
  desk.recording.ToggleSteps();
  const double step = desk.model.Grid().step, late = LateBy(step, 1);
  // Without a delay the expectations below couldn't tell a swung start from a straight one.
  ASSERT_GT(late, 0);
  desk.model.view.noteCursor = step + late;  // where it was drawn
  for (const int key : {60, 62, 64}) {
    desk.Play(key, 0.1);
    desk.Run(0.2);
  }
  const auto notes = desk.Notes(0);
  ASSERT_EQ(notes.size(), 3u);
  // The first note goes exactly where the cursor was put. Were its delay carried along, the second
  // would start at two steps plus that delay instead of on the grid.
  EXPECT_NEAR(notes[0].start, step + late, 0.001);
  EXPECT_NEAR(notes[1].start, 2 * step, 0.001);
  EXPECT_NEAR(notes[2].start, 3 * step, 0.001);
}

TEST(SongRecording, AChordFillsAnEmptyClip) {
  Project song;
  song.tracks[2].items = {MakeItem(4, 4)};
  Desk desk(song);
  desk.model.selection.Choose({desk.model.Song().tracks[2].items[0].identity});
  desk.Run(0.1);
  desk.player.Press(60);
  desk.player.Press(64);
  desk.Run(0.2);
  const auto notes = desk.Notes(2);
  ASSERT_EQ(notes.size(), 2u);
  // Neither REC nor steps are on: choosing the empty clip is enough. The notes fill its four
  // beats.
  EXPECT_EQ(notes[1].length, 4);
}

TEST(SongRecording, KeysTakeThePlaceOfThoseThatWereLetGoUntilNotesAreWritten) {
  Project song;
  song.tracks[2].items = {MakeItem(4, 4)};
  Desk desk(song);
  desk.model.selection.Choose({desk.model.Song().tracks[2].items[0].identity});
  desk.Run(0.1);
  for (const int key : {60, 62, 64}) {
    desk.Play(key, 0.2);
    desk.Run(0.2);
  }
  // The text reads key, start and length. Each key was let go before the next came, so the last
  // one replaced the others.
  EXPECT_EQ(NotesText(desk.fake.song.tracks[2].items[0]), "64:0+4");
  {
    SongEdit edit(desk.model);
    // Changing the length by hand makes the note a written one, and key 67 no longer takes its
    // place.
    edit.song.tracks[2].items[0].notes[0].length = 1;
  }
  desk.Play(67, 0.2);
  EXPECT_EQ(NotesText(desk.fake.song.tracks[2].items[0]), "64:0+1");
}

TEST(SongRecording, AChordThatIsSpreadIsOneStepAndADeletedOneIsPlayedAgain) {
  Desk desk;
  desk.recording.ToggleSteps();
  const double step = desk.model.Grid().step;
  for (int chord = 0; chord < 8; ++chord) {
    // The three keys don't overlap, but follow each other within 0.12 seconds and count as one
    // chord. The pause of 0.2 seconds afterwards separates it from the next.
    for (const int key : {60, 64, 67}) desk.Play(key, 0.04);
    desk.Run(0.2);
  }
  EXPECT_NEAR(desk.recording.steps.Cursor(), 8 * step, 0.001);
  const auto& clips = desk.fake.song.tracks[0].items;
  ASSERT_EQ(clips.size(), 2u);
  EXPECT_EQ(clips[1].notes.size(), 12u);
  EXPECT_EQ(desk.model.selection.Focused(), clips[1].identity) << "to be deleted at once";
  EXPECT_EQ(desk.fake.steps.size(), 24u);
  for (const int left : {7, 6}) {
    // Each key is an undo step of its own, 24 for eight chords, so taking back one chord needs
    // three.
    for (int key = 0; key < 3; ++key) desk.fake.Undo();
    desk.Run(0.1);
    EXPECT_NEAR(desk.recording.steps.Cursor(), left * step, 0.001);
  }
  const Project whole = desk.fake.song;
  const auto change = [&](const std::function<void(Project&)>& act) {
    { act(SongEdit(desk.model).song); }
    desk.Run(0.1);
  };
  change([](Project& now) { now.tracks[0].items.pop_back(); });
  EXPECT_NEAR(desk.recording.steps.Cursor(), 4 * step, 0.001) << "its clip has gone with two steps";
  change([&](Project& now) { now = whole; });
  EXPECT_NEAR(desk.recording.steps.Cursor(), 6 * step, 0.001) << "they are back";
}

TEST(SongRecording, ThereAlwaysIsATrackAndATakeStaysOnIt) {
  Project song;
  song.tracks[5].items = {MakeItem(0, 4)};
  Desk desk(song);
  const auto armedAfterRec = [&] {
    desk.recording.Toggle();
    const int armed = desk.model.ArmedTracks();
    desk.recording.Toggle();
    desk.transport.Stop();
    return armed;
  };
  desk.model.ChooseRow(kFirstAudioRow);
  EXPECT_EQ(armedAfterRec(), 1 << 0);
  desk.model.Arm(0b10101);
  EXPECT_EQ(armedAfterRec(), 0b10101);
  desk.model.ChooseRow(kFirstAudioRow);
  EXPECT_EQ(armedAfterRec(), 0b10101) << "those that were armed last";

  desk.recording.Toggle();
  // Choosing another track during a take must not move the take there. The choice counts for the
  // next one, which arms track 5.
  desk.model.selection.Choose({desk.model.Song().tracks[5].items[0].identity});
  desk.model.ArmChosenTracks();
  EXPECT_EQ(desk.model.ArmedTracks(), 0b10101);
  desk.recording.Toggle();
  EXPECT_EQ(armedAfterRec(), 1 << 5);
}

TEST(SongRecording, TakesOfTheVoiceBecomeClips) {
  Desk desk;
  desk.player.takes = {MakeItem(2, 3)};
  desk.Run(0.1);
  // A finished take handed over by the player keeps its start and length and needs no press of
  // REC.
  EXPECT_EQ(RowText(desk.fake.song, kFirstAudioRow), "2+3");
}

}  // namespace
}  // namespace editor
