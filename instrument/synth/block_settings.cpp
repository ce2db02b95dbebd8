/*
 * Stores the plain value of a parameter in the field of a block's settings that belongs to it.
 * Ordinary ids are looked up in a table whose rows name the id, the member and a factor, and a
 * visitor then stores the number as the member's type demands. Unison, vocoder smoothing and the
 * note tunings follow rules of their own and are handled before the search. Whenever Set returns
 * false, the settings are as they were.
 */
#include "instrument/synth/block_settings.h"

#include <algorithm>
#include <cmath>
#include <variant>

#include "instrument/numbers/block_params.h"

namespace {

using S = BlockSettings;
using P = BlockParam;

// A number is stored as value * factor, a switch is on above one half. Whole numbers are rounded and limited:
// they choose from lists.
struct Whole {
  int S::*field;
  int low, high;
};
struct SettingRow {
  int param;
  std::variant<double S::*, Whole, bool S::*> field;
  // Applied before Store sees the value. Whole and bool rows leave it at 1, so their limits and
  // threshold are in plain values. A phase of 90 becomes 90 / 360 = 0.25 cycles.
  double factor = 1;
};

constexpr double kPercent = 0.01;

// Has to ascend by param, since Set searches it by halves: a row out of place may not be found.
// Only Whole rows limit their values; doubles are stored as they come.
constexpr SettingRow kRows[] = {
    {P::kVolume, &S::volume, kPercent},
    {P::kWaveform, Whole{&S::waveform, 0, 10}},
    {P::kTune, &S::tune},
    {P::kFine, &S::fine},
    {P::kOctave, &S::octave},
    {P::kPulseWidth, &S::pulseWidth, kPercent},
    {P::kPulseWidthRandom, &S::pulseWidthRandom, kPercent},
    {P::kWidth, &S::width, kPercent},
    {P::kDetune, &S::detune, kPercent},
    {P::kAttack, &S::attack},
    {P::kDecay, &S::decay},
    {P::kSustain, &S::sustain, kPercent},
    {P::kRelease, &S::release},
    {P::kGlissando, &S::glissando},
    {P::kAlwaysGlide, &S::alwaysGlide},
    {P::kPan, &S::pan, kPercent},
    {P::kPhase, &S::phase, 1.0 / 360},
    {P::kOscOn, &S::on},
    {P::kRetrigger, &S::retrigger},
    {P::kVelSens, &S::velSens, kPercent},
    {P::kLegato, &S::legato},
    {P::kDFM, &S::dfm},
    {P::kAM, &S::am},
    {P::kSidechainFM, &S::sidechainFM},
    {P::kSidechainAM, &S::sidechainAM},
    {P::kVocoder, &S::vocoder},
    {P::kKeyTracking, &S::keyTracking},
    {P::kSendTo, Whole{&S::sendTo, 0, 255}},
    {P::kSolo, &S::solo},
    {P::kBlend, &S::blend},
    {P::kVocLow, &S::vocLow},
    {P::kVocMid, &S::vocMid},
    {P::kVocHigh, &S::vocHigh},
    {P::kVocBands, Whole{&S::vocBands, 4, 110}},
    {P::kVocSibilance, &S::vocSibilance, kPercent},
    {P::kVocAttack, &S::vocAttack},
    {P::kVocRelease, &S::vocRelease},
    {P::kVocTrack, &S::vocTrack, kPercent},
    {P::kFilterType, Whole{&S::filterType, 0, 3}},
    {P::kCutoff, &S::cutoff},
    {P::kResonance, &S::resonance, kPercent},
    {P::kFilterEnvAmount, &S::filterEnvAmount, kPercent},
    {P::kFilterVelocity, &S::filterVelocity, kPercent},
    {P::kFilterKeyTrack, &S::filterKeyTrack, kPercent},
    {P::kFilterStyle, Whole{&S::filterStyle, 0, 3}},
    {P::kFilterAttack, &S::filterAttack},
    {P::kFilterDecay, &S::filterDecay},
    {P::kFilterSustain, &S::filterSustain, kPercent},
    {P::kFilterRelease, &S::filterRelease},
    {P::kMidiMap, Whole{&S::midiMap, 0, 4095}},
    {P::kFXOn, &S::fxOn},
    {P::kFXDrive, &S::fxDrive, 1.0 / 40},
    {P::kFXBias, &S::fxBias, kPercent},
    {P::kFXType, Whole{&S::fxType, 0, 3}},
    {P::kFXTone, &S::fxTone},
    {P::kFXMix, &S::fxMix, kPercent},
    {P::kBitDepth, &S::bitDepth},
    {P::kRateRedux, &S::rateRedux},
    {P::kJitter, &S::jitter, kPercent},
    {P::kAAFilter, &S::aaFilter},
    {P::kCrushMix, &S::crushMix},
    {P::kSplitOn, &S::splitOn},
    {P::kSplitLow, Whole{&S::splitLow, 0, 127}},
    {P::kSplitHigh, Whole{&S::splitHigh, 0, 127}},
    {P::kSmartGlide, &S::smartGlide},
    {P::kSnapTune, &S::snapTune},
    {P::kSnapOctave, &S::snapOctave},
    {P::kAFM, &S::afm},
    {P::kSampleLoop, Whole{&S::sampleLoop, 0, 2}},
    {P::kSampleLoopStart, &S::sampleLoopStart},
    {P::kSampleLoopEnd, &S::sampleLoopEnd},
    {P::kSampleBaseNote, Whole{&S::sampleBaseNote, 0, 127}},
    {P::kSampleFadeIn, &S::sampleFadeIn},
    {P::kSampleFadeOut, &S::sampleFadeOut},
    {P::kSampleFadeInCurve, Whole{&S::sampleFadeInCurve, 0, 3}},
    {P::kSampleFadeOutCurve, Whole{&S::sampleFadeOutCurve, 0, 3}},
    {P::kSamplePingPong, &S::samplePingPong},
    {P::kSampleReverse, &S::sampleReverse},
    {P::kSampleStartRandom, &S::sampleStartRandom},
    {P::kSampleLoopShift, &S::sampleLoopShift},
    {P::kSampleZeroSnap, &S::sampleZeroSnap},
    {P::kBlendGain, &S::blendGain},
    {P::kDFMGain, &S::dfmGain},
    {P::kAFMGain, &S::afmGain},
    {P::kAMGain, &S::amGain},
};

struct Store {
  S& settings;
  double value;

