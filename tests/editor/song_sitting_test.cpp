/*
 * Drives the whole instrument and its editor window with simulated mouse and keys, and checks song
 * data, undo history and sound together. Gestures and waits run through Play, which renders sound
 * and records the steepest jump between samples, so a tick during an edit shows up as a number.
 * Positions come from the editor's current layout, given as beats and rows. The long test measures
 * undisturbed playback first, since its later limits are multiples of that.
 */
#include <gtest/gtest.h>

#include "editor/open_window.h"

#include "editor/song/midi_seq_overlay.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/factory_content.h"
#include "instrument/numbers/block_params.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/song_rows.h"

namespace editor {
namespace {

using namespace velmora_seq;

constexpr int kRate = 48000;

// Leaves 16 beats without regions, so the tests can count bars, clips and regions from a known
// start.
void LoadNeonAvenue(Velmora& velmora) {
  const std::filesystem::path presets = velmora.Presets().GetPresetsRootPath();
  EXPECT_EQ(FactoryContent(presets.parent_path()).Install(FACTORY_CONTENT), "");
  EXPECT_TRUE(velmora.Presets().LoadPreset((presets / "Songs/Neon Avenue.fxp").string()));
  // Its first four bars.
  Project song = velmora.Song().GetMidiSequencerProject();
  song.regions.clear();
  song.length = 16;
  for (auto& track : song.tracks)
    std::erase_if(track.items, [](const auto& item) { return item.start >= 16; });
  EXPECT_NE(velmora.Song().UpdateMidiSequencerProject(std::move(song), 0), 0);
}

// Somebody arranges a song by mouse, while it plays.
class SongSitting : public testing::Test {
 protected:
  // The history is cleared after loading, so undo ends at the loaded song and not before it.
  SongSitting() {
    open.velmora.SetSampleRate(kRate);
    open.velmora.SetBlockSize(512);
    open.velmora.OnReset();
    LoadNeonAvenue(open.velmora);
    open.velmora.ClearHistory();
    open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong));
    Play(0.1);
  }

  // Sound and picture go on together.
  void Play(double seconds) {
    // The last sample is kept between calls, so a jump where two Play calls meet counts too.
    for (const double sample : open.Live(seconds).left)
      steepest = std::max(steepest, std::fabs(sample - std::exchange(before, sample)));
  }
  void PlayTo(double beat) {
    // Gives up silently after 3000 steps of 10 ms, 30 s of sound; the checks that follow have to
    // notice.
    for (int i = 0; i < 3000 && std::fabs(Tools().transport.Position() - beat) > 0.1; ++i) Play(0.01);
  }
  MidiSeqOverlay& Editor() {
    return *static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(Tag::kSongCard));
  }
  SongTools& Tools() { return Editor().Tools(); }
  Project Song() { return open.velmora.Song().GetMidiSequencerProject(); }
  float X(double beat) { return Tools().model.view.time.XOf(beat); }
  float Y(int row) { return (Tools().places.Find(row)->top + Tools().places.Find(row)->bottom) / 2; }
  void Click(const IRECT& box) { Click(box.MidX(), box.MidY()); }
  void Click(float x, float y, IMouseMod mod = {.L = true}) {
    Play(0.6);  // no double click
    open.Window().Click(x, y, mod);
    Play(0.05);
  }
  void Click(SongButton button) { Click(Tools().places.Of(button)); }
  void Click(ClipButton button) { Click(Tools().places.Of(button)); }
  // Moves in four equal parts with sound between them: from 0.5 to 7.5 it passes 2.25, 4 and 5.75.
  // Equal ends make a press and release in place.
  void Drag(float x, float y, float toX, float toY) {
    Play(0.6);
    open.Window().Press(x, y);
    for (int i = 1; i <= 4; ++i) {
      open.Window().MoveTo(x + (toX - x) * static_cast<float>(i) / 4,
                           y + (toY - y) * static_cast<float>(i) / 4);
      Play(0.02);
    }
    open.Window().Release();
    Play(0.05);
  }
  // Tells clips as start+length per row; notes, loop and regions need checks of their own.
  std::string Rows() {
    std::string text;
    for (int row = 0; row < kOscTracks; ++row) text += RowText(Song(), row) + "/";
    return text;
  }

  OpenVelmora open;
  double steepest = 0, before = 0;  // the largest step between samples, and the last sample
};

