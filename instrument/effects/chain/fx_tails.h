#pragma once

#include "instrument/effects/chain/fx_modulation.h"
#include "instrument/effects/chain/fx_sends.h"
#include "instrument/effects/chain/fx_stages.h"
#include "instrument/effects/chain/fx_values.h"
#include "instrument/effects/tail.h"

// Whether its mix is open, or something may open it. Not for volume pedals.
bool IsFXHeard(int slot, const FXValues& values, const FXLinks& links);

// Of one pedal, while it is heard. What its linked knobs can come to counts as well.
FXTail GetFXTail(int slot, const FXValues& values, const FXLinks& links, double tempo);

// Of all the pedals that a block goes into.
FXTail GetFXTail(const FXStages& stages, const FXSends& sends, const FXValues& values, const FXLinks& links,
                 int block, double tempo);
