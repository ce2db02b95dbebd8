#include "effect/editor/effect_host.h"

#include "instrument/effects/slots.h"

namespace velmora_fx {

const std::vector<Link>& EffectHost::LinksTo(int param) const {
  static const std::vector<Link> kNone;
  if (mEdition != mPlugin.Edition()) {
    mEdition = mPlugin.Edition();
    mLinks.clear();
    for (const Link& link : mPlugin.ListLinks()) mLinks[link.param].push_back(link);
  }
  const auto at = mLinks.find(param);
  return at == mLinks.end() ? kNone : at->second;
}

double EffectHost::LiveValue(const LinkSource& source, int) const {
  const LiveSources& live = mPlugin.Live();
  const auto i = static_cast<size_t>(source.index);
  if (source.kind == LinkSource::kLfo) return live.lfos[static_cast<size_t>(source.block)][i];
  if (source.kind != LinkSource::kMacro) return 0;  // without notes nothing plays them
  // A macro that nothing moves is where its knob is, also while the host is silent.
  const int knob = GlobalParam::kMacro + source.index;
  return LinksTo(knob).empty() ? mPlugin.GetParam(knob)->Value() : static_cast<double>(live.macros[i]);
}

double EffectHost::ReachOf(const Link& link) const {
  return link.param >= kFirstFXParam ? 1 : 0.5;
}

void EffectHost::TurnWheel(float x, float y, const IMouseMod& mod, float d) {
  if (onWheel) onWheel(x, y, mod, d);
}

}  // namespace velmora_fx
