/*
 * Shows the envelope or filter curve that the wave services name for this block, and nothing when
 * they name none. Now gathers the picture's inputs into one comparable value, IsDirty compares it
 * with mShown, and Paint draws from mShown. A press asks the services to end the curve.
 */
#include "blocks/waves/curve_display.h"

#include <cmath>

#include "blocks/layout/colors.h"
#include "framework/graphics/faces.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/waves/wave_generator.h"

namespace blocks {

using P = BlockParam;

CurveDisplay::CurveDisplay(Host& host, WaveServices& waves, const IRECT& box, int block, int wave)
    : BlockControl(host, box, block), mWaves(waves), mWave(wave) {
  // The second press of a quick pair then arrives as an ordinary OnMouseDown as well.
  SetDblAsSingleClick(true);
}

CurveDisplay::Shown CurveDisplay::Now() const {
  // Only the part that belongs to the current kind is filled in. The others keep their defaults,
  // so a cutoff that moves while an envelope is shown doesn't make the snapshot differ.
  Shown now{mWaves.Curve(mBlock, mWave), {}, {}};
  if (now.curve.kind == ShownCurve::kAmpEnvelope)
    now.envelope = EnvelopeFrom(IsLfo() ? P::Lfo(mWave, P::kLfoAttack) : int{P::kAttack});
  if (now.curve.kind == ShownCurve::kFilterEnvelope) now.envelope = EnvelopeFrom(P::kFilterAttack);
  if (now.curve.kind == ShownCurve::kFilter) now.filter = Filter();
  return now;
}

// The other stages' parameters follow that of the attack.
Envelope CurveDisplay::EnvelopeFrom(int attack) const {
  // The order attack, decay, sustain, release has to hold for the oscillator, the filter and each
  // LFO alike. The sustain knob is in percent: 80 becomes 0.8.
  return {ParamValue(attack), ParamValue(attack + 1), ParamValue(attack + 2) / 100, ParamValue(attack + 3)};
}

FilterKnobs CurveDisplay::Filter() const {
  const auto wave = static_cast<Wave>(static_cast<int>(ParamValue(P::kWaveform)));
  const bool bent = std::fabs(ParamValue(P::kPulseWidth) - 50) > 1e-6;
  // Switches are read as numbers and count as on from 0.5. Either kind of sidechain, or a block
  // that is fed, rules out filtering within the wave.
  const bool sidechained = ParamValue(P::kSidechainFM) >= 0.5 || ParamValue(P::kSidechainAM) >= 0.5;
  return {static_cast<FilterType>(static_cast<int>(ParamValue(P::kFilterType))),
          static_cast<FilterStyle>(static_cast<int>(ParamValue(P::kFilterStyle))),
          ParamValue(P::kCutoff),
          ParamValue(P::kResonance) / 100,
          Delegate()->SampleRate(),
          mWaves.FilterOversampling(),
          WaveFilter::Serves(wave, bent) && !sidechained && !mWaves.IsFed(mBlock)};
}

bool CurveDisplay::IsDirty() {
  // Compared before the base class is asked, so that a change found here can count in the same
  // call.
  Update(mShown, Now());
  return Control::IsDirty();
}

bool CurveDisplay::Hits(const IRECT& box, float x, float y) const {
  // Asks the services rather than mShown, which may date from the last IsDirty. Without a curve
  // the control lets the pointer through to what lies beneath.
  return mWaves.Curve(mBlock, mWave).kind != ShownCurve::kNone && Control::Hits(box, x, y);
}

void CurveDisplay::OnMouseDown(float, float, const IMouseMod&) {
  mWaves.EndCurve(mBlock, mWave);
}

void CurveDisplay::Paint(IGraphics& g, const IRECT& box) {
  if (mShown.curve.kind == ShownCurve::kNone) return;
  DrawWell(g, box);
  if (mShown.curve.kind != ShownCurve::kFilter) return PaintEnvelope(g, box);
  const std::string title = "VCF " + ParamText(P::kFilterType) + " / " + ParamText(P::kFilterStyle);
  mFilterCurve.Draw(g, box, mShown.filter, title, kSectionColors[1]);
}

void CurveDisplay::PaintEnvelope(IGraphics& g, const IRECT& box) const {
  const bool filter = mShown.curve.kind == ShownCurve::kFilterEnvelope;
  const int attack = IsLfo()  ? P::Lfo(mWave, P::kLfoAttack)
                     : filter ? int{P::kFilterAttack}
                              : int{P::kAttack};
  // Stage 0 is kNone, hence the 1: the attack's own parameter gives 1, and the release, three
  // further on, gives 4. This needs the touched parameter to be one of those four.
  const auto stage = static_cast<Envelope::Stage>(mShown.curve.param - attack + 1);
  const std::string title = IsLfo()  ? "LFO " + std::to_string(mWave + 1) + " ADSR"
                            : filter ? "VCF ADSR"
                                     : "OSC ADSR";
  const IColor color = IsLfo() ? IColor{255, 255, 180, 50} : kSectionColors[filter ? 1 : 0];
  // The value goes in as the knob has it, so a sustain is in percent here, unlike the share in the
  // envelope.
  DrawAdsrCurve(g, box, mShown.envelope, title, stage, ParamValue(mShown.curve.param), color);
}

}  // namespace blocks
