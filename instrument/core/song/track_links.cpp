/*
 * Compares the present ties between blocks with those kept in mEdits and, when they differ, puts
 * the project's tracks in order and spreads them. GetBlockTies reads the ties from the parameters
 * and from each block's arpeggiator source, and KeepRoutes makes them the ones to compare with
 * next time.
 */
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/edit_state.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/links.h"

// The song follows the routes: tracks of blocks that feed each other share their clips.

velmora_seq::BlockTies SongDesk::GetBlockTies() const {
  velmora_seq::BlockTies ties;
  for (int b = 0; b < kNumBlocks; ++b) {
    // kSendTo counts only for a modulator, so turning it on another block changes no ties.
    if (mVelmora.IsBlockModulator(b))
      ties.feeds[b] = static_cast<uint8_t>(mVelmora.BlockValue(b, BlockParam::kSendTo));
    ties.arpSource[b] = mVelmora.mDetails->blocks[b].arpSource;
  }
  return ties;
}

uint32_t SongDesk::GetLinkedOscMask(int block, bool withArpeggiators) const {
  if (block < 0 || block >= kNumBlocks) return 0;
  return static_cast<uint32_t>(
      velmora_seq::RelatedTracks(*mSong, GetBlockTies(), 1 << block, withArpeggiators));
}

void SongDesk::SyncSequencerCarrierModulatorRouting() {
  const velmora_seq::BlockTies ties = GetBlockTies();
  if (!mVelmora.IsRecordingEdits() || mVelmora.mEdits->ties == ties) return;
  // Done even if the project turns out the same, so that the next call returns early.
  KeepRoutes();
  uint64_t generation = 0;
  const velmora_seq::Project before = GetMidiSequencerProject(&generation);
  velmora_seq::Project after = before;
  velmora_seq::SpreadTracks(after, velmora_seq::PutInOrder(after, ties));
  // History is written only if the project differs and its update, checked against the generation
  // of `before`, doesn't give 0.
  if (!velmora_seq::Equal(before, after, true) && UpdateMidiSequencerProject(after, generation) != 0)
    mVelmora.RecordMidiSequencerHistory(before, after, false);
}

void SongDesk::SwitchBlocks(int blocks, bool on, bool editInProgress) {
  const Velmora::EditScope edit(mVelmora);
  for (int b = 0; b < kNumBlocks; ++b) {
    // `blocks` is a bit mask: 5 switches blocks 0 and 2.
    if (blocks >> b & 1) mVelmora.SetOtherParam(BlockParamIndex(b, BlockParam::kOscOn), on);
  }
  mVelmora.mEdits->joinsWaiting |= editInProgress;
}

void SongDesk::FitLevel(int block, double level) {
  const Velmora::EditScope edit(mVelmora);
  const int param = BlockParamIndex(block, BlockParam::kVolume);
  mVelmora.SetOtherParam(param, mVelmora.GetParam(param)->FromNormalized(level));
}

void SongDesk::KeepRoutes() {
  mVelmora.mEdits->ties = GetBlockTies();
  mVelmora.RefreshTrackFocus();
}
