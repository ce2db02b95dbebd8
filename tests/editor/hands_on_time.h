/*
 * Runs the whole instrument on a clock that is a count of frames and moves only in Run. Send and
 * Strike queue keys at absolute frames, and Run hands them over in the buffer where they fall,
 * then lets the window catch up. Clicks act at once, so a test alternates between clicking and
 * running.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "editor/open_window.h"

#include "editor/song/midi_seq_overlay.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/songs.h"

namespace editor {

// Hands whose keys come on the exact frame, over the window with its song open, in buffers of any length. The
// window lives sixty times a second. At 48 kHz and 120 beats a minute a beat is 24,000 frames.
class HandsOnTime {
 public:
  static constexpr int kRate = 48000, kBeat = 24000;

  explicit HandsOnTime(int buffer = 256) : mBuffer(buffer) {
    open.velmora.SetSampleRate(kRate);
    open.velmora.SetBlockSize(buffer);
    open.velmora.OnReset();
    Desk().SetMidiSeqTempo(120);
    Desk().mSequencer.mPreCount = false;
    // This leaves now at 4800, so a test has to time its keys from now and not from 0.
    Run(kRate / 10);
  }

  SongDesk& Desk() { return open.velmora.Song(); }
  velmora_seq::Project Song() { return Desk().GetMidiSequencerProject(); }
  bool IsPlaying() { return Desk().mSequencer.transport.IsPlaying(); }
  double Beat() { return Desk().mSequencer.transport.Now().position; }

  void OpenSong() {
    open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong));
    Run(kRate / 10);
  }
  MidiSeqOverlay& Editor() {
    return *static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(Tag::kSongCard));
  }
  void Click(SongButton button) {
    const IRECT& box = Editor().Tools().places.Of(button);
    open.Window().Click(box.MidX(), box.MidY());
  }

  void Send(iplug::IMidiMsg msg, int64_t at) { mKeys.push_back({at, msg}); }
  void Strike(int key, int64_t from, int64_t to, int velocity = 100) {
    Send(iplug::IMidiMsg::NoteOn(key, velocity), from);
    Send(iplug::IMidiMsg::NoteOff(key), to);
  }

  // What the left side plays.
  std::vector<float> Run(int64_t frames) {
    // Stable, so that keys on the same frame keep the order in which they were sent, such as the
    // end of one note and the start of the next.
    std::stable_sort(mKeys.begin(), mKeys.end(), [](const auto& a, const auto& b) { return a.at < b.at; });
    std::vector<float> sound;
    std::vector<double> in(mBuffer), left(mBuffer), right(mBuffer);
    for (const int64_t end = now + frames; now < end;) {
      // The last buffer may be shorter: 12,000 frames in buffers of 256 are 46 full ones and one
      // of 224.
      const int n = static_cast<int>(std::min<int64_t>(mBuffer, end - now));
      // With now at 4800 and 256 frames, a key at 5000 gets offset 200. One whose frame has
      // already passed gets 0, and one at 5056 or later stays queued, even for the next Run.
      for (; !mKeys.empty() && mKeys.front().at < now + n; mKeys.erase(mKeys.begin())) {
        iplug::IMidiMsg msg = mKeys.front().msg;
        msg.mOffset = static_cast<int>(std::max<int64_t>(mKeys.front().at - now, 0));
        open.velmora.ProcessMidiMsg(msg);
      }
      double* inputs[] = {in.data(), in.data()};
      double* outputs[] = {left.data(), right.data()};
      open.velmora.AppProcess(inputs, outputs, n);
      sound.insert(sound.end(), left.begin(), left.begin() + n);
      now += n;
      // A tick is due after each 800 frames. What is left over stays in the gap between mSeen and
      // now, so short runs add up, and a buffer longer than 800 frames can bring several ticks in
      // a row.
      for (; mSeen + kRate / 60 <= now; mSeen += kRate / 60) {
        open.velmora.IdleTick();
        open.Window().Advance(1.0 / 60);
      }
    }
    return sound;
  }

  // Each note of a row with its beat in the song, in order.
  struct Played {
    double beat, length;
    int key, velocity;
  };
  std::vector<Played> Notes(int row = 0) {
    std::vector<Played> notes;
    const velmora_seq::Project song = Song();
    for (const velmora_seq::Item& clip : song.tracks[row].items) {
      for (const velmora_seq::Note& note : clip.notes)
        notes.push_back({clip.start + note.start, note.length, note.pitch, note.velocity});
    }
    // Notes of a chord share their beat, so the key decides and a test can rely on the index.
    std::sort(notes.begin(), notes.end(), [](const Played& a, const Played& b) {
      return a.beat != b.beat ? a.beat < b.beat : a.key < b.key;
    });
    return notes;
  }

  OpenVelmora open;
  int64_t now = 0;

 private:
  struct Key {
    int64_t at;
    iplug::IMidiMsg msg;
  };
  const int mBuffer;
  int64_t mSeen = 0;  // by the window
  std::vector<Key> mKeys;
};

}  // namespace editor
