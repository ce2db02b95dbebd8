/*
 * Works the song card with clicks, held presses, keys, wheel turns and two fingers, and checks
 * what became of the song, its undo steps, the view or the picture. A test builds an OpenSong,
 * sends gestures through its Window() and reads the outcome from open.fake or the card's tools,
 * often with RowText, which writes a row as start+length, such as "0+4 8+4". Advance lets time
 * pass: it turns a press into a long one and keeps two clicks from counting as a double click.
 */
#include <gtest/gtest.h>

#include "editor/song/open_song.h"
#include "instrument/sequencer/song_rows.h"
#include "support/sample_buffer.h"

namespace editor {
namespace {

using namespace velmora_seq;

// Row 0 reads "0+4 8+4", with beats 4 to 8 free between the clips and a single note in the first.
Project TwoClips() {
  Project song;
  song.tracks[0].items = {MakeItem(0, 4, {MakeNote(0, 1, 60)}), MakeItem(8, 4)};
  return song;
}

TEST(MidiSeqOverlay, MenusAndFieldsReachTheSong) {
  OpenSong open(TwoClips());
  open.Click(SongButton::kBars);
  open.Window().Type("8");
  open.Window().Key(kVK_RETURN);
  EXPECT_EQ(open.fake.song.length, 32);

  open.Window().Advance(1);
  open.Click(SongButton::kClear);
  open.Choose("Clear MIDI Items");
  EXPECT_EQ(RowText(open.fake.song, 0), "");
}

TEST(MidiSeqOverlay, ACancelledNameLeavesTheNextEntryAlone) {
  Project song;
  song.regions = {{0, 8, "A"}};
  OpenSong open(song);
  // The press is held for half a second, which brings up the region's menu.
  const auto ask = [&] {
    open.Window().Press(open.X(2), open.song->Tools().places.regions.MidY());
    open.Window().Advance(0.5);
    open.Window().Release();
    open.Choose("Edit Text");
  };
  ask();
  open.Window().Key(kVK_ESCAPE);
  open.Window().Advance(1);
  open.Click(SongButton::kBars);
  open.Window().Type("2");
  open.Window().Key(kVK_RETURN);
  // Had the cancelled entry still been waiting, the "2" could have renamed the region; it has to
  // set two bars of four beats instead.
  EXPECT_EQ(open.fake.song.regions[0].name, "A");
  EXPECT_EQ(open.fake.song.length, 8);
  open.Window().Advance(1);
  ask();
  open.Window().Type(" Verse ");
  open.Window().Key(kVK_RETURN);
  EXPECT_EQ(open.fake.song.regions[0].name, "Verse");
}

TEST(MidiSeqOverlay, ADragThatIsCutOffKeepsWhatItChangedAsOneStep) {
  OpenSong open(TwoClips());
  // This click chooses the clip at 8, and the pause sets it apart from the press that follows.
  // That one pulls the clip by 11.5 - 9.5 = 2 beats, from 8 to 10.
  open.Window().Click(open.X(9.5), open.Y(0));
  open.Window().Advance(1);
  open.Window().Press(open.X(9.5), open.Y(0));
  open.Window().MoveTo(open.X(11.5), open.Y(0));
  open.Window().Advance(0.05);
  open.cards.Close(controls::CardId::kSong);
  EXPECT_EQ(RowText(open.fake.song, 0), "0+4 10+4");
  EXPECT_EQ(open.fake.steps.size(), 1u);
  // The hand is still down when the card closes. Its further move and its release must neither
  // shift the clip nor add a second step.
  open.Window().MoveTo(open.X(3), open.Y(0));
  open.Window().Release();
  EXPECT_EQ(open.fake.steps.size(), 1u);
}

// A clip, or its handle, is in one hand when the other one gives a command.
TEST(MidiSeqOverlay, ACommandEndsWhatAHandHolds) {
  Project song;
  for (int row = 0; row < 3; ++row) song.tracks[row].items = {MakeItem(0, 4), MakeItem(4, 4), MakeItem(8, 4)};
  // Leaves out the release, so that a command can come in the middle of the drag.
  const auto hold = [](OpenSong& open, float x, float y, float toX, float toY) {
    open.Window().Press(x, y);
    open.Window().MoveTo(toX, toY);
    open.Window().Advance(0.05);
  };
  {
    OpenSong open(song);
    open.Window().Click(open.X(5), open.Y(1));
    open.Window().Advance(1);
    const IRECT handle = open.song->Tools().places.Of(ClipButton::kLength);
    open.Window().Press(handle.MidX(), handle.MidY());
    // Deletes the clip at 4 while its length handle is held; the pull that follows must not
    // lengthen a neighbour or bring the clip back.
    open.Key(kVK_DELETE);
    open.Window().MoveTo(open.X(12), handle.MidY());
    open.Window().Advance(0.05);
    open.Window().Release();
    EXPECT_EQ(RowText(open.fake.song, 1), "0+4 8+4");
  }
  {  // it moves away below the other finger
    Project single;
    single.tracks[0].items = {MakeItem(4, 4)};
    OpenSong open(single);
    open.Window().Click(open.X(5), open.Y(0));
    open.Window().Advance(1);
    const SongPlaces& places = open.song->Tools().places;
    // Both places are copied before the pull. The second finger goes to where the button was at
    // first and must still delete the clip.
    const IRECT handle = places.Of(ClipButton::kLength), remove = places.Of(ClipButton::kDelete);
    open.Window().Press(handle.MidX(), handle.MidY(), {.L = true, .touch = 1});
    open.Window().Advance(0.5);
    open.Window().MoveTo(open.X(12), handle.MidY(), {.L = true, .touch = 1});
    open.Window().Press(remove.MidX(), remove.MidY(), {.L = true, .touch = 2});
    open.Window().Release({.L = true, .touch = 2});
    EXPECT_EQ(RowText(open.fake.song, 0), "");
  }
  {
    OpenSong open(song);
    open.Window().Click(open.X(5), open.Y(1));
    open.Window().Advance(1);
    hold(open, open.X(5), open.Y(1), open.X(6), open.Y(0));
    open.Key(kVK_DELETE);
    open.Window().MoveTo(open.X(9), open.Y(2));
    open.Window().Advance(0.05);
    open.Window().Release();
    // The clip had been pulled to row 0, across those at 4 and 8. Once it is deleted they are
    // whole, and the later move to row 2 leaves nothing there.
    EXPECT_EQ(RowText(open.fake.song, 0), "0+4 4+4 8+4");
    EXPECT_EQ(RowText(open.fake.song, 1), "0+4 8+4");
    EXPECT_EQ(RowText(open.fake.song, 2), "0+4 4+4 8+4");
    EXPECT_EQ(open.fake.steps.size(), 2u);
  }
  {
    OpenSong open(song);
    // Shift adds to the choice, so the three clips are pulled together by one beat, to 1, 5 and 9.
    // Joined they span 1 to 13, hence "1+12", and the hand's later move changes nothing.
    for (const double beat : {1, 5, 9}) {
      open.Window().Click(open.X(beat), open.Y(1), {.L = true, .S = true});
      open.Window().Advance(1);
    }
    hold(open, open.X(5), open.Y(1), open.X(6), open.Y(1));
    open.Key('J', true);
    open.Window().MoveTo(open.X(9), open.Y(2));
    open.Window().Advance(0.05);
    open.Window().Release();
    EXPECT_EQ(RowText(open.fake.song, 1), "1+12");
  }
}

TEST(MidiSeqOverlay, ASecondFingerOnAButtonPressesItAndElsewhereItPinches) {
  constexpr IMouseMod kFirst{.L = true, .touch = 1}, kSecond{.L = true, .touch = 2};
  OpenSong open(TwoClips());
  open.Window().Click(open.X(9), open.Y(0));
  open.Window().Advance(1);
  // Pulls the clip one beat to the right and keeps the finger down: hold(9) takes it from 8 to 9,
  // hold(10) from there to 10.
  const auto hold = [&](double beat) {
    open.Window().Press(open.X(beat), open.Y(0), kFirst);
    open.Window().MoveTo(open.X(beat + 1), open.Y(0), kFirst);
    open.Window().Advance(0.1);
  };
  // Carries the first finger far off before it lifts. If the second finger's press had not ended
  // the drag, the clip would follow to row 3.
  const auto letGo = [&] {
    open.Window().MoveTo(open.X(2), open.Y(3), kFirst);
    open.Window().Advance(0.1);
    open.Window().Release(kFirst);
    open.Window().Advance(1);
  };
  hold(9);
  const IRECT copy = open.song->Tools().places.Of(SongButton::kCopy);
  open.Window().Click(copy.MidX(), copy.MidY(), kSecond);
  letGo();
  EXPECT_FALSE(open.song->Tools().model.clipboard.IsEmpty());
  EXPECT_EQ(RowText(open.fake.song, 0), "0+4 9+4");

  hold(10);
  const IRECT remove = open.song->Tools().places.Of(ClipButton::kDelete);
  open.Window().Click(remove.MidX(), remove.MidY(), kSecond);
  letGo();
  EXPECT_EQ(RowText(open.fake.song, 0), "0+4");

  const double zoom = open.song->Tools().model.view.time.Zoom();
  // The fingers go from 4 to 8 beats apart, about twice the zoom, of which the test asks for more
  // than 1.5 times. Row 2 has to stay empty, so neither finger may make a clip.
  open.Window().Press(open.X(4), open.Y(2), kFirst);
  open.Window().Press(open.X(8), open.Y(2), kSecond);
  open.Window().MoveTo(open.X(12), open.Y(2), kSecond);
  EXPECT_GT(open.song->Tools().model.view.time.Zoom(), 1.5 * zoom);
  open.Window().Release(kFirst);
  open.Window().Release(kSecond);
  EXPECT_EQ(RowText(open.fake.song, 2), "");
}

TEST(MidiSeqOverlay, OnlyWhatMovesIsPaintedWhileTheSongPlays) {
  OpenSong open(TwoClips());
  open.fake.now = {.playing = true, .beat = 13};
  open.Window().Advance(0.1);
  // A reference to the living picture, which the next frame paints over; hence the copy in before.
  const Surface& after = (*open.Graphics()).Picture();
  Surface before(after.Width(), after.Height());
  before.Copy(after, after.Bounds());
  open.fake.now.beat = 13.2;
  ASSERT_TRUE((*open.Graphics()).RunFrame());
  int changed = 0;
  for (int x = 0; x < after.Width(); ++x) changed += before.Row(600)[x] != after.Row(600)[x];
  // Some pixels of this line must change, but fewer than 8. With the beat standing still after
  // that, the next frame has nothing to paint and RunFrame gives false.
  EXPECT_GT(changed, 0);
  EXPECT_LT(changed, 8);
  EXPECT_FALSE((*open.Graphics()).RunFrame());
}

// As the row says where nobody hears a voice. The button lies at the song's beginning.
TEST(MidiSeqOverlay, AClipThatIsPulledOntoTheButtonForTracksKeepsItsBeatAndVolume) {
  Project song;
  song.audioTracks[0].items = {MakeItem(8, 4)};
  song.audioTracks[0].gain = 0.2f;
  OpenSong open(song);
  open.Window().Click(open.X(10), open.Y(kFirstAudioRow));
  open.Window().Advance(1);
  open.Window().Press(open.X(10), open.Y(kFirstAudioRow));
  const IRECT& add = open.song->Tools().places.addAudioTrack;
  open.Window().MoveTo(add.MidX(), add.MidY());
  open.Window().Release();
  // The new track takes over the start at 8, not the beat below the pointer, and the gain of the
  // track that the clip came from.
  EXPECT_EQ(RowText(open.fake.song, kFirstAudioRow), "");
  ASSERT_EQ(RowText(open.fake.song, kFirstAudioRow + 1), "8+4");
  EXPECT_EQ(open.fake.song.audioTracks[1].gain, 0.2f);
}

TEST(MidiSeqOverlay, AClipThatIsPulledOntoThatButtonByItsStripKeepsItsLength) {
  Project song;
  song.audioTracks[0].items = {MakeItem(8, 4)};
  OpenSong open(song);
  SongTools& tools = open.song->Tools();
  tools.model.selection.Choose({tools.model.Song().audioTracks[0].items[0].identity});
  // Three pixels inside the clip's right end, on the strip that changes its length. The way leads
  // over beat 6, before the clip's start, and still it has to arrive with its 4 beats, the whole
  // pull being one step.
  open.Window().Press(open.X(12) - 3, open.Y(kFirstAudioRow));
  const IRECT add = tools.places.addAudioTrack;
  open.Window().MoveTo(open.X(6), open.Y(kFirstAudioRow));
  open.Window().MoveTo(add.MidX(), add.MidY());
  open.Window().Release();
  EXPECT_EQ(RowText(open.fake.song, kFirstAudioRow), "");
  ASSERT_EQ(open.fake.song.audioTracks.size(), 2u);
  EXPECT_EQ(RowText(open.fake.song, kFirstAudioRow + 1), "8+4");
  EXPECT_EQ(open.fake.steps.size(), 1u);
}

// Somebody has sung on when the song began anew.
TEST(MidiSeqOverlay, PassesOfAVoiceThatArePulledOntoThatButtonGetATrackEach) {
  Project song;
  song.audioTracks[0].items = {MakeItem(0, 16), MakeItem(0, 16), MakeItem(0, 6)};
  OpenSong open(song);
  SongTools& tools = open.song->Tools();
  std::vector<uint32_t> passes;
  for (const Item& pass : tools.model.Song().audioTracks[0].items) passes.push_back(pass.identity);
  tools.model.selection.Choose(passes);
  // Beat 10 lies beyond the third pass, which ends at 6; that one comes along because it is
  // chosen.
  open.Window().Press(open.X(10), open.Y(kFirstAudioRow));
  open.Window().MoveTo(tools.places.addAudioTrack.MidX(), tools.places.addAudioTrack.MidY());
  open.Window().Release();
  EXPECT_EQ(RowText(open.fake.song, kFirstAudioRow), "");
  // The emptied first track stays, so three passes make four tracks, in their old order of 16, 16
  // and 6 beats.
  ASSERT_EQ(open.fake.song.audioTracks.size(), 4u);
  for (int track = 1; track < 4; ++track)
    EXPECT_EQ(RowText(open.fake.song, kFirstAudioRow + track), track < 3 ? "0+16" : "0+6");
}

TEST(MidiSeqOverlay, NotesBelowAnotherClipAreSeenAndToldFromItsOwn) {
  Project song;
  song.tracks[0].items = {MakeItem(0, 16, {MakeNote(8, 2, 60)}), MakeItem(8, 8, {MakeNote(4, 2, 60)})};
  OpenSong open(song);
  const SongPlaces& p = open.song->Tools().places;
  const NoteHeights heights(song.tracks[0].items[0].notes,
                            p.Clip(open.song->Tools().model.view.time, *p.Find(0), song.tracks[0].items[0]),
                            p.unit);
  // Looks at one height throughout: beat 9 is in the lower clip's note from 8 to 10, beat 13 in
  // the upper clip's own from 8 + 4 = 12 to 14, and beat 11 between them.
  const auto shown = [&](double beat) {
    return (*open.Graphics()).Picture().At(static_cast<int>(open.X(beat)), static_cast<int>(heights.YOf(60)));
  };
  const auto below = shown(9), own = shown(13), none = shown(11);
  EXPECT_NE(below, none);
  EXPECT_NE(below, own);
}

TEST(MidiSeqOverlay, AShortenedClipCountsTheNotesThatItPlays) {
  const auto picture = [](std::vector<Note> notes) {
    Project song;
    song.tracks[0].items = {MakeItem(0, 4, std::move(notes))};
    OpenSong open(song);
    const Surface& all = (*open.Graphics()).Picture();
    const int y = static_cast<int>(open.song->Tools().places.Find(0)->top) + 12;  // of the label
    return std::vector(all.Row(y), all.Row(y) + all.Width());
  };
  const std::vector<Note> two{MakeNote(0, 1, 60), MakeNote(2, 1, 60)};
  std::vector<Note> longer = two;
  // Starts at 6 in a clip of 4 beats, so it is not played and must not change the picture.
  longer.push_back(MakeNote(6, 1, 60));
  EXPECT_EQ(picture(longer), picture(two));
  // Proves that this line of pixels tells one note from two; otherwise the check above could pass
  // on an empty stretch.
  EXPECT_NE(picture({two[0]}), picture(two));
}

TEST(MidiSeqOverlay, AClipShowsItsWaveOnceItsFileHasBeenRead) {
  Project song;
  song.audioTracks[0].items = {MakeItem(0, 4)};
  song.audioTracks[0].items[0].samplePath = "a.wav";
  OpenSong open(song);
  const int x = static_cast<int>(open.X(2)), y = static_cast<int>(open.Y(kFirstAudioRow) + 10);
  const auto shown = [&] { return (*open.Graphics()).Picture().At(x, y); };
  const auto before = shown();
  open.Window().Advance(0.1);
  EXPECT_EQ(shown(), before);
  // Two seconds at 44100, a square wave with a period of 100 samples. Its full swing carries the
  // wave to the point 10 pixels off the row's Y.
  std::vector<float> loud(88200);
  for (size_t i = 0; i < loud.size(); ++i) loud[i] = i % 100 < 50 ? 1 : -1;
  open.fake.sample = MakeSampleBuffer(loud, {}, 44100);
  open.Window().Advance(0.1);
  EXPECT_NE(shown(), before);
}

TEST(MidiSeqOverlay, SpaceStartsAndStopsASongFromAnywhere) {
  for (const bool hasClips : {true, false}) {
    OpenSong open(hasClips ? TwoClips() : Project());
    // The key has to work with the song's card closed. Without clips it is left unhandled and
    // nothing plays.
    open.cards.Close(controls::CardId::kSong);
    EXPECT_EQ(open.Key(kVK_SPACE), hasClips);
    EXPECT_EQ(open.fake.now.playing, hasClips);
    open.Key(kVK_SPACE);
    EXPECT_FALSE(open.fake.now.playing);
  }
}

TEST(MidiSeqOverlay, SelectingEndsWithAPressOnItsSign) {
  OpenSong open;
  const IRECT header = open.song->Tools().places.Header(*open.song->Tools().places.Find(4));
  open.Window().Press(header.L + 30, header.MidY());
  open.Window().Advance(0.6);
  open.Window().Release();
  EXPECT_TRUE(open.song->Tools().model.isChoosingTracks);
  open.Window().Advance(1);
  open.Window().Click(header.L + 80, open.song->Tools().places.ruler.MidY());
  EXPECT_FALSE(open.song->Tools().model.isChoosingTracks);
}

TEST(MidiSeqOverlay, WhoPressesADeleteButtonTwiceMeansOneClip) {
  OpenSong open(TwoClips());
  open.Window().Click(open.X(9), open.Y(0));
  open.Window().Advance(1);
  const IRECT remove = open.song->Tools().places.Of(ClipButton::kDelete);
  // No time passes between the clicks, so the second lands where the button was. Row 1 is read
  // too, in case that click makes a clip there.
  for (int i = 0; i < 2; ++i) open.Click(remove);
  EXPECT_EQ(RowText(open.fake.song, 0) + RowText(open.fake.song, 1), "0+4");
}

// The last one's delete button lies on the short clip below it.
TEST(MidiSeqOverlay, WhoAddsAClipToTheChosenOnesPressesNoButton) {
  Project song;
  song.length = 64;
  for (const int row : {0, 1, 2}) song.tracks[row].items = {MakeItem(8, 1)};
  OpenSong open(song);
  open.Window().Click(open.X(8.5), open.Y(0));
  open.Window().Advance(1);
  const IRECT remove = open.song->Tools().places.Of(ClipButton::kDelete);
  // A point that lies both on the button and within beats 8 to 9 of the short clip; the assertion
  // below makes sure there is one.
  const float x = std::clamp(remove.MidX(), open.X(8) + 1, open.X(9) - 1);
  ASSERT_TRUE(remove.Contains(x, remove.MidY()));
  for (const bool adds : {true, false}) {
    // With C held the click adds the clip beneath, which makes two chosen; without it the button
    // gets the click and row 0 is emptied.
    open.Window().Click(x, remove.MidY(), {.L = true, .C = adds});
    open.Window().Advance(1);
    EXPECT_EQ(RowText(open.fake.song, 0), adds ? "8+1" : "");
    EXPECT_EQ(open.song->Tools().model.selection.Clips().size(), adds ? 2u : 0u);
    if (adds) open.Window().Click(open.X(8.5), open.Y(0));
    open.Window().Advance(1);
  }
}

TEST(MidiSeqOverlay, TracksAreChosenAndLinkedWithoutMovingBelowTheHand) {
  OpenSong open;
  const SongPlaces& p = open.song->Tools().places;
  const auto tap = [&](int row) {
    const float y = open.Y(row);
    open.Window().Click(p.content.L + 30, y, {.L = true, .C = row != 1});
    open.Window().Advance(1);
    EXPECT_EQ(open.Y(row), y);
  };
  tap(1);
  EXPECT_TRUE(p.linkTracks.Empty());
  // Row 1 began the choice and these are added with C held. Row 6 is tapped twice and so drops out
  // again, which leaves 1, 4 and 5 to be linked.
  for (const int row : {4, 6, 6, 5}) tap(row);
  open.Click(p.linkTracks);
  EXPECT_EQ(RowOrder(open.fake.song), (std::vector<int>{0, 1, 4, 5, 2, 3, 6, 7, 8, 9}));
  EXPECT_TRUE(p.linkTracks.Empty());
  open.Window().Advance(1);
  // Copied, because the button goes with the link and the second click has to hit the same spot.
  const IRECT unlink = p.Strip(p.Find(5)->unlink);
  for (int i = 0; i < 2; ++i) open.Click(unlink);
  EXPECT_EQ(open.fake.song.tracks[4].linkGroup, 0);
  EXPECT_FALSE(open.song->IsHidden()) << "the second tap met a header, but no double click";
}

// In a fresh song row 0 is on and row 3 is off, while kGlobalRow must not get this hint at all.
TEST(MidiSeqOverlay, TheHeaderOfAnOscillatorThatIsOffSaysHowItWakes) {
  OpenSong open;
  const auto hint = [&](int row) {
    const IRECT header = open.song->Tools().places.Header(*open.song->Tools().places.Find(row));
    return open.song->HintAt(header.L + 30, header.MidY());
  };
  EXPECT_EQ(hint(0).find("is off"), std::string::npos);
  EXPECT_NE(hint(3).find("is off"), std::string::npos);
  EXPECT_EQ(hint(kGlobalRow).find("is off"), std::string::npos);
}

// Another card in front of the song, or the way back from a block, leads to where one was.
TEST(MidiSeqOverlay, ASongIsFoundWhereItWasLeft) {
  Project project = TwoClips();
  // Open lanes make the rows tall enough to scroll. The assertion on scrollY keeps the comparison
  // from passing with a view that never moved.
  for (Track& track : project.tracks) track.lanesShown = true;
  OpenSong open(project);
  open.song->OnMouseWheel(open.X(1), open.Y(0), {}, -3);
  open.Window().Advance(0.05);
  const float y = open.Y(5);
  ASSERT_GT(open.song->Tools().model.view.scrollY, 0);
  open.cards.Close(controls::CardId::kSong);
  open.Window().Advance(0.05);
  open.cards.Open(controls::CardId::kSong);
  open.Window().Advance(0.05);
  EXPECT_EQ(open.Y(5), y);
}

// Rows with open lanes have their faders at different heights.
TEST(MidiSeqOverlay, AWheelThatScrollsTurnsNoFaderThatComesBelowThePointer) {
  Project project = TwoClips();
  for (Track& track : project.tracks) track.lanesShown = true;
  OpenSong open(project);
  std::fill(std::begin(open.fake.levels), std::end(open.fake.levels), 0.5);
  // A tenth of a second between notches keeps them one turn, and x and y stay where it began while
  // the rows pass below.
  const auto turn = [&](float x, float y, float notches) {
    for (; notches > 0; --notches) {
      open.Window().Wheel(x, y, -1);
      open.Window().Advance(0.1);
    }
  };
  const SongPlaces& places = open.song->Tools().places;
  const auto fader = [&](int row) { return places.FaderZone(*places.Find(row)); };
  turn(fader(1).MidX(), places.Find(1)->LaneTop(0) + 10, 20);
  EXPECT_EQ(std::count(std::begin(open.fake.levels), std::end(open.fake.levels), 0.5), 9);
  EXPECT_GT(open.song->Tools().model.view.scrollY, 300);

  // The pause ends the turn, so the next one may take hold of a fader: 5 notches bring it from 0.5
  // to 0.4, 0.02 each.
  open.Window().Advance(0.5);
  turn(fader(5).MidX(), fader(5).MidY(), 5);
  EXPECT_NEAR(open.fake.levels[5], 0.4, 1e-6) << "a turn of its own";
}

TEST(MidiSeqOverlay, ANewSongBeginsWithAViewOfItsOwn) {
  OpenSong open(TwoClips());
  SongView& view = open.song->Tools().model.view;
  const float height = view.rowZoom;
  const float x = open.X(8), y = open.Y(0);
  // C zooms the time and A the height of the rows. Both must have changed first, or a view begun
  // anew could not be told from the old one.
  open.Window().Wheel(x, y, 9, {.C = true});
  open.Window().Wheel(x, y, 9, {.A = true});
  ASSERT_GT(view.time.Zoom(), 2);
  ASSERT_GT(view.rowZoom, height);
  open.fake.Change([](Project& song) { song = {.length = 32}; });
  open.song->BeginAnew();
  EXPECT_EQ(view.time.Shown(), 32);
  EXPECT_EQ(view.rowZoom, height);
}

TEST(MidiSeqOverlay, TheHeaderLeadsToItsBlock) {
  OpenSong open;
  const IRECT header = open.song->Tools().places.Header(*open.song->Tools().places.Find(4));
  // No Advance stands between them, so they count as a double click.
  for (int i = 0; i < 2; ++i) open.Window().Click(header.L + 30, header.MidY());
  EXPECT_EQ(open.shownBlock, 4);
  EXPECT_EQ(open.fake.focus, 4);
  EXPECT_TRUE(open.song->IsHidden());
}

}  // namespace
}  // namespace editor
