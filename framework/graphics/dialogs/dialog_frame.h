#pragma once

#include <memory>

#include "framework/graphics/dialogs/dialog_control.h"

namespace iplug::igraphics {

// Shows a dialog at a size that can be read: in a window that is drawn small, it is larger than all else. The
// dialog itself counts in units of its own and knows nothing of this.
class DialogFrame : public IControl {
 public:
  explicit DialogFrame(std::unique_ptr<DialogControl> dialog) : IControl({}), mDialog(std::move(dialog)) {
    SetDblAsSingleClick(mDialog->GetDblAsSingleClick());
  }
  DialogControl& Dialog() { return *mDialog; }

  void OnResize() override;
  void OnRescale() override;
  void Draw(IGraphics& g) override;
  bool IsDirty() override { return IControl::IsDirty() || mDialog->IsDirty(); }
  void SetClean() override {
    IControl::SetClean();
    mDialog->SetClean();
  }

  void OnMouseDown(float x, float y, const IMouseMod& mod) override {
    mDialog->OnMouseDown(x / mZoom, y / mZoom, mod);
  }
  void OnMouseUp(float x, float y, const IMouseMod& mod) override {
    mDialog->OnMouseUp(x / mZoom, y / mZoom, mod);
  }
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override {
    mDialog->OnMouseDrag(x / mZoom, y / mZoom, dX / mZoom, dY / mZoom, mod);
  }
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override {
    mDialog->OnMouseDblClick(x / mZoom, y / mZoom, mod);
  }
  void OnMouseOver(float x, float y, const IMouseMod& mod) override {
    mDialog->OnMouseOver(x / mZoom, y / mZoom, mod);
  }
  void OnMouseOut() override { mDialog->OnMouseOut(); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override {
    mDialog->OnMouseWheel(x / mZoom, y / mZoom, mod, d);
  }
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override {
    mDialog->OnTouchCancelled(x / mZoom, y / mZoom, mod);
  }
  bool OnKeyDown(float x, float y, const IKeyPress& key) override {
    return mDialog->OnKeyDown(x / mZoom, y / mZoom, key);
  }

 private:
  std::unique_ptr<DialogControl> mDialog;
  float mZoom = 1;
};

}  // namespace iplug::igraphics
