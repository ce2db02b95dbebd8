#pragma once

#include <algorithm>

#include "framework/graphics/geometry.h"

namespace editor {

using iplug::igraphics::IRECT;

// Where everything lies in the sample editor. The panel with the fades' curves is there only for loops.
struct SampleEditorPlaces {
  static constexpr float kLeastHeight = 330;  // a lower card scrolls

  SampleEditorPlaces(const IRECT& card, bool loops);

  IRECT Button(int slot) const;  // in the upper row, from the right
  IRECT Curve(bool fadesOut, int shape) const;

  IRECT title, plot, bar, panel, done, resample;

 private:
  IRECT mLastButton;
  float mStep = 0;
};

}  // namespace editor
