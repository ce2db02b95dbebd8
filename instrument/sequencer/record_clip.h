#pragma once

#include <unordered_map>

#include "instrument/sequencer/recorded_keys.h"

namespace velmora_seq {

// Where a new clip may lie.
struct ClipRules {
  BeatRange range;     // within this
  float grid = 0;      // it begins and ends on these lines, 0 for none
  float shortest = 0;  // if there is room
};

// The clip that lies at this place: of several, the one that covers the others and is seen. Else a new one,
// between the lines of the grid and its neighbours. Gives its index.
int ClipAt(Track& track, float place, const ClipRules& rules);

// Puts a note into a clip, in place of one that begins there on the same key. Notes of one key don't overlap:
// each would swallow the next one's beginning. They follow each other until the last of them lets go, as it
// was heard.
void PutNote(Item& clip, Note note);

// Where played notes go on a track: into the clip that is seen there, else into the one that took the last
// ones, or a new one. A clip lasts as long as its notes and ends with a bar, whenever the recording stops.
// Clips are lengthened, never cut.
class RecordClip {
 public:
  // `first` is the beginning of this note, or of an older one that is still held: a new clip has room for
  // both.
  void Add(Track& track, const RecordedNote& note, const BeatRange& range, float bar, double first);
  // Likewise for a copy of the clip, which has got the note from there.
  void MakeRoom(Track& track, const RecordedNote& note, const BeatRange& range, float bar) const;
  void Close() { mStart = -1; }  // the next notes look for a clip anew
  bool IsOpen() const { return mStart >= 0; }
  int IndexIn(const Track& track) const;  // -1: it is closed, or gone

 private:
  Item& ClipFor(Track& track, const RecordedNote& note, const BeatRange& range, float bar, double first);
  void PutInOrder(std::vector<Note>& notes, int strike);

  double mStart = -1;  // of the open clip, -1 none. By it, the clip is found again in a song that was edited
  uint32_t mIdentity = 0;                      // tells it from others that begin there
  int mLink = 0;                               // likewise for its copies on other tracks
  std::unordered_map<uint32_t, int> mStrikes;  // of notes that were added, by identity
};

}  // namespace velmora_seq
