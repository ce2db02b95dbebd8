/*
 * Keeps scale, hold and chord settings for the keys and passes them to the audio thread. The
 * settings in mModes belong to the caller's side: each change edits them there, and SendPlayModes
 * sends a copy of the whole. Hold and chord recording are flags in mKeys instead, switched at once
 * so that the editor sees them, while the keys themselves follow through Change.
 */
#include <algorithm>

#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/velmora.h"
#include "instrument/synth/scales.h"
#include "instrument/synth/velmora_dsp.h"

void Velmora::SendPlayModes() {
  Change([this, modes = mModes]() mutable {
    mKeys->SetModes(modes);
    for (int b = 0; b < kNumBlocks; ++b)
      Block(b).SetScale(mKeys->Modes().keys.scaleRoot, mKeys->Modes().keys.scale);
  });
}

void Velmora::SetScale(int root, int scale) {
  // The second step brings negative roots into 0 to 11: -1 % 12 is -1 in C++, and (-1 + 12) % 12
  // gives 11.
  mModes.keys.scaleRoot = (root % 12 + 12) % 12;
  mModes.keys.scale = std::clamp(scale, 0, kNumScales - 1);
  SendChangedModes();
}
bool Velmora::IsNoteInScale(int note) const {
  return ::IsNoteInScale(note, mModes.keys.scaleRoot, mModes.keys.scale);
}
const char* Velmora::GetScaleName(int scale) {
  return ::GetScaleName(scale);
}
int Velmora::SnapNoteToScale(int note) const {
  return VelmoraDSP<double>::SnapNoteToScale(note, mModes.keys.scaleRoot, mModes.keys.scale);
}

bool Velmora::IsHoldActive() const {
  return mKeys->mHoldActive;
}
void Velmora::SetHold(bool on) {
  // The exchange tells the old state, so setting the same one again sends nothing.
  if (mKeys->mHoldActive.exchange(on) == on) return;
  Change([this, on] { mKeys->SetHold(on); });
  RedrawEditor();
}

void Velmora::SetHoldOneKeyFlip(bool on) {
  if (std::exchange(mModes.keys.oneKeyFlip, on) != on) SendChangedModes();
}
void Velmora::SetChordModeActive(bool on) {
  if (std::exchange(mModes.keys.chordMode, on) != on) SendChangedModes();
}
void Velmora::ClearRecordedChord() {
  SetRecordedChord({}, false);
}
void Velmora::SetRecordedChord(const std::vector<int>& intervals, bool chordMode) {
  // Going through a set drops duplicates and puts the intervals in order: 7, 0, 4, 4 becomes 0, 4,
  // 7. Those outside 0 to 127 are left out.
  NoteSet chord;
  for (const int interval : intervals) {
    if (interval >= 0 && interval < 128) chord.set(interval);
  }
  mModes.keys.chord.clear();
  ForEachNote(chord, [this](int interval) { mModes.keys.chord.push_back(interval); });
  // Chord mode can't be on with an empty chord.
  mModes.keys.chordMode = chordMode && chord.any();
  SendChangedModes();
}

bool Velmora::IsRecordingChord() const {
  return mKeys->mChordRecording;
}
void Velmora::StartChordRecording() {
  if (mKeys->mChordRecording.exchange(true)) return;
  Change([this] { mKeys->StartChordRecording(); });
  RedrawEditor();
}
void Velmora::StopChordRecording() {
  if (!mKeys->mChordRecording.exchange(false)) return;
  // Read before the stop is sent, so that the recorded keys are still those of this recording.
  const NoteSet recorded = mKeys->picture.recorded.Load();
  std::vector<int> intervals;
  int lowest = -1;
  // The first key is taken as the lowest, so the keys must come in rising order: 60, 64, 67 gives
  // 0, 4, 7. Without any key the chord is empty and chord mode stays off.
  ForEachNote(recorded, [&](int key) {
    if (lowest < 0) lowest = key;
    intervals.push_back(key - lowest);
  });
  Change([this] { mKeys->StopChordRecording(); });
  SetRecordedChord(intervals, true);
}

bool Velmora::ShouldFlipHeldKeys() const {
  const bool chord = mModes.keys.chordMode && !mModes.keys.chord.empty();
  // Flipping needs something that outlasts or widens a single key, hold or a chord, and rests
  // while a chord is recorded, so that each key can be added to it.
  return mModes.keys.oneKeyFlip && !IsRecordingChord() && (IsHoldActive() || chord);
}

void Velmora::SendChangedModes() {
  SendPlayModes();
  OnEdited();
  RedrawEditor();
}
