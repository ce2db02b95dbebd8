/*
 * Turns a press on the curve area of a lane into the gesture that goes on from it: moving points,
 * bending a segment, drawing, framing points or adding one. PressLane picks the gesture once, and
 * the gesture then gets the moves, the hold and the release. One that returns nullptr from Move
 * stays in charge, while EmptyLane hands over by returning another. The gestures work on the lane
 * that the desk has focused, so the focus is set before one that reads it is built.
 */
#include "editor/song/lane_gestures.h"

#include <cmath>
#include <utility>

#include "editor/song/song_gestures.h"

namespace editor {

using namespace velmora_seq;

namespace {

constexpr double kFrameAfter = 0.25;                 // seconds
constexpr float kBesideEdge = 10;                    // units: what comes so near means the edge
constexpr float kBend = 0.015f, kFineBend = 0.005f;  // for each unit of the way

LanePlaces PlacesOf(const SongTools& tools, const LaneDesk::Place& place) {
  return {tools.places, *tools.places.Find(place.row), place.lane};
}

// No hand meets the very beginning or end of the song. Who comes close or begins there means it, but not who
// leaves.
float MeantAt(const SongTools& tools, float x, float from) {
  // Comparing with from tells coming from leaving. With the start at 100, a hand at 106 that came
  // from 120 is put on 100, while one that came from 103 stays at 106. Equal values count as
  // coming, so a gesture that begins here passes its own x as from.
  const TimeAxis& time = tools.model.view.time;
  const float start = time.XOf(0), end = time.XOf(tools.model.Song().length);
  if (x < start + kBesideEdge && x <= from) return start;
  return x > end - kBesideEdge && x >= from ? end : x;
}

class MovePoints final : public SongGesture {
 public:
  MovePoints(SongTools& tools, LaneDesk& desk, int point, const SongPointer& at)
      : mTools(tools),
        mDesk(desk),
        mIndex(point),
        mPoint(desk.Lane()->points[point]),
        mBeat(tools.model.view.time.TimeAt(at.x)),
        mValue(PlacesOf(tools, desk.Focused()).ValueAt(at.y)) {}

  ~MovePoints() override { mDesk.Hold({}); }
  SongGesturePtr Move(const SongPointer& at) override {
    if (!mDesk.Lane()) return nullptr;
    // The edit begins with the first move, so a mere tap makes none. The lane is asked for again
    // after Follow, and the drag is built from the lane and the choice as they are then.
    if (!mEdit) {
      mDesk.Hold({mIndex});
      mEdit = std::make_unique<SongEdit>(mTools.model);
      mDesk.Follow();
      if (!mDesk.Lane()) return nullptr;
      mDrag = PointDrag(*mDesk.Lane(), mDesk.Chosen(), mTools.model.Song().length);
    }
    const TimeAxis& time = mTools.model.view.time;
    // Way and value are differences from the press, applied to the point as it was then. So
    // rounding does not add up over many moves, and a point pressed off its centre does not jump
    // to the hand.
    const double way = time.TimeAt(at.x) - mBeat;
    const double step = mDesk.Chosen().size() > 1 ? mTools.model.Grid().step : 0;  // a curve stays in time
    const double beat = at.mod.A ? mPoint.beat + way
                                 : at.Pull(
                                       mPoint.beat, way, time.Density(),
                                       [&](double there) { return mTools.model.Snap(there); }, step);
    const float value = PlacesOf(mTools, mDesk.Focused()).ValueAt(at.y) - mValue;
    mDesk.Change(*mEdit, [&](AutomationEnvelope& lane) {
      mDrag.Move(lane, static_cast<float>(beat) - mPoint.beat, value);
    });
    return nullptr;
  }
  void Release(const SongPointer& at) override {
    const AutomationEnvelope* lane = mDesk.Lane();
    // A plain tap on one of several chosen points leaves just that one chosen; PressLane had kept
    // the group so that it could be dragged. A point that changed or went away since the press is
    // left alone.
    if (mEdit || at.mod.C || at.mod.S || !lane) return;
    if (mIndex < std::ssize(lane->points) && lane->points[mIndex] == mPoint) mDesk.Choose({mIndex});
  }

