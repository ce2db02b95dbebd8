#pragma once

#include "instrument/effects/chain/fx_sends.h"
#include "instrument/effects/chain/fx_stages.h"
#include "instrument/effects/chain/fx_values.h"
#include "instrument/effects/tail.h"

// The longest tails of the pedals that a block goes into.
FXTail GetFXTail(const FXStages& stages, const FXSends& sends, const FXValues& values, int block,
                 double tempo);
