#pragma once

#include <span>
#include <string>

#include "blocks/services/block_services.h"
#include "controls/card_stack.h"
#include "controls/control.h"

// The window is laid out by tables. To add a control, add a row to the table of its panel. To add a panel,
// write its table, and if it moves with the window, the function that arranges it; then name both beside the
// others. There is no other place to go: the editor builds, places, hides and tags controls by their rows.
namespace blocks {

using namespace controls;  // and with it the names of the framework

struct Services;
struct Row;

// What is known when a control is made.
struct Making {
  const Row& row;
  const Services& services;
  int block = -1, section = -1;  // -1: none
  int param = -1;                // its number in the product's list
  IRECT box;
};
std::string Caption(const Making& making);
using Maker = IControl* (*)(const Making& making);

// One control. A block's rows are stamped out eight times: boxes are counted from the block's left edge,
// parameters are the block's own, "{}" in a caption is its number.
struct Row {
  Maker make = nullptr;
  IRECT box;
  int param = -1;
  const char* caption = "";
  IColor color = COLOR_TRANSPARENT;
  Page page = Page::kAlways;
  int tag = -1, tagStep = 1;  // the first block's, and the way to the next one's
  int option = 0;             // whatever else the maker wants to know
  bool isExtra = false;       // the effect plug-in's layers do without it

  constexpr Row On(Page itsPage) const {
    Row row = *this;
    row.page = itsPage;
    return row;
  }
  constexpr Row Tagged(int first, int step = 1) const {
    Row row = *this;
    row.tag = first;
    row.tagStep = step;
    return row;
  }
  constexpr Row Extra() const {
    Row row = *this;
    row.isExtra = true;
    return row;
  }
  constexpr Row Option(int itsOption) const {
    Row row = *this;
    row.option = itsOption;
    return row;
  }
};

// --- Rows that many tables use

// A whole knob: caption, dial, value and rings. (x, y) is the left top corner of its 58 units wide place.
Row Knob(int param, const char* caption, float x, float y, IColor color);
// A button that stays down, with its lamp to the right of the face.
// Where it says something else when it is off, both captions stand side by side: "Hz|Sync".
Row Toggle(int param, const char* caption, const IRECT& face);
// One with more places, whose captions stand side by side: "Off|Slow|Fast".
Row Cycle(int param, const char* captions, const IRECT& face);
Row BigToggle(int param, const IRECT& face);  // "ON" and "OFF", without a lamp
// A lamp-less button for one value of a parameter, and a menu of all.
Row Choice(int param, int value, const char* caption, const IRECT& box);
Row Menu(int param, const IRECT& box);
Row Panel(const IRECT& box, IColor color);
// What a section of a block lies on, and the header over it. They tell whether the block feeds another one.
Row Ground(const IRECT& section);
Row HeaderGround(const IRECT& box);
Row Text(const char* text, const IRECT& box, int size, IColor color);  // from the left
// A copy button for a section of this kind (CopiedSection::Kind).
Row Copy(int kind, float x, float y);
// On the display of a wave, the oscillator's or that of the page's LFO.
Row WaveMenu(const IRECT& display);
Row CurveOver(const IRECT& display);  // of its envelope, while that is set
// Its buttons, counted from the right.
Row Pencil(const IRECT& display, int place, bool ofSample);
Row Mirror(const IRECT& display, int place);
Row NoiseSeed(const IRECT& display, int place);
Row Marker(const IRECT& display, int mark);  // as SampleMarks counts them
// A small switch on the cap of the knob that lies at (x, y).
Row Snap(int param, const char* caption, float knobX, float knobY);
// The triangle that sticks out below the glide knob at (x, y). It comes before the knob.
Row AlwaysGlide(float knobX, float knobY);
// A button that opens and closes a card. It is dark while there is none.
Row Opens(CardId card, const char* caption, const IRECT& box = {});
// The title of a section; a click zooms the section to the whole canvas and back.
Row Title(const char* caption, const IRECT& box);
// What lies over a section, last in its table: the veil of blocks that are off, and the mark of a place where
// a copy can be put down.
Row Veil(const IRECT& section);
Row PasteMark(const IRECT& section, int copiedKind);

}  // namespace blocks
