/*
 * Treats tied neighbours as one chain, which ChainOf finds from the ties around a step, so an edit
 * may start from whichever step of it was touched. A drag reads StepValue, moves it with
 * DraggedStep and writes it back with SetStep. Pitch and velocity are read from the chain's first
 * step and written to all of it, while a gate length is summed up and spread out again.
 */
#include "instrument/synth/arpeggiator/step_edits.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kSilent = 0.001, kLeastLength = 0.05, kMostSemitones = 24;

// Full steps first, the rest on the last one.
void SpreadLength(ArpSteps& steps, const StepChain& chain, double length) {
  // The limit applies to the whole length, not to what is left for the last step: 0.03 silences
  // the chain, but 2.03 over three steps gives 1, 1, 0.03. What exceeds the chain is cut by the
  // clamp.
  if (length < kLeastLength) length = 0;
  for (int s = chain.first; s <= chain.last; ++s)
    steps.values[ArpSteps::kGate][s] = std::clamp(length - (s - chain.first), 0.0, 1.0);
}

}  // namespace

ArpSteps::ArpSteps() {
  values[kGate].fill(1);
  values[kPitch].fill(0);
  values[kVelocity].fill(1);
}

StepChain ChainOf(const ArpSteps& steps, int step) {
  StepChain chain{step, step};
  while (chain.first > 0 && steps.tied[chain.first - 1]) --chain.first;
  while (chain.last + 1 < ArpSteps::kCount && steps.tied[chain.last]) ++chain.last;
  return chain;
}

void ToggleTie(ArpSteps& steps, int step) {
  if (step < 0 || step + 1 >= ArpSteps::kCount) return;
  steps.tied[step] = !steps.tied[step];
  if (!steps.tied[step]) return;
  const StepChain chain = ChainOf(steps, step);
  auto& gates = steps.values[ArpSteps::kGate];
  // Backwards, so that a step just filled also fills the one before it: gates of 0, 0, 0.5 become
  // 1, 1, 0.5, one note without a gap.
  for (int s = chain.last; s > chain.first; --s) {
    if (gates[s] > kSilent) gates[s - 1] = 1;
  }
  for (const ArpSteps::Row row : {ArpSteps::kPitch, ArpSteps::kVelocity})
    std::fill(&steps.values[row][chain.first], &steps.values[row][chain.last] + 1,
              steps.values[row][chain.first]);
}

double StepValue(const ArpSteps& steps, ArpSteps::Row row, int step) {
  const StepChain chain = ChainOf(steps, step);
  if (row != ArpSteps::kGate) return steps.values[row][chain.first];
  double length = 0;
  // Ends at the first silent step. One that leads on to a sounding step counts in full, so 0.4 and
  // 0.5 give 1.5.
  for (int s = chain.first; s <= chain.last && steps.Gate(s) > kSilent; ++s) {
    const bool goesOn = s < chain.last && steps.Gate(s + 1) > kSilent;
    length += goesOn ? 1 : steps.Gate(s);
  }
  return length;
}

double DraggedStep(ArpSteps::Row row, double start, double way, bool fine) {
  switch (row) {
    case ArpSteps::kPitch:
      return std::clamp(std::round(start + way * (fine ? 0.05 : 0.2)), -kMostSemitones, kMostSemitones);
    case ArpSteps::kGate:
      return std::max(start + way * (fine ? 0.001 : 0.005), 0.0);
    default:
      return std::clamp(start + way * 0.005, 0.0, 1.0);
  }
}

void SetStep(ArpSteps& steps, ArpSteps::Row row, int step, double value, bool all) {
  const StepChain chain = ChainOf(steps, step);
  if (row == ArpSteps::kGate) {
    if (!all) return SpreadLength(steps, chain, value);
    // Every chain begins with what one step of this one has.
    const double gate = std::clamp(value / chain.Length(), 0.0, 1.0);
    // A length of 1.5 on a chain of two gives 0.75 to each chain's first step, and 0 to those tied
    // behind it.
    for (int s = 0; s < ArpSteps::kCount; ++s) steps.values[row][s] = s > 0 && steps.tied[s - 1] ? 0 : gate;
    return;
  }
  const int first = all ? 0 : chain.first, last = all ? ArpSteps::kCount - 1 : chain.last;
  std::fill(&steps.values[row][first], &steps.values[row][last] + 1, value);
}

void ResetStep(ArpSteps& steps, ArpSteps::Row row, int step, bool all) {
  static const ArpSteps kNew;
  const StepChain chain = all ? StepChain{0, ArpSteps::kCount - 1} : ChainOf(steps, step);
  std::copy(&kNew.values[row][chain.first], &kNew.values[row][chain.last] + 1,
            &steps.values[row][chain.first]);
}
