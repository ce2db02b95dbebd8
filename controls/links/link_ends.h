#pragma once

#include <vector>

#include "controls/control.h"

namespace controls {

// Where a link ends on the window.
struct LinkEnd {
  IRECT place;
  int param = -1;
  bool isSeen = false;  // its control is; otherwise this is the way to it

  bool operator==(const LinkEnd&) const = default;
};

// To what a source is linked. What is scrolled away lies at the canvas' edge, what is hidden below the button
// or tab that leads there; what can't be reached from here is left out. Each place comes once.
std::vector<LinkEnd> FindLinkEnds(const Host& host, IGraphics& graphics, const LinkSource& source);
// The handle that stands for a source now. Empty: none does.
IRECT FindSourceHandle(const Host& host, IGraphics& graphics, const LinkSource& source);

// A link to kAnyOutput is one to any of the outputs.
bool IsLinked(const Host& host, const LinkSource& source, int param);

}  // namespace controls
