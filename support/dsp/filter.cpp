/*
 * Chooses the structure that a setup runs, prepares each channel's state for it and hands all
 * channels to one kernel. The kernel is picked by what the processor can do and by the number of
 * channels. StereoFilter is the same path with two channels that share their cutoff and resonance
 * rows.
 */
#include "support/dsp/filter.h"

#include "support/dsp/cpu.h"
#include "support/dsp/filter_kernels.h"

FilterState::Structure FilterState::For(const FilterSetup& setup) {
  const bool high = setup.type == FilterType::kHighPass;
  if (setup.type == FilterType::kOff) return kNone;
  switch (setup.style) {
    case FilterStyle::kLadder:
      return high && !setup.plainLadderHighPass ? kLadderHighPass : kLadder;
    case FilterStyle::kDiode:
    case FilterStyle::kStateVariable:
      return kStateVariable;
    case FilterStyle::kElliptic:
      return high                                  ? kEllipticHighPass
             : setup.type == FilterType::kBandPass ? kEllipticBandPass
                                                   : kEllipticLowPass;
  }
  return kNone;
}

int FilterState::ValueCount(Structure structure) {
  // Indexed by Structure, so the order must follow the enum, and no count may exceed kMaxValues.
  constexpr int kCounts[] = {0, 6, 4, 4, 12, 12, 20};
  return kCounts[structure];
}

void ProcessFilters(const FilterSetup& setup, const FilterChannel* channels, int count, int frames) {
  const FilterState::Structure structure = FilterState::For(setup);
  if (structure == FilterState::kNone || count <= 0 || frames <= 0) return;
  for (int i = 0; i < count; ++i) {
    FilterState& state = *channels[i].state;
    if (state.structure == structure) continue;
    // Values of another structure would mean something else here. Reset also clears the structure,
    // so it has to come before the assignment.
    state.Reset();
    state.structure = structure;
  }
#if defined(__x86_64__)
  // The processor is asked once, on the first call that gets this far.
  static const auto few = HasAvx2() ? RunFiltersAvx2 : RunFiltersBaseline;
  static const auto many = HasAvx512() ? RunFiltersAvx512 : few;
  // Up to 8 channels would leave half of a 16-float register empty, so they stay with the narrower
  // kernel.
  const auto run = count > 8 ? many : few;
#else
  constexpr auto run = RunFiltersBaseline;
#endif
  run(structure, setup, channels, count, frames);
}

void StereoFilter::Reset() {
  for (FilterState& state : mStates) state.Reset();
}

void StereoFilter::Process(const FilterSetup& setup, float* left, float* right, const float* cutoff,
                           const float* resonance, int frames) {
  const FilterChannel channels[] = {{left, cutoff, resonance, &mStates[0]},
                                    {right, cutoff, resonance, &mStates[1]}};
  ProcessFilters(setup, channels, 2, frames);
}
