#pragma once

#include <memory>

#include "blocks/waves/wave_picture.h"
#include "editor/timeline/time_axis.h"

namespace editor {

using namespace iplug;
using namespace iplug::igraphics;

// A sound from left to right, as near as one wants to look: wave, grid and scroll bar, and what the hand does
// to them. Places are 0 to 1 of its playing time, and one way leads from them to the screen: a reversed sound
// lies the other way round with all that marks it. [UI thread]
class SampleView {
 public:
  static constexpr double kMostZoom = 1000;
  static constexpr float kEdge = 10;  // of the plot, beside the wave

  void Place(const IRECT& plot, const IRECT& bar);
  void SetReversed(bool reversed) { mReversed = reversed; }
  void ShowAll() { mAxis.ZoomTo(1, mAxis.Left(), 0); }

  const IRECT& Plot() const { return mPlot; }
  double Zoom() const { return mAxis.Zoom(); }
  float XOf(double place) const { return mAxis.XOf(Turned(place)); }
  double PlaceAt(float x) const { return Turned(mAxis.TimeAt(x)); }
  float Width() const { return static_cast<float>(mAxis.Density()); }  // of the whole sound
  bool IsInPlot(float x) const { return x >= mPlot.L && x <= mPlot.R; }

  // --- The hand. True: the view has changed.
  void ZoomBy(double factor, float x);  // what lies there stays
  void Centre(double place);
  bool Wheel(float x, const IMouseMod& mod, float d);  // with Ctrl it zooms
  bool Pinch(const IGestureInfo& info);
  bool GrabBar(float x, float y);  // beside the thumb the view comes here
  bool IsBarHeld() const { return mGrip >= 0; }
  void PullBar(float x);
  void LetGo() { mGrip = -1; }

  // --- The picture
  void DrawGround(IGraphics& g) const;
  void DrawWave(IGraphics& g, const std::shared_ptr<const SampleBuffer>& sample, double pulseWidth);
  void DrawBar(IGraphics& g) const;
  IRECT LineBox(double place) const;  // of a line that plays along, as it is drawn
  void DrawPlayLine(IGraphics& g, double place) const;
  void DrawMessage(IGraphics& g, const std::string& text) const;

 private:
  double Turned(double place) const { return mReversed ? 1 - place : place; }
  IRECT Thumb() const;

  IRECT mPlot, mBar;
  TimeAxis mAxis{1, kMostZoom};
  bool mReversed = false;
  float mGrip = -1;  // where on the thumb the hand is
  double mPinchZoom = 1, mPinched = 0;
  blocks::WavePicture mWave;
};

}  // namespace editor
