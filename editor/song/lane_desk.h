#pragma once

#include "editor/song/copy_row.h"
#include "editor/song/lane_services.h"
#include "editor/song/song_parts.h"
#include "instrument/sequencer/lane_edits.h"

namespace editor {

// The automation lane that has the focus, what is chosen there, and what is done to it. [UI thread]
class LaneDesk {
 public:
  LaneDesk(SongTools& tools, LaneServices& services) : mTools(tools), mServices(services) {}

  struct Place {
    int row = -1, lane = -1;
    bool operator==(const Place&) const = default;
  };
  const Place& Focused() const { return mFocused; }
  const velmora_seq::AutomationEnvelope* Find(const Place& place) const;  // null for one that is gone
  const velmora_seq::AutomationEnvelope* Lane() const { return Find(mFocused); }
  void Focus(const Place& place);  // no clip is chosen then
  void Leave();
  // Leaves it when clips were chosen, the lane is gone, or its row doesn't show lanes any more. What is
  // chosen follows its points, whoever else changes the lane.
  void Follow();
  static bool ShowsLanes(const velmora_seq::Project& song, int row);

  const velmora_seq::PointChoice& Chosen() const { return mChosen; }
  void Choose(velmora_seq::PointChoice points);
  bool Draws() const { return mDraws; }  // a drag draws a line
  void ToggleDrawing(const Place& place);
  velmora_seq::PointChoice ChosenInView() const;
  double Cursor() const { return mCursor; }  // where the next paste goes; the playhead takes it along
  void MoveCursor(double beat);

  // The point in the hand, or the one whose way to the next is being bent: its value is shown; -1 for none.
  struct Held {
    int point = -1;
    bool isBent = false;
  };
  const Held& InHand() const { return mHeld; }
  void Hold(const Held& held);

  // Each is one undo step.
  void Add(
      int row);  // a flat lane for the next target that has none; it follows its knob until it is touched
  void Retarget(const Place& place, int32_t target);
  std::vector<int32_t> TargetsFor(const Place& place) const;  // its own, and those that have no lane yet
  void Remove(const Place& place);
  void AddPoint(double beat);  // on the curve
  void DeletePoints();         // those in view; the others stay, and stay chosen
  void TurnShape();
  void Copy();
  void Paste();
  bool CanPaste() const { return !mCopied.points.empty(); }
  template <class F>
  void Change(F change) {
    SongEdit edit(mTools.model);
    Change(edit, change);
  }
  template <class F>
  void Change(SongEdit& edit, F change) {
    if (!Lane() || edit.IsLost()) return;
    velmora_seq::AutomationEnvelope& lane = velmora_seq::LanesOf(edit.song, mFocused.row)[mFocused.lane];
    FollowPoints();  // the edit may have brought what was being recorded
    change(lane);
    lane.bypass = false;
    mKnown = lane.points;
    mTools.model.Touch();
  }

  LaneServices& Services() const { return mServices; }

 private:
  SongTools& mTools;
  LaneServices& mServices;
  void FollowPlayhead();
  void FollowLane();
  void FollowPoints();
  void FollowCopies();

  // By which a copy is known: its points, or, if all of them lay there already, those that gave way to it.
  struct Trace {
    velmora_seq::AutomationPoint point;
    bool isThere = true;
  };
  std::vector<Trace> TracesOf(const std::vector<velmora_seq::AutomationPoint>& before) const;

  Place mFocused;
  int32_t mTarget = 0;  // of that lane: it moves up when one above it goes
  velmora_seq::PointChoice mChosen;
  std::vector<velmora_seq::AutomationPoint> mKnown;  // the lane's points, as they were when these were chosen

  velmora_seq::CopiedPoints mCopied;
  double mCopiedLength = 0;  // in whole steps of the grid
  CopyRow<std::vector<Trace>> mCopies;
  int mMoves = 0;  // of the playhead
  bool mDraws = false;
  Held mHeld;
  double mCursor = 0;
};

}  // namespace editor