TEST_F(SongSitting, EverythingByMouseIsOneStepAndComesBack) {
  for (const int drum : {3, 4, 5, 6})  // their strokes would hide a tick
    open.velmora.SendParameterValueFromUI(BlockParamIndex(drum, BlockParam::kVolume), 0);
  // Muting the drums must not count among the undo steps below.
  open.velmora.ClearHistory();
  Click(SongButton::kPlay);
  Play(9);  // all of it, undisturbed
  const double own = std::exchange(steepest, 0);
  // A silent run would set the limit for all later steps to zero.
  EXPECT_GT(own, 0.01);
  std::vector<std::string> states{Rows()};
  // Resetting steepest here makes each step answer only for the sound since the one before.
  const auto step = [&](const char* what) {
    EXPECT_NE(Rows(), states.back()) << what;
    states.push_back(Rows());
    // Where oscillators meet is chance, and some moments are steeper.
    EXPECT_LT(std::exchange(steepest, 0), 1.3 * own) << "a tick: " << what;
  };
  Click(SongButton::kBars);
  open.Window().Type("8");
  open.Window().Key(kVK_RETURN);
  Play(0.05);
  ASSERT_EQ(Song().length, 32);

  // The four bars are copied into the new ones, once the song gets there.
  Play(0.6);
  // Starts at beat 17, behind the old clips, so the drag frames clips instead of moving one.
  open.Window().Press(X(17), Y(7));
  Play(0.3);
  open.Window().MoveTo(X(1), Y(0));
  Play(0.05);
  open.Window().Release();
  ASSERT_EQ(Tools().model.selection.Clips().size(), 28u);
  Click(SongButton::kCopy);
  // Click plays another 0.6 s before pressing, yet the copies land on the bar at 16.
  PlayTo(16.2);
  Click(SongButton::kPaste);
  step("paste");
  EXPECT_EQ(RowText(Song(), 0), "0+4 4+4 8+4 12+4 16+4 20+4 24+4 28+4");

  Click(X(1), Y(0));  // of the pasted ones, all of which are chosen, only two are joined
  Click(X(17), Y(0));
  // Shift adds the clip at 20 to the one at 16, so 16+4 and 20+4 become 16+8.
  Click(X(21), Y(0), {.L = true, .S = true});
  Click(SongButton::kJoin);
  step("join");
  EXPECT_EQ(RowText(Song(), 0), "0+4 4+4 8+4 12+4 16+8 24+4 28+4");

  PlayTo(18.9);  // the button travels with the song
  // Clicked directly, because the pause in Click would let the button travel away from the box
  // just read.
  const IRECT split = Tools().places.Of(ClipButton::kSplit);
  open.Window().Click(split.MidX(), split.MidY());
  Play(0.05);
  step("split");
  // Seven clips become eight; the exact cut depends on the playhead, so only the number is
  // checked.
  EXPECT_EQ(Song().tracks[0].items.size(), 8u) << RowText(Song(), 0);

  Click(X(25), Y(6));  // a clap at the end of its bar
  Click(SongButton::kMirror);
  // In a clip of 4 beats, a stroke of 0.2 at 3.5 mirrors to 4 - 3.5 - 0.2 = 0.3.
  EXPECT_EQ(NotesText(Song().tracks[6].items[6]), "126:0.3+0.2");
  // A drag without distance must leave no undo step; the count below would show it.
  Drag(X(29), Y(1), X(29), Y(1));
  Click(X(29), Y(1));
  // The clip from 28 to 32 is moved while the song is inside it.
  PlayTo(29);
  Drag(X(30), Y(1), X(30), Y(7));
  step("to another block");
  EXPECT_EQ(RowText(Song(), 7), "28+4");
  EXPECT_TRUE(Tools().transport.IsPlaying());

  // A loop, a region of it, and another one that waits for its turn.
  Drag(X(0.5), Tools().places.bars.MidY(), X(7.5), Tools().places.bars.MidY());
  EXPECT_EQ(Song().loopEnd, 8);
  Click(Tools().places.addRegion);
  ASSERT_EQ(Song().regions.size(), 1u);
  Drag(X(16.5), Tools().places.bars.MidY(), X(23.5), Tools().places.bars.MidY());
  Click(Tools().places.addRegion);
  Click(X(1), Tools().places.regions.MidY());
  EXPECT_NE(Tools().transport.WaitingRegion(), 0u);
  // Long enough for the waiting region to get its turn; its range ends at 8, so the position must
  // then lie below that.
  Play(4.5);
  EXPECT_EQ(Tools().transport.WaitingRegion(), 0u);
  EXPECT_NE(Tools().transport.PlayingRegion(), 0u);
  EXPECT_LT(open.velmora.Song().mSequencer.transport.Position(), 8);
  EXPECT_LT(steepest, 1.3 * own) << "a tick";
  Click(SongButton::kPlay);

  const Project last = Song();
  int steps = 0;
  while (open.velmora.UndoParamChange()) {
    ++steps;
    Play(0.02);
  }
  // Bar count, paste, join, split, mirror and move make six, two loops and two regions the other
  // four. Choosing, copying and starting a region add none.
  EXPECT_EQ(steps, 10);
  EXPECT_EQ(Rows(), states.front());
  EXPECT_EQ(Song().length, 16);
  while (open.velmora.RedoParamChange()) Play(0.02);
  EXPECT_TRUE(Equal(Song(), last, false));

  iplug::IByteChunk chunk;
  open.velmora.SerializeState(chunk);
  Velmora again{iplug::InstanceInfo{}};
  again.UnserializeState(chunk, 0);
  EXPECT_TRUE(Equal(again.Song().GetMidiSequencerProject(), last, false));
}

