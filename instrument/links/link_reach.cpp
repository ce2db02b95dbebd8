/*
 * Works out how far a link moves its knob, as a part of the knob's way for an amount of 1. StepOf
 * finds what a block adds to one of its parameters, either as such a part or in the parameter's
 * own units; ReachOf chooses the step for macros and other global parameters itself. Parts only
 * need the factor of the source, while units are tried out from where the knob stands.
 */
#include "instrument/links/link_reach.h"

#include <algorithm>
#include <cmath>

#include "instrument/links/link_model.h"
#include "instrument/numbers/mod_source.h"

namespace {

using P = BlockParam;

// What a block adds to a parameter for each 1 that it receives.
struct Step {
  ParamRange params;
  double way = 1;    // a part of the knob's
  double units = 0;  // or its own, where these aren't evenly spread over the knob
};

// The others go their whole way.
constexpr Step kSteps[] = {
    {{P::kVolume, P::kVolume}, 0, 100},
    {{P::kTune, P::kPulseWidth}, 0.5},
    {{P::kUnison, P::kUnison}, 63. / 64},
    {{P::kDetune, P::kDetune}, 1. / 3},
    {{P::kSustain, P::kSustain}, 0.5},
    {{P::kGlissando, P::kPan}, 0.5},
    {{P::kVelSens, P::kVelSens}, 0.5},
    {{P::kResonance, P::kFilterEnvAmount}, 0.5},
    {{P::kFilterSustain, P::kFilterSustain}, 0.5},
    {{P::kFXBias, P::kFXBias}, 0.5},
    {{P::kBitDepth, P::kBitDepth}, 16. / 30},
    {{P::kRateRedux, P::kRateRedux}, 50. / 99},
    {{P::kJitter, P::kJitter}, 0.5},
    {{P::kStepTrigger, P::kStepTrigger}, 0.5},
};
constexpr double kCutoffOctaves = 4, kDriveFilterOctaves = 5, kArpHertz = 99.9, kLfoMilliseconds = 5000;

double Octaves(const iplug::IParam& knob, double count) {
  // The knob's span in octaves divides the count: from 20 to 20480 are 10 octaves, so 4 of them
  // are 0.4 of the way. The minimum must be above 0.
  return count / std::log2(knob.GetMax() / knob.GetMin());
}

Step StepOf(const iplug::Plugin& plugin, int param, const ParamPlace& place, const ParamMap& params) {
  const iplug::IParam& knob = *plugin.GetParam(param);
  if (place.param == P::kCutoff) return {{}, Octaves(knob, kCutoffOctaves)};
  if (place.param == P::kAAFilter) return {{}, Octaves(knob, kDriveFilterOctaves)};
  if (place.param == P::kArpRate) {
    const bool isSynced = plugin.GetParam(params.NumberOf(place.block, P::kArpSync))->Bool();
    return isSynced ? Step{} : Step{{}, 0, kArpHertz};
  }
  const int lfo = place.param - P::kLfoFirst;
  if (lfo >= 0 && lfo < 4 * P::kLfoParams) {
    // The LFOs lie one after the other with kLfoParams each, so the remainder is the same
    // parameter in any of the four.
    switch (lfo % P::kLfoParams) {
      case P::kLfoAttack:
      case P::kLfoDecay:
      case P::kLfoRelease:
        return {{}, 0, kLfoMilliseconds};
      case P::kLfoEnvAmount:
        return {{}, 0.5};
      default:
        return {};
    }
  }
  for (const Step& step : kSteps) {
    if (step.params.Has(place.param)) return step;
  }
  return {};
}

}  // namespace

double ReachOf(const iplug::Plugin& plugin, const Link& link, const ParamMap& params) {
  const iplug::IParam& knob = *plugin.GetParam(link.param);
  const ParamPlace place = params.PlaceOf(link.param);
  double factor = 1;
  Step step;
  if (place.block >= 0) {
    step = StepOf(plugin, link.param, place, params);
    if (link.source.kind == LinkSource::kMacro && place.param != P::kStepTrigger)
      factor = ModSource::Factor(ModSource::kMacro);
  } else if (MacroOfParam(link.param) >= 0) {
    // These go to both sides, so an amount of 1 covers half of the macro's range from -1 to 1, as
    // in MasterValues::Sum.
    const bool swings = link.source.kind == LinkSource::kLfo || link.source.kind == LinkSource::kArp;
    step.way = swings ? 0.5 : 1;
  } else {
    step = {{}, 0, knob.GetMax() - knob.GetMin()};
  }
  // Leaves before the division by the amount below. Steps in units have a way of 0, so without an
  // amount they give 0.
  if (step.units == 0 || link.amount == 0) return factor * step.way;
  const double value = knob.Value(), end = value + factor * step.units * link.amount;
  // On an even knob from 0 to 100 that stands at 80, 100 units and an amount of 0.5 end at 100
  // instead of 130: 0.2 of the way, divided by 0.5, is 0.4.
  return (knob.ToNormalized(std::clamp(end, knob.GetMin(), knob.GetMax())) - knob.ToNormalized(value)) /
         link.amount;
}
