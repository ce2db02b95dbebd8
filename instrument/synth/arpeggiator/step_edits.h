#pragma once

#include <array>

#include "instrument/synth/arpeggiator/arp_settings.h"

// The sixteen steps of an arpeggiator as a hand edits them. Tied steps are one long note: they have one pitch
// and one velocity, and a length that fills one step after the other.
struct ArpSteps {
  static constexpr int kCount = ArpSettings::kSteps;

  enum Row { kGate, kPitch, kVelocity, kRows };
  std::array<std::array<double, kCount>, kRows> values;
  std::array<bool, kCount> tied{};  // to the next step

  ArpSteps();  // those of a new sound
  bool operator==(const ArpSteps&) const = default;
  double Gate(int step) const { return values[kGate][step]; }
};

struct StepChain {
  int first = 0, last = 0;
  int Length() const { return last - first + 1; }
};
StepChain ChainOf(const ArpSteps& steps, int step);

// Ties a step to the next one, or lets it go. Steps that become tied take pitch and velocity of the first.
void ToggleTie(ArpSteps& steps, int step);

// What a drag starts from: the value of a step's chain, for the gate the length of all of it, in steps.
double StepValue(const ArpSteps& steps, ArpSteps::Row row, int step);
// Where a hand has come that moved up by `way` units. `fine` is for exact work.
double DraggedStep(ArpSteps::Row row, double start, double way, bool fine);
// Gives the value to the step's chain, or to all steps.
void SetStep(ArpSteps& steps, ArpSteps::Row row, int step, double value, bool all);
void ResetStep(ArpSteps& steps, ArpSteps::Row row, int step, bool all);
