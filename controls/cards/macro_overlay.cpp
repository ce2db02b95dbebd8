/*
 * Fills a strip with a knob, a name and a link button for each of eight macros. OnAttached makes
 * these controls without a place, and OnResize places them in a grid chosen by the strip's width.
 * HeightFor reads the same table, so the height it tells fits the rows that OnResize lays out.
 */
#include "controls/cards/macro_overlay.h"

#include <algorithm>

#include "controls/header_tags.h"
#include "controls/knob.h"
#include "controls/links/source_controls.h"
#include "controls/macro_label.h"
#include "instrument/links/palette.h"
#include "instrument/numbers/param_ids.h"

namespace controls {
namespace {

struct Grid {
  float from;  // width of the window
  int columns, rows;
  float height, label, leastKnob, mostKnob;
};
// Widest first, because GridFor takes the first row that the width reaches: 500 gives 4 columns in
// 2 rows, 138 high. The last row must start at 0, or a narrow window would find none and the end
// of the table would be read.
constexpr Grid kGrids[] = {
    {680, 8, 1, 80, 20, 36, 52}, {360, 4, 2, 138, 18, 32, 44}, {0, 2, 4, 260, 18, 32, 44}};

const Grid& GridFor(float width) {
  return *std::find_if(std::begin(kGrids), std::end(kGrids),
                       [&](const Grid& grid) { return width >= grid.from; });
}

constexpr float kLink = 15;

}  // namespace

float MacroOverlay::HeightFor(float width) {
  return GridFor(width).height;
}

std::string MacroOverlay::HintAt(float x, float y) const {
  return CloseBox().Contains(x, y) ? "Hide Macros: Close the macro control panel."
                                   : "Macros: Adjust the eight macro controls and their modulation links.";
}

void MacroOverlay::OnAttached() {
  for (int macro = 0; macro < 8; ++macro) {
    Macro& part = mParts[static_cast<size_t>(macro)];
    part.knob =
        Add(new ModulatableKnob(mHost, {}, GlobalParam::kMacro + macro, "", UIConstants::kMacroColors[macro]),
            HeaderTag::kCardMacro + macro);
    part.name = Add(new MacroLabelControl(mHost, mMacros, {}, macro), HeaderTag::kCardMacroName + macro);
    part.link = Add(new MacroLinkButton(mHost, {}, macro), HeaderTag::kCardMacroLink + macro);
  }
}

void MacroOverlay::OnResize() {
  const Grid& grid = GridFor(mRECT.W());
  for (int macro = 0; macro < 8; ++macro) {
    const Macro& part = mParts[static_cast<size_t>(macro)];
    // Before OnAttached there are no controls to place.
    if (!part.knob) return;
    const IRECT cell = Cell(macro, grid.columns, grid.rows);
    // The knob gets what the name leaves in height and the link button in width. A cell 99 wide
    // and 74 high in the one-row grid gives min(74 - 20 - 5, 99 - 15 - 6) = 49, which lies within
    // 36 to 52.
    const float room = std::min(cell.H() - grid.label - 5, std::max(cell.W() - kLink - 6, 20.f));
    const float size = std::clamp(room, grid.leastKnob, grid.mostKnob);
    // Link button and knob are centred as a pair, but don't pass the cell's left edge.
    const float left = std::max(cell.L + 2, cell.MidX() - (size + kLink + 2) / 2);
    const IRECT knob = IRECT::Sized(left + kLink + 2, cell.T + 2, size, size);
    // The name may be 8 wider than the knob on either side, and is cut at the cell's borders.
    const float half = std::max(44.f, size + 16) / 2;
    part.knob->Place(knob);
    part.link->Place(IRECT::Around(left + kLink / 2, knob.MidY(), kLink, kLink));
    part.name->Place({std::max(cell.L + 1, knob.MidX() - half), knob.B + 1,
                      std::min(knob.MidX() + half, cell.R - 1),
                      std::min(knob.B + 1 + grid.label, cell.B - 1)});
  }
}

}  // namespace controls
