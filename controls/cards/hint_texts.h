#pragma once

#include <span>
#include <string>

#include "framework/graphics/control.h"
#include "instrument/numbers/param_map.h"

// What help says: the name of a thing, a colon, and what it does. A control that says something about its
// spots itself (Control::HintAt) needs no line here.
namespace controls {

// From `first` on, every `step`-th number of `count` has this text.
struct HintRow {
  int first;
  const char* text;
  int count = 1, step = 1;
};

// The texts of a room.
struct HintTexts {
  std::span<const HintRow> blockParams = {};  // by BlockParam
  std::span<const HintRow> params = {};       // by the product's number
  std::span<const HintRow> tags = {};         // of controls without a parameter
};

const HintTexts& SharedHints();  // of what both products have

// All texts of a product. Earlier rooms win over later ones, and a parameter wins over a tag.
struct HintBook {
  std::span<const HintTexts* const> rooms;
  const ParamMap& params;
  // The parameter whose text it shares, as copies of a pedal do. null: none does.
  int (*original)(int param) = nullptr;
};
// Empty: nothing is known. -1: there is no parameter, or no tag.
std::string GetHintText(const HintBook& book, int param, int tag);
std::string HintOf(const HintBook& book, iplug::igraphics::IControl& control, float x, float y);

}  // namespace controls
