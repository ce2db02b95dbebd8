#pragma once

namespace editor {

// A stretch of time from left to right: how much of it is in view, and where each moment lies. Its user says
// what time is: beats, seconds or frames of a sample. Positions are UI units.
class TimeAxis {
 public:
  explicit TimeAxis(double length = 1, double mostZoom = 128) : mMostZoom(mostZoom) { SetLength(length); }

  // Where it lies on screen. What was on the left stays there.
  void Place(float left, float right);
  void SetLength(double length);
  // So much room can be scrolled into view behind the end, for what stands beside it. When nearly all is
  // shown it is less, or the beginning would be hidden for it.
  void SetMargin(float margin);

  float Left() const { return mLeft; }
  float Right() const { return mRight; }
  double Length() const { return mLength; }
  double Zoom() const { return mZoom; }    // 1 shows all of it
  double Start() const { return mStart; }  // the first moment in view
  double Shown() const { return mLength / mZoom; }
  double Density() const { return (mRight - mLeft) / Shown(); }  // units for each unit of time

  float XOf(double time) const { return mLeft + static_cast<float>((time - mStart) * Density()); }
  double TimeAt(float x) const { return mStart + (x - mLeft) / Density(); }
  double TimeAtLimited(float x) const;  // within the length
  bool Shows(double from, double to) const { return to >= mStart && from <= mStart + Shown(); }

  void ScrollTo(double start);
  void ScrollBy(float units) { ScrollTo(mStart + units / Density()); }
  // What lies at x stays there.
  void ZoomTo(double zoom, float x) { ZoomTo(zoom, x, TimeAt(x)); }
  // The moment comes to x, as far as the ends allow: a pinch keeps it between the fingers.
  void ZoomTo(double zoom, float x, double time);

 private:
  float mLeft = 0, mRight = 1, mMargin = 0;
  double mLength = 1, mZoom = 1, mStart = 0;
  double mMostZoom;
};

// The nearest multiple of a step, and the last one before. Without a step time stays as it is.
double SnapTo(double time, double step);
double SnapDown(double time, double step);
double SnapUp(double time, double step);  // the next one; a hair behind a multiple is none

}  // namespace editor
