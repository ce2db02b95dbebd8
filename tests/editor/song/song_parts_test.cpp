/*
 * Runs the song's editor in a test window with its note, lane and recording parts, and works it by
 * clicks, drags, fingers and keys. The tests start from a Project, ask the layout where a beat,
 * key, lane or button lies, make the gesture there and read the outcome from the fake song, its
 * undo steps or the message it was told. Time passes only by Window().Advance(): a short step lets
 * the layout follow, about a second keeps two presses from becoming a double click, and 0.4
 * seconds between press and move turn a drag into a frame. Inside an open clip, beats count from
 * the clip's start instead of the song's.
 */
#include <gtest/gtest.h>

#include <utility>

#include "editor/song/fake_player.h"
#include "editor/song/lane_part.h"
#include "editor/song/lane_places.h"
#include "editor/song/note_gestures.h"
#include "editor/song/note_part.h"
#include "editor/song/open_song.h"
#include "editor/song/record_part.h"
#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/song_rows.h"

// Notes, lanes and recording in the song's editor, as a hand meets them.
namespace editor {
namespace {

using namespace velmora_seq;

// Joins the open editor of the base class with the parts under test. The base is built first, so
// its song and fake are there when the members below refer to them.
class Song : public OpenSong {
 public:
  // The parts are added in the body, when the members are complete. Touch() and the short step let
  // the editor lay itself out before a test asks for the first place.
  explicit Song(Project project = {}) : OpenSong(std::move(project)) {
    song->AddPart(record);
    song->AddPart(notes);
    song->AddPart(lanes);
    tools.model.Touch();
    Window().Advance(0.05);
  }
  // No time passes between the two clicks, which is what makes them a double click. A test that
  // clicked nearby just before has to advance the clock first, or its click counts as part of this
  // one.
  void DoubleClick(float x, float y) {
    Window().Click(x, y);
    Window().Click(x, y);
    Window().Advance(0.05);
  }
  void Click(float x, float y) { OpenSong::Click(IRECT::Around(x, y, 2, 2)); }
  using OpenSong::Click;
  // The first move follows the press at once, because a rest there would make it a held press that
  // frames. The stop halfway gives the editor a movement to follow before the target, and the half
  // second at the end sets the next press apart.
  void Drag(float x, float y, float toX, float toY, const IMouseMod& mod = {.L = true}) {
    Window().Press(x, y, mod);
    Window().MoveTo((x + toX) / 2, (y + toY) / 2, mod);
    Window().Advance(0.02);
    Window().MoveTo(toX, toY, mod);
    Window().Advance(0.02);
    Window().Release(mod);
    Window().Advance(0.5);
  }
  // Built anew from the current layout and view at each call, so KeyY() follows zooming and
  // scrolling. A height that a test has stored does not.
  NotePlaces Keys() const { return {tools.places, tools.model.view}; }
  float KeyY(int key) const { return Keys().KeyRow(key).MidY(); }
  // Those of a clip that lies at beat 18, with so many beats in view from there on.
  void OpenNotes(double shown, double from) {
    DoubleClick(X(18), Y(0));
    // A failing ASSERT leaves this helper only; the test that called it goes on.
    ASSERT_NE(tools.model.view.openClip, 0u);
    Window().Advance(1);
    TimeAxis& time = tools.model.view.time;
    // ZoomTo() takes a factor, so the whole length over the wanted beats gives the view: 128 beats
    // with 28 shown is a factor of about 4.6.
    time.ZoomTo(time.Length() / shown, time.Left(), from);
    tools.model.Touch();
    Window().Advance(0.05);
  }
  // Chooses by identity and without a gesture, so the clock and the double click detection stay as
  // they were.
  void ChooseNotes() {  // all
    NoteChoice all;
    for (const Note& note : notes.Desk().Clip()->notes) all.insert(note.identity);
    notes.Desk().Choose(std::move(all));
  }
  // Refers into the fake's song, so it shows what has really arrived there. Take it after a
  // gesture, not before, since an edit may replace what it refers to.
  const Item& Clip(int track = 0) const { return fake.song.tracks[track].items[0]; }

