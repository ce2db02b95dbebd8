#pragma once

#include <array>
#include <bitset>

#include "framework/plugin/midi_msg.h"

// What a keyboard holds down: keys and pedals, and where its bend and pressure stand. Once it is gone, it
// can't let go of them itself. Mod wheel and breath stay where they are.
class HeldMidi {
 public:
  void Note(const iplug::IMidiMsg& msg) {
    using M = iplug::IMidiMsg;
    Channel& channel = mChannels[msg.Channel()];
    switch (msg.StatusMsg()) {
      case M::kNoteOn:
      case M::kNoteOff:
        if (msg.NoteNumber() < 128) channel.keys.set(msg.NoteNumber(), msg.IsNoteOn());
        break;
      case M::kControlChange:
        if (msg.mData1 == M::kSustain) channel.sustain = msg.mData2 > 63;
        if (msg.IsAllNotesOff()) channel.keys.reset();
        break;
      case M::kPitchWheel:
        channel.bends = msg.PitchWheelValue() != 0;
        break;
      case M::kChannelAftertouch:
        channel.presses = msg.mData1 != 0;
        break;
      default:
        break;
    }
  }
  // Keys or pedals.
  bool Any() const {
    for (const Channel& channel : mChannels) {
      if (channel.keys.any() || channel.sustain) return true;
    }
    return false;
  }
  // Calls send(msg) with all that ends it.
  template <class Send>
  void Release(Send&& send) {
    using M = iplug::IMidiMsg;
    for (int c = 0; c < 16; ++c) {
      const Channel held = mChannels[c];
      mChannels[c] = {};
      for (int key = 0; key < 128; ++key) {
        if (held.keys[key]) send(M::NoteOff(key, 0, c));
      }
      if (held.sustain) send(M::ControlChange(M::kSustain, 0, 0, c));
      if (held.bends) send(M::PitchWheel(0, 0, c));
      if (held.presses) send(M::ChannelAftertouch(0, 0, c));
    }
  }

 private:
  struct Channel {
    std::bitset<128> keys;
    bool sustain = false, bends = false, presses = false;
  };
  std::array<Channel, 16> mChannels;
};
