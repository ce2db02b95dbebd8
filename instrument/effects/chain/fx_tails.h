#pragma once

#include "instrument/effects/chain/fx_sends.h"
#include "instrument/effects/chain/fx_stages.h"
#include "instrument/effects/chain/fx_values.h"
#include "instrument/effects/tail.h"

// Of all the pedals that a block goes into. Echoes of echoes come later and later: the spans of stages that
// follow each other add up.
FXTail GetFXTail(const FXStages& stages, const FXSends& sends, const FXValues& values, int block,
                 double tempo);
