#pragma once

#include "framework/plugin/plugin.h"
#include "instrument/links/link.h"
#include "instrument/numbers/param_map.h"

// How much of its knob's way a link moves a parameter, for each 1 of its amount. Some knobs go further in one
// direction than in the other, and no knob goes beyond its end: so it depends on the amount and on where the
// knob stands.
double ReachOf(const iplug::Plugin& plugin, const Link& link, const ParamMap& params);
