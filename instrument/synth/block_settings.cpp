#include "instrument/synth/block_settings.h"

#include <algorithm>
#include <cmath>
#include <variant>

#include "instrument/synth/block_params.h"

namespace {

using S = BlockSettings;
using P = BlockParam;

// A number is stored as value * factor; whole numbers are rounded, switches are on above one half.
struct SettingRow {
  int param;
  std::variant<double S::*, int S::*, bool S::*> field;
  double factor = 1;
};

constexpr double kPercent = 0.01;

constexpr SettingRow kRows[] = {
    {P::kVolume, &S::volume, kPercent},
    {P::kWaveform, &S::waveform},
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
    {P::kSendTo, &S::sendTo},
    {P::kSolo, &S::solo},
    {P::kBlend, &S::blend},
    {P::kVocLow, &S::vocLow},
    {P::kVocMid, &S::vocMid},
    {P::kVocHigh, &S::vocHigh},
    {P::kVocBands, &S::vocBands},
    {P::kVocSibilance, &S::vocSibilance, kPercent},
    {P::kVocAttack, &S::vocAttack},
    {P::kVocRelease, &S::vocRelease},
    {P::kVocTrack, &S::vocTrack, kPercent},
    {P::kFilterType, &S::filterType},
    {P::kCutoff, &S::cutoff},
    {P::kResonance, &S::resonance, kPercent},
    {P::kFilterEnvAmount, &S::filterEnvAmount, kPercent},
    {P::kFilterVelocity, &S::filterVelocity, kPercent},
    {P::kFilterKeyTrack, &S::filterKeyTrack, kPercent},
    {P::kFilterStyle, &S::filterStyle},
    {P::kFilterAttack, &S::filterAttack},
    {P::kFilterDecay, &S::filterDecay},
    {P::kFilterSustain, &S::filterSustain, kPercent},
    {P::kFilterRelease, &S::filterRelease},
    {P::kMidiMap, &S::midiMap},
    {P::kFXOn, &S::fxOn},
    {P::kFXDrive, &S::fxDrive, 1.0 / 40},
    {P::kFXBias, &S::fxBias, kPercent},
    {P::kFXType, &S::fxType},
    {P::kFXTone, &S::fxTone},
    {P::kFXMix, &S::fxMix, kPercent},
    {P::kBitDepth, &S::bitDepth},
    {P::kRateRedux, &S::rateRedux},
    {P::kJitter, &S::jitter, kPercent},
    {P::kAAFilter, &S::aaFilter},
    {P::kCrushMix, &S::crushMix},
    {P::kSplitOn, &S::splitOn},
    {P::kSplitLow, &S::splitLow},
    {P::kSplitHigh, &S::splitHigh},
    {P::kSmartGlide, &S::smartGlide},
    {P::kSnapTune, &S::snapTune},
    {P::kSnapOctave, &S::snapOctave},
    {P::kAFM, &S::afm},
    {P::kSampleLoop, &S::sampleLoop},
    {P::kSampleLoopStart, &S::sampleLoopStart},
    {P::kSampleLoopEnd, &S::sampleLoopEnd},
    {P::kSampleBaseNote, &S::sampleBaseNote},
    {P::kSampleFadeIn, &S::sampleFadeIn},
    {P::kSampleFadeOut, &S::sampleFadeOut},
    {P::kSampleFadeInCurve, &S::sampleFadeInCurve},
    {P::kSampleFadeOutCurve, &S::sampleFadeOutCurve},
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
  void operator()(int S::*field) const { settings.*field = static_cast<int>(std::lround(value)); }
  void operator()(bool S::*field) const { settings.*field = value > 0.5; }
};

}  // namespace

bool BlockSettings::Set(int param, double value) {
  if (!std::isfinite(value)) return false;
  switch (param) {
    case P::kUnison:
      unison = std::max(1, static_cast<int>(std::lround(value)));
      return true;
    case P::kVocSmooth:
      vocSmooth = 1 - std::pow(0.1, value / 25);
      return true;
    default:
      break;
  }
  if (param >= P::kNoteTuning && param < P::kNoteTuning + 12) {
    noteTuning[param - P::kNoteTuning] = value;
    return true;
  }
  const auto row = std::lower_bound(std::begin(kRows), std::end(kRows), param,
                                    [](const SettingRow& row, int p) { return row.param < p; });
  if (row == std::end(kRows) || row->param != param) return false;
  std::visit(Store{*this, value * row->factor}, row->field);
  return true;
}
