#pragma once

#include "controls/links/link_ends.h"
#include "framework/graphics/popup_menu.h"

namespace controls {

// Lies over the whole window, below menus, and shows links: lines from the source that is in hand or rested
// on to all that it moves, the link that is on its way, and what would happen if it were let go. While a
// source is armed, it also takes the clicks on targets. Keys and handles of sources stay in reach.
class ModulationOverlayControl final : public Control {
 public:
  explicit ModulationOverlayControl(Host& host);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  bool Hits(const IRECT& box, float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;

 private:
  // All that is seen.
  struct Picture {
    IColor color;
    IRECT from;
    std::vector<LinkEnd> ends;
    bool inHand = false;
    float x = 0, y = 0;  // of the hand
    IRECT target;
    bool unlinks = false;  // the target, when it is let go there

    bool operator==(const Picture&) const = default;
  };

  Picture Look();
  bool HasRested(const LinkSource& source);
  void ShowOscOutLinkMenu(int param, float x, float y);
  void PaintTarget(IGraphics& g) const;

  Picture mShown;
  std::optional<LinkSource> mRestedOn;
  double mRestedSince = 0;
  IPopupMenu mOutputs;
  int mOutputsTarget = -1;
};

}  // namespace controls