 private:
  SongTools& mTools;
  LaneDesk& mDesk;
  const int mIndex;
  const AutomationPoint mPoint;  // the one that was pressed, as it was
  const double mBeat;
  const float mValue;
  std::unique_ptr<SongEdit> mEdit;
  PointDrag mDrag;
};

class Bend final : public SongGesture {
 public:
  Bend(SongTools& tools, LaneDesk& desk, int point, const SongPointer& at)
      : mDesk(desk), mEdit(tools.model), mPoint(point), mY(at.y), mCurve(desk.Lane()->points[point].curve) {}
  ~Bend() override { mDesk.Hold({}); }

  SongGesturePtr Move(const SongPointer& at) override {
    mDesk.Change(mEdit, [&](AutomationEnvelope& lane) {
      if (mPoint + 1 >= std::ssize(lane.points)) return;
      // Up is a positive way, and its sign turns with the slope; equal values count as rising. 20
      // units up make 0.3, so a curve of 0 becomes -0.3 on a rising segment and 0.3 on a falling
      // one. With S it is a third of that.
      const bool rises = lane.points[mPoint].value <= lane.points[mPoint + 1].value;
      const float way = (mY - at.y) * (at.mod.S ? kFineBend : kBend);
      // Adding small steps lets S change midway without a jump. As the sum itself is clamped,
      // turning back after the limit acts at once.
      mCurve = std::clamp(mCurve + (rises ? -way : way), -1.0f, 1.0f);
      BendSegment(lane, mPoint, mCurve);
    });
    mDesk.Hold({mPoint, true});
    mY = at.y;
    return nullptr;
  }

 private:
  LaneDesk& mDesk;
  SongEdit mEdit;
  const int mPoint;
  float mY, mCurve;
};

class Draw final : public SongGesture {
 public:
  Draw(SongTools& tools, LaneDesk& desk, const SongPointer& at)
      : mTools(tools), mDesk(desk), mEdit(tools.model), mLine(*desk.Lane(), tools.model.Song().length) {
    // Set before the first Move, so that a press close to an edge counts as meaning it. That Move
    // already draws at the place of the press.
    mX = at.x;
    Move(at);
  }
  SongGesturePtr Move(const SongPointer& at) override {
    if (!mDesk.Lane()) return nullptr;
    const TimeAxis& time = mTools.model.view.time;
    const float x = MeantAt(mTools, at.x, std::exchange(mX, at.x));
    // One unit is 1 / Density beats, and drawn beats keep to steps of three units: 0.06 beats
    // where a beat is 50 units wide. The last unit goes to the end itself, which such steps could
    // miss.
    const double pixel = 1 / time.Density(), end = mTools.model.Song().length, there = time.TimeAt(x);
    const double beat = there > end - pixel ? end : SnapTo(there, std::max(3 * pixel, 0.001));
    const float value = PlacesOf(mTools, mDesk.Focused()).ValueAt(at.y);
    PointChoice drawn;
    mDesk.Change(mEdit, [&](AutomationEnvelope& lane) {
      drawn = mLine.DrawTo(lane, static_cast<float>(beat), value);
    });
    mDesk.MoveCursor(beat);
    mDesk.Choose(std::move(drawn));
    return nullptr;
  }

 private:
  SongTools& mTools;
  LaneDesk& mDesk;
  SongEdit mEdit;
  LineDraw mLine;
  float mX = 0;  // where the hand came from
};

class PointFrame final : public SongGesture {
 public:
  PointFrame(SongTools& tools, LaneDesk& desk, const SongPointer& at)
      : mTools(tools),
        mDesk(desk),
        mBeat(tools.model.view.time.TimeAt(MeantAt(tools, at.pressX, at.pressX))),
        mY(at.pressY) {
    if (at.mod.S || at.mod.C) mBefore = desk.Chosen();
    Move(at);
  }
  ~PointFrame() override {
    mTools.held.marquee = {};
    mTools.model.Touch();
  }
  Scrolls ScrollsAtEdge() const override { return Scrolls::kSideways; }

