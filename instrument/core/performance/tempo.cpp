/*
 * Sets and saves the tapped tempo if it lies within the sequencer's limits.
 */
#include "instrument/core/performance/tap_tempo.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/limits.h"

void Velmora::TapTempo(std::chrono::steady_clock::time_point now) {
  // Four taps 500 ms apart give 60000 * 3 / 1500 = 120.
  const double tempo = mTaps->Tap(now);
  if (tempo >= velmora_seq::kMinTempo && tempo <= velmora_seq::kMaxTempo) {
    Song().SetMidiSeqTempo(tempo);
    SaveSettings();
  }
  RedrawEditor();
}
