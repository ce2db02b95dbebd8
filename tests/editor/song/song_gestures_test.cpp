/*
 * Drives the song editor's gestures without a window. Desk lays out the places, finds what is
 * under a press, gives the gesture to a SongHand and moves a fake clock on, frame by frame. Tests
 * aim with X and Y, which turn beats and rows into pixels, and compare rows written as
 * start+length. Two songs have to be kept apart: model.Song() shows what the hand is doing at the
 * moment, fake.song what it has committed, with fake.steps as the edits. Places are rebuilt by a
 * press or a frame, so a test that reads them after a change waits first.
 */
#include "editor/song/song_gestures.h"

#include <gtest/gtest.h>

#include "editor/song/fake_song.h"
#include "editor/song/song_hand.h"
#include "instrument/sequencer/song_rows.h"
#include "support/random.h"

namespace editor {
namespace {

using namespace velmora_seq;

constexpr IRECT kWindow{0, 0, 1740, 1154};

// The editor without its picture: a hand that presses, moves and lets go.
class Desk : public SongDialogs {
 public:
  explicit Desk(Project song = {}) : fake(std::move(song)) {
    model.Follow();
    Place();
  }

  // Handles come before whatever they cover: the press goes straight to PressOn only if HandleAt
  // finds none. PressHandle gets the same function, so that it can still press what lies below. If
  // no gesture results, the hand stays up.
  void Press(float x, float y, const IMouseMod& mod = {.L = true}) {
    Place();
    const SongPointer at{x, y, mod, x, y};
    const auto press = [this](const SongPointer& at) {
      return PressOn(tools, TargetAt(places, model, held.handlesOnLeft, at.x, at.y), at);
    };
    const SongTarget handle = HandleAt(places, model, x, y);
    SongGesturePtr gesture =
        handle.kind == SongTarget::kNothing ? press(at) : PressHandle(tools, handle, press);
    if (gesture) hand.Press(std::move(gesture), at, fake.seconds);
    mMod = mod;
  }
  void MoveTo(float x, float y) {
    hand.Move(x, y, mMod);
    Wait(0.016);
  }
  // Splits the time into frames of at most 20 ms, since holds and scrolling develop over many
  // ticks. Wait(0.05) runs frames of 20, 20 and 10 ms; Wait(0) still runs one of no length, which
  // is enough to refresh the places.
  void Wait(double seconds) {
    constexpr double kFrame = 0.02;
    for (; seconds > kFrame; seconds -= kFrame) Frame(kFrame);
    Frame(seconds);
  }
  void Frame(double seconds) {
    fake.seconds += seconds;
    Place();
    model.Follow();
    // The hand asks for a scroll in fractions of the shown time and of the height of the rows. The
    // places are rebuilt before the views are compared, so the answer tells whether the view has
    // moved once the layout is done.
    hand.Tick(fake.seconds, places, [this](float x, float y) {
      const auto before = std::pair(model.view.time.Start(), model.view.scrollY);
      model.view.time.ScrollTo(before.first + x * model.view.time.Shown());
      model.view.scrollY += y * places.rows.H();
      Place();
      return before != std::pair(model.view.time.Start(), model.view.scrollY);
    });
  }
  void Release(float x, float y) { hand.Release(x, y, mMod); }
  // Two moves of 16 ms each, by way of the middle, so the whole pull takes 32 ms and doesn't count
  // as a hold. Tests that need a hold call Press, Wait and MoveTo themselves.
  void Drag(float x, float y, float toX, float toY, const IMouseMod& mod = {.L = true}) {
    Press(x, y, mod);
    MoveTo((x + toX) / 2, (y + toY) / 2);
    MoveTo(toX, toY);
    Release(toX, toY);
  }
  // No time passes between press and release, nor between two clicks in a row; tests that want
  // them apart wait in between.
  void Click(float x, float y, const IMouseMod& mod = {.L = true}) {
    Press(x, y, mod);
    Release(x, y);
  }
  float X(double beat) const { return model.view.time.XOf(beat); }
  float Y(int row) const { return (places.Find(row)->top + places.Find(row)->bottom) / 2; }
  // Replaces the selection. A place is a row and an index in it, so {1, 0} is the first clip of
  // row 1.
  void Choose(std::initializer_list<ClipPlace> clips) {
    const ClipSet set = Pick(model.Song(), clips);
    model.selection.Choose({set.begin(), set.end()});
  }

