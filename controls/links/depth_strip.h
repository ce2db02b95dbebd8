#pragma once

#include <string>
#include <vector>

#include "controls/control.h"

namespace controls {

// The dials beside something that links move: one for each source, with the depth of its link, and a cross
// that removes it. Closed, only the first one is seen, small, between the knobs.
struct DepthStrip {
  static constexpr float kSlot = 37.5f, kRow = 76;  // what an open dial takes

  const Control* target = nullptr;
  int param = -1;
  bool isOfNoBlock = false;    // then an LFO's block is named too
  bool isHigh = false;         // a switch stands beside the lower half of its knob
  std::vector<Link> links;     // in their order
  IRECT area;                  // it stays in here
  float x = 0, y = 0;          // of the first dial
  float openX = 0, openY = 0;  // likewise, once they are open: the knob stays in view
  IRECT way;                   // from a knob to dials that open below its panel
  float unit = 1;              // larger in a zoomed section
  float open = 0;              // 0 to 1
  bool leftwards = false;
  int perRow = 1;  // those that don't fit go into another row

  // Beside this place. It opens where there is room; that of a knob above the canvas below all of its
  // neighbours.
  void PlaceBeside(const IRECT& place, const IRECT& canvas, bool isOnCanvas);

  struct Slot {
    float x = 0, y = 0, radius = 0;
    IRECT box, cross;
  };
  int Rows() const { return (static_cast<int>(links.size()) + perRow - 1) / perRow; }
  float RowY(int row) const;  // of its dials, once they are open
  Slot SlotOf(int link) const;
  IRECT Panel() const;                 // all slots, as far as they are open
  int SlotAt(float x, float y) const;  // -1: none
  bool Hits(float x, float y) const;

  bool operator==(const DepthStrip&) const = default;
};

// "M3", "L2"; "L4-2" is the fourth block's, on what belongs to no block.
std::string ShortName(const LinkSource& source, bool withBlock);
// What help says of a dial.
std::string AmountHint(const LinkSource& source);

}  // namespace controls
