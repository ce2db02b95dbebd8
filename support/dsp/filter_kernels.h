#pragma once

#include "support/dsp/filter.h"

// The same filters for three sets of instructions. The wide ones give equal results, the first one the same
// sound. All states hold `structure` already.
void RunFiltersBaseline(FilterState::Structure structure, const FilterSetup& setup,
                        const FilterChannel* channels, int count, int frames);
void RunFiltersAvx2(FilterState::Structure structure, const FilterSetup& setup, const FilterChannel* channels,
                    int count, int frames);
void RunFiltersAvx512(FilterState::Structure structure, const FilterSetup& setup,
                      const FilterChannel* channels, int count, int frames);