  // The dialogs only note what was asked or told last, for a test to compare.
  void LeaveSong() override { asked = "leave"; }
  void AskWhatToClear() override { asked = "clear"; }
  void AskForLength() override { asked = "length"; }
  void TellAt(float, float, std::string text) override { told = std::move(text); }
  void AskAboutRegion(int region, float) override { asked = "region " + std::to_string(region); }

  // The order matters: members are built from top to bottom, and the model, the transport, the
  // commands and the tools take those above them.
  FakeSong fake;
  SongModel model{fake};
  SongTransport transport{model};
  SongCommands commands{model, transport};
  SongAudition audition{model};
  SongPlaces places;
  SongHeld held;
  std::vector<SongPart*> parts;
  SongTools tools{model, transport, commands, audition, *this, places, held, parts};
  SongHand hand;
  std::string asked, told;

 private:
  void Place() {
    places =
        PlaceSong(kWindow, model,
                  {held.handlesOnLeft, transport.Position(), model.Song().loopStart, model.Song().loopEnd});
  }
  // The modifiers of the last press. Its moves and its release repeat them, so a drag keeps the
  // same keys from start to end.
  IMouseMod mMod;
};

// Row 0 gets a clip with a note at 0 to 4, an empty one at 8 to 12, and a curve whose second
// point, at beat 9, lies within the second clip. That shows whether a curve goes along when its
// clip is moved.
Project TwoClips() {
  Project song;
  song.tracks[0].items = {MakeItem(0, 4, {MakeNote(0, 1, 60)}), MakeItem(8, 4)};
  song.tracks[0].envelopes = {MakeEnvelope(41, {{0, 0.2f}, {9, 0.8f}})};
  return song;
}

TEST(SongGestures, ATapPlacesAClipAndASwipePulls) {
  Desk desk;
  desk.Click(desk.X(5.4), desk.Y(2));
  EXPECT_EQ(RowText(desk.fake.song, 2), "5+1");
  EXPECT_EQ(desk.model.selection.Clips().size(), 1u);
  // Zoomed in, the view has room to scroll. Pulling an empty row from 900 to 800 brings later
  // beats into sight, so the start grows, and no clip is placed.
  desk.model.view.time.ZoomTo(4, desk.X(8));
  const double start = desk.model.view.time.Start();
  desk.Drag(900, desk.Y(4), 800, desk.Y(4));
  EXPECT_GT(desk.model.view.time.Start(), start);
  EXPECT_EQ(RowText(desk.fake.song, 4), "");
}

TEST(SongGestures, AClipFollowsTheHandAndSnapsUnlessItWasHeld) {
  Desk desk(TwoClips());
  desk.Click(desk.X(9), desk.Y(0));
  const float x = desk.X(9), y = desk.Y(0), beat = desk.X(1) - desk.X(0);
  desk.Press(x, y);
  desk.MoveTo(x + 2, y);
  EXPECT_EQ(RowText(desk.model.Song(), 0), "0+4 8+4") << "still a click";
  // 1.4 beats snap to 1, so the clip goes from 8 to 9. The point of the curve at 9 has to turn up
  // at 10, and the value from 8.5 at 9.5.
  desk.MoveTo(x + 1.4f * beat, y);
  EXPECT_EQ(RowText(desk.model.Song(), 0), "0+4 9+4");
  const float peak = 0.8f, before = desk.fake.song.tracks[0].envelopes[0].Evaluate(8.5f, 0);
  EXPECT_NEAR(desk.model.Song().tracks[0].envelopes[0].Evaluate(9.5f, 0), before, 0.001) << "its curve, too";
  EXPECT_NEAR(desk.model.Song().tracks[0].envelopes[0].Evaluate(10, 0), peak, 0.001);
  EXPECT_EQ(RowText(desk.fake.song, 0), "0+4 8+4") << "nothing is heard yet";
  desk.Release(x + 1.4f * beat, y);
  EXPECT_EQ(RowText(desk.fake.song, 0), "0+4 9+4");
  EXPECT_EQ(desk.fake.steps.size(), 1u);

  // Holding for 0.4 s before the move turns snapping off: half a beat takes the clip from 9 to
  // 9.5.
  desk.Press(desk.X(11), y);
  desk.Wait(0.4);
  desk.MoveTo(desk.X(11.5), y);
  desk.Release(desk.X(11.5), y);
  EXPECT_NEAR(desk.fake.song.tracks[0].items[1].start, 9.5, 0.001);

  // The clip goes to row 3, but the curve stays with its track. After shifts of 1 and 0.5, the
  // values from 8.5 and 9 are found at 10 and 10.5.
  desk.Drag(desk.X(11), y, desk.X(11), desk.Y(3));
  EXPECT_EQ(desk.model.ArmedTracks(), 1 << 3) << "the keys go with it";
  EXPECT_EQ(RowText(desk.fake.song, 0), "0+4");
  EXPECT_EQ(desk.fake.song.tracks[3].items.size(), 1u);
  EXPECT_NEAR(desk.fake.song.tracks[0].envelopes[0].Evaluate(10, 0), before, 0.001);
  EXPECT_NEAR(desk.fake.song.tracks[0].envelopes[0].Evaluate(10.5f, 0), peak, 0.001);
}

// OSC 2 to 4 are one instrument, and so are 7 and 8. Who pulls its clip sideways may slip onto another layer.
TEST(SongGestures, AClipLeavesItsInstrumentAsAWholeOrNotAtAll) {
  Project song;
  for (const int row : {1, 2, 3}) {
    song.tracks[row].items = {MakeItem(0, 4, {MakeNote(0, 1, 60)})};
    song.tracks[row].explicitLinkId = 1;
  }
  for (const int row : {6, 7}) song.tracks[row].explicitLinkId = 2;
  for (const int held : {1, 2, 3}) {
    for (int to = 0; to < kOscTracks; ++to) {
      SCOPED_TRACE(std::to_string(held) + " to " + std::to_string(to));
      // A fresh desk for each pair, so that every pull starts from the same song.
      Desk desk(song);
      desk.Click(desk.X(2), desk.Y(held));
      desk.Drag(desk.X(2), desk.Y(held), desk.X(6), desk.Y(to));
      std::string rows;
      // The pull from beat 2 to 6 shifts by 4, so a row that took the clip reads 4+4. Within rows
      // 1 to 3 all three layers move in time; on rows 0, 4 and 5 one clip arrives alone; from row
      // 6 on, both linked rows get it.
      for (int row = 0; row < kOscTracks; ++row)
        if (RowText(desk.fake.song, row) == "4+4") rows += std::to_string(row);
      const bool stays = to >= 1 && to <= 3;
      EXPECT_EQ(rows, stays ? "123" : to < 6 ? std::to_string(to) : "67");
    }
  }
}

TEST(SongGestures, EdgesPullTheBoundaryOrTheNotes) {
  Desk desk(TwoClips());
  desk.Click(desk.X(3), desk.Y(0));
  const float beat = desk.X(1) - desk.X(0);
  const auto pull = [&](ClipButton button, float beats) {
    // Rebuilds the places, as the pull before has moved the handle.
    desk.Wait(0);
    const IRECT r = desk.places.Of(button);
    desk.Drag(r.MidX(), r.MidY(), r.MidX() + beats * beat, r.MidY());
  };
  // The length handle moves the boundary and leaves the note at 0+1. The stretch handle then takes
  // 5 beats to 10, which doubles the note to 0+2. With the handles on the left, the start moves by
  // 2 and the end stays at 10.
  pull(ClipButton::kLength, 1);
  EXPECT_EQ(RowText(desk.fake.song, 0), "0+5 8+4");
  EXPECT_EQ(NotesText(desk.fake.song.tracks[0].items[0]), "60:0+1");
  pull(ClipButton::kStretch, 5);
  EXPECT_EQ(RowText(desk.fake.song, 0), "0+10 8+4");
  EXPECT_EQ(NotesText(desk.fake.song.tracks[0].items[0]), "60:0+2");
  desk.held.handlesOnLeft = true;
  pull(ClipButton::kLength, 2);
  EXPECT_EQ(RowText(desk.fake.song, 0), "2+8 8+4");
}

TEST(SongGestures, AClipIsMovedToAnotherRowByItsStrip) {
  Desk desk(TwoClips());
  desk.Click(desk.X(3), desk.Y(0));
  // Pressed two pixels before its end, the clip still changes rows when it is pulled down, and
  // five pixels sideways alter neither its start nor its length.
  desk.Drag(desk.X(4) - 2, desk.Y(0), desk.X(4) + 3, desk.Y(3));
  EXPECT_EQ(RowText(desk.fake.song, 0), "8+4");
  EXPECT_EQ(RowText(desk.fake.song, 3), "0+4");
}

// Only the clip that has the focus may have them on the left.
TEST(SongGestures, AnotherChosenClipIsPulledByTheEndWhereItsHandleIs) {
  Project song;
  song.tracks[0].items = {MakeItem(4, 4)};
  song.tracks[1].items = {MakeItem(4, 4)};
  Desk desk(song);
  desk.Choose({{0, 0}, {1, 0}});
  desk.held.handlesOnLeft = true;
  // Which clip has the focus is looked up, not assumed. The other one is pulled from 8 to 7 at its
  // right end: its start stays at 4 and its length falls to 3.
  const int other = desk.model.FocusedRow() == 0 ? 1 : 0;
  desk.Drag(desk.X(8) - 2, desk.Y(other), desk.X(7) - 2, desk.Y(other));
  EXPECT_EQ(RowText(desk.fake.song, other), "4+3");
}

// The others go on at their places, and these have to stay in time with them.
TEST(SongGestures, ClipsStopAtTheLastLineBeforeTheEndsOfTheSong) {
  Project song;
  song.length = 128;
  song.tracks[0].items = {MakeItem(96, 25)};
  song.tracks[1].items = {MakeItem(92, 8), MakeItem(3, 8)};
  Desk desk(song);
  const float bar = desk.X(4) - desk.X(0);
  const auto pull = [&](float beat, int row, float bars) {
    desk.told = "";
    desk.Wait(0.5);
    desk.Drag(desk.X(beat), desk.Y(row), desk.X(beat) + bars * bar, desk.Y(row));
  };
  desk.Choose({{0, 0}});
  // The clip ends at 121, so 7 beats are left up to 128, which is one whole bar: it stops at 100.
  // The next pull finds just 3 beats and moves nothing, but tells why again.
  pull(100, 0, 4);
  EXPECT_EQ(RowText(desk.fake.song, 0), "100+25");
  EXPECT_EQ(desk.told, "The song ends here. BARS makes it longer.");
  pull(104, 0, 4);
  EXPECT_EQ(RowText(desk.fake.song, 0), "100+25");
  EXPECT_EQ(desk.told, "The song ends here. BARS makes it longer.");
  pull(104, 0, -1);
  EXPECT_EQ(RowText(desk.fake.song, 0), "96+25");
  EXPECT_EQ(desk.told, "");

  // All stay together, with clips as with their ends.
  desk.Choose({{0, 0}, {1, 1}});
  const auto pullEnd = [&](float bars) {
    desk.told = "";
    desk.held.handlesOnLeft = false;
    desk.Wait(0.5);
    const IRECT handle = desk.places.Of(ClipButton::kLength);
    desk.Drag(handle.MidX(), handle.MidY(), handle.MidX() + bars * bar, handle.MidY());
  };
  desk.model.selection.Add(desk.model.Song().tracks[1].items[1].identity);
  // The clip in row 0 has room for one bar, so both grow by 4, to 29 and 12, though the other one
  // could go further.
  pullEnd(4);
  EXPECT_EQ(RowText(desk.fake.song, 1), "3+8 92+12");
  EXPECT_EQ(RowText(desk.fake.song, 0), "96+29");
  EXPECT_EQ(desk.told, "The song ends here. BARS makes it longer.");
  desk.Choose({{1, 0}, {1, 1}});
  desk.model.selection.Add(desk.model.Song().tracks[1].items[1].identity);
  // The first clip starts at 3, less than a bar from the beginning, so neither of them moves.
  pull(97, 1, -2);
  EXPECT_EQ(RowText(desk.fake.song, 1), "3+8 92+12");
  EXPECT_EQ(desk.told, "The first clip has no room before bar 1.");
}

// A take that began on the second beat, and one on the bar.
TEST(SongGestures, ClipsKeepTheirPlaceInTheBarWhicheverIsHeld) {
  for (const float held : {33.f, 41.f}) {
    Project song;
    song.length = 256;
    song.tracks[0].items = {MakeItem(33, 6), MakeItem(40, 9)};
    Desk desk(song);
    ASSERT_EQ(desk.model.Grid().step, 4);
    desk.Choose({{0, 0}, {0, 1}});
    const float x = desk.X(held + 2), bar = desk.X(4) - desk.X(0);
    // What snaps is the shift: 16 beats take 33 to 49 and 40 to 56, whichever of the two is held.
    // The two extra pixels are dropped.
    desk.Drag(x, desk.Y(0), x + 4 * bar + 2, desk.Y(0));
    EXPECT_EQ(RowText(desk.fake.song, 0), "49+6 56+9");
  }
  Project song;
  song.length = 256;
  song.tracks[0].items = {MakeItem(33, 6)};
  Desk desk(song);
  desk.Choose({{0, 0}});
  // A shift of 11 is no multiple of 4, but it brings the start from 33 to 44, a bar line, and that
  // counts as well.
  desk.Drag(desk.X(36), desk.Y(0), desk.X(47), desk.Y(0));
  EXPECT_EQ(RowText(desk.fake.song, 0), "44+6") << "bars are lines, too";
}

// In a long song, a bar is hardly wider than the way that a finger slips.
TEST(SongGestures, FromAfarAFingerMeansTheBarThatItTouches) {
  constexpr IMouseMod kFinger{.L = true, .touch = 1};
  Project song;
  song.length = 512;
  song.tracks[0].items = {MakeItem(200, 100)};
  Desk desk(song);
  desk.Click(desk.X(321), desk.places.bars.MidY(), kFinger);
  EXPECT_EQ(desk.fake.now.beat, 320);
  desk.Choose({{0, 0}});
  // With the whole song in view, 128 bars share at most 1740 pixels, under 14 each. Nine pixels
  // are more than half a bar, yet a finger that goes to the next row must not change the start.
  desk.Drag(desk.X(240), desk.Y(0), desk.X(240) + 9, desk.Y(1), kFinger);
  EXPECT_EQ(RowText(desk.fake.song, 1), "200+100");
}

TEST(SongGestures, AClipShowsTheHandlesOfAnEndThatCanBePulled) {
  Project song;
  song.tracks[0].items = {MakeItem(0, 1), MakeItem(4, 1), MakeItem(8, 4), MakeItem(15, 1)};
  Desk desk(song);
  // Between the ends, the nearer one wins: 4.2 shows the handles on the left, 4.8 on the right.
  // The clip at 0 shows them on the right and the one that ends at 16 on the left, even if the
  // hand is at the opposite end.
  for (const auto& [beat, atStart] :
       {std::pair{0.2, false}, {4.2, true}, {4.8, false}, {8.2, true}, {15.8, true}}) {
    desk.Click(desk.X(beat), desk.Y(0));
    EXPECT_EQ(desk.held.handlesOnLeft, atStart) << beat;
    desk.Wait(0.5);
  }
}

// Whatever stands around the clip that has the focus.
TEST(SongGestures, EachClipOfAFullSongIsAClickAway) {
  Project song;
  song.length = 128;
  for (int t = 0; t < kOscTracks; ++t)
    for (int bar = 0; bar < 32; ++bar) song.tracks[t].items.push_back(MakeItem(4.f * bar, 4));
  Desk desk(song);
  FitRows(kWindow, desk.model);
  desk.Wait(0.5);
  for (int t = 0; t < kOscTracks; ++t) {
    for (int bar = 0; bar < 32; ++bar) {
      desk.Click(desk.X(4 * bar + 2), desk.Y(t));
      EXPECT_EQ(desk.model.selection.Focused(), desk.model.Song().tracks[t].items[bar].identity)
          << t << " " << bar;
      desk.Wait(0.5);
    }
  }
  // Choosing clips is no edit, so nothing may be left to undo.
  EXPECT_TRUE(desk.fake.steps.empty());
}

TEST(SongGestures, AClickOnOneOfManyChosenClipsMeansThatOne) {
  Desk desk(TwoClips());
  const auto& clips = desk.model.Song().tracks[0].items;
  desk.model.selection.Choose({clips[0].identity, clips[1].identity});
  desk.Click(desk.X(1), desk.Y(0));
  EXPECT_EQ(desk.model.selection.Clips(), std::vector<uint32_t>{clips[0].identity});

  desk.Wait(1);
  desk.model.selection.Choose({clips[0].identity, clips[1].identity});
  desk.Drag(desk.X(1), desk.Y(0), desk.X(2), desk.Y(0));
  EXPECT_EQ(desk.model.selection.Clips().size(), 2u) << "a pull takes all of them";
}

TEST(SongGestures, ATapStaysOneThoughTheNextFrameIsLate) {
  Desk desk;
  desk.Press(desk.X(2.5), desk.Y(0));
  // One late frame, by Frame itself: Wait would split the 0.6 s into many ticks, and the press
  // would turn into a hold.
  desk.Frame(0.6);
  desk.Release(desk.X(2.5), desk.Y(0));
  EXPECT_EQ(RowText(desk.fake.song, 0), "2+1");
}

TEST(SongGestures, BeatsThatAreTappedInARowAreAsManyClips) {
  Desk desk;
  // The clicks come without a pause, yet each falls into a beat of its own and has to make its own
  // clip.
  for (int beat = 0; beat < 4; ++beat) desk.Click(desk.X(beat + 0.3), desk.Y(0));
  EXPECT_EQ(RowText(desk.fake.song, 0), "0+1 1+1 2+1 3+1");
}

// Or a double click would put two of them onto each other, and what is recorded isn't seen.
TEST(SongGestures, FromAfarASecondClickMeetsTheClipThatTheFirstOneHasMade) {
  Project song;
  song.length = 32;
  song.tracks[0].items = {MakeItem(5, 1)};
  Desk desk(song);
  ASSERT_EQ(desk.model.Grid().step, 2);
  // The grid step is 2, so the first click makes 0+2 and the second one lands on that clip. The
  // click at 4.5 would fill 4 to 6, but the clip at 5 cuts it to 4+1.
  for (int click = 0; click < 2; ++click) desk.Click(desk.X(1.5), desk.Y(0));
  desk.Click(desk.X(4.5), desk.Y(0));
  EXPECT_EQ(RowText(desk.fake.song, 0), "0+2 4+1 5+1");
}

TEST(SongGestures, AClickOnAHandleTakesNoOtherRow) {
  Project song;
  song.tracks[0].items = {MakeItem(0, song.length)};
  Desk desk(song);
  desk.Choose({{0, 0}});
  desk.Wait(0);
  const IRECT handle = desk.places.Of(ClipButton::kLength);
  // The handle has to hang below row 0, over the empty row 1, or the click would prove nothing.
  // There it must neither place a clip nor drop the focus.
  ASSERT_GT(handle.MidY(), desk.places.Find(0)->bottom);
  desk.Click(handle.MidX(), handle.MidY());
  EXPECT_EQ(RowText(desk.fake.song, 1), "");
  EXPECT_NE(desk.model.FocusedClip(), nullptr);
}

TEST(SongGestures, AClipKeepsToTheBarsOfAnyMeter) {
  for (const auto& [num, den] :
       {std::pair(3, 4), std::pair(5, 4), std::pair(6, 8), std::pair(7, 8), std::pair(9, 8)}) {
    Project song;
    song.meterNum = num;
    song.meterDen = den;
    song.length = static_cast<float>(64 * song.BeatsPerBar());
    for (const double zoom : {1, 2, 3, 5, 8, 16}) {
      Desk desk(song);
      const double bar = song.BeatsPerBar();
      desk.model.view.time.ZoomTo(zoom, 0);
      // Starts the view half a bar in, so that bar lines don't coincide with its left edge.
      desk.model.view.time.ScrollTo(bar / 2);
      // Two pixels after a line, a clip starts on the line exactly. Below, a loop drawn from 4
      // pixels after one line to 4 before the next gets both lines.
      desk.Click(desk.X(bar) + 2, desk.Y(2));
      ASSERT_EQ(desk.fake.song.tracks[2].items.size(), 1u);
      EXPECT_EQ(desk.fake.song.tracks[2].items[0].start, bar) << num << "/" << den << " at " << zoom;
      const float y = desk.places.bars.MidY();
      desk.Drag(desk.X(bar) + 4, y, desk.X(2 * bar) - 4, y);
      EXPECT_EQ(desk.fake.song.loopStart, bar);
      EXPECT_EQ(desk.fake.song.loopEnd, 2 * bar);
    }
  }
}

TEST(SongGestures, AHeldPressFramesClips) {
  Desk desk(TwoClips());
  // Held on an empty spot, the press opens a frame from beat 7 in row 1. Pulled to 2 it meets the
  // clip at 0 to 4; pulled to 9 it lets go of that one and takes the clip at 8. No clip may be
  // placed on release.
  desk.Press(desk.X(7), desk.Y(1));
  desk.Wait(0.3);
  desk.MoveTo(desk.X(2), desk.Y(0));
  EXPECT_FALSE(desk.held.marquee.Empty());
  EXPECT_EQ(desk.model.selection.Clips().size(), 1u);
  desk.MoveTo(desk.X(9), desk.Y(0));
  EXPECT_EQ(desk.model.selection.Focused(), desk.model.Song().tracks[0].items[1].identity);
  desk.Release(desk.X(9), desk.Y(0));
  EXPECT_TRUE(desk.held.marquee.Empty());
  EXPECT_EQ(RowText(desk.fake.song, 1), "");
}

TEST(SongGestures, OneSweepErasesAsOneStep) {
  Desk desk(TwoClips());
  desk.Wait(0);
  desk.Click(desk.places.Of(SongButton::kErase).MidX(), desk.places.Of(SongButton::kErase).MidY());
  // The sweep passes both clips and the gap between them before the hand is lifted, and still
  // counts as one edit.
  desk.Drag(desk.X(1), desk.Y(0), desk.X(10), desk.Y(0));
  EXPECT_EQ(RowText(desk.fake.song, 0), "");
  EXPECT_EQ(desk.fake.steps.size(), 1u);
}

TEST(SongGestures, TheRulerMovesTheCursorOrDrawsALoop) {
  Desk desk;
  const float y = desk.places.bars.MidY();
  // A click takes the start of the beat it falls into, 5.7 giving 5, unless it is just short of
  // the next line.
  desk.Click(desk.X(5.7), y);
  EXPECT_EQ(desk.fake.now.beat, 5);
  desk.Click(desk.X(9) - 2, y);
  EXPECT_EQ(desk.fake.now.beat, 9) << "aimed at the line";
  desk.Drag(desk.X(7.7), y, desk.X(7.7) + 2, y + 12);
  EXPECT_EQ(desk.fake.now.beat, 7) << "a click that slips";
  EXPECT_FALSE(desk.held.drawsLoop);
  desk.Drag(desk.X(8) + 2, y, desk.X(4) - 2, y);
  EXPECT_EQ(desk.fake.song.loopStart, 4) << "aimed at the lines";
  EXPECT_EQ(desk.fake.song.loopEnd, 8);
  // A loop takes in the beats that it touches, in either direction: from 3.2 back to 1.1 gives 1
  // to 4.
  desk.Drag(desk.X(3.2), y, desk.X(1.1), y);
  EXPECT_EQ(desk.fake.song.loopStart, 1);
  EXPECT_EQ(desk.fake.song.loopEnd, 4);
  EXPECT_EQ(desk.fake.loopEnd, 4);
  desk.Wait(0);
  desk.Click(desk.places.addRegion.MidX(), y);
  EXPECT_EQ(desk.fake.song.regions.size(), 1u);
  const float regions = desk.places.regions.MidY();
  // A pull down to the end of the bars is no click, so no region plays and the transport reports
  // 0. A slip of 6 by 3 pixels still counts as a click and starts it, and a hold of 0.4 s asks
  // about it instead.
  desk.Drag(desk.X(3.5), regions, desk.X(3.5), desk.places.bars.B);
  EXPECT_EQ(desk.transport.PlayingRegion(), 0u);
  desk.Drag(desk.X(3.5), regions, desk.X(3.5) + 6, regions + 3);
  EXPECT_NE(desk.transport.PlayingRegion(), 0u);
  desk.Press(desk.X(3.5), regions);
  desk.Wait(0.4);
  desk.Release(desk.X(3.5), regions);
  EXPECT_EQ(desk.asked, "region 0");
}

TEST(SongGestures, AFaderIsOneEdit) {
  Desk desk;
  // The two faders write to different places: row 3 to the levels, which must be closed again, and
  // the audio row to the gain in the song. So there is just one step for two pulls.
  for (const int row : {3, kFirstAudioRow}) {
    desk.Wait(0);
    const IRECT slot = desk.places.FaderSlot(*desk.places.Find(row));
    desk.Drag(slot.MidX(), slot.MidY(), slot.MidX(), slot.T);
  }
  EXPECT_NEAR(desk.fake.levels[3], 1, 0.01);
  EXPECT_EQ(desk.fake.openLevels, 0);
  EXPECT_NEAR(desk.fake.song.audioTracks[0].gain, 2, 0.02);
  EXPECT_EQ(desk.fake.steps.size(), 1u);
}

TEST(SongGestures, AViewScrollsBelowAHandThatRestsAtItsEdge) {
  Desk desk(TwoClips());
  desk.model.view.time.ZoomTo(4, 0);
  desk.Choose({{0, 0}});
  const float x = desk.X(1), y = desk.Y(0);
  desk.Press(x, y);
  desk.MoveTo(desk.places.lanes.R - 4, y);
  // Four seconds without a move: the ticks alone scroll the view and carry the clip along until it
  // stops at 12.
  for (int i = 0; i < 200; ++i) desk.Wait(0.02);
  EXPECT_EQ(desk.model.Song().tracks[0].items[0].start, 12);
  desk.Release(desk.places.lanes.R - 4, y);
  EXPECT_EQ(RowText(desk.fake.song, 0), "8+4 12+4");
}

// Whatever hands do, and whatever happens below them, the song can be kept and nothing stays open.
TEST(SongGestures, AnyRowOfPressesLeavesASoundSong) {
  // The fixed seed makes a failure repeatable, and the assertion names the round in which it
  // happened.
  Random random(7);
  Project song = TwoClips();
  song.audioTracks.push_back({.name = "Drums", .items = {MakeClip(0, 4), MakeClip(3, 4)}});
  song.regions = {{0, 4, "A"}};
  Desk desk(song);
  desk.fake.ties.feeds[0] = 1 << 1;
  const auto pick = [&](int count) { return static_cast<int>(random.Uniform() * count); };
  for (int i = 0; i < 3000; ++i) {
    const float x = static_cast<float>(random.Uniform()) * kWindow.R,
                y = static_cast<float>(random.Uniform()) * kWindow.B;
    switch (pick(12)) {
      case 0:
        desk.Release(x, y);
        break;
      case 1:
        desk.hand.Cancel();
        break;
      case 2:
        desk.Wait(0.5);
        break;
      case 3:
        // The hand lets go before the undo. The changes of tempo and of the whole song below leave
        // it down, so they can arrive in the middle of a gesture.
        if (!desk.fake.steps.empty()) desk.hand.Cancel(), desk.fake.Undo();
        break;
      case 4:
        desk.fake.Change([&](Project& s) { SetTempo(s, 60 + pick(100)); });
        break;
      case 5:
        if (pick(20) == 0) desk.fake.Change([&](Project& s) { s = song; });
        break;
      case 6:
      case 7:
        // A press needs a hand that is up; moves and releases may reach one that holds nothing.
        if (!desk.hand.IsDown()) desk.Press(x, y, {.L = true, .S = pick(4) == 0, .C = pick(4) == 0});
        break;
      default:
        desk.MoveTo(x, y);
    }
    ASSERT_EQ(WhyUnfit(desk.fake.song), "") << i;
  }
  // A gesture may still be open after the last round; cancelling it has to close its level, too.
  desk.hand.Cancel();
  EXPECT_EQ(desk.fake.told, "");
  EXPECT_EQ(desk.fake.openLevels, 0);
}

}  // namespace
}  // namespace editor
