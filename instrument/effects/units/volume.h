#pragma once

#include "instrument/effects/fx_base.h"

// Leaves the sound as it is: a pedal that only has sends.
class FXVolume : public FXBase {
 private:
  void Clear() override {}
  void Apply(int, double) override {}
  void Render(double*, double*, int) override {}
};
