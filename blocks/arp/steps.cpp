/*
 * Reads and edits the gate, pitch and velocity of sixteen steps so that tied steps act as one.
 * ChainOf finds the run of ties around a step, and the other methods work on that run: ValueAt
 * reads it, Set and Reset write it, Spread lays a single gate length over it. DraggedStep keeps no
 * state and turns a starting value and a distance into a new value.
 */
#include "blocks/arp/steps.h"

#include <algorithm>
#include <cmath>

namespace blocks {
namespace {

constexpr double kSilent = 0.001;  // a gate up to here
constexpr double kLeastLength = 0.05;
constexpr double kMostPitch = 24;

}  // namespace

// tied[s] joins s to s + 1, so the last entry is never looked at here.
ArpSteps::Chain ArpSteps::ChainOf(int step) const {
  Chain chain{step, step};
  while (chain.first > 0 && tied[static_cast<size_t>(chain.first - 1)]) --chain.first;
  while (chain.last < kCount - 1 && tied[static_cast<size_t>(chain.last)]) ++chain.last;
  return chain;
}

// Steps add up until one of them is silent.
double ArpSteps::ValueAt(Row row, int step) const {
  const Chain chain = ChainOf(step);
  const auto& values = rows[row];
  if (row != kGate) return values[static_cast<size_t>(chain.first)];
  double length = 0;
  for (int s = chain.first; s <= chain.last && values[static_cast<size_t>(s)] > kSilent; ++s) {
    // A step followed by a sounding one counts as full, whatever its own gate: 1, 1, 0.5 makes
    // 2.5.
    const bool goesOn = s < chain.last && values[static_cast<size_t>(s + 1)] > kSilent;
    length += goesOn ? 1 : values[static_cast<size_t>(s)];
  }
  return length;
}

// Full steps first, what remains on the last one.
void ArpSteps::Spread(const Chain& chain, double length) {
  if (length < kLeastLength) length = 0;
  // A length of 2.5 over four steps becomes 1, 1, 0.5, 0.
  for (int s = chain.first; s <= chain.last; ++s)
    rows[kGate][static_cast<size_t>(s)] = std::clamp(length - (s - chain.first), 0.0, 1.0);
}

void ArpSteps::ToggleTie(int step) {
  const auto at = static_cast<size_t>(step);
  tied[at] = !tied[at];
  if (!tied[at]) return;
  const Chain chain = ChainOf(step);
  // Runs backwards, so that a step just filled also fills the one before it: 0.5, 0, 0.7 becomes
  // 1, 1, 0.7.
  for (int s = chain.last; s > chain.first; --s) {
    if (rows[kGate][static_cast<size_t>(s)] > kSilent) rows[kGate][static_cast<size_t>(s - 1)] = 1;
  }
  for (const Row row : {kPitch, kVelocity}) Set(row, chain.first, ValueAt(row, chain.first));
}

void ArpSteps::Set(Row row, int step, double value, bool all) {
  const Chain chain = ChainOf(step);
  if (row == kPitch) value = std::round(value);
  if (!all) {
    if (row == kGate) return Spread(chain, value);
    std::fill_n(rows[row].begin() + chain.first, chain.Length(), value);
  } else if (row == kGate) {
    // The share that each step of the chain would have.
    const double share = std::clamp(value / chain.Length(), 0.0, 1.0);
    for (int s = 0; s < kCount; s = ChainOf(s).last + 1) {
      Spread(ChainOf(s), 0);
      rows[kGate][static_cast<size_t>(s)] = share;
    }
  } else {
    rows[row].fill(value);
  }
}

void ArpSteps::Reset(Row row, int step, bool all) {
  const Chain chain = all ? Chain{0, kCount - 1} : ChainOf(step);
  std::fill_n(rows[row].begin() + chain.first, chain.Length(), row == kPitch ? 0.0 : 1.0);
}

double DraggedStep(ArpSteps::Row row, double from, float way, bool fine, int chainLength) {
  switch (row) {
    // Rounds the sum, not the way: 12 units up from 0 are 2.4, so 2 semitones.
    case ArpSteps::kPitch:
      return std::clamp(std::round(from + way * (fine ? 0.05 : 0.2)), -kMostPitch, kMostPitch);
    case ArpSteps::kGate:
      return std::clamp(from + way * (fine ? 0.001 : 0.005), 0.0, static_cast<double>(chainLength));
    default:
      return std::clamp(from + way * 0.005, 0.0, 1.0);
  }
}

}  // namespace blocks
