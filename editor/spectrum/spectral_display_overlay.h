#pragma once

#include <string>

#include "controls/card.h"
#include "controls/card_buttons.h"
#include "editor/spectrum/spectrum_picture.h"
#include "editor/spectrum/spectrum_services.h"
#include "editor/spectrum/spectrum_settings.h"
#include "framework/graphics/scroll_view.h"

namespace editor {

using namespace controls;

// The spectrometer: what is heard, as a waterfall over the right half of the canvas or all of it. While its
// ground is see-through, hands reach what lies below.
class SpectralDisplayOverlay final : public Card {
 public:
  SpectralDisplayOverlay(Host& host, SpectrumServices& services);

  void OnOpen(int subject) override;
  void OnClose() override;
  void Hide(bool hide) override;
  void FinishEdits() override;
  bool OnKey(const IKeyPress& key) override;
  bool SilencesKeys() const override { return mShowsSettings; }

  IRECT PlotRect() const;      // the waterfall
  IRECT SettingsRect() const;  // their card
  IRECT RowRect(size_t row) const;
  const SpectrumLook& Look() const { return mLook; }
  std::string Crosshair(float y) const;  // "440.0 Hz (A4)"

  void PaintContent(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  bool IsHit(float x, float y) const override;
  void OnResize() override;
  void OnRescale() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override { FinishEdits(); }
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { FinishEdits(); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  std::string HintAt(float x, float y) const override;

 private:
  IRECT Ground() const;  // between header and footer
  IRECT OptionRect(size_t row, size_t option) const;
  int RowAt(float x, float y) const;                            // -1: none
  bool IsSeeThrough() const { return mLook.opacity < 0.945f; }  // it says "94%" at most

  void Arrange();
  void ShowSettings(bool show);
  void SetLook(const SpectrumLook& look);
  void Choose(size_t row, size_t option);
  bool FollowPointer();
  std::vector<CardButton> Buttons();

  void PaintGrid(IGraphics& g, const IRECT& plot) const;
  void PaintCrosshair(IGraphics& g, const IRECT& plot) const;
  void PaintHeader(IGraphics& g, const IRECT& box) const;
  void PaintFooter(IGraphics& g, const IRECT& box) const;
  void PaintSettings(IGraphics& g) const;
  void PaintRow(IGraphics& g, size_t index) const;

  SpectrumServices& mServices;
  Waterfall mWaterfall;
  SpectrumPicture mPicture;
  SpectralEngine mScale;  // of the frequency axis
  SpectrumLook mLook;
  double mSampleRate = 0;
  struct Levels {
    float peakHz = 0, peakDb = -120, outputDb = -120;
    bool operator==(const Levels&) const = default;
  } mLevels, mShownLevels;
  double mLevelsSince = 0;  // that can be read

  IRECT mArea;  // that it may lie on
  bool mIsExpanded = false, mShowsSettings = false;
  CardButtons mButtons{*this, [this] { return Buttons(); }};
  float mPointerX = -1, mPointerY = -1;  // over the waterfall
  ScrollView mScroll;                    // of the settings
  int mHeldRow = -1;                     // whose slider is pulled
  double mPulled = 0;
};

}  // namespace editor
