#pragma once

#include <array>

namespace blocks {

// The sixteen steps of an arpeggiator, as a hand edits them. Tied steps are one chain: they share pitch and
// velocity, and their gates are one length, spread over them.
struct ArpSteps {
  static constexpr int kCount = 16;
  enum Row { kGate, kPitch, kVelocity, kRows };

  std::array<std::array<double, kCount>, kRows> rows{};  // 0 to 1, semitones, 0 to 1
  std::array<bool, kCount> tied{};                       // to the next step

  bool operator==(const ArpSteps&) const = default;

  struct Chain {
    int first, last;
    int Length() const { return last - first + 1; }
  };
  Chain ChainOf(int step) const;
  // What a drag on this step begins with: the chain's pitch, velocity or whole length.
  double ValueAt(Row row, int step) const;

  // Ties the step to the next one, or parts them. Steps that sound and are tied ring on into each other.
  void ToggleTie(int step);
  // Of the step's chain, or of all steps; `value` is what ValueAt tells.
  void Set(Row row, int step, double value, bool all = false);
  void Reset(Row row, int step, bool all = false);

 private:
  void Spread(const Chain& chain, double length);
};

// Where a drag has led after `way` units up.
double DraggedStep(ArpSteps::Row row, double from, float way, bool fine, int chainLength);

}  // namespace blocks