TEST_F(SongSitting, UndoInTheMiddleOfADragTakesItBack) {
  const std::string before = Rows();
  Click(X(5), Y(0));
  Play(0.6);
  open.Window().Press(X(5), Y(0));
  open.Window().MoveTo(X(5), Y(7));
  Play(0.05);
  // The button is still down here, so the later move and release must not bring the drag back.
  open.velmora.UndoParamChange();
  Play(0.05);
  EXPECT_EQ(Rows(), before);
  open.Window().MoveTo(X(9), Y(7));
  Play(0.05);
  open.Window().Release();
  EXPECT_EQ(Rows(), before);
}

TEST_F(SongSitting, TheHeaderLeadsToABlockThatHasTheKeysUntilUnfocus) {
  const IRECT header = Tools().places.Header(*Tools().places.Find(4));
  // No sound runs between the two clicks, so they count as a double click.
  for (int i = 0; i < 2; ++i) open.Window().Click(header.L + 30, header.MidY());
  Play(0.3);
  EXPECT_TRUE(Editor().IsHidden());
  // One bit per block: 1 << 4 is block 4 alone, 0xFF all eight.
  EXPECT_EQ(open.velmora.mModes.FocusedBlocks(), 1 << 4);
  open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kUnfocus));
  Play(0.1);
  EXPECT_EQ(open.velmora.mModes.FocusedBlocks(), 0xFF);
  EXPECT_TRUE(open.Graphics().GetControlWithTag(Tag::kUnfocus)->IsHidden());
}

}  // namespace
}  // namespace editor
