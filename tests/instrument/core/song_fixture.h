#pragma once

#include "instrument/core/song/song_desk.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/songs.h"
#include "player/instrument_player.h"

// An instrument that plays songs at 48 kHz: 24,000 frames are a beat.
class SongPlayed : public testing::Test {
 protected:
  SongPlayed() {  // other tests may have left settings
    player.Turn(GlobalParam::kMasterSwing, 0);
    velmora.Song().SetMidiSeqTempo(120);
  }
  void Install(velmora_seq::Project song) {
    ASSERT_NE(velmora.Song().UpdateMidiSequencerProject(std::move(song), 0), 0u);
  }
  void Start(double beat = 0) { velmora.Song().SetMidiSequencerTransport(true, beat); }
  void Stop() { velmora.Song().SetMidiSequencerTransport(false, 0); }
  // Short notes, so that each can be heard by itself.
  void PlayShortNotes(int block = 0) {
    player.Turn(block, BlockParam::kRelease, 1);
    player.Turn(block, BlockParam::kAttack, 1);
  }

  InstrumentPlayer player{512, 48000};
  Velmora& velmora = *player.velmora;
};

inline velmora_seq::Project SongWith(std::vector<velmora_seq::Note> notes, int track = 0) {
  velmora_seq::Project song;
  song.tracks[track].items = {velmora_seq::MakeItem(0, 16, std::move(notes))};
  return song;
}
