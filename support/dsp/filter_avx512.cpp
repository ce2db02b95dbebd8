/*
 * Builds the shared kernel with AVX-512 instructions; without them enabled, it compiles to
 * nothing.
 */
#if defined(__AVX512F__)
#include "support/dsp/filter_kernel.inc"
#include "support/dsp/filter_kernels.h"

void RunFiltersAvx512(FilterState::Structure structure, const FilterSetup& setup,
                      const FilterChannel* channels, int count, int frames) {
  RunStructure(structure, setup, channels, count, frames);
}
#endif
