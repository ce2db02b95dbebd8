/*
 * Maps places in a sound to the screen through one time axis and draws by that same mapping.
 * Wheel, pinch and scroll bar move only the axis; ground, wave and play line read it when they are
 * drawn, so they stay in step. The axis runs along the screen, so a place of the sound goes
 * through Turned() first, while the bar and the pinch work on the axis directly. Place() has to
 * come first, since the rest measures by the plot and the bar.
 */
#include "editor/samples/sample_view.h"

#include <algorithm>

#include "controls/text.h"

namespace editor {
namespace {

constexpr double kZoomStep = 1.25;
constexpr float kNotch = 90, kLeastThumb = 30;
constexpr float kSwing = 0.9f;  // of the plot's height, for a sound at full scale
constexpr IColor kWave{200, 0, 200, 255}, kLines{50, 255, 255, 255}, kMiddle{80, 255, 255, 255};

}  // namespace

void SampleView::Place(const IRECT& plot, const IRECT& bar) {
  mPlot = plot;
  mBar = bar;
  // The right end stays at least one pixel beyond the left, so a very narrow plot still leaves the
  // axis a width to divide by.
  mAxis.Place(plot.L + kEdge, std::max(plot.R - kEdge, plot.L + kEdge + 1));
}

// --- The hand

void SampleView::ZoomBy(double factor, float x) {
  mAxis.ZoomTo(mAxis.Zoom() * factor, x);
}

void SampleView::Centre(double place) {
  // Half of what is shown lies before the place: with a quarter in view, 0.5 in the middle means a
  // start at 0.375.
  mAxis.ScrollTo(Turned(place) - mAxis.Shown() / 2);
}

bool SampleView::Wheel(float x, const IMouseMod& mod, float d) {
  const double zoom = mAxis.Zoom(), start = mAxis.Start();
  if (mod.C) {
    ZoomBy(d > 0 ? kZoomStep : 1 / kZoomStep, x);
  } else {
    mAxis.ScrollBy(-d * kNotch);
  }
  // Compared afterwards, so a turn that leaves the axis where it was counts as no change.
  return zoom != mAxis.Zoom() || start != mAxis.Start();
}

bool SampleView::Pinch(const IGestureInfo& info) {
  if (info.type != EGestureType::Pinch) return false;
  const float x = std::clamp(info.x, mAxis.Left(), mAxis.Right());
  if (info.state == EGestureState::Began) {
    mPinchZoom = mAxis.Zoom();
    // Zoom and place are kept from the start of the pinch, and each step works from them, not from
    // the step before: a start at zoom 3 and a scale of 2 give 6.
    mPinched = mAxis.TimeAt(x);
  }
  if (info.scale > 0) mAxis.ZoomTo(mPinchZoom * static_cast<double>(info.scale), x, mPinched);
  return true;
}

IRECT SampleView::Thumb() const {
  // A bar of 300 at zoom 4 has a thumb of 75; at zoom 20 it would be 15 and is kept at 30, but
  // never wider than the bar.
  const float width = std::min(std::max(mBar.W() / static_cast<float>(mAxis.Zoom()), kLeastThumb), mBar.W());
  const double way = 1 - mAxis.Shown();
  // The start is taken as a share of the way it can go, so even a widened thumb ends flush with
  // the bar. With everything in view there is no way, and nothing to divide by.
  const float at = way > 0 ? static_cast<float>(mAxis.Start() / way) * (mBar.W() - width) : 0;
  return IRECT::Sized(mBar.L + at, mBar.T, width, mBar.H());
}

bool SampleView::GrabBar(float x, float y) {
  if (!mBar.Grown(3).Contains(x, y)) return false;
  if (const IRECT thumb = Thumb(); x < thumb.L || x >= thumb.R)
    mAxis.ScrollTo(static_cast<double>((x - mBar.L) / mBar.W()) - mAxis.Shown() / 2);
  // Thumb() is asked again, as the view may just have jumped. From here on mGrip is no longer
  // negative, which is what marks the bar as held.
  mGrip = std::clamp(x - Thumb().L, 0.f, Thumb().W());
  return true;
}

void SampleView::PullBar(float x) {
  const float way = mBar.W() - Thumb().W();
  // Thumb() the other way round: from the thumb's left edge back to the start of the view.
  if (way > 0) mAxis.ScrollTo(static_cast<double>((x - mGrip - mBar.L) / way) * (1 - mAxis.Shown()));
}

// --- The picture

void SampleView::DrawGround(IGraphics& g) const {
  g.FillRect(look::kWindow, mPlot);
  for (int i = 0; i <= 4; ++i) {
    const float x = XOf(i / 4.0);
    if (IsInPlot(x)) g.DrawDottedLine(kLines, x, mPlot.T, x, mPlot.B);
  }
  g.DrawDottedLine(kMiddle, mPlot.L, mPlot.MidY(), mPlot.R, mPlot.MidY());
  g.DrawRect(kLines, mPlot);
}

void SampleView::DrawWave(IGraphics& g, const std::shared_ptr<const SampleBuffer>& sample,
                          double pulseWidth) {
  const float left = mAxis.XOf(0), height = kSwing * mPlot.H();
  const IRECT all{left, mPlot.MidY() - height / 2, left + Width(), mPlot.MidY() + height / 2};
  mWave.DrawBent(g, sample, pulseWidth, mReversed, all, mPlot, kWave);
  // Without a rectangle this lifts the clip region, so what is drawn next isn't cut to the wave.
  g.PathClipRegion();
}

void SampleView::DrawBar(IGraphics& g) const {
  g.FillRoundRect({40, 160, 160, 160}, mBar, mBar.H() / 2);
  g.FillRoundRect(mGrip >= 0 ? look::kFace : look::kFaceQuiet, Thumb(), mBar.H() / 2);
}

IRECT SampleView::LineBox(double place) const {
  const float x = XOf(place);
  return IsInPlot(x) ? IRECT{x - 2, mPlot.T, x + 2, mPlot.B} : IRECT{};
}

void SampleView::DrawPlayLine(IGraphics& g, double place) const {
  const float x = XOf(place);
  if (IsInPlot(x)) g.DrawLine({200, 255, 255, 255}, x, mPlot.T, x, mPlot.B, 2);
}

void SampleView::DrawMessage(IGraphics& g, const std::string& text) const {
  controls::DrawFittedText(g, {16, look::kTextQuiet, kMediumFont}, text, mPlot.Inset(8, 0));
}

}  // namespace editor
