/*
 * PressRuler picks a gesture by what lies under the pointer, or carries out a command at once and
 * returns none. A press on the bare ruler starts as Ruler, which moves the cursor on release
 * unless a drag or a long press hands over to LoopDrag. LoopDrag keeps its loop in the shared
 * SongHeld, where the painting finds it, and writes it to the transport and the song only on
 * release.
 */
#include <algorithm>
#include <cmath>
#include <tuple>

#include "editor/song/song_gestures.h"

// Presses on the ruler: cursor, loop and regions.
namespace editor {

using namespace velmora_seq;

namespace {

constexpr double kHoldSeconds = 0.35;
constexpr double kShortestLoop = 0.01;

// The cells of the grid from one beat to another, or just what lies between them. Who stops a hair beside a
// line means that line, not one more cell.
std::pair<double, double> LoopBetween(const SongModel& model, double a, double b, const SongPointer& at) {
  const double length = model.Song().length, step = at.isFree ? kShortestLoop : model.Grid().step;
  double start = std::clamp(std::min(a, b), 0.0, length), end = std::clamp(std::max(a, b), 0.0, length);
  if (!at.isFree) {
    const double hair = at.Hair(model.view.time.Density(), step);
    // Leaves room for one whole cell before the song's end; in a song shorter than a step the loop
    // starts at 0.
    start = std::clamp(SnapDown(start + hair, step), 0.0, std::max(length - step, 0.0));
    // With a step of 1 and a hair of 0.05, a drag from 1.2 to 3.02 ends at 3: 2.97 snaps down to
    // 2, plus one step. Without the hair it would end at 4.
    end = std::min(SnapDown(end - hair, step) + step, length);
  }
  if (end - start < kShortestLoop) end = std::min(start + step, length);
  // At the song's end there is no room to the right, so the start gives way: a free press at 16 of
  // 16 yields 15.99 to 16.
  return {std::min(start, end - kShortestLoop), end};
}

class LoopDrag final : public SongGesture {
 public:
  // Shows the loop at once, so that Release finds valid bounds even if the pointer never moves
  // after a long press.
  LoopDrag(SongTools& tools, double from, const SongPointer& at) : mTools(tools), mFrom(from) { Show(at); }
  // However the gesture ends, the ruler goes back to drawing the song's own loop.
  ~LoopDrag() override { mTools.held.drawsLoop = false; }
  SongGesturePtr Move(const SongPointer& at) override {
    Show(at);
    return nullptr;
  }
  void Release(const SongPointer&) override {
    const SongHeld& held = mTools.held;
    SongEdit edit(mTools.model);
    mTools.transport.Loop(held.loopStart, held.loopEnd);
    edit.song.loopStart = static_cast<float>(held.loopStart);
    edit.song.loopEnd = static_cast<float>(held.loopEnd);
  }
  Scrolls ScrollsAtEdge() const override { return Scrolls::kSideways; }

 private:
  void Show(const SongPointer& at) {
    SongHeld& held = mTools.held;
    const double beat =
        std::min(mTools.model.view.time.TimeAtLimited(at.x), mTools.model.Song().length - 0.001);
    std::tie(held.loopStart, held.loopEnd) = LoopBetween(mTools.model, mFrom, beat, at);
    held.drawsLoop = true;
    mTools.model.Touch();
  }

