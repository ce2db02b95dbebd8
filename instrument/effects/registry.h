#pragma once

#include <array>
#include <memory>
#include <span>

#include "instrument/effects/fx_base.h"
#include "instrument/effects/param_row.h"
#include "instrument/effects/tail.h"

// The kinds of effects, in the order that saved sounds count on: new kinds go to the end.
struct FXKind {
  const char* caption;
  std::span<const FXParamRow> params;
  std::unique_ptr<FXBase> (*make)();
  FXTail (*tail)(const double* values, double tempo);  // null for those that end with their input
};

inline constexpr int kFXKinds = 10;
const std::array<FXKind, kFXKinds>& FXRegistry();
