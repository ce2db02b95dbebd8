#pragma once

#include <utility>
#include <vector>

#include "instrument/sequencer/clips.h"
#include "instrument/sequencer/moved_lane.h"

namespace velmora_seq {

// Clips in the hand, with all their copies. Every move starts from where they were when the hand took them,
// so the way back leads back exactly. It ends when somebody else has changed the song below it: nothing of
// that is touched any more.
class ClipDrag {
 public:
  enum class Edge { kStart, kEnd };

  ClipDrag() = default;
  // The curves below the clips travel along. Wheels are left at rest where nobody plays then.
  ClipDrag(const Project& song, const ClipSet& clips);

  bool IsEmpty() const { return mClips.empty(); }
  // Those on rows of this kind.
  ClipSet Clips(RowKind kind) const;
  // Copies that lie at the same beat are one tune: to other rows only that on this row goes, or the
  // uppermost, and the others are gone then. Gives those that go.
  ClipSet JoinCopies(const Project& song, int row);

  // So many beats all clips can go back and ahead.
  std::pair<float, float> Room() const { return {mMoves.low, mMoves.high}; }
  // Moves all clips by so many beats, or as far as the first one of them can go. Tells how far.
  float Move(Project& song, float beats);
  // Pulls an edge of all clips by so many beats: only the boundary moves, and an audio clip ends where its
  // sample begins. Stretching takes the notes and the wheels' lines or the sample's speed along. Then all
  // have the factor of the clip in the hand, to stay in time with each other: this is how long that one was.
  float Pull(Project& song, Edge edge, float beats, float shortest, float stretched = 0);
  // Puts the clips of this kind on other rows, so many below their own; the others stay on theirs. They have
  // to find rows of their kind there, or nothing happens. The wheels' lines come along, other automation goes
  // back to where it was.
  bool CanChangeRows(const Project& song, int rows, RowKind kind) const;
  bool ChangeRows(Project& song, int rows, RowKind kind);
  void PutBack(Project& song);

 private:
  struct Clip {
    ClipPlace place;
    Item before;          // its notes only once an edge is pulled
    bool isCopy = false;  // see JoinCopies
  };
  struct Lane {
    int row, index;
    AutomationEnvelope before;
    Stretches below;  // the clips
  };
  struct Range {
    float low, high;
    float Limit(float beats) const { return beats < low ? low : beats > high ? high : beats; }
  };

  bool Holds(const Project& song) const;  // all that the hand took, where it took it
  void TakeAutomation(const Project& song);
  template <class F>
  void FitWheels(Project& song, F&& change) const;
  void TakeNotes(const Project& song);
  Range PullRange(const Project& song, Edge edge, float shortest, float stretched) const;
  void PutAutomationBack(Project& song);

  std::vector<Clip> mClips;  // by row and index
  std::vector<Lane> mLanes;
  Range mMoves{0, 0};
  bool mHasNotes = false;
};

}  // namespace velmora_seq
