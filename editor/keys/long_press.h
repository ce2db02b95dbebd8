#pragma once

#include <functional>

#include "framework/graphics/graphics.h"

namespace editor {

// Whether a press of a control is a short or a long one. Frames watch it; drawing has no part in it.
class LongPress {
 public:
  // After so many seconds `onLong` runs, unless the press has ended before. The rest of the press goes to
  // what it opens: the finger can slide to a menu's item and let go.
  void Begin(iplug::igraphics::IControl& control, double seconds, std::function<void()> onLong) {
    mBegan = control.Graphics()->Now();
    mHeld = true;
    control.SetAnimation([this, seconds, onLong = std::move(onLong)](iplug::igraphics::IControl* c) {
      if (c->Graphics()->Now() - mBegan < seconds) return;
      End(*c);
      onLong();
      c->Graphics()->ReleaseMouseCapture();
    });
  }
  // True when it was still a short one.
  bool End(iplug::igraphics::IControl& control) {
    if (mHeld) control.OnEndAnimation();
    return std::exchange(mHeld, false);
  }
  bool IsHeld() const { return mHeld; }
  double Began() const { return mBegan; }

 private:
  bool mHeld = false;
  double mBegan = 0;
};

}  // namespace editor
