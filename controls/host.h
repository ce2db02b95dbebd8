#pragma once

#include <vector>

#include "controls/link_gesture.h"
#include "framework/graphics/events.h"
#include "framework/graphics/geometry.h"
#include "instrument/numbers/param_map.h"

namespace controls {

using namespace iplug;
using namespace iplug::igraphics;

class Control;

// What the pointer rests on, told by the control that is there.
struct Hovered {
  enum Kind { kNothing, kParam, kControl, kBlockTab, kSectionTab };
  Kind kind = kNothing;
  int number = -1;  // the parameter, the control's tag, the block or the section

  bool operator==(const Hovered&) const = default;
};

// What a control asks of the product that it belongs to: the instrument, the effect, or a small one in a
// test. Values, their texts and undo go through the framework and need none of it. [UI thread]
class Host {
 public:
  virtual ~Host() = default;

  // --- Parameters
  virtual const ParamMap& Params() const = 0;
  int NumberOf(int block, int param) const { return Params().NumberOf(block, param); }

  // --- Modulation
  virtual const std::vector<Link>& Links() const = 0;  // all of them
  virtual const std::vector<Link>& LinksTo(int param) const = 0;
  // What the source gives to this parameter now, -1 to 1, before the link weighs it.
  virtual double LiveValue(const LinkSource& source, int param) const = 0;
  // How much of its knob's way a link moves a parameter, for each 1 of its amount; may depend on that.
  virtual double ReachOf(const Link& link) const = 0;
  // Whether a link would be heard, and does no harm; those that are there can always be changed.
  virtual bool CanLink(const LinkSource& source, int param) const { return false; }
  // An amount of 0 removes the link. One undo step each, or together with all that is done while an edit is
  // open.
  virtual void SetLink(const LinkSource& source, int param, double amount) {}
  // Makes a full link beside those that are there, or removes this one.
  void ToggleLink(const LinkSource& source, int param);
  virtual void BeginLinkEdit() {}
  virtual void EndLinkEdit() {}

  // --- The canvas that blocks lie on
  virtual bool IsOpenGround(float x, float y) const = 0;     // no panel lies over it
  virtual IRECT CanvasArea() const { return {}; }            // of the window; empty without a canvas
  virtual IRECT CanvasPane() const { return CanvasArea(); }  // without its scroll bars
  virtual void TurnWheel(float x, float y, const IMouseMod& mod, float d) = 0;
  virtual void PanCanvas(float x, float y) = 0;   // takes over the press of the control that calls it
  virtual void PullCanvas(float dX, float dY) {}  // with two fingers
  // The end of a link is held over the canvas. Near an edge, that brings what lies beyond.
  virtual void CarryOverCanvas(float x, float y) {}
  virtual void EndCarry() {}
  // Of a control that is scrolled away: the spot at the canvas' edge that is nearest to it. Empty when
  // scrolling wouldn't show it.
  virtual IRECT EdgeTowards(const Control& control) const { return {}; }
  virtual void ToggleZoom(int group) = 0;  // of a section, numbered by the canvas
  virtual void ShowBlock(int block) {}
  virtual uint8_t FocusedBlocks() const { return 0xFF; }  // that keys play, bit by bit

  // --- What goes on, each thing with a place of its own
  Hovered hovered;
  bool altLatched = false;  // as if Alt were held
  bool helps = false;       // help mode: things explain themselves
  LinkGesture link{*this};

  bool ReachesAllBlocks(const IMouseMod& mod) const { return mod.A || altLatched; }
};

}  // namespace controls