  void operator()(double S::*field) const { settings.*field = value; }
  void operator()(const Whole& whole) const {
    // Limited before rounding, so that a huge number can't overflow: a waveform of 12.7 becomes
    // 10, one of 3.5 becomes 4.
    settings.*whole.field = static_cast<int>(std::lround(std::clamp<double>(value, whole.low, whole.high)));
  }
  // Exactly 0.5 is still off.
  void operator()(bool S::*field) const { settings.*field = value > 0.5; }
};

}  // namespace

bool BlockSettings::Set(int param, double value) {
  // NaN would pass through clamp, and lround has no defined result for it.
  if (!std::isfinite(value)) return false;
  switch (param) {
    case P::kUnison:
      unison = static_cast<int>(std::lround(std::clamp(value, 1.0, 64.0)));
      return true;
    case P::kVocSmooth:
      // Each 25 steps leave a tenth of the distance to 1: 0 gives 0, 25 gives 0.9, 50 gives 0.99.
      vocSmooth = 1 - std::pow(0.1, value / 25);
      return true;
    default:
      break;
  }
  // Twelve ids in a row, one for each pitch class, in the order of note % 12.
  if (param >= P::kNoteTuning && param < P::kNoteTuning + 12) {
    noteTuning[param - P::kNoteTuning] = value;
    return true;
  }
  const auto row = std::lower_bound(std::begin(kRows), std::end(kRows), param,
                                    [](const SettingRow& row, int p) { return row.param < p; });
  // The search stops at the first id that isn't smaller, which may be that of another parameter.
  if (row == std::end(kRows) || row->param != param) return false;
  std::visit(Store{*this, value * row->factor}, row->field);
  return true;
}
