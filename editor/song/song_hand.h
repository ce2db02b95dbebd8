#pragma once

#include <functional>

#include "editor/song/song_gesture.h"

namespace editor {

// The one pointer that is down, and what it does. Moves are applied once a frame, however many the mouse
// sends; near an edge the view scrolls below it. [UI thread]
class SongHand {
 public:
  // Scrolls the view by so many pieces of its width and height, and tells what came of it.
  using Scroll = std::function<bool(float x, float y)>;

  bool IsDown() const { return mGesture != nullptr; }
  const SongGesture* Gesture() const { return mGesture.get(); }
  const SongPointer& Pointer() const { return mAt; }

  void Press(SongGesturePtr gesture, const SongPointer& at, double seconds);
  void Move(float x, float y, const IMouseMod& mod);
  void Release(float x, float y, const IMouseMod& mod);
  void Cancel();  // keeps what a drag has changed. Does nothing while the gesture itself acts
  void Drop() { mGesture.reset(); }
  // Once a frame, with the unit of the places and what is scrolled.
  void Tick(double seconds, const SongPlaces& places, const Scroll& scroll);

 private:
  template <class Act>
  void Let(Act act);
  void Apply();
  void ScrollAtEdge(double seconds, const SongPlaces& places, const Scroll& scroll);

  SongGesturePtr mGesture;
  SongPointer mAt;
  double mTicked = 0;
  double mHeld = 0;        // seconds; a frame that comes late makes no long press of a tap
  bool mHasMoved = false;  // since the last frame
  bool mWasHeld = false;
  bool mMayScroll[4] = {};  // at the left, right, upper and lower edge: not where the press began
};

}  // namespace editor
