#pragma once

#include "controls/host.h"
#include "framework/graphics/graphics.h"

namespace controls {

// The base of everything on the window. A control is this, a Paint function and data: it needn't know whether
// it lies on the canvas, whether its section is zoomed, or how many blocks an edit reaches.
//
// Boxes and lengths are those of the layout tables. A zoomed control paints as ever and comes out larger.
class Control : public IControl {
 public:
  static constexpr char kKind = 0;
  bool IsKind(const char* kind) const override { return kind == &kKind; }

  Control(Host& host, const IRECT& box, int param = -1) : IControl(box, param), mHost(host) {}

  virtual void Paint(IGraphics& g, const IRECT& box) = 0;
  // The pointer at (x, y), in the same units as the box, is on the control.
  virtual bool Hits(const IRECT& box, float x, float y) const { return box.Contains(x, y); }

  virtual Hovered WhatItIs() const;  // for hints
  // What help says of this spot (window units). Empty: what the tables have for its parameter or tag.
  virtual std::string HintAt(float x, float y) const { return {}; }

  // --- Links from sources to what they move. Places are those on the window.
  // The parameter that a source dropped on this spot would move, -1: none.
  virtual int TakesLink(float x, float y) const { return -1; }
  virtual IRECT LinkPlace() const { return mRECT; }  // where a link to it ends
  // By what this source is pulled from here. Empty: it isn't shown here.
  virtual IRECT SourceHandle(const LinkSource& source) const { return {}; }
  virtual bool IsSourceHandleAt(float x, float y) const { return false; }  // of any source
  // What is seen of a parameter whose own control is hidden: the button or tab that leads there. Empty: this
  // one doesn't.
  virtual IRECT LeadsTo(int param) const { return {}; }

  // For the canvas.
  void LieOnCanvas() { mOnCanvas = true; }
  bool LiesOnCanvas() const { return mOnCanvas; }
  float Zoom() const { return mZoom; }  // how much larger than in its box it is seen
  void PlaceZoomed(const IRECT& onScreen, float zoom);

  void Draw(IGraphics& g) final;
  void SetClean() override;
  bool IsHit(float x, float y) const override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  bool OnTwoFingers(float dX, float dY) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;

 protected:
  // Where Paint draws, and where the pointer is in it.
  IRECT Box() const { return {mRECT.L / mZoom, mRECT.T / mZoom, mRECT.R / mZoom, mRECT.B / mZoom}; }
  float Unzoomed(float position) const { return position / mZoom; }
  IRECT OnScreen(const IRECT& r) const { return {r.L * mZoom, r.T * mZoom, r.R * mZoom, r.B * mZoom}; }

  // For what takes long to paint: it is painted when it has changed, and otherwise copied. It stays in its
  // box.
  void KeepPicture() { mKeepsPicture = true; }

  // Changes by hand: the value goes out, with Alt to the same parameter of all blocks.
  void Change(double value, const IMouseMod& mod);
  void ChangeToDefault(const IMouseMod& mod);
  void ChangeByWheel(double value, const IMouseMod& mod);  // one undo step for all that it reaches
  void Flip(const IMouseMod& mod) { Change(GetValue() < 0.5 ? 1 : 0, mod); }  // a switch

  // From IsDirty, for what no parameter tells: asks for a redraw when `shown` isn't any more what there is.
  template <class T>
  void Update(T& shown, T now) {
    if (shown == now) return;
    shown = std::move(now);
    SetDirty(false);
  }

  Host& mHost;

 private:
  void DrawKept(IGraphics& g);

  float mZoom = 1;
  bool mOnCanvas = false, mKeepsPicture = false;
  ILayerPtr mPicture;
  uint64_t mPictureTrace = 0;
  bool mPictureIsOld = true;  // perhaps
};

}  // namespace controls
