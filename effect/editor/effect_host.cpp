#include "effect/editor/effect_host.h"

#include "instrument/links/link_reach.h"

namespace velmora_fx {

const LinkIndex& EffectHost::Index() const {
  mIndex.Follow(mPlugin.Edition(), [this] { return mPlugin.ListLinks(); });
  return mIndex;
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
  return ::ReachOf(mPlugin, link, Params());
}

}  // namespace velmora_fx
