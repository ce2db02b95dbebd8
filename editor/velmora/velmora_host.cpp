#include "editor/velmora/velmora_host.h"

#include <algorithm>

#include "blocks/canvas/scroll_control.h"
#include "editor/velmora/velmora_pedals.h"
#include "instrument/core/audio/engine_view.h"
#include "instrument/core/velmora.h"
#include "instrument/links/link_model.h"
#include "instrument/links/link_reach.h"
#include "instrument/synth/velmora_dsp.h"

namespace editor {

const LinkIndex& VelmoraHost::Index() const {
  const LinkModel& links = mVelmora.Links();
  mIndex.Follow(links.Version(), [&links] { return links.List(); });
  return mIndex;
}

double VelmoraHost::LiveValue(const LinkSource& source, int param) const {
  const int block = std::max(Params().PlaceOf(param).block, 0);
  const auto moving = [&](int b) -> const MotionView& {
    return mVelmora.View().motion[static_cast<size_t>(b)];
  };
  const auto i = static_cast<size_t>(source.index);
  switch (source.kind) {
    case LinkSource::kMacro:
      return mVelmora.GetLiveMacroValue(source.index);
    case LinkSource::kLfo:
      return moving(source.block).Lfo(source.index);
    case LinkSource::kArp:
      return moving(source.block).Arp(source.index);
    case LinkSource::kPerformance:
      break;
  }
  if (source.index < kFirstOutputSource) return moving(block).Performance(source.index);
  const auto& meter = mVelmora.View().mSeqMeters[EngineView::kBlock + i - kFirstOutputSource];
  return std::clamp(meter.load(std::memory_order_relaxed) * 10.0, -1.0, 1.0);
}

double VelmoraHost::ReachOf(const Link& link) const {
  return ::ReachOf(mVelmora, link, Params());
}

bool VelmoraHost::CanLink(const LinkSource& source, int param) const {
  return mVelmora.Links().CanLink(source, param);
}
void VelmoraHost::SetLink(const LinkSource& source, int param, double amount) {
  const bool isFirst = amount != 0 && !mVelmora.Links().IsLinked(param);
  const Velmora::EditScope edit(mVelmora);
  mVelmora.SetLink(source, param, amount);
  if (isFirst) pedals::LetInByLink(VelmoraPedals(mVelmora), mVelmora, param);
}

IRECT VelmoraHost::CanvasArea() const {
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
