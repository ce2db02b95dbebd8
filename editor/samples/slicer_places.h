#pragma once

#include <algorithm>

#include "framework/graphics/geometry.h"

namespace editor {

using iplug::igraphics::IRECT;

// Where everything lies in the slicer. A film has a panel, as long as there is room for one.
struct SlicerPlaces {
  static constexpr float kLeastHeight = 260;  // a lower card scrolls

  SlicerPlaces(const IRECT& card, bool hasFilm);

  IRECT title, zoomOut, zoomIn, whole;
  IRECT film, picture, caption, range;  // the last three lie in the film's panel
  IRECT plot, bar, status, play, cancel, import;
};

}  // namespace editor
