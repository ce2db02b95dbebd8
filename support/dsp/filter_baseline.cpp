/*
 * Builds the shared kernel for the target's default instructions, with no condition around it.
 */
#include "support/dsp/filter_kernel.inc"
#include "support/dsp/filter_kernels.h"

void RunFiltersBaseline(FilterState::Structure structure, const FilterSetup& setup,
                        const FilterChannel* channels, int count, int frames) {
  RunStructure(structure, setup, channels, count, frames);
}
