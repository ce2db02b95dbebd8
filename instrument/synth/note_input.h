#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <vector>

#include "framework/plugin/midi_msg.h"
#include "framework/synth/voice.h"
#include "instrument/synth/block_settings.h"
#include "instrument/synth/voice/smart_glide.h"

// Decides which messages a block plays, and what their notes need to know. The settings matter for note-ons
// only: a note-off always ends what its note-on began.
class NoteInput {
 public:
  NoteInput();
  void Clear();

  struct Context {
    const BlockSettings& settings;
    SmartGlide& smartGlide;
    int64_t time;  // of the message, in frames
    double sampleRate;
  };
  // False when the block doesn't take the message. Otherwise `note` is what the voices are told with it.
  bool Take(const iplug::IMidiMsg& msg, const Context& context, iplug::NoteStart& note);
  // Fingers left all other notes, though these may sound on: nothing glides from there.
  void KeepFingers(const std::bitset<128>& notes) {
    std::erase_if(mHeld, [&](int held) { return !notes[held]; });
  }
  // -1 and 1 in turn, one for each note that sounds.
  double NextFlipFlop() { return flipFlop = mNotes++ % 2 ? 1 : -1; }
  // Those that are down, in the order in which they were pressed.
  const std::vector<int>& Held() const { return mHeld; }

  // What the keys say at the moment, for the block's own LFOs. Voices have values of their own.
  double velocity = 0, key = 0, aftertouch = 0, flipFlop = 1;

 private:
  bool TakeNoteOn(const iplug::IMidiMsg& msg, const Context& context, iplug::NoteStart& note);

  std::array<int64_t, 128> mSince{};  // when each note began
  std::vector<int> mHeld;
  uint32_t mNotes = 0;
};
