/*
 * Gives the controls their links, the live values of what moves them and the place of the canvas,
 * and takes changed links back to the instrument.
 */
#include "editor/velmora/velmora_host.h"

#include "blocks/canvas/scroll_control.h"
#include "editor/velmora/velmora_pedals.h"
#include "instrument/core/audio/engine_view.h"
#include "instrument/core/velmora.h"
#include "instrument/links/link_model.h"
#include "instrument/links/link_reach.h"
#include "instrument/numbers/mod_source.h"
#include "instrument/synth/velmora_dsp.h"

namespace editor {

const LinkIndex& VelmoraHost::Index() const {
  const LinkModel& links = mVelmora.Links();
  // The list is passed as a function beside its version, so that the index can do without it while
  // the version stays the same.
  mIndex.Follow(links.Version(), [&links] { return links.List(); });
  return mIndex;
}

double VelmoraHost::LiveValue(const LinkSource& source, int param) const {
  const EngineView& view = mVelmora.View();
  const auto moving = [&](int b) -> const MotionView& { return view.motion[static_cast<size_t>(b)]; };
  const auto i = static_cast<size_t>(source.index);
  switch (source.kind) {
    case LinkSource::kMacro:
      return mVelmora.GetLiveMacroValue(source.index);
    case LinkSource::kLfo:
      return moving(source.block).Lfo(source.index);
    case LinkSource::kArp:
      return moving(source.block).Arp(source.index);
    case LinkSource::kPerformance:
      // Performance sources are handled below, as they share one row of numbers with the block
      // outputs.
      break;
  }
  // Outputs are numbered from kFirstOutputSource on: two above it reads outputs[2]. This has to be
  // tested first, or the number would be looked up as a performance source.
  if (source.index >= kFirstOutputSource) {
    const auto& level = view.outputs[i - kFirstOutputSource];
    return level.load(std::memory_order_relaxed) *
           static_cast<double>(ModSource::Factor(ModSource::kBlockOutput));
  }
  // The same source can differ from block to block, so the parameter's place decides: inside a
  // block it takes that block's value, outside the shared one.
  const int block = Params().PlaceOf(param).block;
  return block >= 0 ? moving(block).Performance(source.index)
                    : view.performance[i].load(std::memory_order_relaxed);
}

double VelmoraHost::ReachOf(const Link& link) const {
  return ::ReachOf(mVelmora, link, Params());
}

bool VelmoraHost::CanLink(const LinkSource& source, int param) const {
  return mVelmora.Links().CanLink(source, param);
}
void VelmoraHost::SetLink(const LinkSource& source, int param, double amount) {
  // Asked before the link is set, since afterwards the parameter would already count as linked. An
  // amount of zero is never a first link.
  const bool isFirst = amount != 0 && !mVelmora.Links().IsLinked(param);
  // Holds the link and the change to the pedals that may follow it in one edit.
  const Velmora::EditScope edit(mVelmora);
  mVelmora.SetLink(source, param, amount);
  if (isFirst) pedals::LetInByLink(VelmoraPedals(mVelmora), mVelmora, param);
}

IRECT VelmoraHost::CanvasArea() const {
  // Without a canvas the area is empty.
  return mCanvas ? mCanvas->GetRECT() : IRECT{};
}

IRECT VelmoraHost::CanvasPane() const {
  return mCanvas ? mCanvas->View().Pane() : IRECT{};
}

void VelmoraHost::ToggleZoom(int group) {
  if (mCanvas) mCanvas->ToggleFocusGroup(group);
}
uint8_t VelmoraHost::FocusedBlocks() const {
  return mVelmora.mModes.FocusedBlocks();
}

}  // namespace editor
