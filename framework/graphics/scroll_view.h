#pragma once

#include <array>

#include "framework/graphics/events.h"
#include "framework/graphics/geometry.h"

namespace iplug::igraphics {

class Painter;

// How one looks at what is larger than its place: how far it is scrolled, how it glides there, and the
// thumbs. The owner passes on what the hand does and asks for frames while IsMoving. It places or draws its
// content anew after SetArea, after JumpTo, and whenever Advance says so.
class ScrollView {
 public:
  enum Axis { kX, kY };

  // The content's size, like the area, is in units; `scale` is pixels for a unit.
  void SetArea(const IRECT& area, float width, float height, float scale = 1);
  // Where a thumb runs, if not in a slim strip along the area's edge. After SetArea.
  void SetTrack(Axis axis, const IRECT& track) { mLines[axis].track = track; }
  const IRECT& Area() const { return mArea; }

  // What is scrolled away. Pictures move by whole pixels, or neighbours would wobble against each other. A
  // ScrollPane takes the same pixels.
  float X() const { return mLines[kX].at; }
  float Y() const { return mLines[kY].at; }
  int PixelsX() const { return mLines[kX].Pixels(mScale); }
  int PixelsY() const { return mLines[kY].Pixels(mScale); }
  float Max(Axis axis) const { return mLines[axis].Max(); }
  IRECT ToWindow(const IRECT& box) const;  // where a box of the content lies

  void JumpTo(float x, float y);
  void GlideTo(float x, float y);
  void GlideBy(float x, float y) { GlideTo(TargetX() + x, TargetY() + y); }
  float TargetX() const { return mLines[kX].target; }
  float TargetY() const { return mLines[kY].target; }
  void Reveal(const IRECT& box);  // of the content, with the least movement that will do
  bool IsMoving() const;
  bool Advance(double now);  // before every frame; seconds

  // --- The hand, in the window's units
  static constexpr float kNotch = 90;  // for one of the wheel
  // Sideways with Shift, and where nothing lies above or below. False: there is nothing to scroll that way.
  bool Wheel(const IMouseMod& mod, float d);
  IRECT Thumb(Axis axis) const;  // empty when all is in sight
  void GrabThumb(Axis axis, float x, float y) { mGrip = {true, true, axis, x, y, X(), Y()}; }
  bool GrabThumb(float x, float y);  // the one that lies there, if any
  void GrabContent(float x, float y) { mGrip = {true, false, kX, x, y, X(), Y()}; }
  bool IsHeld() const { return mGrip.held; }
  bool IsThumbHeld(Axis axis) const { return mGrip.held && mGrip.thumb && mGrip.axis == axis; }
  void Pull(float x, float y);  // to here
  void LetGo() { mGrip = {}; }
  // Something is carried over the view: held near an edge, it brings what lies beyond. The first call says
  // where it comes from.
  void Carry(float x, float y);
  void EndCarry() { mCarried = {}; }

  void DrawThumbs(Painter& g, float pointerX = -1, float pointerY = -1) const;  // slim ones

 private:
  struct Line {
    float content = 0, shown = 0;  // lengths
    float at = 0, target = 0;
    IRECT track;

    float Max() const { return std::max(content - shown, 0.f); }
    int Pixels(float scale) const { return static_cast<int>(std::lround(at * scale)); }
    void Aim(float to) { target = std::clamp(to, 0.f, Max()); }
  };
  struct Grip {
    bool held = false, thumb = false;
    Axis axis = kX;
    float x = 0, y = 0;          // of the pointer when it began
    float fromX = 0, fromY = 0;  // of the view
  };
  struct Edge {  // one that something is carried to
    bool startedHere = false, wasLeft = false;
  };
  struct Carried {
    bool on = false;
    float x = 0, y = 0, startX = 0, startY = 0;
    std::array<std::array<Edge, 2>, 2> edges;  // of each axis, the first and the last
    int direction = 0;
    double since = 0;
  };

  float EdgePull(Axis axis, float at, float start);
  void ScrollAtEdge(double now, double passed);

  IRECT mArea;
  float mScale = 1;
  std::array<Line, 2> mLines;
  Grip mGrip;
  Carried mCarried;
  double mLast = -1;  // when it last moved; -1: it stood still
};

}  // namespace iplug::igraphics
