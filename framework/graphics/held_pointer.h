#pragma once

#include <optional>

#include "framework/graphics/pixels.h"

namespace iplug::igraphics {

// Makes an endless way of a pointer that is hidden but free: whenever it nears the end of its room, it is put
// back into the middle. Devices that report places, like tablets and remote desktops, bring it to where it
// was at once; then it is left alone and its way ends at the screen's edge. All in pixels of the window.
class HeldPointer {
 public:
  struct Spot {
    int x = 0, y = 0;
  };

  void Begin(Spot at, const PixelRect& room);
  Spot Move(Spot to);                      // gives the way since the last time
  std::optional<Spot> WhereToPut() const;  // now, if at all
  void OnPut(Spot to);                     // it was told to go there, and will come some events later

 private:
  Spot mLast, mBefore, mPut;  // mBefore: where it was when it was put back
  PixelRect mRoom;
  bool mComes = false, mHasCome = false, mStays = false;
  int mLate = 0;  // events since it was put back that know nothing of it
};

}  // namespace iplug::igraphics
