/*
 * Lets blocks play the arpeggiator pattern of another block. The sound stores only the direct
 * choice of each block; SyncLinkedArpeggiators works out the leaders from it and sends them to the
 * synth and the song player. It must run after the choices change, since the getter and
 * FollowArpSwitches read its result.
 */
#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song/song_player.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"

using P = BlockParam;

int Velmora::GetArpMidiSource(int block) const {
  return block >= 0 && block < kNumBlocks ? mArpLeaders[block].load(std::memory_order_relaxed) : block;
}

void Velmora::SetArpSource(int block, int source) {
  if (block < 0 || block >= kNumBlocks) return;
  // A block that names itself or a source out of range follows nobody, stored as -1.
  const bool follows = source >= 0 && source < kNumBlocks && source != block;
  EditSound([=](SoundRecord& sound) { sound.details.blocks[block].arpSource = follows ? source : -1; });
}

void Velmora::SyncLinkedArpeggiators() {
  ArpFollowing following;
  for (int b = 0; b < kNumBlocks; ++b) following[b] = mDetails->blocks[b].arpSource;
  for (int b = 0; b < kNumBlocks; ++b) mArpLeaders[b] = ArpLeaderOf(following, b);
  Change([this, following] {
    mEngine->synth.FollowArps(following);
    // Who plays another block's pattern plays its track, too.
    for (int b = 0; b < kNumBlocks; ++b)
      Song().Player().transport.SetTrackOfBlock(b, ArpLeaderOf(following, b));
  });
  // Comes after mArpLeaders is filled, because it looks the leaders up there.
  FollowArpSwitches();
}

// The switch of a block that follows another one is always as the other one's.
void Velmora::FollowArpSwitches() {
  for (int b = 0; b < kNumBlocks; ++b) {
    const int leader = GetArpMidiSource(b);
    // This leads back here through ChangeOthers, but SetOtherParam stores the value first and
    // returns early when it is equal, so the nesting ends.
    if (leader != b) SetOtherParam(BlockParamIndex(b, P::kArpOn), BlockSwitch(leader, P::kArpOn));
  }
}
