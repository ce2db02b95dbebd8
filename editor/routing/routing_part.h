#pragma once

#include <algorithm>
#include <string>

#include "framework/graphics/graphics.h"

namespace editor {

using namespace iplug;
using namespace iplug::igraphics;

// What a part of the routing card asks of the card.
class RoutingTable {
 public:
  virtual ~RoutingTable() = default;

  virtual void Redraw() = 0;
  virtual void Rearrange() = 0;  // what the part takes has changed: all parts are placed anew
  // Its choice comes to OnMenu of the part that opens it. `anchor` is in the part's units.
  virtual void OpenMenu(IPopupMenu& menu, const IRECT& anchor) = 0;
  virtual void BringIntoSight(const IRECT& box) = 0;   // likewise
  virtual IRECT OnWindow(const IRECT& box) const = 0;  // where a place of a part is
  virtual IGraphics& Window() const = 0;
  virtual Plugin& Instrument() const = 0;
};

// Where the hand is, in the part's units.
struct RoutingPointer {
  float x = 0, y = 0;
  float dX = 0, dY = 0;  // since the last event, in the window's units: a zoomed fader needs the same way
  IMouseMod mod;
};

// One of the sections that lie below each other on the routing card: the oscillators, the pedals. The card
// scrolls and zooms them. Places are units at a zoom of 1, and the picture is painted with the zoom on: a
// part draws its boxes as they are, and compares the pointer with them.
class RoutingPart {
 public:
  virtual ~RoutingPart() = default;

  virtual const char* Title() const = 0;
  // From its left top corner on. `width` is what can be seen at once. Returns what the part takes; its places
  // stay until the next call, which comes with every scrolling.
  struct Size {
    float width = 0, height = 0;
  };
  virtual Size PlaceAt(float x, float y, float width) = 0;
  virtual void Paint(IGraphics& g, const IRECT& seen) = 0;  // what lies outside needn't be drawn
  // What the hand holds, over all parts. Beside the pointer, so that one sees where it is going.
  virtual void PaintCarried(IGraphics& g, const IRECT& seen) {}

  virtual void Open(int block) {}  // for this one, or -1
  virtual IRECT BoxOf(int block) const { return {}; }
  // Once a frame while the card is open. The sound may have changed under it: ask for what is due then.
  virtual void Follow() {}

  // --- The hand. A part that takes the press hears all of it, wherever it goes.
  virtual bool Press(const RoutingPointer& at) { return false; }
  virtual bool DoubleClick(const RoutingPointer& at) { return Press(at); }
  virtual void Pull(const RoutingPointer& at) {}
  virtual void Release(const RoutingPointer& at) {}
  // An undo, another sound or the card's end comes in the middle: what was carried goes back to its place.
  virtual void Cancel() {}
  virtual bool Carries() const {
    return false;
  }                                        // something that scrolls the card when it is held at an edge
  virtual void Hover(float x, float y) {}  // also where there is nothing of the part
  virtual std::string HintAt(float x, float y) const { return {}; }
  virtual int ParamAt(float x, float y) const { return -1; }  // by the product's number

  // --- Menus. What the pointer rests on comes first, then the choice; null: none was made.
  virtual void OnMenuPreview(const IPopupMenu::Item& item) {}
  virtual void OnMenuCancel() {}
  virtual void OnMenu(const IPopupMenu::Item* item) {}

  virtual void FoldAll() {}

  // A box of this size below the pointer, in sight. It never lies above: there is the name of what one aims
  // at.
  static IRECT BoxInHand(float x, float y, float width, float height, const IRECT& seen) {
    const float left = std::clamp(x + 14, seen.L, std::max(seen.R - width, seen.L));
    return IRECT::Sized(left, std::min(y + 20, seen.B - height), width, height);
  }

  void LieOn(RoutingTable& table) { mTable = &table; }

 protected:
  RoutingTable& Table() const { return *mTable; }

 private:
  RoutingTable* mTable = nullptr;
};

}  // namespace editor
