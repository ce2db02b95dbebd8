#pragma once

#include <vector>

#include "instrument/sequencer/record_grid.h"
#include "instrument/sequencer/song_time.h"

namespace velmora_seq {

struct RecordedNote {
  int32_t tracks = 0;  // that take it, bit by bit
  int32_t pitch = 60;
  int32_t velocity = 100;
  double start = 0;  // in the song
  double length = 0;
  int strike = 0;  // counts up
};

// The keys that are played into a song, on their way to become notes.
class RecordedKeys {
 public:
  // The note begins on the grid. Where an arpeggio runs, beginnings and ends lie on the side of its steps on
  // which they were heard. A note's place is cut at the end of the range, where the song goes back. Gives its
  // beginning.
  double Press(int channel, const RecordedNote& note, const SongTime& at, const RecordGrid& grid,
               const BeatRange& range, const StepsBefore& steps = {});
  void Release(int channel, int pitch, double clock, const StepsBefore& steps = {});
  void ReleaseAll(double clock);
  void Forget(int channel, int pitch);  // one that is held and becomes no note

  // All of them, for the picture; those that are held last until now.
  std::vector<RecordedNote> Notes(double clock) const;
  // Takes out those whose time is over. The song can play these again without doubling what sounds.
  std::vector<RecordedNote> TakePast(double clock);
  std::vector<RecordedNote> TakeAll();  // that were released
  bool IsEmpty() const { return mKeys.empty(); }
  bool HasPast(double clock) const;
  bool HasBefore(double clock) const;  // that begin before then

 private:
  struct Key {
    int channel = 0;
    RecordedNote note;    // its length is that of a released one
    double seconds = 0;   // when it was pressed
    double pressed = 0;   // on the clock, as are the next two
    double released = 0;  // once it isn't held any more
    double begins = 0;    // where the grid puts it
    double room = 0;      // until the end of the range
    double origin = 0;    // of the grid
    int arps = 0;         // that play it, bit by bit
    RecordGrid grid;
    double early = 0;  // by which a downbeat was struck before the range began anew, without a grid
    bool held = true;
    bool givesWay = false;   // to the key that comes as it goes
    bool overhangs = false;  // its place on the grid, since an arpeggio has heard it longer

    double LengthAt(double clock) const;
    void StayInFront();
    bool IsPast(double clock) const;
  };
  bool HasHeld(int arps) const;
  void EndBefore(const Key& key, double clock, Key& other) const;
  template <class F>
  void ReleaseIf(double clock, const StepsBefore& steps, F&& matches);
  template <class F>
  std::vector<RecordedNote> TakeIf(F&& isTaken);

  std::vector<Key> mKeys;  // in the order in which they were pressed
  int mStrikes = 0;
};

}  // namespace velmora_seq
