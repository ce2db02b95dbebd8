#pragma once

#include <string>
#include <string_view>

#include "blocks/waves/curve.h"

namespace blocks {

// An envelope as its knobs set it. Times are in the unit of those knobs.
struct Envelope {
  enum Stage { kNone, kAttack, kDecay, kSustain, kRelease };
  double attack = 0, decay = 0, sustain = 1, release = 0;  // the sustain is a share

  bool operator==(const Envelope&) const = default;
};

// The line through an envelope, and where its stages end. Long and short times stay readable beside each
// other: the time axis isn't to scale.
struct EnvelopeCurve {
  EnvelopeCurve(const Envelope& envelope, const IRECT& plot);

  Curve points;
  float attackEnd, decayEnd, sustainEnd;
  float level;  // height of the sustain
};

// The whole picture, with one stage lit and its value in the corner.
void DrawAdsrCurve(Painter& g, const IRECT& box, const Envelope& envelope, std::string_view title,
                   Envelope::Stage lit, double value, IColor color);
std::string StageText(Envelope::Stage stage, double value);  // "D: 100.0 ms"

}  // namespace blocks
