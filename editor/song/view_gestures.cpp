/*
 * Scrolls the song by pulling its content or the thumbs of its scroll bars. The gestures remember
 * where they began and work out the position from the whole way since then, so errors don't add up
 * and the view comes back with the pointer after reaching a limit. PressScrollBar chooses the
 * gesture; the vertical track jumps without one.
 */
#include <algorithm>

#include "editor/song/song_gestures.h"

// Gestures that change what is in view, and levels.
namespace editor {
namespace {

// Pulls the view along.
class Pan final : public SongGesture {
 public:
  Pan(SongTools& tools, const SongPointer& at)
      : mTools(tools),
        mBeat(tools.model.view.time.TimeAt(at.pressX)),
        mY(tools.model.view.scrollY + at.pressY) {}
  SongGesturePtr Move(const SongPointer& at) override {
    SongView& view = mTools.model.view;
    // Keeps the grabbed beat under the pointer: beat 10, held 100 pixels from the left edge at 20
    // pixels a beat, puts the start at 5.
    view.time.ScrollTo(mBeat - (at.x - view.time.Left()) / view.time.Density());
    view.scrollY = std::clamp(mY - at.y, 0.f, mTools.places.maxScroll);
    mTools.model.Touch();
    return nullptr;
  }

 private:
  SongTools& mTools;
  const double mBeat;
  const float mY;
};

class SidewaysThumb final : public SongGesture {
 public:
  SidewaysThumb(SongTools& tools, const SongPointer& at)
      : mTools(tools), mX(at.x), mStart(tools.model.view.time.Start()) {}
  SongGesturePtr Move(const SongPointer& at) override {
    TimeAxis& time = mTools.model.view.time;
    time.ScrollTo(mStart + (at.x - mX) / mTools.places.hTrack.W() * time.Length());
    mTools.model.Touch();
    return nullptr;
  }

 private:
  SongTools& mTools;
  const float mX;
  const double mStart;
};

class UpwardsThumb final : public SongGesture {
 public:
  UpwardsThumb(SongTools& tools, const SongPointer& at)
      : mTools(tools), mY(at.y), mScroll(tools.model.view.scrollY) {}
  SongGesturePtr Move(const SongPointer& at) override {
    const SongPlaces& p = mTools.places;
    // The thumb can travel only the height it leaves free: in a track of 300 with a thumb of 100,
    // 50 pixels scroll a quarter of maxScroll. The minimum of 1 prevents a division by zero.
    const float way = std::max(p.vTrack.H() - p.vThumb.H(), 1.f);
    mTools.model.view.scrollY = std::clamp(mScroll + (at.y - mY) / way * p.maxScroll, 0.f, p.maxScroll);
    mTools.model.Touch();
    return nullptr;
  }

 private:
  SongTools& mTools;
  const float mY, mScroll;
};

}  // namespace

SongGesturePtr MakePan(SongTools& tools, const SongPointer& at) {
  return std::make_unique<Pan>(tools, at);
}

SongGesturePtr PressScrollBar(SongTools& tools, const SongTarget& target, const SongPointer& at) {
  TimeAxis& time = tools.model.view.time;
  const SongPlaces& p = tools.places;
  if (target.kind == SongTarget::kHTrack) {  // what lies there comes to the middle
    const double middle = (at.x - p.hTrack.L) / p.hTrack.W() * time.Length();
    // There is no return in this branch: the press goes on as a drag, and SidewaysThumb reads the
    // new start. At 200 of 500 pixels in 100 beats, with 20 shown, the view starts at 30.
    time.ScrollTo(middle - time.Shown() / 2);
    tools.model.Touch();
  }
  if (target.kind == SongTarget::kVTrack) {
    tools.model.view.scrollY = std::clamp((at.y - p.vTrack.T) / p.vTrack.H(), 0.f, 1.f) * p.maxScroll;
    tools.model.Touch();
    return nullptr;
  }
  if (target.kind == SongTarget::kVThumb) return std::make_unique<UpwardsThumb>(tools, at);
  return std::make_unique<SidewaysThumb>(tools, at);
}

}  // namespace editor
