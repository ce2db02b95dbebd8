#pragma once

#include <cmath>
#include <vector>

#include "instrument/sequencer/recorded_keys.h"

namespace velmora_seq {

// What a hand has drawn into a lane while the song played.
struct RecordedCurve {
  int32_t track = 0;
  int32_t target = 0;
  std::vector<AutomationPoint> points;  // at least two, by beat
  float until = 0;                      // behind that nothing changes: the end of what was recorded
  float letGo = -1;  // a wheel rests since then, though that wasn't recorded; -1 for others
};
bool IsWheelAtRest(const RecordedCurve& curve);  // all the time

// A wheel is in the hand until it is back in its middle, or down. Springs aren't exact.
inline bool StandsAtRest(double value) {
  return std::fabs(value) < 0.005;
}

// Knobs and wheels that are moved while the song plays, on their way to become automation. A wheel that is
// only held when the song goes back to its beginning isn't recorded there, or it would bend notes that it was
// never played with: it waits for a key, or for a hand that goes on. A knob waits for a moment: who fades the
// song out and lets go a little late hasn't silenced its beginning. Who has turned it just before the turn
// means the beginning.
class RecordedMoves {
 public:
  // A new value, 0 to 1. What is held keeps it until LetGo, or until it isn't held any more; then it counts
  // as let go after 0.35 seconds.
  void Move(int track, int32_t target, float value, const SongTime& at, const BeatRange& range, bool held);
  void WaitForKeys();  // wheels that were up before the recording began do so, too, until they are moved
  void Strike(int tracks, double start, const SongTime& at);  // keys, whose notes begin there
  void LetGo(int32_t target, const SongTime& at);
  void LetGoAll(const SongTime& at);

  // Takes out what was drawn until now. Hands that still move go on from here.
  std::vector<RecordedCurve> Take(const SongTime& now);
  bool IsEmpty() const { return mMovements.empty() && mDone.empty(); }
  bool HasDone(const SongTime& now) const;  // hands that were let go

 private:
  struct Movement {
    RecordedCurve curve;  // from where the song went back last, or from what was taken
    SongTime last;
    double moved = 0;  // seconds, when the hand did that last
    BeatRange range;
    bool held = false;
    double began = 0;          // clock
    bool isTaken = false;      // its first point was
    bool waits = false;        // for a key
    bool isStruckFor = false;  // the beginning of the range, by a key that came a little early
    float reach = 1;           // how far from its rest a wheel that waits has been since at least
    float stood = -1;          // where it was before the recording began
  };
  void Extend(Movement& movement, const SongTime& to, float value);
  void FollowTurn(Movement& movement, const SongTime& to);
  bool Waits(Movement& movement, const SongTime& to, float value);
  void Finish(Movement& movement);
  template <class F>
  void LetGoIf(const SongTime& at, F&& matches);

  struct Rest {
    int track;
    int32_t target;
    SongTime since;
    float until;
  };

  std::vector<Movement> mMovements;
  std::vector<Rest> mLetGo;  // wheels that had waited: the next key is played without them
  std::vector<RecordedCurve> mDone;
};

// Whether the curve changes the lane. A wheel that was let go counts where the lane is up since then.
bool IsNewIn(const AutomationEnvelope& lane, const RecordedCurve& curve);

// Replaces the old curve where the hand passed. What the hand has left stays until the old curve's next
// point. The lane plays from now on.
void PutCurve(AutomationEnvelope& lane, const RecordedCurve& curve, float songLength);

}  // namespace velmora_seq
