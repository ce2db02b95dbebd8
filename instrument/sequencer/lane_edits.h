#pragma once

#include <optional>
#include <set>
#include <span>
#include <vector>

#include "instrument/sequencer/project.h"

// What is done to the points of an automation lane by hand. They are chosen by their index.
namespace velmora_seq {

// Closer ones would become one further back in the song, where beats are coarser.
inline constexpr float kPointsApart = 0.0001f;

using PointChoice = std::set<int>;

// The first of the offered targets that has no lane yet. Of two lanes for one target, only the last would be
// heard.
std::optional<int32_t> NextTarget(const std::vector<AutomationEnvelope>& lanes,
                                  std::span<const int32_t> offered);
// A flat line through the whole song.
AutomationEnvelope FlatLane(int32_t target, std::string name, float value, float songLength);

// A point for this place, in place of one that lies there. Gives its index.
int PutPoint(AutomationEnvelope& lane, const AutomationPoint& point);
void RemovePoints(AutomationEnvelope& lane, const PointChoice& points);

struct CopiedPoints {
  std::vector<AutomationPoint> points;
  // How the line went on from the last one, at 0: so copies in a row leave nothing of the old curve between
  // them. Empty where other points follow, which weren't chosen.
  AutomationEnvelope rest;
  float sliver = 0;

  float Length() const { return points.empty() ? 0 : points.back().beat - points.front().beat; }
  bool Fits(float beat, float songLength) const;  // from there on
};
// With the rest, they last so long. A hand that draws a curve begins a little late, and ends a little early:
// so much of the old line beside it doesn't come along, and doesn't stay between two curves.
CopiedPoints CopyPoints(const AutomationEnvelope& lane, const PointChoice& points, float length = 0,
                        float sliver = 0);
// The first one comes to the beat, or earlier where the last one would leave the song. A curve takes the
// place of what lies there, and a single point goes into it. Gives the new ones; nothing for those that take
// longer than the song.
PointChoice PastePoints(AutomationEnvelope& lane, const CopiedPoints& copied, float beat, float songLength);

// Bends the way from this point to the next one, -1 to 1.
void BendSegment(AutomationEnvelope& lane, int point, float curve);
// Gives the segments that begin at these points the shape that follows the first one's.
void TurnShape(AutomationEnvelope& lane, const PointChoice& points);

// Points in the hand. They stop as one at the song's ends, at the lane's edges and before their neighbours.
// Where the line jumps, its other end goes along: a curve takes it both ways, a single point only pushes it.
class PointDrag {
 public:
  PointDrag() = default;
  PointDrag(const AutomationEnvelope& lane, const PointChoice& points, float songLength);
  void Move(AutomationEnvelope& lane, float beats, float value) const;

 private:
  std::vector<AutomationPoint> mBefore;
  PointChoice mPoints, mOtherEnds;
  float mBack = 0, mAhead = 0, mDown = 0, mUp = 0;
};

// A line that is drawn with the hand. It replaces the curve where it passes, and nowhere else.
class LineDraw {
 public:
  LineDraw() = default;
  LineDraw(const AutomationEnvelope& lane, float songLength) : mBefore(lane), mSongLength(songLength) {}
  // The hand came here. Gives the points that it has drawn until now.
  PointChoice DrawTo(AutomationEnvelope& lane, float beat, float value);

 private:
  AutomationEnvelope mBefore, mDrawn;
  AutomationPoint mLast;
  float mSongLength = 0;
};

}  // namespace velmora_seq
