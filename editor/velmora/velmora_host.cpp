#include "editor/velmora/velmora_host.h"

#include <cmath>

#include "blocks/canvas/scroll_control.h"
#include "instrument/core/audio/engine_view.h"
#include "instrument/core/velmora.h"
#include "instrument/links/link_model.h"
#include "instrument/synth/velmora_dsp.h"
#include "pedals/pedal_edits.h"

namespace editor {
namespace {

// These are shown in the wave, where one can compare them with what is heard.
bool MovesLoop(int param) {
  return param == BlockParam::kSampleLoopStart || param == BlockParam::kSampleLoopEnd ||
         param == BlockParam::kSampleLoopShift;
}

}  // namespace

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
  const bool inner = link.source.kind == LinkSource::kLfo || link.source.kind == LinkSource::kArp;
  const ParamPlace place = Params().PlaceOf(link.param);
  if (place.param == BlockParam::kStepTrigger) return 0.5;  // from its middle to an end
  if (place.block >= 0 && MovesLoop(place.param)) return link.source.kind == LinkSource::kMacro ? 2 : 1;
  if (place.block < 0 || place.param != BlockParam::kCutoff) return inner ? 0.5 : 1;
  // Four octaves of the knob's ten.
  const IParam& cutoff = *mVelmora.GetParam(link.param);
  const double reach = std::log(16) / std::log(cutoff.GetMax() / cutoff.GetMin());
  return link.source.kind == LinkSource::kMacro ? 2 * reach : reach;
}

bool VelmoraHost::CanLink(const LinkSource& source, int param) const {
  return mVelmora.Links().CanLink(source, param);
}
void VelmoraHost::SetLink(const LinkSource& source, int param, double amount) {
  const bool isNew = amount != 0 && !mVelmora.Links().Has(source, param);
  const Velmora::EditScope edit(mVelmora);
  mVelmora.SetLink(source, param, amount);
  if (isNew) pedals::LetInByLink(mVelmora, param);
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
