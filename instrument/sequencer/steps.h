#pragma once

#include "instrument/sequencer/project.h"

// Notes that are entered one step after the other, without a running song.
namespace velmora_seq {

// Keys that are struck less than 80 ms apart are a chord: one step for all of them. Those of the computer's
// keyboard come up to a frame and a buffer late.
class ChordTimer {
 public:
  void Add(double seconds) { mLast = seconds; }  // a key
  // One that is struck now begins a new chord.
  bool IsOver(double seconds) const { return !(seconds - mLast < kApart); }
  void Reset() { mLast = -1; }

 private:
  static constexpr double kApart = 0.08;
  double mLast = -1;
};

// Writes a note at the cursor of an open clip, one step long, or less at the clip's end. Behind the end, the
// cursor goes back to the beginning. Gives the note's index.
int EnterStep(Item& clip, float& cursor, float step, int pitch, int velocity);
// Likewise into the clip of a track that lies at this place of the song, or a new one of a bar. Gives the
// clip's index, or -1 when there is no room.
int EnterStep(Track& track, float place, float step, float bar, float songLength, int pitch, int velocity);
// Where the next step goes.
float NextStep(float cursor, float step, float end);

// Adds a note that lasts for the whole clip: so a chord is built key by key.
void CaptureNote(Item& clip, int pitch, int velocity);

}  // namespace velmora_seq
