#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "framework/synth/voice.h"

namespace iplug {

// Which voices a controller or note-off means.
struct VoiceAddress {
  static constexpr int kAny = 255;
  int zone = kAny, channel = kAny, key = kAny;
};

struct VoiceInputEvent {
  enum EAction { kNoteOn = 1, kNoteOff, kPitchBend, kPressure, kTimbre, kSustain, kAllNotesOff, kTranspose };
  VoiceAddress address;
  EAction action = kNoteOn;
  double value = 0;  // velocity, pressure, timbre, pedal: 0 to 1; pitch bend: octaves; transpose: semitones
  NoteStart note;
};

// Decides which voice plays a key. [audio thread] Nothing here allocates once all voices are added.
class VoiceAllocator {
 public:
  enum EPolyMode { kPoly = 0, kLegato = 2 };
  static constexpr int kMaxVoices = 254;

  VoiceAllocator();

  void AddVoice(SynthVoice* voice, int zone);  // throws when there are too many
  int VoiceCount() const { return static_cast<int>(mVoices.size()); }
  SynthVoice* Voice(int i) const { return mVoices[i]; }

  // Voices from the limit on are never started. Lowering it releases those that sound there.
  void SetMaxVoices(int count);
  int ActiveVoices() const { return std::min(VoiceCount(), mMaxVoices); }
  void SetPolyMode(EPolyMode mode) { mMode = mode; }
  void SetControlGlide(int frames) { mControlGlide = frames; }

  // `time` counts samples; equal keys at the same time share a voice.
  void Handle(const VoiceInputEvent& event, int64_t time);
  void AdvanceControls(int frames);
  bool AnyBusy() const;
  bool IsHeld(int key) const;
  bool AnyHeld() const { return !mHeld.Empty(); }
  bool PedalDown() const { return mPedalDown; }

  // Releases every voice and forgets all keys.
  void Clear();

 private:
  struct HeldKey {
    int key;
    VoiceInputEvent event;
  };
  // Keys in the order in which they were pressed, each at most once.
  class KeyList {
   public:
    KeyList() { mKeys.reserve(128); }
    HeldKey* Find(int key);
    void Add(int key, const VoiceInputEvent& event);
    void Remove(int key);
    void Clear() { mKeys.clear(); }
    bool Empty() const { return mKeys.empty(); }
    const HeldKey& Last() const { return mKeys.back(); }
    std::vector<HeldKey> mKeys;
  };
  struct Allocation {
    int voice = -1;
    int64_t time = -1;
  };

  void NoteOn(const VoiceInputEvent& event, int64_t time);
  void NoteOff(const VoiceInputEvent& event);
  void PedalUp();
  int VoiceOnKey(int key) const;
  int Allocate(int key, int64_t time);
  int FindFreeVoice() const;
  int FindVoiceToSteal(int key) const;
  void Start(int voice, const VoiceInputEvent& event);
  void ReturnToLastHeld(int voice);
  void Stop(int voice);
  template <class Action>
  void ForMatching(const VoiceAddress& address, Action action);

  std::vector<SynthVoice*> mVoices;
  int mMaxVoices = 64;
  EPolyMode mMode = kPoly;
  int mControlGlide = 0;
  int mNext = 0;  // where the search for a free voice begins
  int64_t mStarts = 0;
  bool mPedalDown = false;
  KeyList mHeld;               // physically down
  double mLowestVelocity = 1;  // of the keys pressed since none was held: a key returns with it
  std::array<Allocation, 128> mLastFor;
  struct Channel {
    double bend = 0, pressure = 0, timbre = 0;
  };
  std::array<Channel, 16> mChannels;  // what a new note on the channel begins with
};

}  // namespace iplug
