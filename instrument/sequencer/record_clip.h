#pragma once

#include <unordered_map>

#include "instrument/sequencer/recorded_keys.h"

namespace velmora_seq {

struct ClipRules {
  BeatRange range;  // a new clip lies within
  float grid = 0;   // on which clips begin and end, 0 for none
  float bar = 4;    // a new clip lasts as long, if there is room
};

// The clip that lies at this place: of several, the one that covers the others and is seen. Else a new one,
// between the lines of the grid and its neighbours. Gives its index.
int ClipAt(Track& track, float place, const ClipRules& rules);

// Puts a note into a clip, in place of one that begins there on the same key. Notes of one key don't overlap:
// each would swallow the next one's beginning. They follow each other until the last of them lets go, as it
// was heard.
void PutNote(Item& clip, Note note);

// Where played notes go on a track: into the clip that took the last ones, else into the one that lies there,
// or a new one. Clips are lengthened, never cut.
class RecordClip {
 public:
  void Add(Track& track, const RecordedNote& note, const ClipRules& rules);
  // The clip lasts until there at least, but not into the next one.
  void GrowTo(Track& track, double beat, const ClipRules& rules) const;
  // The next notes look for a clip anew.
  void Close(Track& track, const ClipRules& rules);
  bool IsOpen() const { return mStart >= 0; }
  int IndexIn(const Track& track) const;  // -1: it is closed, or gone

 private:
  Item* Find(Track& track) const;
  Item& ClipFor(Track& track, float place, const ClipRules& rules);
  void PutInOrder(std::vector<Note>& notes, int strike);

  double mStart = -1;  // of the open clip, -1 none. By it, the clip is found again in a song that was edited
  uint32_t mIdentity = 0;                      // tells it from others that begin there
  int mLink = 0;                               // likewise for its copies on other tracks
  std::unordered_map<uint32_t, int> mStrikes;  // of notes that were added, by identity
};

}  // namespace velmora_seq
