#pragma once

#include <algorithm>
#include <cmath>
#include <memory>

#include "editor/song/song_target.h"
#include "editor/timeline/time_axis.h"
#include "framework/graphics/events.h"

namespace editor {

using iplug::igraphics::IMouseMod;

// The pointer that is down.
struct SongPointer {
  float x = 0, y = 0;
  IMouseMod mod;
  float pressX = 0, pressY = 0;
  bool isDrag = false;  // it has left the place of its press: no click any more
  bool isFree = false;  // it was held for a while before: nothing snaps

  float Slack() const { return mod.IsTouch() ? 10 : 4; }  // units that a click may wander
  // Beats by which a click may miss the line that it means, on its left.
  double Hair(double unitsPerBeat, double step) const { return std::min(Slack() / unitsPerBeat, step / 2); }
  // Where it pulls what lay at a beat, so many beats sideways. That may have been played freely: its own
  // place counts as a line of the grid, and what goes straight up or down keeps it. With a step, places that
  // are whole steps away from it do, too: what begins on the second beat goes to that of another bar.
  template <class Snap>
  double Pull(double from, double way, double unitsPerBeat, Snap snap, double step = 0) const {
    const double to = from + way;
    if (isFree) return to;
    if (std::fabs(way) * unitsPerBeat < Slack()) return from;
    const double line = snap(to), own = step > 0 ? from + SnapTo(way, step) : from,
                 beside = std::fabs(own - to);
    return beside <= std::fabs(line - to) || beside * unitsPerBeat < Slack() ? own : line;
  }
};

// What one press does until it is let go. Anchors are beats and places of the song, not of the screen, since
// the view may scroll below a pointer that rests. A gesture that changes the song holds a SongEdit meanwhile.
class SongGesture {
 public:
  enum class Scrolls { kNot, kSideways, kBothWays };  // what follows when the pointer is at an edge

  virtual ~SongGesture() = default;
  // The pointer has moved, or what lies below it. Comes once a frame at most. Another gesture that is
  // returned takes this one's place.
  virtual std::unique_ptr<SongGesture> Move(const SongPointer& at) { return nullptr; }
  // It was held for so many seconds without moving. Comes once.
  virtual double HoldSeconds() const { return 0; }  // 0: never
  virtual std::unique_ptr<SongGesture> Hold(const SongPointer& at) { return nullptr; }
  virtual void Release(const SongPointer& at) {}
  // It ends without a release: the window closes, a second finger came, something is undone. What a drag has
  // changed so far stays, what a click would have done doesn't happen.
  virtual void Cancel() {}
  virtual Scrolls ScrollsAtEdge() const { return Scrolls::kNot; }
};
using SongGesturePtr = std::unique_ptr<SongGesture>;

}  // namespace editor
