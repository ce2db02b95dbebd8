#pragma once

#include <span>
#include <string>

#include "framework/plugin/color.h"
#include "instrument/effects/chain/fx_moves.h"
#include "instrument/effects/slots.h"

namespace pedals {

using iplug::IColor;

// A knob of a pedal: on the board in a grid of two columns, on the routing card a fader in this order.
struct PedalKnob {
  int param;                // of its kind, as FXRegistry counts them
  const char* caption;      // on the board
  const char* longCaption;  // on the card, where there is more room
  int cell;                 // on the board, row by row; -1: only the card has it
  enum Page { kAlways, kBasic, kAdvanced } page = kAlways;
};

// What all pedals of a kind have in common, wherever they are shown.
struct PedalKind {
  const char* title;
  const char* shortTitle;
  IColor color;
  std::span<const PedalKnob> knobs;
  int pageParam = -1;  // a switch that turns the page of its knobs: "BASIC" and "ADV"
};
const PedalKind& PedalKindOf(int slot);

// With its number from the second one on: "EQ", "EQ 2"; "Volume 1".
std::string PedalTitle(int slot);
std::string ShortPedalTitle(int slot);

// What letting go a pedal there would do. Where it `playsInLine`, those of one stage follow each other.
const char* DropText(const FXPlace& place, bool playsInLine = false);

// Of a block, where its share in a pedal is shown.
IColor BlockColor(int block);

// Numbers in the product's list, -1 where the pedal has none.
int MixParamOf(int slot);
inline int PageParamOf(int slot) {
  return FXParamNumber(slot, PedalKindOf(slot).pageParam);
}

}  // namespace pedals
