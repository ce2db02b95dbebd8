#pragma once

#include "controls/links/depth_strip.h"

namespace controls {

// Lies over the whole window with a strip of dials beside everything that links move and that is seen now. A
// strip opens under a pointer that rests on its first dial, at a press, and after a drop, and closes when the
// pointer has left it. Markers show theirs only after a drop or a double click.
class ModIntensityOverlay final : public Control {
 public:
  explicit ModIntensityOverlay(Host& host);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  bool Hits(const IRECT& box, float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { FinishEdits(); }
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  std::string HintAt(float x, float y) const override;

  void FinishEdits();  // with what was changed so far

 private:
  // The dial in the hand.
  struct Pull {
    LinkSource source;
    int param = -1;
    double amount = 0;  // between the steps too
  };

  std::vector<DepthStrip> Strips() const;
  const DepthStrip* StripAt(float x, float y) const;  // null: none
  void Open(const Control* target, bool keep);
  void Animate();
  void Slide();
  void Rest(const std::optional<LinkSource>& source);
  void Change(const IMouseMod& mod);
  void PaintSlot(IGraphics& g, const DepthStrip& strip, int link) const;

  std::vector<DepthStrip> mStrips;  // as they are drawn; the open one is the last
  const Control* mOpened = nullptr;
  bool mKept = false;  // until the pointer has left the target too
  float mOpen = 0;     // 0 to 1
  bool mCloses = false;
  double mTime = 0;
  const Control* mRestsOn = nullptr;  // whose closed dial the pointer is on
  double mRestsSince = 0;
  std::optional<LinkSource> mRested;
  std::optional<Pull> mPull;
  int mCross = -1;  // that the pointer is on
};

}  // namespace controls
