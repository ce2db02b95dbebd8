/*
 * Paints the ground of a block's sections, the shade over them and the marks for pasting.
 * Parameters are bound to the controls in their constructors; what is no parameter, such as who
 * has the keys or what is copied, is polled in IsDirty() and kept in a member for Paint() to read.
 */
#include "blocks/parts/grounds.h"

#include "blocks/layout/colors.h"
#include "instrument/numbers/block_params.h"

namespace blocks {
namespace {

using P = BlockParam;

// Dark, but not black: what is off can still be read, and its panel still stands out from the window.
constexpr IColor kOff{88, 24, 28, 42}, kNotSoloed{76, 24, 28, 42};

// A control that is drawn anew whenever one of these changes.
void Follow(Control& control, std::initializer_list<int> params) {
  // The number of values is set before they are bound; a parameter's place in the list is its
  // index for GetValue().
  control.SetNVals(static_cast<int>(params.size()));
  int i = 0;
  for (const int param : params) control.SetParamIdx(param, i++);
}

}  // namespace

BlockGround::BlockGround(Host& host, const BlockServices& blocks, const IRECT& box, int block, Part part)
    : Control(host, box), mBlocks(blocks), mBlock(block), mPart(part) {
  SetIgnoreMouse(true);
  const auto own = [&](int param) { return host.NumberOf(block, param); };
  // kOscOn has to stay first, because Paint() reads it as GetValue(). The others are bound for the
  // repaint alone: the colour comes from IsModulator().
  Follow(*this, {own(P::kOscOn), own(P::kSendTo), own(P::kDFM), own(P::kAFM), own(P::kAM), own(P::kBlend)});
}

bool BlockGround::IsDirty() {
  Update(mHasKeys, (mHost.FocusedBlocks() >> mBlock & 1) != 0);
  return Control::IsDirty();
}

void BlockGround::Paint(IGraphics& g, const IRECT& box) {
  const bool modulator = mBlocks.IsModulator(mBlock);
  if (mPart == kPanel) {
    g.FillRect(modulator ? kModulatorPanel : look::kPanel, box);
    if (modulator) g.DrawRect(kModulatorFrame, box, 1.5f);
    return;
  }
  g.FillRect(modulator ? kModulator : kCarrier, box);
  if (GetValue() < 0.5 || !mHasKeys) g.FillRect({120, 0, 0, 0}, box);
}

DimmingOverlay::DimmingOverlay(Host& host, const IRECT& box, int block) : Control(host, box), mBlock(block) {
  SetIgnoreMouse(true);
  SetNVals(1 + kNumBlocks);
  SetParamIdx(host.NumberOf(block, P::kOscOn), 0);
  // Value 0 is the block's own switch and value 1 + b the solo of block b, so the solo of block 2
  // is value 3.
  for (int b = 0; b < kNumBlocks; ++b) SetParamIdx(host.NumberOf(b, P::kSolo), 1 + b);
}

bool DimmingOverlay::IsDirty() {
  Update(mHasKeys, (mHost.FocusedBlocks() >> mBlock & 1) != 0);
  return Control::IsDirty();
}

void DimmingOverlay::Paint(IGraphics& g, const IRECT& box) {
  // This case returns before solo is looked at, so one paint lays down one shade at most.
  if (GetValue() < 0.5 || !mHasKeys) return g.FillRect(kOff, box);
  bool soloed = false;
  for (int b = 0; b < kNumBlocks; ++b) soloed |= GetValue(1 + b) >= 0.5;
  if (soloed && GetValue(1 + mBlock) < 0.5) g.FillRect(kNotSoloed, box);
}

HighlightControl::HighlightControl(Host& host, const BlockServices& blocks, const IRECT& box, int block,
                                   CopiedSection::Kind kind)
    : Control(host, box), mBlocks(blocks), mBlock(block), mKind(kind) {
  SetIgnoreMouse(true);
}

bool HighlightControl::Takes(const CopiedSection& copied) const {
  const bool elsewhere = copied.block != mBlock;
  // A wave section takes nothing but a wave, not even a whole block. Within the same block, the
  // wave has to come from an LFO.
  if (mKind == CopiedSection::kWave) return copied.kind == mKind && (elsewhere || copied.lfo >= 0);
  // Past the wave, a copied block fits a section of any other block, whatever its kind.
  if (copied.kind == CopiedSection::kBlock) return elsewhere;
  return copied.kind == mKind && (elsewhere || mKind == CopiedSection::kLfo);  // from one LFO to the next
}

bool HighlightControl::IsDirty() {
  Update(mShown, Takes(mBlocks.copied));
  return Control::IsDirty();
}

void HighlightControl::Paint(IGraphics& g, const IRECT& box) {
  if (!mShown) return;
  g.FillRect({22, 50, 255, 50}, box);
  g.DrawRect({100, 100, 255, 100}, box, 3);
}

}  // namespace blocks
