/*
 * Lists a block's parameter knobs on a grid of five columns and four rows, each with its
 * parameter, caption and colour. The upper three rows are tied to the oscillator's page with On,
 * while the envelope's row keeps the page that a row has by default.
 */
#include "editor/layout/colors.h"
#include "editor/layout/tables.h"
#include "instrument/synth/block_params.h"

namespace editor {
namespace {

// Columns lie 104 apart and rows 113. Knob adds 29 to reach its centre, so the first column is
// centred at 23 + 29 = 52.
constexpr float kColumns[] = {23, 127, 231, 335, 439};
constexpr float kTop = 225, kMiddle = 338, kLow = 451, kEnvelope = 564;

}  // namespace

std::span<const Row> BlockPageRows() {
  using P = BlockParam;
  // The row at kLow has only three knobs, as the wave display starts there at x 325.
  static const Row kRows[] = {
      Knob(P::kTune, "Tune", kColumns[0], kTop, kRed).On(Page::kOscillator),
      Knob(P::kOctave, "Oct", kColumns[1], kTop, kRed).On(Page::kOscillator),
      Knob(P::kFine, "Fine", kColumns[2], kTop, kRed).On(Page::kOscillator),
      Knob(P::kGlissando, "Gliss", kColumns[3], kTop, kOrange).On(Page::kOscillator),
      Knob(P::kPan, "Pan", kColumns[0], kMiddle, kViolet).On(Page::kOscillator),
      Knob(P::kVolume, "Vol", kColumns[1], kMiddle, kViolet).On(Page::kOscillator),
      Knob(P::kPhase, "Phase", kColumns[2], kMiddle, kViolet).On(Page::kOscillator),
      Knob(P::kPulseWidth, "PW", kColumns[3], kMiddle, kViolet).On(Page::kOscillator),
      Knob(P::kPulseWidthRandom, "PW Rnd", kColumns[4], kMiddle, kViolet).On(Page::kOscillator),
      Knob(P::kUnison, "Unison", kColumns[0], kLow, kOrange).On(Page::kOscillator),
      Knob(P::kWidth, "Width", kColumns[1], kLow, kOrange).On(Page::kOscillator),
      Knob(P::kDetune, "Detune", kColumns[2], kLow, kOrange).On(Page::kOscillator),

      Knob(P::kVelSens, "Vel Sens", kColumns[0], kEnvelope, kViolet),
      Knob(P::kAttack, "A", kColumns[1], kEnvelope, kRed),
      Knob(P::kDecay, "D", kColumns[2], kEnvelope, kRed),
      Knob(P::kSustain, "S", kColumns[3], kEnvelope, kRed),
      Knob(P::kRelease, "R", kColumns[4], kEnvelope, kRed),
  };
  return kRows;
}

}  // namespace editor
