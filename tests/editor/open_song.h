/*
 * Runs a song in the window with sound, idle ticks and window time in step. Play does this block
 * by block, and the constructor, Click and PlayUntil all let time pass through it.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "editor/open_window.h"

#include "editor/song/midi_seq_overlay.h"
#include "instrument/core/song/song_desk.h"

namespace editor {

// The window with its song open, at 120 beats a minute and without a count-in, while somebody plays and
// sings.
class OpenSong : public testing::Test {
 protected:
  static constexpr int kFrames = 512, kRate = 48000;

  OpenSong() {
    open.velmora.SetSampleRate(kRate);
    open.velmora.SetBlockSize(kFrames);
    open.velmora.OnReset();
    Desk().SetMidiSeqTempo(120);
    Desk().mSequencer.mPreCount = false;
    open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong));
    Play(0.1);
  }
  SongDesk& Desk() { return open.velmora.Song(); }
  velmora_seq::Project Song() { return Desk().GetMidiSequencerProject(); }
  MidiSeqOverlay& Editor() {
    return *static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(Tag::kSongCard));
  }
  // Gives the loudest sample.
  double Play(double seconds) {
    double peak = 0;
    std::vector<double> samples(4 * kFrames);
    // The buffer holds four runs of 512 samples: two inputs, then two outputs. Without a voice the
    // inputs are null pointers, not silence.
    double* in[] = {voice ? &samples[0] : nullptr, voice ? &samples[kFrames] : nullptr};
    double* out[] = {&samples[2 * kFrames], &samples[3 * kFrames]};
    // Part of a block counts as a whole one: 0.1 seconds are 9.375 blocks, so 10 are played.
    for (int i = 0; i < seconds * kRate / kFrames; ++i) {
      for (int f = 0; f < kFrames && voice; ++f) in[0][f] = in[1][f] = voice(mNow + f);
      mNow += kFrames;
      open.velmora.AppProcess(in, out, kFrames);
      for (int s = 2 * kFrames; s < 4 * kFrames; ++s) peak = std::max(peak, std::fabs(samples[s]));
      open.velmora.IdleTick();
      open.Window().Advance(double{kFrames} / kRate);
    }
    return peak;
  }
  double Beat() { return Desk().mSequencer.transport.Now().position; }
  // Also over a turn.
  void PlayUntil(double beat) {
    // Each step is one block, about 0.02 beats at tempo 120, so the window of 0.2 isn't jumped
    // over. After 3000 steps it gives up without a word.
    for (int i = 0; i < 3000 && !(Beat() >= beat && Beat() < beat + 0.2); ++i) Play(0.01);
  }
  void Click(SongButton button) {
    const IRECT& box = Editor().Tools().places.Of(button);
    open.Window().Click(box.MidX(), box.MidY());
    Play(0.05);
  }

  // What the microphone hears, by the frame. Null: there is none.
  std::function<double(int64_t)> voice = [](int64_t) { return 0.0; };
  OpenVelmora open;

 private:
  // Runs on from one Play to the next, so the voice hears no jump in time.
  int64_t mNow = 0;
};

}  // namespace editor
