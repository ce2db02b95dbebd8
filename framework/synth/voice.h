#pragma once

#include <algorithm>
#include <cstdint>

namespace iplug {

// What a note-on brings along for the voice that plays it.
struct NoteStart {
  int lane = -1;            // the key press it belongs to, 0 to 127; -1 for none
  bool glides = false;      // begins at the pitch of the note before
  int glideFrom = -1;       // begins at the pitch of the note on this key instead
  double flipFlop = 1;      // -1 and 1 in turn
  double transpose = 0;     // semitones that an arpeggiator adds
  int64_t keyPress = 0;     // an arpeggiator's: notes of its other key presses end
  bool othersHeld = false;  // set by the allocator: another key is down
  bool returned = false;    // set by the allocator: a later key went up, and this one sounds again
};

// A controller on its way to a new value. Within a buffer, At(i) is its value at frame i.
struct ControlRamp {
  double value = 0, target = 0, step = 0;
  int remaining = 0;

  void Jump(double to) { *this = {to, to, 0, 0}; }
  void Glide(double to, int frames) {
    frames = std::max(frames, 1);
    *this = {value, to, (to - value) / frames, frames};
  }
  double At(int frame) const { return frame < remaining ? value + frame * step : target; }
  void Advance(int frames) {
    value = At(frames);
    remaining = std::max(remaining - frames, 0);
  }
};

// One note at a time. Voices belong to whoever makes them; the allocator starts and releases them.
class SynthVoice {
 public:
  virtual ~SynthVoice() = default;

  virtual bool GetBusy() const = 0;
  // mKey and the rest are set before. A busy voice is triggered when its note is taken over.
  virtual void Trigger(double level, const NoteStart& note) = 0;
  virtual void Release() = 0;
  // The note goes on, so many semitones above its key.
  virtual void Transpose(double semitones) {}
  virtual void SetSampleRateAndBlockSize(double sampleRate, int blockSize) {}
  // Adds its sound to the outputs, from frame startIdx on.
  virtual void ProcessSamplesAccumulating(double** inputs, double** outputs, int nInputs, int nOutputs,
                                          int startIdx, int nFrames) {}

  bool Released() const { return mKey < 0; }

  int mKey = -1;          // -1 once released
  int mSoundingKey = -1;  // of the last start, kept while the note dies away
  int mZone = 0, mChannel = 0;
  int64_t mStartOrder = 0;  // grows with every start of any voice
  bool mPedalHeld = false;  // its key is up, and it sounds on because of the pedal
  ControlRamp mPitchBend;   // octaves; only from channels 2 to 16
  ControlRamp mPressure;    // 0 to 1
  ControlRamp mTimbre;      // 0 to 1
};

}  // namespace iplug
