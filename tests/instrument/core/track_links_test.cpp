/*
 * Follows the music when one block is routed into another: the song's row is copied to the new
 * relative, and undo, loading and the track focus have to agree with that. Set turns knobs through
 * the entry that the interface uses, so its turns land in the history, and the tests read the
 * result back from the song, the blocks or the history.
 */
#include <gtest/gtest.h>

#include "instrument/core/song/song_desk.h"
#include "instrument/core/song_fixture.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/song_rows.h"

using P = BlockParam;
using velmora_seq::RowText;

namespace {

class TrackLinks : public SongPlayed {
 protected:
  TrackLinks() {
    // Closes the route of block 0 first, then forgets these steps, so that CanUndo speaks only of
    // what a test does.
    for (const int param : {P::kSendTo, P::kAM}) Set(0, param, 0);
    velmora.ClearHistory();
  }
  void Set(int block, int param, double value) {
    const int number = BlockParamIndex(block, param);
    velmora.SendParameterValueFromUI(number, velmora.GetParam(number)->ToNormalized(value));
  }
};

TEST_F(TrackLinks, ANewRouteBringsTheMusicAlongAndUndoTakesBothBack) {
  Install(SongWith({velmora_seq::MakeNote(0, 1, 60)}, 1));
  {
    // Makes one step of both turns: a single undo below leaves nothing more to undo.
    const Velmora::EditScope edit(velmora);
    // The target is a mask of blocks: 1 << 1 is block 1. Linked with block 0 it gives 0b11, the 3
    // below.
    Set(0, P::kSendTo, 1 << 1);
    Set(0, P::kAM, 1);
  }
  EXPECT_EQ(RowText(velmora.Song().GetMidiSequencerProject(), 0), "0+16");
  EXPECT_EQ(velmora.Song().GetLinkedOscMask(1), 3u);

  ASSERT_TRUE(velmora.UndoParamChange());
  EXPECT_EQ(RowText(velmora.Song().GetMidiSequencerProject(), 0), "");
  EXPECT_FALSE(velmora.IsBlockModulator(0));
  EXPECT_FALSE(velmora.CanUndo());
  ASSERT_TRUE(velmora.RedoParamChange());
  EXPECT_EQ(RowText(velmora.Song().GetMidiSequencerProject(), 0), "0+16");
  EXPECT_FALSE(velmora.CanRedo());
}

TEST_F(TrackLinks, UndoOfACopiedBlockTakesItsSoloBackToo) {
  Install(SongWith({velmora_seq::MakeNote(0, 1, 60)}, 1));
  Set(0, P::kSendTo, 1 << 1);
  Set(0, P::kAM, 1);
  Set(0, P::kSolo, 1);
  velmora.CopyAllParams(0, 3);
  ASSERT_TRUE(velmora.BlockSwitch(3, P::kSolo));
  ASSERT_TRUE(velmora.UndoParamChange());
  EXPECT_FALSE(velmora.BlockSwitch(3, P::kSolo));
  EXPECT_TRUE(velmora.BlockSwitch(0, P::kSolo));
  ASSERT_TRUE(velmora.RedoParamChange());
  EXPECT_TRUE(velmora.BlockSwitch(3, P::kSolo));
}

TEST_F(TrackLinks, ASoundThatIsLoadedKeepsItsOwnSong) {
  Install(SongWith({velmora_seq::MakeNote(0, 1, 60)}, 1));
  auto sound = velmora.CurrentSound();
  // Written into the record and not turned as a knob, so the route isn't a new one, even when
  // another knob moves later.
  sound->params[BlockParamIndex(0, P::kSendTo)] = 1 << 1;
  sound->params[BlockParamIndex(0, P::kAM)] = 1;
  velmora.PutSound(std::move(sound));
  Set(0, P::kBlend, 0.5);
  EXPECT_EQ(RowText(velmora.Song().GetMidiSequencerProject(), 0), "");
}

TEST_F(TrackLinks, KeysPlayABlockAndItsRelativesWhileItHasTheFocus) {
  for (int b = 0; b < 4; ++b) player.Turn(b, P::kOscOn, 1);
  Set(0, P::kSendTo, 1 << 1);
  Set(0, P::kAM, 1);
  player.Press(60);
  player.Play(512);
  velmora.SetTrackFocus(1);
  player.Press(64, 512);
  player.Play(512);
  const auto plays = [&](int block, int key) { return velmora.Block(block).HeldNotes().test(key); };
  // Block 3 lets go even of 60, which was pressed before the focus came.
  EXPECT_TRUE(plays(0, 64) && plays(1, 64) && plays(1, 60));
  EXPECT_FALSE(plays(3, 60) || plays(3, 64));
  velmora.ClearTrackFocus();
  player.Press(67, 1024);
  player.Play(512);
  EXPECT_TRUE(plays(3, 67));
}

}  // namespace
