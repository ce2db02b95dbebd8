#pragma once

#include <array>
#include <string>

#include "editor/services/key_range.h"

namespace editor {

// How a key is to be drawn.
struct KeyLook {
  bool lit = false;      // held by whoever plays
  bool inScale = true;   // of the scale that is set
  bool isRoot = false;   // a chord is played on it
  bool isVoice = false;  // and this one sounds with it

  bool operator==(const KeyLook&) const = default;
};

// What becomes of the keys that are pressed.
struct PlayingMode {
  bool holds = false;       // notes go on after the release
  bool oneKeyFlip = false;  // until the next key
  bool recordsChord = false;
  bool hasChord = false, playsChord = false;  // each key plays the recorded one
  int chordNotes = 0;                         // of that
  int scaleRoot = 0, scale = 0;               // as instrument/synth/scales.h numbers them

  bool operator==(const PlayingMode&) const = default;
};

struct BarMeter {
  int numerator = 4, denominator = 4;
};

// Playing: keys, scales, chords and tempo, and the record of it. [UI thread]
class KeyServices {
 public:
  virtual ~KeyServices() = default;

  // --- Notes. Each press has its release. What several fingers and letters hold sounds once, until the last
  // of them lets go.
  void Press(int note, int velocity);
  void Release(int note);
  bool IsHeld(int note) const { return mHolders[static_cast<size_t>(note)] > 0; }
  virtual int SnapToScale(int note) const = 0;
  virtual KeyLook LookOf(int note) const = 0;
  virtual void ReleaseAll() = 0;  // what fingers and letters hold
  KeyRange range;                 // before it changes, everything is released
  bool silenced = false;          // by an open card: neither piano nor letters play

  // --- Wheels, from 0 to 1, as hands have left them: here, or on a keyboard
  virtual double PitchWheel() const { return 0.5; }
  virtual double ModWheel() const { return 0; }

  // --- Hold, chords and scales
  virtual PlayingMode Mode() const = 0;
  virtual void SetHold(bool on) = 0;
  virtual void SetOneKeyFlip(bool on) = 0;
  virtual void RecordChord(bool on) = 0;
  virtual void PlayChord(bool on) = 0;
  virtual void ClearChord() = 0;
  virtual void SetScale(int root, int scale) = 0;

  virtual void ClearTrackFocus() {}  // they play all blocks again

  // --- Tempo, in beats per minute, and what a bar is
  virtual double Tempo() const = 0;
  virtual void SetTempo(double bpm) = 0;  // when anybody plays as fast or slow as that
  virtual void TapTempo(double seconds) = 0;
  virtual BarMeter Meter() const = 0;
  virtual bool SetMeter(const BarMeter& meter) = 0;  // false: there is no such

  // --- The song
  virtual bool IsSongPlaying() const { return false; }
  virtual bool IsSongRecording() const { return false; }
  virtual bool HasSong() const { return false; }  // there are clips or automation

  // --- The output, recorded into a file
  virtual void ToggleRecording() = 0;
  virtual double RecordedSeconds() const = 0;  // -1 while nothing is recorded
  // The name of a file that was saved since this was last asked. It is among the "Recorded Samples".
  virtual std::string TakeSavedRecording() { return {}; }
  virtual bool HearsMicrophone() const = 0;

 protected:
  virtual void PlayNote(int note, int velocity) = 0;  // 0 ends it

 private:
  std::array<int, 128> mHolders{};
};

inline void KeyServices::Press(int note, int velocity) {
  if (mHolders[static_cast<size_t>(note)]++ == 0) PlayNote(note, velocity);
}
inline void KeyServices::Release(int note) {
  if (--mHolders[static_cast<size_t>(note)] == 0) PlayNote(note, 0);
}

}  // namespace editor
