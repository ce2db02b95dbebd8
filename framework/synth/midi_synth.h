#pragma once

#include <array>
#include <vector>

#include "framework/plugin/midi_msg.h"
#include "framework/synth/voice_allocator.h"

namespace iplug {

// Turns a row of MIDI messages into voices that start on their own samples.
class MidiSynth {
 public:
  // As many messages as wait for one buffer; the last places are kept for those that end notes.
  static constexpr int kQueueSize = 1024, kKeptForEnds = 256;

  MidiSynth();

  // Messages are played in the order of their offsets, equal ones in the order in which they came. An offset
  // beyond the next buffer waits for the one it falls into.
  void Add(const IMidiMsg& msg, const NoteStart& note = {});
  // From that frame on, all notes that sound and aren't released lie so many semitones above their keys.
  void Transpose(int offset, double semitones) { Insert({offset, 0, 0, 0}, {.transpose = semitones}); }
  bool HasMidi() const { return !mQueue.empty(); }
  void ClearMidi() { mQueue.clear(); }

  void AddVoice(SynthVoice* voice, int zone = 0) { mAllocator.AddVoice(voice, zone); }
  template <class F>
  void ForEachVoice(F f) {
    for (int i = 0; i < mAllocator.VoiceCount(); ++i) f(*mAllocator.Voice(i));
  }
  VoiceAllocator& Allocator() { return mAllocator; }
  const VoiceAllocator& Allocator() const { return mAllocator; }

  // Releases every voice.
  void SetSampleRateAndBlockSize(double sampleRate, int blockSize);
  // Semitones for channels 2 to 16, unless a device sets its own range there.
  void SetPitchBendRange(int semitones) { mPitchBendRange = semitones; }

  // Voices change only between stretches. BeginStretch plays what is due and gives the frames until the next
  // message, at most those that are asked for; EndStretch moves on when they are rendered.
  int BeginStretch(int mostFrames);
  void EndStretch(int frames);

  // For voices that render themselves: adds them to the outputs. False when there was nothing to do.
  bool ProcessBlock(double** inputs, double** outputs, int nInputs, int nOutputs, int nFrames);

 private:
  struct Queued {
    IMidiMsg msg;
    NoteStart note;
  };
  void Insert(const IMidiMsg& msg, const NoteStart& note);
  void Play(const Queued& queued);
  bool TakeRangeMessage(const IMidiMsg& msg);

  VoiceAllocator mAllocator;
  std::vector<Queued> mQueue;
  int64_t mTime = 0;
  bool mVoicesActive = false;
  int mPitchBendRange = 2;
  int mDeviceRange = -1;            // for channels 2 to 16, -1 while no device has set it
  std::array<int, 16> mRegistered;  // the registered parameter that data entry means, for each channel
};

}  // namespace iplug
