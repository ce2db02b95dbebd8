#pragma once

#include <array>
#include <memory>
#include <span>

#include "instrument/effects/fx_base.h"
#include "instrument/effects/param_row.h"
#include "instrument/effects/slots.h"
#include "instrument/effects/tail.h"

// The kinds of effects, in the order that saved sounds count on. They stay ten: slots.h tells why.
struct FXKind {
  const char* caption;
  int mixParam;  // the place of "Mix" among its parameters
  std::span<const FXParamRow> params;
  std::unique_ptr<FXBase> (*make)();
  FXTail (*tail)(const double* values, double tempo);  // null for those that end with their input
};

const std::array<FXKind, kFXKinds>& FXRegistry();
