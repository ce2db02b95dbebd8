/*
 * Passes what the pointer does on a source of modulation to the host's link object: Press, Pull
 * and then Release or Cancel, with Rest and Leave for hovering. The control itself keeps nothing
 * of the gesture but whether it was last shown as in hand.
 */
#pragma once

#include "controls/control.h"

namespace controls {

// The handle of a source of modulation: links are pulled from it, or armed by a click.
class SourceControl : public Control {
 public:
  SourceControl(Host& host, const IRECT& box, const LinkSource& source)
      : Control(host, box), mSource(source) {
    SetDblAsSingleClick(true);
  }

  IRECT SourceHandle(const LinkSource& source) const override { return source == mSource ? mRECT : IRECT{}; }
  bool IsSourceHandleAt(float, float) const override { return true; }
  void OnMouseDown(float, float, const IMouseMod&) override { mHost.link.Press(*this, mSource); }
  void OnMouseDrag(float x, float y, float, float, const IMouseMod&) override {
    mHost.link.Pull(*this, x, y);
  }
  void OnMouseUp(float, float, const IMouseMod&) override { mHost.link.Release(*this); }
  void OnTouchCancelled(float, float, const IMouseMod&) override { mHost.link.Cancel(); }
  void OnMouseOver(float x, float y, const IMouseMod& mod) override {
    mHost.link.Rest(mSource);
    Control::OnMouseOver(x, y, mod);
  }
  void OnMouseOut() override {
    mHost.link.Leave(mSource);
    Control::OnMouseOut();
  }
  bool IsDirty() override {
    // What is in hand is the link object's state and can change without an event on this control,
    // so it is compared here each time.
    Update(mShownInHand, IsInHand());
    return Control::IsDirty();
  }

 protected:
  // Compares sources, not controls: two handles of the same source are in hand together.
  bool IsInHand() const { return mHost.link.InHand() == mSource; }

  const LinkSource mSource;

 private:
  bool mShownInHand = false;
};

}  // namespace controls
