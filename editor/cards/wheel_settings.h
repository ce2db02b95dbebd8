/*
 * Declares a card with two knobs for the reach of the wheels, which closes by its cross or by a
 * click beside its panel.
 */
#pragma once

#include "controls/card.h"

namespace editor {

using namespace controls;

// How far the wheels reach.
class WheelSettingsOverlay final : public Card {
 public:
  explicit WheelSettingsOverlay(Host& host) : Card(host) {}

  std::string HintAt(float x, float y) const override;
  void OnAttached() override;
  void OnResize() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsDirty() override;
  void PaintContent(IGraphics& g, const IRECT& box) override;

 private:
  IRECT Panel() const;
  // The 44 by 44 corner at the top right, larger than the drawn cross so that it is easy to hit.
  IRECT CloseBox() const { return Panel().FromTop(44).FromRight(44); }
  std::string Text(int param) const;

  // Null until OnAttached.
  IControl *mPitch = nullptr, *mModulation = nullptr;
  // Both value texts joined, as IsDirty last saw them.
  std::string mShown;
  bool mOnClose = false;
};

}  // namespace editor
