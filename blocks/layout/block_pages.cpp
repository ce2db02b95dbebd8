/*
 * Describes the middle of a block, where the controls of the oscillator, the vocoder and the
 * effects share one space, and the envelope knobs that stay below them. The four tables are
 * written without a page; BlockPageRows copies them into one list and gives each row the page it
 * belongs to.
 */
#include "blocks/layout/colors.h"
#include "blocks/layout/tables.h"
#include "instrument/numbers/block_params.h"

namespace blocks {
namespace {

// Columns lie 104 apart, and the rows of knobs 113. Knob puts its middle 29 to the right of the
// column, so the knobs of the first column are centred at 52.
constexpr float kX[] = {23, 127, 231, 335, 439};  // columns of knobs
constexpr float kTop = 225, kMiddle = 338, kLow = 451, kEnvelope = 564;
constexpr IRECT kBody{0, 210, 520, 677};

// The ground of the pages that come in place of the oscillator's.
constexpr IColor kBackdrop{240, 57, 20, 30};

using P = BlockParam;

// A row lies over those before it, so the Snap buttons come after the knobs they sit on. The row
// at kLow stops at the third column, as the wave display takes the place of the last two.
const Row kOscillator[] = {
    Knob(P::kTune, "Tune", kX[0], kTop, kRed),
    Knob(P::kOctave, "Oct", kX[1], kTop, kRed),
    Knob(P::kFine, "Fine", kX[2], kTop, kRed),
    AlwaysGlide(kX[3], kTop),  // the knob lies over it
    Knob(P::kGlissando, "Gliss", kX[3], kTop, kOrange),
    Snap(P::kSnapTune, "SN", kX[0], kTop),
    Snap(P::kSnapOctave, "SN", kX[1], kTop),
    Snap(P::kSmartGlide, "SG", kX[3], kTop),
    Toggle(P::kLegato, "Legato", {438, 227, 500, 249}),
    Toggle(P::kRetrigger, "Retrig", {438, 251, 500, 273}),
    Toggle(P::kSidechainFM, "SC FM", {438, 275, 500, 297}),
    Toggle(P::kSidechainAM, "SC AM", {438, 299, 500, 321}),
    Knob(P::kPan, "Pan", kX[0], kMiddle, kViolet),
    Knob(P::kVolume, "Vol", kX[1], kMiddle, kViolet),
    Knob(P::kPhase, "Phase", kX[2], kMiddle, kViolet),
    Knob(P::kPulseWidth, "PW", kX[3], kMiddle, kViolet),
    Knob(P::kPulseWidthRandom, "PW Rnd", kX[4], kMiddle, kViolet),
    Knob(P::kUnison, "Unison", kX[0], kLow, kOrange),
    Knob(P::kWidth, "Width", kX[1], kLow, kOrange),
    Knob(P::kDetune, "Detune", kX[2], kLow, kOrange),
};

// The panel has to come first, or it would cover the page's knobs. The big toggle shares its
// parameter with the lamp of the header's VOC switch: that switch only turns it on, here it can be
// turned off too.
const Row kVocoder[] = {
    Panel(kBody, kBackdrop),
    Knob(P::kVocLow, "Low EQ", kX[0], kTop, kBlue),
    Knob(P::kVocMid, "Mid EQ", kX[1], kTop, kBlue),
    Knob(P::kVocHigh, "High EQ", kX[2], kTop, kBlue),
    Knob(P::kVocAttack, "Atk", kX[3], kTop, kBlue),
    Knob(P::kVocRelease, "Rel", kX[4], kTop, kBlue),
    Knob(P::kVocSmooth, "Smooth", kX[0], kMiddle, kBlue),
    Knob(P::kVocTrack, "Track", kX[1], kMiddle, kBlue),
    Knob(P::kVocBands, "Bands", kX[2], kMiddle, kBlue),
    Knob(P::kVocSibilance, "Sib", kX[3], kMiddle, kBlue),
    BigToggle(P::kVocoder, {22, 451, 82, 501}),
    Text("Requires Sidechain Input", {122, 461, 320, 491}, 15, {220, 0, 229, 255}),
};

// Built like the vocoder's page: backdrop first, and a big toggle for the parameter that the
// header's FX lamp shows.
const Row kEffects[] = {
    Panel(kBody, kBackdrop),
    Knob(P::kBitDepth, "Bits", kX[0], kTop, kBlue),
    Knob(P::kRateRedux, "Rate", kX[1], kTop, kBlue),
    Knob(P::kJitter, "Jitter", kX[2], kTop, kBlue),
    Knob(P::kAAFilter, "Filter", kX[3], kTop, kBlue),
    Knob(P::kCrushMix, "Mix", kX[4], kTop, kBlue),
    Knob(P::kFXDrive, "Drive", kX[0], kMiddle, kOrange),
    Knob(P::kFXBias, "Bias", kX[1], kMiddle, kOrange),
    Knob(P::kFXType, "Type", kX[2], kMiddle, kOrange),
    Knob(P::kFXTone, "Tone", kX[3], kMiddle, kOrange),
    Knob(P::kFXMix, "Mix", kX[4], kMiddle, kOrange),
    BigToggle(P::kFXOn, {22, 451, 82, 501}),
};

const Row kAlways[] = {
    Knob(P::kVelSens, "Vel Sens", kX[0], kEnvelope, kViolet),
    Knob(P::kAttack, "A", kX[1], kEnvelope, kRed),
    Knob(P::kDecay, "D", kX[2], kEnvelope, kRed),
    Knob(P::kSustain, "S", kX[3], kEnvelope, kRed),
    Knob(P::kRelease, "R", kX[4], kEnvelope, kRed),
};

}  // namespace

std::span<const Row> BlockPageRows() {
  // The tables above are filled when the program starts, since Knob and the others run as
  // functions. A static initialiser in another file must not call this, as it could copy them
  // before that.
  static const std::vector<Row> kRows = [] {
    std::vector<Row> rows;
    const auto add = [&rows](std::span<const Row> page, Page its) {
      for (const Row& row : page) rows.push_back(row.On(its));
    };
    add(kVocoder, Page::kVocoder);
    add(kEffects, Page::kEffects);
    add(kOscillator, Page::kOscillator);
    // These go last: the backdrops of the other pages fill kBody down to 677 and would otherwise
    // cover the knobs at 564.
    add(kAlways, Page::kAlways);
    return rows;
  }();
  return kRows;
}

}  // namespace blocks
