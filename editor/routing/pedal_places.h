#pragma once

#include <bitset>
#include <vector>

#include "framework/graphics/geometry.h"
#include "instrument/effects/chain/fx_moves.h"
#include "instrument/effects/slots.h"

namespace editor {

using iplug::igraphics::IRECT;

// Where everything of the pedals lies on the routing card: a row for each, and a frame around those that play
// side by side. Picture, hand, hints and tests ask here.

struct PedalRow {
  int slot = 0;
  int stage = 0;
  IRECT box;                  // the row itself
  IRECT panel;                // below it, with a fader for each parameter; empty while it is folded
  std::vector<IRECT> faders;  // in the order of its table

  IRECT Grip() const { return box.FromLeft(16); }
  IRECT Title() const { return Cell(20, 92); }
  IRECT Send(int block) const { return Cell(118 + 30 * static_cast<float>(block), 26); }
  IRECT Button(int button) const { return Cell(362 + 42 * static_cast<float>(button), 38); }
  IRECT MixLabel() const { return Cell(498, 28); }
  IRECT Mix() const { return Cell(528, std::min(144.f, box.W() - 558)); }
  IRECT Remove() const { return {Mix().R + 5, box.T + 1, Mix().R + 23, box.B - 1}; }

 private:
  IRECT Cell(float left, float width) const { return IRECT::Sized(box.L + left, box.T, width, box.H()); }
};

struct PedalGroup {
  IRECT box;
  IRECT header;  // empty for a pedal that plays alone
  int pedals = 0;
};

struct PedalTarget {
  enum Kind { kNothing, kGrip, kTitle, kSend, kAll, kClear, kSum, kMix, kFader, kRemove, kGroup, kAdd };
  Kind kind = kNothing;
  int slot = -1;
  int index = 0;  // the block, the fader, or the stage

  bool operator==(const PedalTarget&) const = default;
};

struct PedalPlaces {
  std::vector<PedalGroup> groups;  // one for each stage
  std::vector<PedalRow> rows;
  IRECT none;  // says that there are none
  IRECT add;   // the button that adds one
  float width = 0, height = 0;

  PedalTarget Find(float x, float y) const;
  IRECT BoxOf(const PedalTarget& target) const;
  const PedalRow* RowOf(int slot) const;
  // What a drop means here: between two stages a new one, on a stage the end of it.
  FXPlace DropAt(float x, float y) const;
  IRECT DropBox(const FXPlace& place) const;
};

PedalPlaces PlacePedals(const FXStages& stages, const std::bitset<kFXSlots>& open, float x, float y,
                        float width);

}  // namespace editor
