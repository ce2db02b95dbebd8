#include "instrument/core/state/edit_state.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/links.h"

// The song follows the routes: tracks of blocks that feed each other share their clips.

velmora_seq::BlockTies Velmora::GetBlockTies() const {
  velmora_seq::BlockTies ties;
  for (int b = 0; b < kNumBlocks; ++b) {
    if (IsBlockModulator(b)) ties.feeds[b] = static_cast<uint8_t>(BlockValue(b, BlockParam::kSendTo));
    ties.arpSource[b] = mDetails->blocks[b].arpSource;
  }
  return ties;
}

uint32_t Velmora::GetLinkedOscMask(int block) const {
  if (block < 0 || block >= kNumBlocks) return 0;
  return static_cast<uint32_t>(velmora_seq::RelatedTracks(*mSong, GetBlockTies(), 1 << block));
}

void Velmora::SyncSequencerCarrierModulatorRouting() {
  const velmora_seq::BlockTies ties = GetBlockTies();
  if (!IsRecordingEdits() || mEdits->ties == ties) return;
  KeepRoutes();
  uint64_t generation = 0;
  const velmora_seq::Project before = GetMidiSequencerProject(&generation);
  velmora_seq::Project after = before;
  velmora_seq::PrepareForEditing(after);
  velmora_seq::SpreadTracks(after, velmora_seq::UpdateLinks(after, ties));
  if (!velmora_seq::Equal(before, after, true) && UpdateMidiSequencerProject(after, generation) != 0)
    RecordMidiSequencerHistory(before, after, false);
}

void Velmora::KeepRoutes() {
  mEdits->ties = GetBlockTies();
  RefreshTrackFocus();
}