  // The order of these members matters: recording takes player and tools, and the parts take
  // recording or player too, so what is referred to has to be declared first.
  FakePlayer player{fake};
  SongTools& tools = song->Tools();
  SongRecording recording{tools.model, tools.transport, player, player};
  RecordPart record{tools, recording, player, *song};
  NotePart notes{tools};
  LanePart lanes{tools, player, *song};
};

// One clip from beat 4 to 8 with two notes of a beat each. Their starts count from the clip, so
// key 60 sounds at beat 4 of the song and key 64 at beat 6.
Project OneClip() {
  Project song;
  song.tracks[0].items = {MakeItem(4, 4, {MakeNote(0, 1, 60), MakeNote(2, 1, 64)})};
  return song;
}

TEST(SongParts, NotesAreAddedMovedAndErased) {
  Song song(OneClip());
  song.DoubleClick(song.X(5), song.Y(0));
  ASSERT_NE(song.tools.model.view.openClip, 0u);
  // X() now speaks of beats in the clip: X(5) above hit the clip that starts at 4, while 1.1 lies
  // between its two notes. A click on an empty place draws a note.
  song.Click(song.X(1.1), song.KeyY(62));
  EXPECT_EQ(song.Clip().notes.size(), 3u);
  song.Window().Advance(1);
  const size_t steps = song.fake.steps.size();
  // The press at 2.2 takes the note that starts at 2. One beat on and one key down it is 63:3+1,
  // and the whole pull is a single undo step.
  song.Drag(song.X(2.2), song.KeyY(64), song.X(3.2), song.KeyY(63));
  EXPECT_EQ(song.fake.steps.size(), steps + 1);
  EXPECT_NE(NotesText(song.Clip()).find("63:3+1"), std::string::npos) << NotesText(song.Clip());
  // The pulled note is still the chosen one, so Delete takes it and leaves two of three.
  song.song->OnKey({kVK_DELETE});
  EXPECT_EQ(song.Clip().notes.size(), 2u);
  song.Click(SongButton::kDone);
  EXPECT_EQ(song.tools.model.view.openClip, 0u);
  EXPECT_FALSE(song.song->IsHidden());
}

// What was played until then comes into the song when the hand begins to pull, and clips move aside for it.
TEST(SongParts, APulledNoteIsFoundWhereItsClipLiesByThen) {
  Project project = OneClip();
  project.tracks[0].items.push_back(MakeItem(12, 1));
  Song song(project);
  song.DoubleClick(song.X(5), song.Y(0));
  song.Window().Advance(1);
  bool hasCome = false;
  song.tools.model.beforeEdit.push_back([&] {
    // The flag is set before the edit below opens, so the body runs once even if that edit calls
    // this function again.
    if (std::exchange(hasCome, true)) return;
    SongEdit edit(song.tools.model, SongEdit::By::kPlayer);
    auto& clips = edit.song.tracks[0].items;
    clips.pop_back();
    // A clip put before the open one moves it from index 0 to 1 in the middle of the gesture. The
    // pull has to find its clip by identity, or it would look for the note in the newcomer.
    clips.insert(clips.begin(), MakeItem(0, 2, {MakeNote(0, 1, 40)}));
  });
  song.Drag(song.X(2.2), song.KeyY(64), song.X(3.2), song.KeyY(63));
  ASSERT_TRUE(hasCome);
  EXPECT_NE(NotesText(song.fake.song.tracks[0].items[1]).find("63:3+1"), std::string::npos);
}

TEST(SongParts, WhatWasPlayedFreelyKeepsItsTimeWhenItIsPulledUpOrDown) {
  Project project;
  project.tracks[0].items = {MakeItem(4.07f, 4, {MakeNote(1.03f, 1, 60)})};
  Song song(project);
  song.Click(song.X(6), song.Y(0));
  song.Window().Advance(1);
  // The hand slips 3 pixels sideways on its way down to row 1. That is no wish for another time,
  // so the start has to stay exactly 4.07 and not go to the grid.
  song.Drag(song.X(6), song.Y(0), song.X(6) + 3, song.Y(1));
  ASSERT_EQ(song.fake.song.tracks[1].items.size(), 1u);
  EXPECT_EQ(song.fake.song.tracks[1].items[0].start, 4.07f);

  song.Window().Advance(1);
  song.DoubleClick(song.X(6), song.Y(1));
  song.Window().Advance(1);
  // The same for a note: two keys up with a slip of 3 pixels to the left changes the pitch and
  // leaves 1.03 as it was.
  song.Drag(song.X(1.5), song.KeyY(60), song.X(1.5) - 3, song.KeyY(62));
  const Note& note = song.fake.song.tracks[1].items[0].notes[0];
  EXPECT_EQ(note.pitch, 62);
  EXPECT_EQ(note.start, 1.03f);
}

TEST(SongParts, TheFirstSittingByHand) {
  Song song;
  song.DoubleClick(song.X(0.4), song.Y(0));  // the first tap makes the clip that the second one opens
  ASSERT_NE(song.tools.model.view.openClip, 0u);
  song.Click(SongButton::kDone);
  song.Window().Advance(1);
  song.DoubleClick(song.X(0.2), song.Y(0));
  ASSERT_NE(song.tools.model.view.openClip, 0u) << "on its left half, too";
  song.Window().Advance(1);
  for (int i = 0; i < 8; ++i) {
    // Late within each eighth of a beat: the first click is at 0.1125, nearer to the line at 0.125
    // than to 0. The note must still start at or before the click and less than 0.126 ahead of it,
    // so a click means the step it lies in and not the nearest line.
    const double beat = (i + 0.9) / 8;
    song.Click(song.X(beat), song.KeyY(62 - i % 2));
    EXPECT_LE(song.Clip().notes.back().start, beat);
    EXPECT_GT(song.Clip().notes.back().start, beat - 0.126);
  }
  EXPECT_EQ(song.Clip().notes.size(), 8u);
  song.Click(SongButton::kDone);
  // Each click lands on another beat, so no pause is needed to keep them from pairing up. Each
  // makes a clip one beat long, starting at the beat it lies in.
  for (int beat = 4; beat < 8; ++beat) song.Click(song.X(beat + 0.3), song.Y(0));
  EXPECT_EQ(RowText(song.fake.song, 0), "0+1 4+1 5+1 6+1 7+1");
}

// Each bar on its own clip: the last sixteenth is as late as the others, and leaves the next bar alone.
TEST(SongParts, SwingReachesTheEndOfAClip) {
  Project project;
  project.tracks[0].items = {MakeItem(0, 4, {MakeNote(0.25f, 0.25f, 60)})};
  for (const double swing : {0.5, 1.0}) {
    Song song(project);
    song.fake.swing = swing;
    // At full swing the second sixteenth of a pair comes 0.25 * 0.6 = 0.15 beats late, at half
    // swing 0.075. The last step of the bar therefore starts at 3.9 or 3.825, and a note in it is
    // shortened to 0.1 or 0.175 so that it still ends at 4.
    const auto late = static_cast<float>(0.25 * 0.6 * swing);
    song.DoubleClick(song.X(1), song.Y(0));
    song.Window().Advance(1);
    ASSERT_EQ(song.tools.model.Grid().step, 0.25);
    song.Click(song.X(3.97), song.KeyY(62));
    EXPECT_FLOAT_EQ(song.Clip().notes.back().start, 3.75f + late) << "drawn";
    EXPECT_NEAR(song.Clip().notes.back().length, 0.25f - late, 1e-5);
    song.Window().Advance(1);
    // What was there before the swing is pulled onto it, as far as into the last step.
    song.Drag(song.X(0.3), song.KeyY(60), song.X(3.85), song.KeyY(60));
    const Note& pulled = song.Clip().notes[0];
    EXPECT_EQ(pulled.pitch, 60);
    EXPECT_FLOAT_EQ(pulled.start, 3.75f + late);
    EXPECT_FLOAT_EQ(pulled.start + pulled.length, 4);
    // Taken just behind its new start and brought back, the note lands at 0.25 plus the swing, not
    // at the plain 0.25 that it had before.
    song.Drag(song.X(3.78 + late), song.KeyY(60), song.X(0.3 + late), song.KeyY(60));
    EXPECT_FLOAT_EQ(song.Clip().notes[0].start, 0.25f + late);
    song.tools.commands.Copy();
    EXPECT_EQ(song.tools.model.clipboard.Stride(4), 4) << "and no bar is left out behind it";
  }
}

TEST(SongParts, CopiedHatsSwingAsTheyDid) {
  // A cursor is never put before beat 0 here, so a negative value can stand for leaving it alone.
  constexpr double kNowhere = -1;
  struct Case {
    std::vector<float> hats;
    double cursor;
    std::vector<float> copies;
  };
  // With full swing on a step of 0.25, a hat on the step at 0.25 sounds at 0.4. Without a cursor
  // the copy follows half a beat on, at 0.9. A cursor on 2.25 names a late step, so the copy
  // sounds at 2.25 + 0.15 = 2.4, while 2.5 is an even step and takes it as it is. The phrase of
  // three is longer and goes on by a whole beat, from 0.4 to 1.4.
  for (const Case& c : {Case{{0.4f}, kNowhere, {0.9f}},
                        {{0.4f}, 2.25, {2.4f}},
                        {{0.4f}, 2.5, {2.5f}},
                        {{0.4f}, 2.125, {2.125f}},  // on a finer grid
                        {{0.4f, 0.5f, 0.9f}, kNowhere, {1.4f, 1.5f, 1.9f}},
                        {{0.4f, 0.5f, 0.9f}, 2.25, {2.4f, 2.5f, 2.9f}},
                        {{0, 0.4f}, kNowhere, {0.5f, 0.9f}}}) {
    Project project;
    project.tracks[0].items = {MakeItem(4, 4)};
    // Hats at 0.4 and 0.9 last 0.1, so they end with their step at 0.5 and 1. Comparing floats
    // with == works because the same literals were stored.
    for (const float at : c.hats)
      project.tracks[0].items[0].notes.push_back(MakeNote(at, at == 0.4f || at == 0.9f ? 0.1f : 0.25f, 60));
    Song song(project);
    song.fake.swing = 1;
    song.DoubleClick(song.X(5), song.Y(0));
    ASSERT_EQ(song.tools.model.Grid().step, 0.25);
    NoteDesk& desk = song.notes.Desk();
    NoteChoice all;
    for (const Note& note : desk.Clip()->notes) all.insert(note.identity);
    desk.Choose(all);
    desk.Copy();
    // Zooming in after the copy makes the grid finer, so that 2.125 can be a line of it. The other
    // cases show that the copies still swing as on the grid they were copied from.
    song.tools.model.view.time.ZoomTo(2, song.X(4));
    if (c.cursor != kNowhere) desk.MoveCursor(c.cursor);
    desk.Paste();
    // Paste leaves the new notes chosen in place of the old ones, which is how the copies are told
    // from their originals.
    std::vector<float> copies;
    for (const Note& note : desk.Clip()->notes)
      if (desk.Has(note.identity)) copies.push_back(note.start);
    ASSERT_EQ(copies.size(), c.copies.size());
    for (size_t i = 0; i < copies.size(); ++i)
      EXPECT_NEAR(copies[i], c.copies[i], 1e-4) << c.hats.size() << " at " << c.cursor;
  }
}

// It isn't taken for the first note of the next bar, in a loop or by SPLIT.
TEST(SongParts, ALateNoteThatIsPulledBeforeABarStaysInItsOwn) {
  Project project;
  project.tracks[0].items = {MakeItem(0, 8, {MakeNote(3.25f, 0.25f, 60)})};
  for (const double swing : {0.5, 1.0}) {
    Song song(project);
    song.fake.swing = swing;
    song.DoubleClick(song.X(1), song.Y(0));
    song.Window().Advance(1);
    TimeAxis& time = song.tools.model.view.time;
    time.ZoomTo(2, time.Left(), 0);
    song.Window().Advance(0.05);
    song.Drag(song.X(3.3), song.KeyY(60), song.X(3.85), song.KeyY(60));
    const Note& note = song.Clip().notes[0];
    EXPECT_NEAR(note.start, 3.75 + 0.15 * swing, 1e-5);
    // At half swing the note starts at 3.825 and keeps its 0.25, so it reaches over the bar line
    // to 4.075. At full swing it starts at 3.9 and is cut to 0.1, ending at 4. Neither may count
    // as lying behind beat 4.
    EXPECT_FALSE(LiesBehind(note.start, note.start + note.length, 4));
    EXPECT_NEAR(note.length, swing < 1 ? 0.25 : 0.1, 1e-5);
  }
}

TEST(SongParts, CopiedTapsComeToTheSongWithTheLastOne) {
  // One tap, four on the beats, and two that lie a little beside them: the first at 0.97 comes
  // before its beat and the last at 2.02 after it, so rounding the ends of the copy to beats could
  // cut one off.
  for (const std::vector<float>& taps : {std::vector{1.0f}, {0, 1, 2, 3}, {0.97f, 2.02f}}) {
    Project project;
    project.tracks[0].items = {MakeItem(4, 8)};
    for (const float at : taps) project.tracks[0].items[0].notes.push_back(MakeNote(at, 0.07f, 60));
    Song song(project);
    song.DoubleClick(song.X(5), song.Y(0));
    NoteDesk& desk = song.notes.Desk();
    NoteChoice all;
    for (const Note& note : desk.Clip()->notes) all.insert(note.identity);
    desk.Choose(all);
    desk.Copy();
    const ClipBoard& board = song.tools.model.clipboard;
    ASSERT_EQ(board.entries.size(), 1u) << taps.size();
    const Item& copy = board.entries[0].clip;
    // A note may be in the copied clip and still lie outside what it plays, so the ones that would
    // be heard are counted, not the list's size.
    EXPECT_EQ(std::count_if(copy.notes.begin(), copy.notes.end(),
                            [&](const Note& note) { return IsPlayed(note, copy); }),
              std::ssize(taps));
  }
}

// A clip reaches over the end, and a copy of it lies behind that.
TEST(SongParts, WhatASongLosesByBarsWaitsInTheDark) {
  Project project;
  project.tracks[0].items = {MakeItem(4, 8, {MakeNote(1, 1, 60), MakeNote(5, 1, 60)}),
                             MakeItem(12, 4, {MakeNote(1, 1, 60), MakeNote(5, 1, 60)})};
  for (Item& clip : project.tracks[0].items) clip.linkId = 1;
  Song song(project);
  // Two bars are 8 beats. The first clip reaches from 4 to 12, so its second half falls behind the
  // end, and the clip at 12 does so altogether. Both stay in the project, unheard.
  song.tools.commands.SetLength("2");
  song.Window().Advance(0.05);
  song.Click(song.X(7.5), song.Y(0));
  EXPECT_FALSE(song.tools.held.handlesOnLeft) << "it can be pulled there";
  song.tools.commands.Copy();
  ASSERT_EQ(song.tools.model.clipboard.entries.size(), 1u);
  // The copy holds what can be heard, from 4 to the song's end at 8, and not the 8 beats that the
  // clip has.
  EXPECT_EQ(song.tools.model.clipboard.length, 4);

  song.Window().Advance(1);
  song.DoubleClick(song.X(5), song.Y(0));
  song.Window().Advance(1);
  // The note at beat 1 of the clip lies at 5 in the song and can be taken. The one at 5 would
  // sound at 9, behind the end, so a press there finds nothing.
  EXPECT_NE(NoteAt(song.tools, song.Clip(), song.X(1.5), song.KeyY(60)), 0u);
  EXPECT_EQ(NoteAt(song.tools, song.Clip(), song.X(5.5), song.KeyY(60)), 0u);
  song.Click(song.X(6.5), song.KeyY(60));
  EXPECT_EQ(song.Clip().notes.size(), 2u) << "nobody would hear it";
  // Five beats on, the note would start at 6. It stops at 3, the last place where its one beat
  // fits before the end of what is heard, at beat 4 of the clip.
  song.Drag(song.X(1.2), song.KeyY(60), song.X(6.2), song.KeyY(60));
  EXPECT_EQ(NotesText(song.Clip()), "60:3+1 60:5+1");
  song.Click(SongButton::kDone);

  song.Window().Advance(1);
  song.Click(song.X(7.5), song.Y(0));
  const IRECT handle = song.tools.places.Of(ClipButton::kLength);
  const float beat = song.X(1) - song.X(0);
  // The handle stands at the visible end, beat 8. Two beats to the left make that 6, so the length
  // becomes 2; reckoned from the stored end at 12 it would have become 6.
  song.Drag(handle.MidX(), handle.MidY(), handle.MidX() - 2 * beat, handle.MidY());
  EXPECT_EQ(RowText(song.fake.song, 0).substr(0, 3), "4+2") << "from where it is seen to end";
  song.fake.Undo();
  song.Window().Advance(0.1);
  song.tools.commands.SetLength("4");
  EXPECT_EQ(RowText(song.fake.song, 0), "4+8 12+4") << "all is there again";
}

TEST(SongParts, AThirdClickDrawsNoNote) {
  Song song(OneClip());
  const float x = song.X(7.5), y = song.Y(0);
  // The first two clicks open the clip. The other two then land on its empty keys, but they come
  // without a pause and must count as the rest of the same gesture. A click one second later does
  // draw.
  for (int i = 0; i < 4; ++i) song.Window().Click(x, y);
  song.Window().Advance(0.1);
  EXPECT_NE(song.tools.model.view.openClip, 0u);
  EXPECT_EQ(song.Clip().notes.size(), 2u);
  song.Window().Advance(1);
  song.Window().Click(x, y);
  EXPECT_EQ(song.Clip().notes.size(), 3u);
}

TEST(SongParts, TheVelocitySliderHearsAPressOnAnyOfItsPlaces) {
  Song song(OneClip());
  song.DoubleClick(song.X(5), song.Y(0));
  song.Window().Advance(1);
  song.ChooseNotes();
  const IRECT slider = NotePlaces::Velocity(song.tools.places);
  int last = 0;
  // Goes along the slider in steps of 2 pixels. The velocity is 127 times the share of the width
  // left of the press, within 1, and it never falls on the way to the right.
  for (float x = slider.L + 2; x < slider.R; x += 2) {
    song.Window().Click(x, slider.MidY());
    EXPECT_GE(song.Clip().notes[0].velocity, last);
    last = song.Clip().notes[0].velocity;
    EXPECT_NEAR(last, 127 * (x - slider.L) / slider.W(), 1);
    song.Window().Advance(1);
  }
}

TEST(SongParts, ADoubleClickAtTheEdgeOfARowOpensWhatItMakes) {
  for (const bool atTop : {false, true}) {
    Song song;
    const RowPlace& row = *song.tools.places.Find(3);
    // One pixel inside the row. The first tap makes a clip there, and the second one has to hit
    // that clip although it is so close to the border.
    song.DoubleClick(song.X(0.4), atTop ? row.top + 1 : row.bottom - 1);
    EXPECT_NE(song.tools.model.view.openClip, 0u);
  }
}

TEST(SongParts, AnEmptyClipOpensWhereItsBlocksKeysEnd) {
  // When the block's keys end at 36, the rows for 36 and 42 have to be in view; when they begin at
  // 49, those for 48 and 54. So an empty clip opens around the border of what can be played, low
  // or high.
  for (const auto& [keys, shown] : {std::pair{std::pair(0, 36), std::pair(36, 42)}, {{49, 127}, {48, 54}}}) {
    Song song;
    song.fake.keys = keys;
    song.DoubleClick(song.X(0.4), song.Y(0));
    for (const int key : {shown.first, shown.second})
      EXPECT_TRUE(song.tools.places.rows.Contains(300, song.KeyY(key)));
  }
}

TEST(SongParts, ADoubleTapActsOnlyOnWhatItsFirstTapTook) {
  Song song(OneClip());
  song.DoubleClick(song.X(5), song.Y(0));
  song.Window().Advance(1);
  // The first tap draws a note and the second then lies on it. It must not be read as a double
  // click on a note, which would delete it again.
  song.DoubleClick(song.X(1.2), song.KeyY(62));
  EXPECT_EQ(song.Clip().notes.size(), 3u) << "one note, not two or none";
  song.Window().Advance(1);
  song.DoubleClick(song.X(1.2), song.KeyY(62));
  EXPECT_EQ(song.Clip().notes.size(), 2u);
  song.Window().Advance(1);
  // A note that is scrolled below the keys isn't meant by a press on them.
  song.tools.model.view.time.ZoomTo(4, song.X(0));
  song.tools.model.view.time.ScrollTo(0.1);
  song.tools.model.Touch();
  song.Window().Advance(0.05);
  // Four pixels inside the right edge of the keys, where the note that starts at beat 0 is hidden
  // beneath them after the scrolling.
  song.DoubleClick(song.Keys().keys.R - 4, song.KeyY(60));
  EXPECT_EQ(song.Clip().notes.size(), 2u);
  song.Click(SongButton::kDone);

  song.Click(song.tools.places.Button(*song.tools.places.Find(0), HeaderButton::kLanes));
  song.Window().Advance(1);
  const auto& lane = song.fake.song.tracks[0].envelopes.at(0);
  const LanePlaces places(song.tools.places, *song.tools.places.Find(0), 0);
  song.DoubleClick(song.X(6), places.YOf(0.5f));
  // A double click on the empty line adds one point to the two of a new lane, and the next one,
  // which hits that point from the start, takes it away.
  EXPECT_EQ(lane.points.size(), 3u);
  song.Window().Advance(1);
  song.DoubleClick(song.X(6), places.YOf(0.5f));
  EXPECT_EQ(lane.points.size(), 2u);
}

// Whatever is open: a button, its light and its key mean the same, and nothing behind it changes.
TEST(SongParts, KeysAndButtonsMeanTheSame) {
  const auto key = [](Song& song, int vk) {
    IKeyPress press;
    press.VK = vk;
    press.C = vk != kVK_DELETE;
    song.song->OnKey(press);
    song.Window().Advance(0.05);
  };
  const std::pair<SongButton, int> commands[] = {{SongButton::kCopy, kVK_C},
                                                 {SongButton::kPaste, kVK_V},
                                                 {SongButton::kJoin, 'J'},
                                                 {SongButton::kMirror, 'M'}};
  enum { kArrangement, kNotes, kLane };
  for (const int place : {kArrangement, kNotes, kLane}) {
    // The first list is filled by clicks and the second by keys, each run starting from an equal
    // project. The song is stored after each command, so a difference is reported with the command
    // where it begins; number 4 is Delete, which goes by key in both runs.
    std::vector<Project> results[2];
    for (const bool byKey : {false, true}) {
      Project project = OneClip();
      project.tracks[3].items = {MakeItem(0, 2, {MakeNote(0, 1, 50)})};
      project.tracks[0].lanesShown = true;
      project.tracks[0].envelopes = {MakeEnvelope(1, {{0, 0.1f}, {2, 0.9f}, {3, 0.4f}})};
      Song song(project);
      // Something lies in the clipboard of the arrangement.
      song.Click(song.X(0.5), song.Y(3));
      song.Click(SongButton::kCopy);
      song.Window().Advance(1);
      if (place == kNotes) {
        song.DoubleClick(song.X(5), song.Y(0));
        song.ChooseNotes();
      } else if (place == kLane) {
        const LanePlaces lane(song.tools.places, *song.tools.places.Find(0), 0);
        song.Click(song.X(2), lane.YOf(0.9f));
      } else {
        song.Click(song.X(6), song.Y(0));
      }
      for (const auto& [button, vk] : commands) {
        const size_t steps = song.fake.steps.size();
        if (byKey) {
          key(song, vk);
        } else {
          song.Click(button);
        }
        song.Window().Advance(1);
        // A command may find nothing to do in some places, but it must not need two undos.
        EXPECT_LE(song.fake.steps.size(), steps + 1);
        results[byKey].push_back(song.fake.song);
      }
      key(song, kVK_DELETE);
      results[byKey].push_back(song.fake.song);
      // Row 3 was clicked and copied before anything was opened, so a command that reaches past
      // the open notes or lane would show here or on row 0.
      EXPECT_EQ(RowText(song.fake.song, 3), "0+2") << "behind what is open";
      if (place == kArrangement) continue;
      EXPECT_EQ(RowText(song.fake.song, 0), "4+4");
    }
    for (size_t i = 0; i < results[0].size(); ++i)
      EXPECT_TRUE(Equal(results[0][i], results[1][i], false)) << place << ", command " << i;
  }
}

TEST(SongParts, CopiesFollowEachOther) {
  Project project;
  project.tracks[0].items = {MakeItem(0, 4, {MakeNote(0, 0.5f, 60), MakeNote(1.5f, 0.5f, 64)})};
  project.tracks[0].envelopes = {MakeEnvelope(kTargetPitchBend, {{0, 0.5f}, {1, 1}, {2, 0.5f}})};
  Song song(project);
  song.Click(song.X(1), song.Y(0));
  song.Click(SongButton::kCopy);
  // The song has 16 beats, so three copies of a clip of 4 fill it. The bend goes along with them
  // and peaks at beats 1, 5, 9 and 13. A fourth copy finds no place and says so.
  for (int i = 0; i < 3; ++i) song.Click(SongButton::kPaste);
  EXPECT_EQ(RowText(song.fake.song, 0), "0+4 4+4 8+4 12+4");
  for (int beat = 0; beat < 16; ++beat)
    EXPECT_NEAR(song.fake.song.tracks[0].envelopes[0].Evaluate(static_cast<float>(beat), 0),
                beat % 4 == 1 ? 1 : 0.5, 0.001);
  song.Click(SongButton::kPaste);
  EXPECT_NE(song.fake.told, "") << "there is no room";

  // Cleared so that the check at the end can't be met by the message from the full song.
  song.fake.told.clear();
  song.Window().Advance(1);
  song.DoubleClick(song.X(1), song.Y(0));
  song.Window().Advance(1);
  song.ChooseNotes();
  song.Click(SongButton::kCopy);
  song.Click(SongButton::kPaste);
  // The phrase ends at beat 2, so the copy begins there and fills the clip's 4 beats. Pasting once
  // more would go over its end.
  EXPECT_EQ(NotesText(song.Clip()), "60:0+0.5 64:1.5+0.5 60:2+0.5 64:3.5+0.5");
  song.Click(SongButton::kPaste);
  EXPECT_NE(song.fake.told, "");
}

// Four quarters that come a hair early, behind others, in a clip of 32 bars.
Project PlayedBars() {
  Project project;
  project.length = 128;
  project.tracks[0].items = {MakeItem(0, 128)};
  // Note i is on key 60 + i % 4 and starts 0.03 before beat i, except the first, which can't begin
  // before 0. The tests lean on this: notes[17] is key 61 at 16.97.
  for (int i = 0; i < 24; ++i)
    project.tracks[0].items[0].notes.push_back(
        MakeNote(static_cast<float>(i) - (i == 0 ? 0 : 0.03f), 1, 60 + i % 4));
  return project;
}

TEST(SongParts, ABarThatWasPlayedIsFramedAndCopiedABarOnAtAnyZoom) {
  constexpr IMouseMod kMouse{.L = true}, kFinger{.L = true, .touch = 1};
  // Beats in view and the hand that frames. The grid changes with the zoom and a finger is less
  // exact than a mouse, but the outcome has to be the same.
  for (const auto& [shown, hand] : {std::pair(9., kMouse), {28., kMouse}, {100., kMouse}, {5., kFinger}}) {
    Song song(PlayedBars());
    song.OpenNotes(shown, 15.5);
    song.Window().Press(song.X(16), song.KeyY(65), hand);  // the note before rings until there
    song.Window().Advance(0.4);
    // Notes 16 to 19 start at 15.97 to 18.97. Note 20 starts at 19.97, so it is within the frame
    // by 0.03 and still must not be chosen, or the phrase would be longer than its bar.
    song.Window().MoveTo(song.X(20), song.KeyY(59), hand);  // and the next one begins before it
    song.Window().Advance(0.1);
    song.Window().Release(hand);
    song.Window().Advance(0.1);
    ASSERT_EQ(song.notes.Desk().Chosen().size(), 4u) << shown;
    song.Click(SongButton::kCopy);
    const std::string before = NotesText(song.Clip());
    for (int i = 0; i < 2; ++i) {
      song.Click(SongButton::kPaste);
      const NoteDesk& desk = song.notes.Desk();
      float first = 128;
      for (const uint32_t note : desk.Chosen()) first = std::min(first, desk.Find(note)->start);
      // The first note was at 15.97, and one bar on it is 19.97. The copy keeps the 0.03 by which
      // it was early.
      EXPECT_NEAR(first, 19.97, 0.001) << shown;
      song.fake.Undo();  // the place is free again
      song.Window().Advance(0.05);
      EXPECT_EQ(NotesText(song.Clip()), before);
    }
  }
}

TEST(SongParts, ACopiedPhraseCoversNoneOfItsNotes) {
  struct Case {
    size_t notes;
    double next;
  };
  // How many notes are chosen and how many beats the copy comes later. Two go on by 2 and four by
  // 4, while five last longer than a bar and go on by 8, so that the copy begins on a bar and
  // covers none of them.
  for (const auto& [notes, next] : {Case{2, 2}, Case{4, 4}, Case{5, 8}}) {
    Song song(PlayedBars());
    song.DoubleClick(song.X(18), song.Y(0));
    NoteDesk& desk = song.notes.Desk();
    NoteChoice chosen;
    // Note 12 starts at 11.97, just ahead of the bar at 12, which is where the expected starts
    // below count from.
    for (size_t i = 12; i < 12 + notes; ++i) chosen.insert(desk.Clip()->notes[i].identity);
    desk.Choose(chosen);
    desk.Copy();
    desk.Paste();
    double first = 128;
    for (const uint32_t note : desk.Chosen()) first = std::min<double>(first, desk.Find(note)->start);
    EXPECT_NEAR(first, 11.97 + next, 0.001) << notes;
  }
}

TEST(SongParts, NotesThatWereCopiedLastAreWhatTheSongPastes) {
  Project project = OneClip();
  project.tracks[1].items = {MakeItem(0, 2, {MakeNote(0, 1, 40)})};
  Song song(project);
  song.Click(song.X(1), song.Y(1));
  song.Click(SongButton::kCopy);
  song.Window().Advance(1);
  song.DoubleClick(song.X(5), song.Y(0));
  song.notes.Desk().Choose({song.notes.Desk().Clip()->notes[1].identity});
  // A clip from row 1 is in the clipboard already. Copying a note replaces it, so the paste must
  // not bring that clip back.
  song.Click(SongButton::kCopy);
  song.Click(SongButton::kDone);
  song.tools.transport.MoveTo(12);
  song.Click(SongButton::kPaste);
  ASSERT_EQ(RowText(song.fake.song, 0), "4+4 12+1");
  // The note becomes a clip of its own length at the playhead. Its start is taken off, so what
  // began at 2 begins at 0.
  EXPECT_EQ(NotesText(song.fake.song.tracks[0].items[1]), "64:0+1");
  EXPECT_EQ(RowText(song.fake.song, 1), "0+2");
}

TEST(SongParts, NotesWithoutRoomInTheirClipAreNamed) {
  Song song(OneClip());
  song.DoubleClick(song.X(5), song.Y(0));
  song.ChooseNotes();
  song.Click(SongButton::kCopy);
  // From 3 on, the copies would start at 3 and 5. The first one just fits before the clip's end at
  // 4; the second is left out and counted in the message.
  song.tools.model.view.noteCursor = 3;
  song.Click(SongButton::kPaste);
  EXPECT_EQ(NotesText(song.Clip()), "60:0+1 64:2+1 60:3+1");
  EXPECT_EQ(song.fake.told, "The clip ends here: 1 note has no room in it.");
}

TEST(SongParts, ANoteNeverGoesAgainstTheHand) {
  Song song(PlayedBars());
  song.OpenNotes(28, 14);
  const auto note = [&] { return song.Clip().notes[17]; };  // at 16.97, a beat long; the grid has two beats
  ASSERT_EQ(song.tools.model.Grid().step, 2);
  const float edge = song.X(17.97) - 4, y = song.KeyY(61);
  // A press 4 pixels before the end takes the edge. The lines around it are 16, before the note's
  // start, and 18, which would make it longer while the hand goes left, so the length stays.
  song.Drag(edge, y, edge - 12, y);
  EXPECT_EQ(note().length, 1);
  // Two beats to the right bring the end from 17.97 to 19.97, and the line at 20 takes it.
  song.Drag(edge, y, edge + song.X(2) - song.X(0), y);
  EXPECT_NEAR(note().start + note().length, 20, 0.001);
  song.Drag(song.X(17.3), y, song.X(17.3) + 7, song.KeyY(63));
  EXPECT_EQ(note().pitch, 63);
  EXPECT_EQ(note().start, 16.97f);
}

// From afar the grid is coarser than a quarter note, which still goes by beats and ends by halves.
TEST(SongParts, AShortNoteFollowsTheHandFromAfar) {
  for (const double shown : {28., 60.}) {
    Song song(PlayedBars());
    song.OpenNotes(shown, 0);
    ASSERT_GE(song.tools.model.Grid().step, 2);
    const auto note = [&] { return song.Clip().notes[17]; };  // at 16.97, a beat long
    const float beat = song.X(1) - song.X(0), y = song.KeyY(61);
    // One beat is less than the grid's step, yet the note moves by exactly that and keeps its 0.03
    // ahead of the beat.
    song.Drag(song.X(17.4), y, song.X(17.4) + beat, y);
    EXPECT_NEAR(note().start, 17.97, 0.001) << shown;
    const float edge = song.X(18.97) - 3;
    // Half a beat back from 18.97 is 18.47. The end goes to the half at 18.5, which leaves 18.5 -
    // 17.97 = 0.53.
    song.Drag(edge, y, edge - beat / 2, y);
    EXPECT_NEAR(note().length, 0.53, 0.001) << shown << ", to the line";
  }
}

// Whichever of them is held, and from whatever distance.
TEST(SongParts, AChosenPhraseKeepsItsPlaceInTheBar) {
  for (const double shown : {14., 28., 60.}) {
    for (const int held : {0, 1, 2, 3}) {
      Song song(PlayedBars());
      song.OpenNotes(shown, 12);
      // A copy, because the list in the clip changes with the drag. The notes are matched by
      // identity below, as their order may change too.
      const std::vector<Note> before = song.notes.Desk().Clip()->notes;
      NoteChoice bar;
      for (int i = 16; i < 20; ++i) bar.insert(before[i].identity);
      song.notes.Desk().Choose(bar);
      const float x = song.X(before[16 + held].start + 0.4f), y = song.KeyY(before[16 + held].pitch);
      // Four beats and 2 pixels more. The chosen notes have to move by exactly 4, whichever is
      // held, and the others not at all.
      song.Drag(x, y, x + 4 * (song.X(1) - song.X(0)) + 2, y);
      for (const Note& note : song.notes.Desk().Clip()->notes) {
        const auto its = std::find_if(before.begin(), before.end(),
                                      [&](const Note& old) { return old.identity == note.identity; });
        EXPECT_NEAR(note.start, its->start + (bar.contains(note.identity) ? 4 : 0), 0.001);
      }
    }
  }
}

TEST(SongParts, WhoAddsANoteAndPullsThemAtOnceDeletesNone) {
  Song song(OneClip());
  song.DoubleClick(song.X(5), song.Y(0));
  song.Window().Advance(1);
  song.Click(song.X(0.4), song.KeyY(60));
  song.Window().Advance(1);
  const float x = song.X(2.4), y = song.KeyY(64);
  // This press adds the note at 2 to the one that was clicked before, so that both are chosen.
  song.Window().Press(x, y, {.L = true, .C = true});
  song.Window().Release({.L = true, .C = true});
  song.Window().Advance(0.1);
  // Only 0.1 seconds after the last press and in the same place, so it would do for a double
  // click, which deletes. As it moves, it has to be a pull instead: both notes go up two keys.
  song.Window().Press(x, y);
  song.Window().MoveTo(x, song.KeyY(66));
  song.Window().Advance(0.05);
  song.Window().Release();
  EXPECT_EQ(NotesText(song.Clip()), "62:0+1 66:2+1");
}

// By its third string, half a beat on: the first one lies on the line, the others behind it as before.
TEST(SongParts, AStrummedChordGoesOntoTheBeatWithItsFirstNote) {
  Project strummed = OneClip();
  strummed.tracks[0].items[0].notes = {MakeNote(1.1f, 0.5f, 60), MakeNote(1.15f, 0.5f, 64),
                                       MakeNote(1.2f, 0.5f, 67)};
  Song song(strummed);
  song.DoubleClick(song.X(5), song.Y(0));
  song.Window().Advance(1);
  song.ChooseNotes();
  ASSERT_EQ(song.notes.Desk().Chosen().size(), 3u);
  const float x = song.X(1.4), y = song.KeyY(67);
  // The pull is 0.4 beats long. It takes the first note from 1.1 to 1.5, on a line, and the held
  // one from 1.2 to 1.6. If the held note were the one to be put on a line, the chord would start
  // beside the beat.
  song.Drag(x, y, x + song.X(0.4) - song.X(0), y);
  const std::vector<Note>& notes = song.Clip().notes;
  EXPECT_NEAR(notes[0].start, 1.5, 0.001);
  EXPECT_NEAR(notes[2].start, 1.6, 0.001);
}

// It hides what it holds, so the note goes above it, but only when the hand wants another key.
TEST(SongParts, AFingerThatGoesSidewaysKeepsTheKey) {
  constexpr IMouseMod kFinger{.L = true, .touch = 1};
  Song song(OneClip());
  song.DoubleClick(song.X(5), song.Y(0));
  song.Window().Advance(1);
  const float x = song.X(2.3), beat = song.X(1) - song.X(0), y = song.KeyY(64);
  // A beat to the side and 15 pixels down, then back and 15 up: such a drift is not taken for
  // another key.
  song.Drag(x, y, x + beat, y + 15, kFinger);
  EXPECT_EQ(NotesText(song.Clip()), "60:0+1 64:3+1");
  song.Drag(x + beat, y, x, y - 15, kFinger);
  EXPECT_EQ(NotesText(song.Clip()), "60:0+1 64:2+1");
  // The target lies 52 pixels below key 66, since the note is carried that far above the finger.
  // The 8 pixels to the side don't change its time.
  song.Drag(x, y, x + 8, song.KeyY(66) + 52, kFinger);
  EXPECT_EQ(NotesText(song.Clip()), "60:0+1 66:2+1");
}

TEST(SongParts, AClickBesideALineOfTheNotesRulerMeansThatLine) {
  Song song(OneClip());
  song.DoubleClick(song.X(5), song.Y(0));
  song.Window().Advance(1);
  // Two pixels left of the line at 2 still mean that line, although they lie in the step before
  // it.
  song.Click(song.X(2) - 2, song.Keys().ruler.B - 5);
  EXPECT_EQ(song.notes.Desk().Cursor(), 2);
  song.Click(song.X(3.4), song.Keys().ruler.B - 5);
  // Away from a line the click means the start of its step: 3.4 gives 3.25, though 3.5 is nearer.
  EXPECT_EQ(song.notes.Desk().Cursor(), 3.25);
}

TEST(SongParts, AClickMeansOneOfTheChosenNotes) {
  Song song(OneClip());
  song.DoubleClick(song.X(5), song.Y(0));
  song.Window().Advance(1);
  song.ChooseNotes();
  // Both notes are chosen when the click comes. It narrows the choice to the one below it, so
  // Delete spares the other.
  song.Click(song.X(0.4), song.KeyY(60));
  song.Key(kVK_DELETE);
  EXPECT_EQ(NotesText(song.Clip()), "64:2+1");
}

// A long clip opens where it was tapped, near enough to take single notes.
TEST(SongParts, NotesOpenWhereTheClipWasTapped) {
  Song song(PlayedBars());
  const float x = song.X(18.2);
  song.DoubleClick(x, song.Y(0));
  const TimeAxis& time = song.tools.model.view.time;
  // The beat that was tapped stays below the hand while the view zooms in, so a second look is not
  // needed to find it again.
  EXPECT_NEAR(time.TimeAt(x), 18.2, 0.01);
  EXPECT_GE(time.Density(), 64);
  // The cursor goes to the start of the tapped bar, 16, and not to the tap at 18.2.
  EXPECT_EQ(song.notes.Desk().Cursor(), 16);
}

// Whoever frames them all misses none that comes later.
TEST(SongParts, AClipShowsAllItsKeysWhenTheyHaveRoom) {
  Project song = OneClip();
  song.length = 128;
  // The highest and the lowest key come at 100 and 110, far from the tap at beat 2, and still have
  // to count when the rows are scrolled on opening.
  song.tracks[0].items = {MakeItem(0, 128, {MakeNote(2, 1, 60), MakeNote(100, 1, 80), MakeNote(110, 1, 57)})};
  Song open(song);
  open.DoubleClick(open.X(2), open.Y(0));
  open.Window().Advance(1);
  const IRECT& content = open.tools.places.content;
  for (const int key : {57, 80}) EXPECT_TRUE(content.Contains(content.MidX(), open.KeyY(key))) << key;
}

TEST(SongParts, AFreshLaneLeavesTheSoundAsItIsWhateverItsTarget) {
  Song song(OneClip());
  song.Click(song.tools.places.Button(*song.tools.places.Find(0), HeaderButton::kLanes));
  song.player.value = 0.8f;
  // The lane is still flat, so the new target's value of 0.8 becomes its level and the sound
  // doesn't jump.
  song.lanes.Desk().Retarget({0, 0}, 2);
  const auto& lane = song.fake.song.tracks[0].envelopes.at(0);
  EXPECT_EQ(lane.Evaluate(5, 0), 0.8f);
  // With a point at 8 set to 0.1 the lane is no longer flat. From here on a change of target keeps
  // the curve and ignores the 0.3 of the player.
  song.lanes.Desk().AddPoint(8);
  song.lanes.Desk().Change([](AutomationEnvelope& its) { its.points[1].value = 0.1f; });
  song.player.value = 0.3f;
  song.lanes.Desk().Retarget({0, 0}, 1);
  EXPECT_EQ(lane.Evaluate(8, 0), 0.1f) << "a curve that somebody drew stays";
}

// Only one of two would be heard.
TEST(SongParts, ATargetThatHasALaneIsntOfferedTwice) {
  Project project = OneClip();
  project.tracks[0].lanesShown = true;
  project.tracks[0].envelopes = {MakeEnvelope(1, {{0, 0.5f}, {4, 0.8f}})};
  Song song(project);
  const LanePlaces lane(song.tools.places, *song.tools.places.Find(0), 0);
  // Opens the target menu with a real click and joins its texts, so the order of the entries is
  // checked as well.
  const auto offered = [&] {
    song.Click(lane.Of(LaneButton::kTarget));
    std::string texts;
    for (const auto& panel : (*song.Graphics()).GetPopupMenuControl()->Panels())
      for (const auto& cell : panel.cells) texts += panel.menu->GetItem(cell.item)->GetText() + " ";
    return texts;
  };
  EXPECT_EQ(offered(), "Knob 1 Knob 2 ");
  // The second lane arrives while the menu is open and still offers Knob 2. The choice has to be
  // judged by the song as it is when it is made, so the first lane keeps its target.
  song.fake.Change([](Project& its) { its.tracks[0].envelopes.push_back(MakeEnvelope(2, {{0, 0}})); });
  song.Choose("Knob 2");
  EXPECT_EQ(song.fake.song.tracks[0].envelopes[0].target, 1) << "it was recorded meanwhile";
  song.Window().Advance(1);
  EXPECT_EQ(offered(), "Knob 1 ");
}

TEST(SongParts, ALaneFollowsItsKnobUntilSomebodyTouchesIt) {
  Song song(OneClip());
  song.Click(song.tools.places.Button(*song.tools.places.Find(0), HeaderButton::kLanes));
  const auto& lane = song.fake.song.tracks[0].envelopes.at(0);
  // A lane starts out bypassed: it shows where the knob stands without moving it. Following the
  // knob is display only, so no undo step is added.
  EXPECT_TRUE(lane.bypass);
  const size_t steps = song.fake.steps.size();
  song.player.value = 0.3f;
  song.Window().Advance(0.1);
  EXPECT_EQ(song.lanes.Desk().Find({0, 0})->Evaluate(5, 0), 0.3f);
  EXPECT_EQ(song.fake.steps.size(), steps) << "that is no edit";
  const LanePlaces places(song.tools.places, *song.tools.places.Find(0), 0);
  song.Window().Advance(1);
  // The first touch switches the lane on. Its level is the knob's 0.3 over the whole song, and
  // later moves of the knob no longer change it.
  song.Click(song.X(6), places.YOf(0.3f));
  EXPECT_FALSE(lane.bypass);
  EXPECT_EQ(lane.Evaluate(12, 0), 0.3f) << "it begins where the knob stood";
  song.player.value = 0.7f;
  song.Window().Advance(0.1);
  EXPECT_EQ(song.lanes.Desk().Find({0, 0})->Evaluate(5, 0), 0.3f);
}

TEST(SongParts, APointIsMeantAloneOnceItsLineIsDrawn) {
  Song song(OneClip());
  song.Click(song.tools.places.Button(*song.tools.places.Find(0), HeaderButton::kLanes));
  const LanePlaces places(song.tools.places, *song.tools.places.Find(0), 0);
  const auto& points = song.fake.song.tracks[0].envelopes.at(0).points;
  song.Window().Advance(1);
  song.Click(places.Of(LaneButton::kDraw));
  song.Drag(song.X(2), places.YOf(0.2f), song.X(9), places.YOf(0.9f));
  song.Click(places.Of(LaneButton::kDraw));
  const size_t drawn = points.size();
  ASSERT_GT(drawn, 3u);
  // The drawn line has many points. The highest is taken because it can be found at its beat and
  // value whatever the others are.
  const auto point = std::max_element(points.begin(), points.end(),
                                      [](const auto& a, const auto& b) { return a.value < b.value; });
  song.Window().Advance(1);
  song.DoubleClick(song.X(point->beat), places.YOf(point->value));
  // One point less and no more: had the line stayed chosen as a whole, the double click could have
  // taken all of it.
  EXPECT_EQ(points.size(), drawn - 1);
}

// No hand meets the very edge, and the old line would be heard for a moment: behind a fade-out, for example.
TEST(SongParts, ALineThatIsDrawnFromEdgeToEdgeIsAsLongAsTheSong) {
  for (const bool isBackwards : {false, true}) {
    Song song(OneClip());
    song.Click(song.tools.places.Button(*song.tools.places.Find(0), HeaderButton::kLanes));
    const LanePlaces places(song.tools.places, *song.tools.places.Find(0), 0);
    song.Window().Advance(1);
    song.Click(places.Of(LaneButton::kDraw));
    // The hand starts and ends 6 pixels inside the song. The line must still begin at beat 0 and
    // reach the end, or the old values would remain in those gaps.
    const float end = song.fake.song.length, left = song.X(0) + 6, right = song.X(end) - 6;
    if (isBackwards)
      song.Drag(right, places.YOf(0.9f), left, places.YOf(0.2f));
    else
      song.Drag(left, places.YOf(0.2f), right, places.YOf(0.9f));
    const AutomationEnvelope& lane = song.fake.song.tracks[0].envelopes.at(0);
    EXPECT_NEAR(lane.Evaluate(0, 0), 0.2f, 0.01);
    // Asked for a hair before the end, where the song is still playing.
    EXPECT_NEAR(lane.Evaluate(end - 0.001f, 0), 0.9f, 0.01);
  }
}

TEST(SongParts, AFrameThatIsDrawnFromTheEdgeTakesTheSongsFirstPoint) {
  Project project = OneClip();
  project.tracks[0].envelopes = {MakeEnvelope(1, {{0, 0.2f}, {2, 0.8f}, {8, 0.5f}})};
  Song song(project);
  song.Click(song.tools.places.Button(*song.tools.places.Find(0), HeaderButton::kLanes));
  const LanePlaces places(song.tools.places, *song.tools.places.Find(0), 0);
  // Six pixels right of beat 0, so the point at 0 lies outside the frame by a strict measure. It
  // is taken all the same, together with the one at 2; the point at 8 is beyond the frame.
  song.Window().Press(song.X(0) + 6, places.YOf(1));
  song.Window().Advance(0.4);
  song.Window().MoveTo(song.X(4), places.YOf(0));
  song.Window().Release();
  EXPECT_EQ(song.lanes.Desk().Chosen(), (PointChoice{0, 1}));
}

TEST(SongParts, AFrameFollowsACurveOutOfTheView) {
  Project project = OneClip();
  project.tracks[0].envelopes = {MakeEnvelope(1, {{0, 0.2f}, {3, 0.8f}, {12, 0.5f}})};
  Song song(project);
  song.Click(song.tools.places.Button(*song.tools.places.Find(0), HeaderButton::kLanes));
  TimeAxis& time = song.tools.model.view.time;
  time.ZoomTo(4, song.X(0), 0);
  song.Window().Advance(0.05);
  const LanePlaces places(song.tools.places, *song.tools.places.Find(0), 0);
  song.Window().Press(song.X(1), places.YOf(1));
  song.Window().Advance(0.4);
  song.Window().MoveTo(song.tools.places.lanes.R - 2, places.YOf(0));
  // A factor of 4 leaves 4 of 16 beats in view. Resting at the right edge for 2 seconds scrolls
  // the view on, and the frame grows with it until it holds the point at 12.
  song.Window().Advance(2);
  song.Window().Release();
  EXPECT_EQ(song.lanes.Desk().Chosen(), (PointChoice{1, 2}));
}

// What is played into a lane moves the places of its points in the list.
TEST(SongParts, ChosenPointsStayChosenWhateverIsRecordedBeforeThem) {
  Project project = OneClip();
  project.tracks[0].lanesShown = true;
  project.tracks[0].envelopes = {MakeEnvelope(1, {{0, 0.5f}, {6, 0.8f}, {8, 0.2f}, {16, 0.5f}})};
  Song song(project);
  const LanePlaces places(song.tools.places, *song.tools.places.Find(0), 0);
  const auto record = [&](float beat) {
    SongEdit edit(song.tools.model, SongEdit::By::kPlayer);
    auto& points = edit.song.tracks[0].envelopes[0].points;
    // Goes in behind the first point, so the later ones move up by one index.
    points.insert(points.begin() + 1, {beat, 0.6f});
  };
  song.Click(song.X(8), places.YOf(0.2f));
  record(2);
  song.Window().Advance(0.05);
  bool hasCome = false;
  song.tools.model.beforeEdit.push_back([&] {
    // Comes in the middle of the Delete. The flag turns before record() opens its edit, so the
    // recording happens once. The chosen point at 8 started at index 2 and is at 4 by now, and it
    // is still the one that goes.
    if (!std::exchange(hasCome, true)) record(1);
  });
  song.song->OnKey({kVK_DELETE});
  std::string left;
  for (const auto& point : song.fake.song.tracks[0].envelopes[0].points)
    left += std::to_string(std::lround(point.beat)) + " ";
  EXPECT_EQ(left, "0 1 2 6 16 ");
}

TEST(SongParts, ACurveThatWasPlayedIsCopiedToTheNextBar) {
  Project project = OneClip();
  project.tracks[0].lanesShown = true;
  project.tracks[0].envelopes = {MakeEnvelope(1, {{0, 0.5f}, {3.97f, 0.8f}, {7.95f, 0.2f}})};
  Song song(project);
  song.lanes.Desk().Focus({0, 0});
  song.lanes.Desk().Choose({1, 2});
  song.lanes.Desk().Copy();
  song.lanes.Desk().Paste();
  const auto& points = song.fake.song.tracks[0].envelopes[0].points;
  EXPECT_NEAR(points[*song.lanes.Desk().Chosen().begin()].beat, 7.97f, 0.001f);
  // The two points lie 3.98 beats apart, which was meant as a bar. Moved by 4 alone the last would
  // come to 11.95; the copy is given the full 4 beats from 7.97 and ends at 11.97.
  EXPECT_NEAR(points.back().beat, 11.97f, 0.001f) << "as long as its bar";
}

TEST(SongParts, ACopyOfACurveThatIsUndoneLeavesItsPlaceToTheNext) {
  Project project = OneClip();
  project.tracks[0].lanesShown = true;
  project.tracks[0].envelopes = {MakeEnvelope(1, {{0, 0.5f}, {3.5f, 0.8f}, {4, 0.5f}, {16, 0.5f}})};
  Song song(project);
  const auto beats = [&] {
    std::string text;
    // Ten times the beat, rounded, so that 3.5 can be told from 4 in the text.
    for (const AutomationPoint& point : song.fake.song.tracks[0].envelopes[0].points)
      text += std::to_string(std::lround(10 * point.beat)) + " ";
    return text;
  };
  song.lanes.Desk().Focus({0, 0});
  song.lanes.Desk().Choose({0, 1});
  song.Click(SongButton::kCopy);
  for (int i = 0; i < 3; ++i) {
    song.Click(SongButton::kPaste);
    // The points at 0 and 3.5 make a phrase of one bar, so the copy lies at 4 and 7.5, with a
    // point at 8 where it ends.
    EXPECT_EQ(beats(), "0 35 40 75 80 160 ") << i;
    song.fake.Undo();
    // The editor gets time to notice the undo in one round only. The next paste has to find the
    // free place with that step and without it.
    if (i == 1) song.Window().Advance(0.05);
  }
  for (int i = 0; i < 2; ++i) song.Click(SongButton::kPaste);
  EXPECT_EQ(beats(), "0 35 40 75 80 115 120 160 ") << "the next one comes behind it";
  song.fake.Undo();
  song.Click(SongButton::kPaste);
  EXPECT_EQ(beats(), "0 35 40 75 80 115 120 160 ");
  // The first of these still fits, from 12 to 16. The second has nowhere to go and is told so.
  for (int i = 0; i < 2; ++i) song.Click(SongButton::kPaste);
  EXPECT_EQ(song.fake.told, "The copy has no room before the end of the song. BARS makes it longer.");
}

// A click on the ruler says where, as for clips. Near the song's end the curve comes earlier, each time.
TEST(SongParts, ACurveIsPastedWhereThePlayheadWasPut) {
  Project project = OneClip();
  project.tracks[0].lanesShown = true;
  project.tracks[0].envelopes = {MakeEnvelope(1, {{0, 0.5f}, {1, 0.8f}, {3, 0.2f}, {16, 0.5f}})};
  Song song(project);
  const auto first = [&] {
    const auto& chosen = song.lanes.Desk().Chosen();
    return song.fake.song.tracks[0].envelopes[0].points[*chosen.begin()].beat;
  };
  song.lanes.Desk().Focus({0, 0});
  song.lanes.Desk().Choose({1, 2});
  song.Click(SongButton::kCopy);
  // The beat clicked on and the beat where the curve begins. It is 2 beats long, so from 15 it
  // would end at 17; it starts at 14 instead.
  for (const auto& [click, place] : {std::pair(8.f, 8.f), {4.f, 4.f}, {15.f, 14.f}}) {
    song.Click(song.X(click), song.tools.places.ruler.B - 5);
    // Pasted, undone and pasted again: the playhead still says where, so the second copy must not
    // move on behind the first.
    for (int i = 0; i < 2; ++i) {
      song.Click(SongButton::kPaste);
      EXPECT_EQ(first(), place);
      song.fake.Undo();
    }
  }
}

TEST(SongParts, ASongThatIsFullTakesNoCurve) {
  Project project = OneClip();
  project.tracks[0].lanesShown = true;
  project.tracks[0].envelopes = {MakeEnvelope(1, {})};
  auto& points = project.tracks[0].envelopes[0].points;
  for (int i = 0; i < kMaxPoints - 100; ++i) points.push_back({8.f * i / kMaxPoints, 0.5f});
  Song song(project);
  song.lanes.Desk().Focus({0, 0});
  PointChoice chosen;
  // 300 points are chosen while the song has room for 100 more. The copy is refused as a whole, so
  // the count stays as it was.
  for (int i = kMaxPoints - 400; i < kMaxPoints - 100; ++i) chosen.insert(i);
  song.lanes.Desk().Choose(chosen);
  song.Click(SongButton::kCopy);
  song.Click(song.X(12), song.tools.places.ruler.B - 5);
  song.Click(SongButton::kPaste);
  EXPECT_NE(song.fake.told, "");
  EXPECT_EQ(song.fake.song.tracks[0].envelopes[0].points.size(), points.size());
  song.Key(kVK_DELETE);
}

TEST(SongParts, AClickMeansOneOfTheChosenPoints) {
  Project project = OneClip();
  project.tracks[0].lanesShown = true;
  project.tracks[0].envelopes = {MakeEnvelope(1, {{0, 0.5f}, {4, 0.8f}, {8, 0.2f}, {16, 0.5f}})};
  for (const bool isDoubleClick : {false, true}) {
    Song song(project);
    const float y = LanePlaces(song.tools.places, *song.tools.places.Find(0), 0).YOf(0.8f);
    song.lanes.Desk().Focus({0, 0});
    song.lanes.Desk().Choose({0, 1, 2});
    // A double click deletes by itself, a single click needs the key after it. In both cases only
    // the point at 4 goes, though three were chosen, and the one at 8 moves up to index 1.
    if (isDoubleClick) {
      song.DoubleClick(song.X(4), y);
    } else {
      song.Click(song.X(4), y);
      song.Key(kVK_DELETE);
    }
    const auto& points = song.fake.song.tracks[0].envelopes[0].points;
    ASSERT_EQ(points.size(), 3u);
    EXPECT_EQ(points[1].beat, 8);
  }
}

// What a wheel did below a clip goes with it, and its lane when nothing is left there.
TEST(SongParts, ALaneKeepsTheFocusWhenTheOneAboveItGoes) {
  Project project = OneClip();
  project.tracks[0].lanesShown = true;
  project.tracks[0].envelopes = {MakeEnvelope(kTargetPitchBend, {{4, 0.5f}, {5, 1}, {6, 0.5f}}),
                                 MakeEnvelope(1, {{0, 0.5f}, {3, 0.8f}}),
                                 MakeEnvelope(2, {{0, 0.5f}, {3, 1}})};
  Song song(project);
  song.lanes.Desk().Focus({0, 1});
  // Erasing the clip takes the bend below it along, and that lane with it as no point is left. The
  // focused lane moves from index 1 to 0, so a focus kept by number would mean the next lane.
  song.Click(SongButton::kErase);
  song.Click(song.X(5), song.Y(0));
  ASSERT_EQ(song.fake.song.tracks[0].envelopes.size(), 2u);
  ASSERT_TRUE(song.lanes.Desk().Lane());
  EXPECT_EQ(song.lanes.Desk().Lane()->target, 1);
}

TEST(SongParts, SlideTakesTheSoundAlongWithTheHand) {
  for (const bool reverse : {false, true}) {
    Project project;
    Item clip = MakeClip(4, 4, "break.wav");
    clip.sourceOffset = 2;
    clip.reverse = reverse;
    project.audioTracks[0].items = {clip};
    Song song(project);
    song.Click(song.X(6), song.Y(kFirstAudioRow));
    const IRECT slide = song.tools.places.Of(ClipButton::kSlide);
    ASSERT_FALSE(slide.Empty());
    const float way = song.X(1) - song.X(0);
    // The sound follows the hand by one beat. Forwards the clip then starts 1 earlier in its
    // sample, from 2 to 1; backwards the offset grows to 3.
    song.Drag(slide.MidX(), slide.MidY(), slide.MidX() + way, slide.MidY());
    // Backwards, the clip ends so far behind the beginning of its sample.
    EXPECT_NEAR(song.fake.song.audioTracks[0].items[0].sourceOffset, reverse ? 3 : 1, 0.01);
  }
}

TEST(SongParts, AHeldPressFramesNotes) {
  Song song(OneClip());
  song.DoubleClick(song.X(5), song.Y(0));
  song.Window().Press(song.X(0.5), song.KeyY(65));
  song.Window().Advance(0.4);
  // The frame spans keys 65 to 62 up to beat 2.5, so it meets the note on 64 and misses the one on
  // 60. No note is drawn where the press began.
  song.Window().MoveTo(song.X(2.5), song.KeyY(62));
  song.Window().Advance(0.1);
  song.Window().Release();
  song.Window().Advance(0.1);
  EXPECT_EQ(song.notes.Desk().Chosen().size(), 1u);
  EXPECT_EQ(song.Clip().notes.size(), 2u);
}

TEST(SongParts, AnUndoThatTakesTheOpenClipAwayLeadsBack) {
  Song song;
  song.Click(song.X(2.5), song.Y(1));
  song.Window().Advance(1);
  // Noted before the clip is opened, because opening zooms in. Leaving by undo has to bring this
  // view back just as the button would.
  const double shown = song.tools.model.view.time.Shown();
  song.DoubleClick(song.X(2.5), song.Y(1));
  ASSERT_NE(song.tools.model.view.openClip, 0u);
  song.fake.Undo();
  song.Window().Advance(0.1);
  EXPECT_EQ(song.tools.model.view.openClip, 0u);
  EXPECT_EQ(song.tools.model.view.time.Shown(), shown);
}

TEST(SongParts, OnlyTheChosenLaneHasHandles) {
  Project bent = OneClip();
  bent.tracks[0].lanesShown = true;
  for (const int target : {1, 2}) bent.tracks[0].envelopes.push_back(MakeEnvelope(target, {{0, 0}, {16, 1}}));
  Song song(bent);
  const LanePlaces second(song.tools.places, *song.tools.places.Find(0), 1);
  const IRECT handle = second.Handle(song.tools.model.view.time, bent.tracks[0].envelopes[1], 0);
  // The second lane is not the focused one, so the place of its handle is plain lane: the click
  // adds a point. Once the lane has the focus, a pull at the same place bends the line and the
  // number of points stays.
  song.Click(handle);
  EXPECT_EQ(song.fake.song.tracks[0].envelopes[1].points.size(), 3u);
  song.fake.Undo();
  song.Window().Advance(1);
  song.lanes.Desk().Focus({0, 1});
  song.Drag(handle.MidX(), handle.MidY(), handle.MidX(), handle.MidY() - 20);
  EXPECT_EQ(song.fake.song.tracks[0].envelopes[1].points.size(), 2u);
  EXPECT_NE(song.fake.song.tracks[0].envelopes[1].points[0].curve, 0);
}

TEST(SongParts, APointAtTheEndOfAScrolledSongStaysBelowTheHandThatTakesIt) {
  constexpr float kBeat = 14.03f;  // a knob's moves know no grid
  Project project = OneClip();
  project.tracks[0].lanesShown = true;
  project.tracks[0].envelopes = {MakeEnvelope(1, {{0, 0.5f}, {kBeat, 0.5f}})};
  Song song(project);
  song.Click(song.X(5), song.Y(0));
  TimeAxis& time = song.tools.model.view.time;
  time.ZoomTo(2, song.X(16));
  time.ScrollTo(16);
  song.Window().Advance(0.5);
  const float x = song.X(kBeat), y = LanePlaces(song.tools.places, *song.tools.places.Find(0), 0).YOf(0.5f);
  song.Drag(x, y, x, y - 20);
  // Taking a point near the border must not scroll the view, or the hand would be over another
  // beat. The pull is upwards only, so 14.03 stays exact and isn't put on the grid.
  EXPECT_EQ(song.X(kBeat), x);
  EXPECT_EQ(song.fake.song.tracks[0].envelopes[0].points.back().beat, kBeat);
}

TEST(SongParts, ACurveThatIsPulledABarOnKeepsItsPlaceThereWhicheverPointIsHeld) {
  for (const float held : {33.f, 35.f}) {
    Project project;
    project.length = 256;
    project.tracks[0].lanesShown = true;
    project.tracks[0].envelopes = {MakeEnvelope(1, {{0, 0.5f}, {33, 0.8f}, {35, 0.2f}, {256, 0.5f}})};
    Song song(project);
    const LanePlaces places(song.tools.places, *song.tools.places.Find(0), 0);
    const float x = song.X(held), y = places.YOf(held == 33 ? 0.8f : 0.2f), bar = song.X(4) - song.X(0);
    song.Click(x, y);
    song.lanes.Desk().Choose({1, 2});
    song.Window().Advance(1);
    // Two bars and 2 pixels. Both points move by 8 beats, from 33 to 41 and from 35 to 43; neither
    // starts on a bar, so putting the held one on a coarse line would shift them.
    song.Drag(x, y, x + 2 * bar + 2, y);
    const auto& points = song.fake.song.tracks[0].envelopes[0].points;
    ASSERT_EQ(points.size(), 4u);
    EXPECT_EQ(points[1].beat, 41) << held;
    EXPECT_EQ(points[2].beat, 43) << held;
  }
}

TEST(SongParts, LanesOpenTakePointsAndGo) {
  Song song(OneClip());
  song.Click(song.tools.places.Button(*song.tools.places.Find(0), HeaderButton::kLanes));
  ASSERT_EQ(song.fake.song.tracks[0].envelopes.size(), 1u);
  // Asked for anew each time, as the lane's place changes with the layout.
  const auto lane = [&] { return LanePlaces(song.tools.places, *song.tools.places.Find(0), 0); };
  const auto& envelope = [&]() -> const AutomationEnvelope& { return song.fake.song.tracks[0].envelopes[0]; };
  const size_t before = envelope().points.size();
  song.Window().Advance(1);
  song.Click(song.X(6), lane().YOf(0.5f));
  song.Window().Advance(1);
  EXPECT_GT(envelope().points.size(), before);
  song.Drag(song.X(6), lane().YOf(0.5f), song.X(6), lane().YOf(0.9f));
  EXPECT_NEAR(envelope().Evaluate(6, 16), 0.9, 0.03);
  const auto& time = song.tools.model.view.time;
  const float x = song.X(16), y = lane().YOf(envelope().points.back().value);
  // The last point lies at the song's end and is taken 4 pixels before it. At the top and then at
  // the bottom of the lane the delete button has to make way, or it would cover the point it
  // belongs to.
  song.Drag(x - 4, y, x - 4, lane().YOf(1));
  EXPECT_FALSE(lane().DeleteButton(time, envelope()).Contains(x - 4, lane().YOf(1))) << "it covers no point";
  song.Drag(x - 4, lane().YOf(1), x - 4, lane().YOf(0));
  EXPECT_FALSE(lane().DeleteButton(time, envelope()).Contains(x - 4, lane().YOf(0)));
  song.Click(song.X(6), lane().YOf(0.9f));
  song.Click(lane().DeleteButton(time, envelope()));
  EXPECT_EQ(envelope().points.size(), before);
  song.Click(lane().Of(LaneButton::kRemove));
  EXPECT_TRUE(song.fake.song.tracks[0].envelopes.empty());
  song.Window().Advance(1);
  const size_t steps = song.fake.steps.size();
  // The row still shows its lane area, but there is no envelope any more. The tap makes one with
  // its starting points and adds its own, all in a single step.
  song.Click(song.X(6), lane().YOf(0.5f));
  ASSERT_EQ(song.fake.song.tracks[0].envelopes.size(), 1u) << "a tap brings the lane along";
  EXPECT_EQ(envelope().points.size(), before + 1);
  EXPECT_EQ(song.fake.steps.size(), steps + 1);
}

TEST(SongParts, WhoRemovesALaneWithTwoPressesMeansThatOne) {
  Song song(OneClip());
  const auto& lanes = [&]() -> const auto& {
    return song.fake.song.tracks[0].envelopes;
  };
  song.Click(song.tools.places.Button(*song.tools.places.Find(0), HeaderButton::kLanes));
  const auto lane = [&](int index) {
    return LanePlaces(song.tools.places, *song.tools.places.Find(0), index);
  };
  song.Window().Advance(1);
  song.Click(lane(0).Of(LaneButton::kAdd));
  ASSERT_EQ(lanes().size(), 2u);
  song.Window().Advance(1);
  // Kept from before the presses. After the first one the second lane moves up to this place, and
  // the other press must not remove that as well.
  const IRECT remove = lane(0).Of(LaneButton::kRemove);
  song.DoubleClick(remove.MidX(), remove.MidY());
  EXPECT_EQ(lanes().size(), 1u);
}

// Scrolled to the very end, where less room is needed afterwards.
TEST(SongParts, RowsThatCloseMoveNothingAboveThem) {
  Project project = OneClip();
  for (Track& track : project.tracks) track.lanesShown = true;
  Song song(project);
  const SongPlaces& p = song.tools.places;
  // Far too large on purpose: the next step brings it down to the lowest place that the rows
  // allow.
  song.tools.model.view.scrollY = 1e6f;
  song.Window().Advance(0.05);
  const float y = song.Y(7), scrolled = song.tools.model.view.scrollY;
  ASSERT_GT(y, p.rows.T);
  song.Click(p.Button(*p.Find(7), HeaderButton::kLanes));
  EXPECT_FALSE(song.fake.song.tracks[7].lanesShown);
  // Closing the lane leaves less to scroll, but the row must not jump away from the hand. The
  // limit takes hold only with the next scrolling, which is what the two turns of the wheel show.
  EXPECT_EQ(song.Y(7), y);
  song.song->OnMouseWheel(song.X(1), y, {}, 1000);
  song.song->OnMouseWheel(song.X(1), y, {}, -1000);
  song.Window().Advance(0.05);
  EXPECT_LT(song.tools.model.view.scrollY, scrolled - 50) << "the room below is gone";
}

TEST(SongParts, ASecondFingerPressesTheButtonsOfNotes) {
  constexpr IMouseMod kFirst{.L = true, .touch = 1}, kSecond{.L = true, .touch = 2};
  Song song(OneClip());
  song.DoubleClick(song.X(5), song.Y(0));
  song.Window().Advance(1);
  song.ChooseNotes();
  song.Window().Advance(0.05);
  const IRECT remove = song.Keys().DeleteButton();
  // The first finger rests on a note and stays there, so its gesture is still open when the second
  // one presses the button. The button has to work at once, for both chosen notes.
  song.Window().Press(song.X(0.5), song.KeyY(60), kFirst);
  song.Window().Advance(0.05);
  song.Window().Click(remove.MidX(), remove.MidY(), kSecond);
  song.Window().Release(kFirst);
  EXPECT_TRUE(song.Clip().notes.empty());
}

TEST(SongParts, RecRecordsAndItsMenuHasTheGrid) {
  Song song;
  song.Click(SongButton::kRecord);
  EXPECT_TRUE(song.player.records);
  song.Window().Advance(1);
  const IRECT& rec = song.tools.places.Of(SongButton::kRecord);
  // Ends 9 pixels below the button, so it counts as a press that was taken back. The next one
  // moves too but ends on the button, and stops the recording.
  song.Drag(rec.MidX(), rec.MidY(), rec.MidX() + 6, rec.B + 9);
  EXPECT_TRUE(song.player.records) << "the press has left the button";
  song.Drag(rec.MidX(), rec.MidY(), rec.MidX() + 12, rec.MidY() + 5);
  EXPECT_FALSE(song.player.records);
  song.Window().Advance(1);
  song.Window().Press(rec.MidX(), rec.MidY());
  // Held for 0.6 seconds, the button opens its menu instead of switching. That is why nothing is
  // recording at the end.
  song.Window().Advance(0.6);
  song.Window().Release();
  song.Window().Advance(0.1);
  song.Choose("1/8 note");
  // An eighth note is half a beat, since beats are quarters here.
  EXPECT_EQ(song.recording.ShownGrid().beats, 0.5f);
  EXPECT_FALSE(song.player.records);
}

TEST(SongParts, SpaceRecordsTheKnobsOfAnArmedRowWhileTheEditorIsClosed) {
  Song song;
  song.cards.Close(controls::CardId::kSong);
  song.player.armed = 1 << 2;
  IKeyPress space;
  space.VK = kVK_SPACE;
  // The song's card is closed, yet the key is taken: it starts playing and recording together, and
  // the row that the player has armed is armed in the model too.
  EXPECT_TRUE(song.song->OnKey(space));
  song.Window().Advance(0.1);
  EXPECT_TRUE(song.fake.now.playing && song.player.records);
  EXPECT_TRUE(song.tools.model.ArmedTracks() >> 2 & 1);
}

TEST(SongParts, KeysAreTakenWhileTheSongRecords) {
  Song song;
  song.Click(SongButton::kRecord);
  song.cards.Close(controls::CardId::kSong);
  song.Window().Advance(0.1);
  // While recording, the mask names tracks even though the card is closed. Once the recording is
  // stopped it goes back to -1, and the editor no longer claims the keys.
  EXPECT_GE(song.fake.inputMask, 0);
  song.recording.Toggle();
  song.Window().Advance(0.1);
  EXPECT_EQ(song.fake.inputMask, -1);
}

}  // namespace
}  // namespace editor
