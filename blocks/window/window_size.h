#pragma once

namespace blocks {

// How large the window is, and how large everything is drawn in it. Whatever changes is remembered for the
// next start. [UI thread]
class WindowSize {
 public:
  virtual ~WindowSize() = default;

  virtual float Scale() const = 0;  // pixels per unit
  // Keeps the size in units, as far as the screen has room for it. What is cut off comes back with the next
  // scale that has.
  virtual void SetScale(float scale) = 0;
  // As on a first start on this screen.
  virtual float FirstScale() const = 0;
  virtual void SetFirstSize() = 0;
  virtual void SetSize(int width, int height) = 0;  // UI units
  // Before each frame: a hand on the window's frame, or the desktop, may have changed its size.
  virtual void Follow() {}

  // What the window's corner is being dragged to; 0 while it isn't.
  int draggedWidth = 0, draggedHeight = 0;
};

}  // namespace blocks
