/*
 * Tells chords apart by the time between notes and looks up where a new note's glide starts.
 */
#include "instrument/synth/voice/smart_glide.h"

void SmartGlide::NoteOn(int key, const std::vector<int>& held, int64_t time, double sampleRate) {
  // Counted from the last note, not the first: notes at 0, 40 and 80 ms are one chord.
  if (mChord.none() || time - mLastNote > static_cast<int64_t>(kChordSeconds * sampleRate)) {
    if (mChord.any()) mBefore = mChord;
    mChord.reset();
    for (const int other : held) mChord.set(other);
  }
  mChord.set(key);
  mLastNote = time;
}

double SmartGlide::StartOf(int key) const {
  if (!mBefore[key] && (mBefore & ~mChord).none()) return 0;  // only joins the others
  const int from = PairedKey(mBefore, mChord, key);
  return from >= 0 ? mPitches[from] : 0;
}
