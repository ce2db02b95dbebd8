#pragma once

#include <string>

#include "blocks/waves/wave_picture.h"
#include "controls/card.h"
#include "controls/card_buttons.h"
#include "controls/live_picture.h"
#include "editor/pictures/picture_places.h"
#include "editor/pictures/picture_services.h"
#include "framework/graphics/popup_menu.h"
#include "framework/graphics/scroll_view.h"

namespace editor {

using namespace controls;

// Turns a picture into the sample of a block. What the hand does is seen while it moves, and heard with a
// click on Play. Nothing of the block changes before the import.
class ImageSampleOverlay final : public Card {
 public:
  ImageSampleOverlay(Host& host, PictureServices& services);

  void OnOpen(int block) override;
  void OnClose() override;
  void FinishEdits() override;
  void OnIdle();                   // at all times, also while it is hidden
  std::string Unfinished() const;  // what a hand has changed, as a sentence; empty for nothing
  int Block() const { return mBlock; }
  const ImageSampleParameters& Settings() const { return mSettings; }
  const PictureWorker::View& Shown() const { return mView; }
  bool IsImporting() const { return mIsImporting; }
  PicturePlaces Places() const;

  void PaintContent(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  bool IsOpaque() const override { return true; }
  void OnResize() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override { FinishEdits(); }
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { FinishEdits(); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool OnGesture(const IGestureInfo& info) override;
  bool GetWantsGestures() const override { return !IsHidden(); }
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;
  std::string HintAt(float x, float y) const override;

 private:
  struct Hovered {
    PictureSpot spot = PictureSpot::kNone;
    int key = -1;
    bool operator==(const Hovered&) const = default;
  };
  enum class Wish { kNone, kPlay, kImport };  // for the sound that is being made

  Hovered HoveredAt(float x, float y) const;
  bool IsPlaying() const { return mServices.PlayPlace() >= 0; }
  bool IsSpectrumNew() const;  // it shows all that has been set

  void FollowWorker();
  void Set(const ImageSampleParameters& settings, const std::string& status);
  void PullSlider(double way);
  void ChooseResolution(int index);
  void ChooseDuration(int index);
  std::vector<CardButton> Buttons();
  void Press(PictureSpot spot);
  void Flip(PictureSpot spot);
  void Play();
  void Import();
  void FollowImport();
  void ForgetWish();
  void PlaySound();
  void Zoom(double zoom, float y);

  void PaintSpectrum(IGraphics& g, const PicturePlaces& places);
  void PaintSilentNotes(IGraphics& g, const PicturePlaces& places) const;
  void PaintRange(IGraphics& g, const PicturePlaces& places) const;
  void PaintPlayLine(IGraphics& g, const IRECT& box) const;
  void PaintBusyBar(IGraphics& g, const IRECT& above) const;
  void PaintKeys(IGraphics& g, const PicturePlaces& places) const;
  void PaintWaveform(IGraphics& g, const PicturePlaces& places);
  void PaintSliders(IGraphics& g, const PicturePlaces& places) const;
  bool IsLit(PictureSpot spot) const { return mHovered.spot == spot || mHeld == spot; }

  PictureServices& mServices;
  PictureWorker mWorker;
  PictureWorker::View mView;
  int64_t mSeen = -1;  // changes of the worker
  int mBlock = -1;
  ImageSampleParameters mSettings, mSettingsBefore;
  PictureTurn mTurnBefore = kUpright;
  std::string mStatus;
  Wish mWish = Wish::kNone;
  bool mIsImporting = false;  // the sound is there, and being written
  bool mIsImported = false;
  double mBusySince = -1;  // -1: nothing is being worked out

  LivePicture mSpectrum;
  blocks::WavePicture mWavePicture;
  std::shared_ptr<const SampleBuffer> mWave;  // the last sound that was made
  int mPlayPlace = -1;                        // as it is drawn

  ScrollView mScroll;  // where the window is too low
  CardButtons mButtons{*this, [this] { return Buttons(); }};
  Hovered mHovered;
  PictureSpot mHeld = PictureSpot::kNone;
  double mPulled = 0;  // where the hand has the slider, the range's end or the picture
  double mPinchZoom = 1;
  IPopupMenu mResolutions, mDurations;
};

// The sliders, from kExposure on.
struct PictureSlider {
  const char* caption;
  float ImageSampleParameters::*value;
  float least, most;

  double Of(const ImageSampleParameters& settings) const {
    return std::clamp<double>((settings.*value - least) / (most - least), 0, 1);
  }
};
inline constexpr PictureSlider kPictureSliders[] = {
    {"Exposure", &ImageSampleParameters::exposureEV, -4, 4},
    {"Contrast", &ImageSampleParameters::contrast, 0.125f, 6},
    {"Hue", &ImageSampleParameters::hueDegrees, -180, 180},
    {"Normal Depth", &ImageSampleParameters::depth, 0.125f, 16},
};
std::string PictureSliderText(const ImageSampleParameters& settings, int slider);  // "+1.50 EV"

}  // namespace editor
