#pragma once

#include "support/dsp/sync_steps.h"

// What a delay-time parameter (1 to 2000) says: milliseconds, or a place in the table of tempo steps. The
// sound, the length of its tail and the shown text all ask here.
constexpr const SyncStep& DelaySyncStep(double time) {
  return SyncStepAt((time - 1) / 1999);
}
constexpr double DelaySeconds(double time, bool synced, double beatsPerMinute) {
  if (!synced) return time * 0.001;
  return DelaySyncStep(time).beats * 60 / (beatsPerMinute > 10 ? beatsPerMinute : 10);
}
