/*
 * Answers the layer columns from the plug-in's parameters and stored layer views, and passes their
 * choices back. Switches and routes are read afresh from the parameters on each call, while the
 * shown pages come from a copy that is renewed when the plug-in's edition number moves. A change
 * of page or LFO ends in the mOnPages callback, so that its owner can react.
 */
#include "effect/editor/effect_blocks.h"

namespace velmora_fx {

using P = BlockParam;

// A switch is on from 0.5 upward.
bool EffectBlocks::Is(int block, int param) const {
  return mPlugin.GetParam(kVelmoraFXParams.NumberOf(block, param))->Value() >= 0.5;
}

BlockRoutings EffectBlocks::Routes() const {
  BlockRoutings routes;
  for (int b = 0; b < kNumBlocks; ++b) {
    const int sendTo = mPlugin.GetParam(kVelmoraFXParams.NumberOf(b, P::kSendTo))->Int();
    routes[static_cast<size_t>(b)] = {.on = Is(b, P::kOscOn),
                                      .sendTo = static_cast<uint32_t>(sendTo),
                                      .dfm = Is(b, P::kDFM),
                                      .am = Is(b, P::kAM),
                                      .blend = Is(b, P::kBlend)};
  }
  return routes;
}

Page EffectBlocks::ShownPage(int block) const {
  if (mEdition != mPlugin.Edition()) {
    mEdition = mPlugin.Edition();
    mViews = mPlugin.LayerViews();
  }
  const LayerView& view = mViews[static_cast<size_t>(block)];
  // Effects win if both flags are set, and the oscillator is what remains when neither is.
  return view.effects ? Page::kEffects : view.vocoder ? Page::kVocoder : Page::kOscillator;
}

void EffectBlocks::ShowPage(int block, Page page) {
  // The oscillator page is stored as two false flags, which ShownPage() reads back as its last
  // case.
  mPlugin.ShowLayer(block, {.effects = page == Page::kEffects, .vocoder = page == Page::kVocoder});
  mOnPages();
}

void EffectBlocks::ShowLfo(int block, int lfo) {
  mLfos[static_cast<size_t>(block)] = lfo;
  mOnPages();
}

std::string EffectBlocks::Paste(const CopiedSection& from, const CopiedSection& to) {
  switch (from.kind) {
    case CopiedSection::kOscillator:
      mPlugin.CopyOSCParams(from.block, to.block);
      break;
    case CopiedSection::kFilter:
      mPlugin.CopyVCFParams(from.block, to.block);
      break;
    case CopiedSection::kLfo:
      mPlugin.CopyLFOParams(from.block, from.lfo, to.block, to.lfo);
      break;
    case CopiedSection::kArpeggiator:
      mPlugin.CopyARPParams(from.block, to.block);
      break;
    case CopiedSection::kMidi:
      mPlugin.CopyMIDIParams(from.block, to.block);
      break;
    case CopiedSection::kWave:
      mPlugin.CopyWaveform({from.block, from.lfo}, {to.block, to.lfo});
      break;
    // A kind without a case copies nothing, and the caller gets the same answer as after a copy.
    default:
      break;
  }
  return {};
}

}  // namespace velmora_fx
