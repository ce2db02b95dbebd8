/*
 * Draws the small badges over a wave's display and carries out their clicks. WaveBadge holds the
 * common part: it follows the wave's parameter as a second value, and both painting and
 * hit-testing ask Serves about that wave first. Derived badges add a sign, their on state and a
 * Press, which changes a parameter, opens a card or calls the wave services. States that the
 * services keep are compared in IsDirty.
 */
#include "blocks/waves/wave_buttons.h"

#include <cmath>

#include "controls/icons.h"
#include "instrument/links/palette.h"
#include "instrument/numbers/block_params.h"

namespace blocks {
namespace {

using P = BlockParam;

constexpr IColor kOwn{255, 0, 220, 255};  // of the oscillator's buttons
constexpr FrameLook kOn{COLOR_WHITE, COLOR_WHITE, COLOR_BLACK};

// Indexed by SamplerSwitch, so the order must follow that enum.
constexpr int kParams[] = {P::kSampleZeroSnap, P::kSampleLoop, P::kSamplePingPong, P::kSampleReverse};

void Arrow(Painter& g, IColor color, float x, float y, float length, float head) {
  // The sign of the length gives the direction. With length 10 and head 3 the triangle's base is
  // at 7 and its tip at 11.8, a little beyond the line; -10 gives the mirror image.
  const float side = length > 0 ? 1.f : -1.f;
  g.DrawLine(color, x, y, x + length, y, 1.4f);
  g.FillTriangle(color, x + length - side * head, y - head, x + length - side * head, y + head,
                 x + length + side * 0.6f * head, y);
}

}  // namespace

// --- All of them

WaveBadge::WaveBadge(const Services& services, const IRECT& box, int block, int lfo, int param)
    : BadgeButton(services.host, box, param), mServices(services), mBlock(block), mLfo(lfo) {
  SetNVals(2);  // drawn anew when the wave changes
  // Value 0 belongs to the button's own parameter, which may be -1 for none, so the wave has to be
  // value 1. ShownWave reads it from there.
  SetParamIdx(services.host.NumberOf(block, lfo < 0 ? int{P::kWaveform} : P::Lfo(lfo, P::kLfoWave)), 1);
}

Wave WaveBadge::ShownWave() const {
  // Rounded, because a normalized value turned back may come out as 2.9999, and a plain cast would
  // make that 2.
  return static_cast<Wave>(std::lround(GetParam(1)->FromNormalized(GetValue(1))));
}

bool WaveBadge::Hits(const IRECT& box, float x, float y) const {
  // The same test as in Paint, so that a hidden badge lets clicks through to what lies below.
  return Serves(ShownWave()) && BadgeButton::Hits(box, x, y);
}

FrameLook WaveBadge::Look() const {
  const IColor frame = mLfo < 0 ? kOwn : UIConstants::kLfoColors[mLfo];
  return IsOn() ? kOn : FrameLook{{255, 45, 45, 45}, frame, COLOR_WHITE};
}

void WaveBadge::Paint(IGraphics& g, const IRECT& box) {
  if (!Serves(ShownWave())) return;
  const FrameLook look = Look();
  PaintBadge(g, box, look);
  DrawSign(g, box, look.text);
}

// --- Playing a sample

SamplerToggleButton::SamplerToggleButton(const Services& services, const IRECT& box, int block, Kind kind)
    : WaveBadge(services, box, block, -1, services.host.NumberOf(block, kParams[static_cast<int>(kind)])),
      mKind(kind) {}

// A loop can also be left when the key is let go.
void SamplerToggleButton::Press(const IMouseMod& mod) {
  if (mKind != Kind::kLoop) return Flip(mod);
  // Goes round through three states: 0, 1, 2 and back to 0. The other switches have two and are
  // simply flipped.
  const double next = std::fmod(std::round(GetParam()->FromNormalized(GetValue())) + 1, 3);
  Change(GetParam()->ToNormalized(next), mod);
}

FrameLook SamplerToggleButton::Look() const {
  // The loop's three states are 0, 0.5 and 1 when normalized, so above 0.75 is only the last one,
  // which gets its own green. It must be tested first, as the next line would take it for plain
  // on.
  if (mKind == Kind::kLoop && GetValue() > 0.75) return {{255, 50, 230, 50}, COLOR_WHITE, COLOR_WHITE};
  // IsOn is not overridden here, so the base gives the look of a button that is off.
  return GetValue() >= 0.5 ? kOn : WaveBadge::Look();
}

void SamplerToggleButton::DrawSign(IGraphics& g, const IRECT& box, IColor color) const {
  // The qualifier is needed: the member of the same name hides the free function.
  blocks::DrawSign(g, mKind, box, color);
}

void DrawSign(Painter& g, SamplerSwitch kind, const IRECT& box, IColor color) {
  const float x = box.MidX(), y = box.MidY(), r = 0.3f * box.W();
  switch (kind) {
    case SamplerSwitch::kZeroSnap:  // a wave on its way through zero
      g.DrawLine(color.WithAlpha(150), x - r, y, x + r, y);
      g.PathClear();
      g.PathMoveTo(x - r, y + 0.8f * r);
      g.PathCurveTo(x - 0.3f * r, y + r, x + 0.3f * r, y - r, x + r, y - 0.8f * r);
      return g.PathStroke(color, 1.4f);
    case SamplerSwitch::kLoop:
      return DrawRenew(g, box.Inset(1), color);
    case SamplerSwitch::kPingPong:
      Arrow(g, color, x - r, y - 0.45f * r, 1.7f * r, 2.4f);
      // A negative length turns the second arrow round. It starts at the right and lies lower, so
      // the two pass each other.
      return Arrow(g, color, x + r, y + 0.55f * r, -1.7f * r, 2.4f);
    case SamplerSwitch::kReverse:
      return Arrow(g, color, x + r, y, -1.7f * r, 3.2f);
  }
}

// --- Editors

WaveformPencilButton::WaveformPencilButton(const Services& services, const IRECT& box, int block, int lfo,
                                           bool ofSample)
    : WaveBadge(services, box, block, lfo), mOfSample(ofSample) {}

bool WaveformPencilButton::Serves(Wave wave) const {
  // The editor's card must exist as well; otherwise the badge is neither drawn nor hit.
  return mOfSample ? wave == Wave::kSample && mServices.cards.Has(CardId::kSample)
                   : wave == Wave::kCustom && mServices.cards.Has(CardId::kWave);
}

void WaveformPencilButton::Press(const IMouseMod&) {
  if (mOfSample) {
    // The sample card is opened with the block alone, since a block has one sample. The wave card
    // needs Subject, which also tells the oscillator's wave from those of the LFOs.
    mServices.cards.Open(CardId::kSample, mBlock);
  } else {
    mServices.cards.Open(CardId::kWave, Subject());
  }
}

void WaveformPencilButton::DrawSign(IGraphics& g, const IRECT& box, IColor color) const {
  DrawGear(g, box, color);
}

bool SamplerSlicerButton::Serves(Wave wave) const {
  return wave == Wave::kSample && mServices.cards.Has(CardId::kSlicer);
}

void SamplerSlicerButton::Press(const IMouseMod&) {
  mServices.cards.Open(CardId::kSlicer, mBlock);
}

// Scissors.
void SamplerSlicerButton::DrawSign(IGraphics& g, const IRECT& box, IColor color) const {
  const float x = box.MidX(), y = box.MidY(), s = 0.42f * box.W();
  // Each blade starts at the ring on its own side and ends on the other, so the two cross.
  for (const float side : {-1.f, 1.f}) {
    g.DrawCircle(color, x + side * 0.38f * s, y + 0.5f * s, 0.22f * s, 1.2f);
    g.DrawLine(color, x + side * 0.27f * s, y + 0.39f * s, x - side * 0.45f * s, y - 0.72f * s, 1.3f);
  }
}

// --- Round and round

bool WaveformMirrorButton::IsOn() const {
  const Wave wave = ShownWave();
  // For ramps the wave itself tells the direction: down is on, up is off, and IsMirrored isn't
  // asked. The other waves rely on the services.
  if (wave == Wave::kSawDown || wave == Wave::kExpRampDown) return true;
  const bool isRamp = wave == Wave::kSawUp || wave == Wave::kExpRampUp;
  return !isRamp && mServices.waves.IsMirrored(mBlock, WaveIndex());
}

bool WaveformMirrorButton::IsDirty() {
  // The state may change in the services without any value of this control changing, so it is
  // compared at each check.
  Update(mShownOn, IsOn());
  return WaveBadge::IsDirty();
}

void WaveformMirrorButton::Press(const IMouseMod&) {
  mServices.waves.Mirror(mBlock, WaveIndex());
}

void WaveformMirrorButton::DrawSign(IGraphics& g, const IRECT& box, IColor color) const {
  const float x = box.MidX(), y = box.MidY(), r = 0.32f * box.W();
  g.DrawLine(color, x, y - r, x, y + r);
  // Two triangles, each the mirror image of the other at the middle line.
  for (const float side : {-1.f, 1.f})
    g.FillTriangle(color, x + side * 2, y + 0.75f * r, x + side * (r + 1), y + 0.75f * r, x + side * 2,
                   y - 0.75f * r);
}

bool LFONoiseSeedButton::IsDirty() {
  Update(mShownOn, IsOn());
  return WaveBadge::IsDirty();
}

void LFONoiseSeedButton::Press(const IMouseMod&) {
  // Passes on mLfo itself and not WaveIndex, so this badge has to be built with the number of an
  // LFO, never with -1.
  mServices.waves.BeginAtRandom(mBlock, mLfo, !IsOn());
}

void LFONoiseSeedButton::DrawSign(IGraphics& g, const IRECT& box, IColor color) const {
  g.DrawText({12, color, kBoldFont}, "?", box);
}

}  // namespace blocks