  SongGesturePtr Move(const SongPointer& at) override {
    const AutomationEnvelope* lane = mDesk.Lane();
    if (!lane) return nullptr;
    const TimeAxis& time = mTools.model.view.time;
    const LanePlaces p = PlacesOf(mTools, mDesk.Focused());
    const float from = time.XOf(mBeat), to = MeantAt(mTools, at.x, from);
    const IRECT frame{std::min(from, to), std::min(mY, at.y), std::max(from, to) + 1, std::max(mY, at.y)};
    mTools.held.marquee = frame;
    // Starts again from the earlier choice at each move, so points that the frame no longer covers
    // drop out, while those kept by S or C stay.
    PointChoice chosen = mBefore;
    for (int i = 0; i < std::ssize(lane->points); ++i) {
      if (frame.Contains(time.XOf(lane->points[i].beat), p.YOf(lane->points[i].value))) chosen.insert(i);
    }
    mDesk.Choose(std::move(chosen));
    return nullptr;
  }

 private:
  SongTools& mTools;
  LaneDesk& mDesk;
  // In beats, not units, so that this side of the frame stays with the song when the view scrolls.
  const double mBeat;
  const float mY;
  PointChoice mBefore;
};

// Beside all points: a tap adds one, with its lane if the row has none yet. A press that is held draws a
// frame, a swipe moves the view.
class EmptyLane final : public SongGesture {
 public:
  EmptyLane(SongTools& tools, LaneDesk& desk, const LaneDesk::Place& place)
      : mTools(tools), mDesk(desk), mPlace(place) {}
  SongGesturePtr Move(const SongPointer& at) override { return MakePan(mTools, at); }
  double HoldSeconds() const override { return kFrameAfter; }
  SongGesturePtr Hold(const SongPointer& at) override {
    if (!mDesk.Find(mPlace)) return nullptr;
    mDesk.Focus(mPlace);
    return std::make_unique<PointFrame>(mTools, mDesk, at);
  }
  void Release(const SongPointer& at) override {
    SongEdit edit(mTools.model);  // one step
    if (!mDesk.Find(mPlace)) mDesk.Add(mPlace.row);
    // Looked up again, because a point needs a lane at this very place after Add.
    if (!mDesk.Find(mPlace)) return;
    mDesk.Focus(mPlace);
    const double beat = mTools.model.view.time.TimeAt(at.pressX);
    const double place = at.mod.A ? beat : mTools.model.Snap(beat);
    mDesk.AddPoint(std::clamp(place, 0.0, static_cast<double>(mTools.model.Song().length)));
  }

 private:
  SongTools& mTools;
  LaneDesk& mDesk;
  const LaneDesk::Place mPlace;
};

}  // namespace

SongGesturePtr PressLane(SongTools& tools, LaneDesk& desk, const LaneDesk::Place& place,
                         const SongPointer& at) {
  const AutomationEnvelope* lane = desk.Find(place);
  if (!lane) return std::make_unique<EmptyLane>(tools, desk, place);
  const bool isFocused = desk.Focused() == place;
  if (desk.Draws() && isFocused) return std::make_unique<Draw>(tools, desk, at);
  const LanePlaces::Spot spot =
      PlacesOf(tools, place).SpotAt(tools.model.view.time, *lane, isFocused, at.x, at.y);
  if (spot.point < 0) return std::make_unique<EmptyLane>(tools, desk, place);
  // Bend and MovePoints read the focused lane while they are built, so the focus has to move
  // first.
  desk.Focus(place);
  if (spot.isHandle) return std::make_unique<Bend>(tools, desk, spot.point, at);
  // A point that is already chosen keeps the whole choice for the drag. Another one replaces the
  // choice, or joins it with C or S.
  if (!desk.Chosen().contains(spot.point)) {
    PointChoice chosen;
    if (at.mod.C || at.mod.S) chosen = desk.Chosen();
    chosen.insert(spot.point);
    desk.Choose(std::move(chosen));
  }
  desk.MoveCursor(lane->points[spot.point].beat);
  return std::make_unique<MovePoints>(tools, desk, spot.point, at);
}

}  // namespace editor
