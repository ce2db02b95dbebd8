#include "instrument/core/desks/song_desk.h"
#include "instrument/core/performance/tap_tempo.h"
#include "instrument/core/song/song_player.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/limits.h"

void Velmora::TapTempo(std::chrono::steady_clock::time_point now) {
  const double tempo = mTaps->Tap(now);
  if (tempo >= velmora_seq::kMinTempo && tempo <= velmora_seq::kMaxTempo) {
    Song().SetMidiSeqTempo(tempo);
    SaveSettings();
  }
  RedrawEditor();
}

void SongDesk::StartMidiSeqMetronomeCountIn(double startBeat) {
  if (!std::isfinite(startBeat)) return;
  mSequencer.mCountInBeat = std::max(startBeat, 0.0);
  mSequencer.mCountInActive = true;
  mVelmora.Change([this] { mSongPlayer->metronome.StartCountIn(); });
}

void SongDesk::CancelMidiSeqMetronomeCountIn() {
  mSequencer.mCountInActive = false;
  mVelmora.Change([this] { mSongPlayer->metronome.Cancel(); });
}
