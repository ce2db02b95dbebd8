/*
 * Builds the shared kernel with AVX2 instructions; without them enabled, it compiles to nothing.
 */
#if defined(__AVX2__)
#include "support/dsp/filter_kernel.inc"
#include "support/dsp/filter_kernels.h"

void RunFiltersAvx2(FilterState::Structure structure, const FilterSetup& setup, const FilterChannel* channels,
                    int count, int frames) {
  RunStructure(structure, setup, channels, count, frames);
}
#endif