  SongTools& mTools;
  const double mFrom;
};

// A click moves the cursor, however it slips up or down. A drag along the ruler or a long press draws a loop.
class Ruler final : public SongGesture {
 public:
  Ruler(SongTools& tools, const SongPointer& at)
      : mTools(tools), mBeat(tools.model.view.time.TimeAtLimited(at.x)) {}
  SongGesturePtr Move(const SongPointer& at) override {
    if (std::fabs(at.x - at.pressX) < at.Slack()) return nullptr;
    // The loop starts from the beat first pressed, not from where the pointer passed the slack.
    return std::make_unique<LoopDrag>(mTools, mBeat, at);
  }
  double HoldSeconds() const override { return kHoldSeconds; }
  SongGesturePtr Hold(const SongPointer& at) override {
    return std::make_unique<LoopDrag>(mTools, mBeat, at);
  }
  void Release(const SongPointer& at) override {
    if (mTools.transport.WaitingRegion() != 0) mTools.transport.LeaveRegions();
    const double step = mTools.model.Grid().step;
    // The place of the press counts, not that of the release. The hair lets a press just left of a
    // line mean that line.
    const double line = SnapDown(mBeat + at.Hair(mTools.model.view.time.Density(), step), step);
    mTools.transport.MoveTo(std::clamp(line, 0.0, mTools.model.Song().length - step));
  }

 private:
  SongTools& mTools;
  const double mBeat;
};

// While the song plays, it jumps only when the hand lets go.
class PlayheadDrag final : public SongGesture {
 public:
  explicit PlayheadDrag(SongTools& tools) : mTools(tools) {}
  SongGesturePtr Move(const SongPointer& at) override {
    mHasMoved = true;
    if (!mTools.transport.IsPlaying()) mTools.transport.MoveTo(BeatAt(at));
    return nullptr;
  }
  void Release(const SongPointer& at) override {
    // A press without a move leaves the playhead where it is.
    if (mHasMoved && mTools.transport.IsPlaying()) mTools.transport.MoveTo(BeatAt(at));
  }

 private:
  double BeatAt(const SongPointer& at) const {
    const SongModel& model = mTools.model;
    const double beat = model.view.time.TimeAtLimited(at.x), step = model.Grid().step;
    // Snapped positions end one step before the song's end, or at 0 if the song is shorter than a
    // step.
    return at.isFree ? beat : std::clamp(model.Snap(beat), 0.0, std::max(model.Song().length - step, 0.0));
  }

  SongTools& mTools;
  bool mHasMoved = false;
};

class RegionPress final : public SongGesture {
 public:
  RegionPress(SongTools& tools, int region) : mTools(tools), mRegion(region) {}
  SongGesturePtr Move(const SongPointer& at) override {
    const SongTarget below = TargetAt(mTools.places, mTools.model, false, at.x, at.y);
    // Once -1, it stays so: coming back to the region does not bring the press back.
    if (below.kind != SongTarget::kRegion || below.number != mRegion) mRegion = -1;  // it has left
    return nullptr;
  }
  double HoldSeconds() const override { return kHoldSeconds; }
  SongGesturePtr Hold(const SongPointer& at) override {
    // Hands the region to the dialog and leaves -1 behind, so that the release that follows no
    // longer names it.
    mTools.dialogs.AskAboutRegion(std::exchange(mRegion, -1), at.x);
    return nullptr;
  }
  void Release(const SongPointer&) override { mTools.transport.PlayRegion(mRegion); }

 private:
  SongTools& mTools;
  int mRegion;
};

}  // namespace

SongGesturePtr MakePlayheadDrag(SongTools& tools) {
  return std::make_unique<PlayheadDrag>(tools);
}

SongGesturePtr PressRuler(SongTools& tools, const SongTarget& target, const SongPointer& at) {
  const Project& song = tools.model.Song();
  switch (target.kind) {
    case SongTarget::kPlayhead:
      return MakePlayheadDrag(tools);
    case SongTarget::kRegion:
      return std::make_unique<RegionPress>(tools, target.number);
    case SongTarget::kAddRegion:
      // Uses the loop stored in the song, and does so on the press, not on release.
      tools.commands.AddRegion(song.loopStart, song.loopEnd);
      return nullptr;
    case SongTarget::kRemoveLoop:
      tools.commands.RemoveLoop();
      return nullptr;
    default:
      return std::make_unique<Ruler>(tools, at);
  }
}

}  // namespace editor
