#pragma once

#include <span>
#include <vector>

#include "framework/graphics/control_list.h"
#include "framework/graphics/damage.h"
#include "framework/graphics/scroll_pane.h"

namespace iplug::igraphics {

class IGraphics;

// Keeps the window's picture up to date at the least cost. What lies below the lowest visible see-through
// layer is a picture of its own: those layers change all the time, and what they cover is then copied, not
// drawn. While nothing lies above, that picture is the window's.
class FrameBuilder {
 public:
  explicit FrameBuilder(IGraphics& graphics) : mGraphics(graphics) {}

  void Resize(int width, int height);  // in pixels; all is drawn again
  void DrawAllAgain() { mBelowDamage.Add(mPicture.Bounds()); }
  void Forget(IControl& control);  // it is gone: what it covered has to be mended

  // Draws what changed, `floating` above all controls. Returns the parts of the picture that are new.
  std::span<const PixelRect> Build(const ControlList& controls, std::span<IControl* const> floating);
  const Surface& Picture() const { return mLayered ? mPicture : mBelow; }

 private:
  void FindCovers(const ControlList& controls);
  bool IsCovered(IControl& control, int index) const;
  void Examine(IControl& control, Damage& damage, std::vector<IControl*>& visible);
  PixelRect Touched(IControl& control);
  void Survey(const std::vector<IControl*>& visible);
  int GroundOf(const PixelRect& part) const;
  void Draw(Surface& surface, const std::vector<IControl*>& visible, Damage& damage);
  PixelRect Area(const IControl& control) const;  // where it may draw, by what is known so far
  PixelRect Edges(const IRECT& r) const;          // as fills of it have them
  // The part of it that can be seen, as far as this control draws it.
  PixelRect Seen(const IControl& control, const PixelRect& part) const;
  void Scroll(ScrollPane& pane);
  struct Scrolled {  // in this frame
    const ScrollPane* pane = nullptr;
    PixelRect area;
    int dx = 0, dy = 0;
  };
  void FollowScroll(IControl& control, const Scrolled& scrolled, bool below);

  IGraphics& mGraphics;
  Surface mBelow, mPicture;
  bool mLayered = false;  // something lies above mBelow, so mPicture is what the window shows
  Damage mBelowDamage, mTopDamage, mShown;
  const IControl* mLowestLayer = nullptr;
  std::vector<Scrolled> mScrolled;
  std::vector<IControl*> mVisibleBelow, mVisibleTop;
  // Large controls that hide all below them. What moves there costs nothing.
  struct Cover {
    int index;
    PixelRect hides;
  };
  std::vector<Cover> mCovers;
  // Of those that are being drawn: where each may draw, and which hide all below them in a part.
  std::vector<PixelRect> mAreas;
  struct Ground {
    int control;
    PixelRect hides;
  };
  std::vector<Ground> mGrounds;
};

}  // namespace iplug::igraphics
