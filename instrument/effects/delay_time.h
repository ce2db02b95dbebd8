#pragma once

#include "support/dsp/sync_steps.h"

// What the value of a delay-time parameter (1 to 2000) means while the delay follows the tempo. The sound,
// the length of its tail and the shown text all ask here.
constexpr const SyncStep& DelaySyncStep(double time) {
  return SyncStepAt((time - 1) / 1999);
}
