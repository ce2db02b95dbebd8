#pragma once

#include <array>
#include <bitset>
#include <utility>

#include "framework/plugin/midi_msg.h"

namespace iplug {

// Gives each message that waited for a buffer its frame there. All act at its start, but for a key that was
// struck and let go meanwhile, as drum pads do it: it sounds until the end of the buffer. If more follows
// that must find it ended, such as the next stroke of the same key, that acts halfway to the end.
template <class Play>  // play(msg)
class BufferMidi {
 public:
  BufferMidi(int frames, Play play) : mFrames(frames), mPlay(std::move(play)) {}
  ~BufferMidi() { EndTaps(mFrames - 1); }
  BufferMidi(const BufferMidi&) = delete;
  BufferMidi& operator=(const BufferMidi&) = delete;

  void Add(const IMidiMsg& msg) {
    const int channel = msg.Channel(), key = msg.mData1 & 127;
    if (msg.IsNoteOff() && mStruck[channel][key]) {
      mEnding[channel].set(key);
      mHasEnding = true;
      return;
    }
    if (msg.IsNoteOn() ? mStruck[channel][key] : mHasEnding && MustFindThemEnded(msg)) {
      EndTaps(mNow + (mFrames - mNow) / 2);
      mStruck = {};
    }
    if (msg.IsNoteOn()) mStruck[channel].set(key);
    Send(msg);
  }

 private:
  using Keys = std::array<std::bitset<128>, 16>;

  static bool MustFindThemEnded(const IMidiMsg& msg) {
    return msg.StatusMsg() == IMidiMsg::kControlChange &&
           (msg.mData1 == IMidiMsg::kSustain || msg.mData1 >= IMidiMsg::kAllSoundOff);
  }
  void Send(IMidiMsg msg) {
    msg.mOffset = mNow;
    mPlay(msg);
  }
  void EndTaps(int frame) {
    mNow = frame;
    if (!std::exchange(mHasEnding, false)) return;
    for (int channel = 0; channel < 16; ++channel) {
      for (int key = 0; mEnding[channel].any() && key < 128; ++key) {
        if (!mEnding[channel][key]) continue;
        mEnding[channel].reset(key);
        Send(IMidiMsg::NoteOff(key, 0, channel));
      }
    }
  }

  const int mFrames;
  Play mPlay;
  int mNow = 0;
  Keys mStruck, mEnding;  // since mNow
  bool mHasEnding = false;
};

}  // namespace iplug
