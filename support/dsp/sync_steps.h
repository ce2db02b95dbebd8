#pragma once

#include <array>

// Lengths that follow the tempo. One table serves LFOs, arpeggiators, delays and the texts that show them:
// "1/1" lasts one beat everywhere.
struct SyncStep {
  double beats;
  const char* label;
};

inline constexpr std::array<SyncStep, 32> kSyncSteps{{
    {32, "32/1"},
    {16, "16/1"},
    {8, "8/1"},
    {6, "6/1"},
    {4, "4/1"},
    {3, "3/1"},
    {2, "2/1"},
    {1.5, "1/1 D"},
    {1, "1/1"},
    {2.0 / 3, "1/1 T"},
    {0.75, "1/2 D"},
    {0.5, "1/2"},
    {1.0 / 3, "1/2 T"},
    {0.375, "1/4 D"},
    {0.25, "1/4"},
    {1.0 / 6, "1/4 T"},
    {0.1875, "1/8 D"},
    {0.125, "1/8"},
    {1.0 / 12, "1/8 T"},
    {0.09375, "1/16 D"},
    {0.0625, "1/16"},
    {1.0 / 24, "1/16 T"},
    {0.046875, "1/32 D"},
    {0.03125, "1/32"},
    {1.0 / 48, "1/32 T"},
    {0.0234375, "1/64 D"},
    {0.015625, "1/64"},
    {1.0 / 96, "1/64 T"},
    {0.0078125, "1/128"},
    {0.00390625, "1/256"},
    {0.001953125, "1/512"},
    {0.0009765625, "1/1024"},
}};

// The step that a rate or time selects by its normalised position (0 to 1; anything else is limited).
constexpr int SyncStepIndex(double position) {
  if (!(position > 0)) return 0;  // not a number too
  return position < 1 ? static_cast<int>(position * 31.999) : 31;
}
constexpr const SyncStep& SyncStepAt(double position) {
  return kSyncSteps[SyncStepIndex(position)];
}
