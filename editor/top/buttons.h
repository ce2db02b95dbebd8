#pragma once

#include "blocks/layout/row.h"

namespace editor {

using namespace blocks;

// The buttons of the top panel, but for those of the presets.
enum class TopButton {
  kMode,  // full, compact, minimal and full again; with the right button the other way round
  kAlt,
  kHideKeys,
  kBigKeys,
  kUndo,
  kRedo,
  kPanic,
  kSettings,
  kSpectral,
  kEffects,
  kMacros,
  kNews
};
Row Button(TopButton button, int tag, const IRECT& box);

}  // namespace editor
