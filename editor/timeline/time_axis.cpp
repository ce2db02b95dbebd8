/*
 * Maps moments to screen positions for a view given by length, zoom and start. Changes of place,
 * length, margin or zoom end in ScrollTo, which puts the start back within its limits.
 */
#include "editor/timeline/time_axis.h"

#include <algorithm>
#include <cmath>

namespace editor {

void TimeAxis::Place(float left, float right) {
  mLeft = left;
  mRight = std::max(right, left + 1);
  ScrollTo(mStart);
}

void TimeAxis::SetLength(double length) {
  mLength = std::isfinite(length) ? std::max(length, 1e-6) : 1;
  ScrollTo(mStart);
}

void TimeAxis::SetMargin(float margin) {
  mMargin = margin;
  ScrollTo(mStart);
}

double TimeAxis::TimeAtLimited(float x) const {
  return std::clamp(TimeAt(x), 0.0, mLength);
}

void TimeAxis::ScrollTo(double start) {
  // With all in view nothing is hidden, so the last start is 0 and the margin adds nothing.
  const double hidden = mLength - Shown(), last = hidden + std::min({mMargin / Density(), Shown(), hidden});
  mStart = std::clamp(std::isfinite(start) ? start : 0, 0.0, std::max(last, 0.0));
}

void TimeAxis::ZoomTo(double zoom, float x, double time) {
  x = std::clamp(x, mLeft, mRight);
  mZoom = std::isfinite(zoom) ? std::clamp(zoom, 1.0, mMostZoom) : 1;
  // Density already follows the new zoom here, so the start fits the new scale.
  ScrollTo(time - (x - mLeft) / Density());
}

double SnapTo(double time, double step) {
  return step > 0 ? std::round(time / step) * step : time;
}

double SnapDown(double time, double step) {
  return step > 0 ? std::floor(time / step) * step : time;
}

double SnapUp(double time, double step) {
  constexpr double kHair = 0.0001;
  return step > 0 ? std::ceil(time / step - kHair) * step : time;
}

}  // namespace editor
