#pragma once

#include "support/dsp/filter.h"

// The same filters for three sets of instructions, with equal results. All states hold `structure` already.
void RunFiltersBaseline(FilterState::Structure structure, const FilterSetup& setup,
                        const FilterChannel* channels, int count, int frames);
void RunFiltersAvx2(FilterState::Structure structure, const FilterSetup& setup, const FilterChannel* channels,
                    int count, int frames);
void RunFiltersAvx512(FilterState::Structure structure, const FilterSetup& setup,
                      const FilterChannel* channels, int count, int frames);
