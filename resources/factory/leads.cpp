#include "patch.h"

using P = BlockParam;

namespace {

void SilverThread(Patch& p) {
  for (const int b : {0, 1}) {
    p.Block(b, {{P::kWaveform, double(b ? kSquare : kSawUp)},
                {P::kVolume, b ? 17.0 : 36.0},
                {P::kUnison, b ? 1.0 : 3.0},
                {P::kDetune, 12},
                {P::kWidth, 55},
                {P::kPulseWidth, 38},
                {P::kLegato, 1},
                {P::kRetrigger, 1},
                {P::kPhase, b ? 0.0 : 300.0},
                {P::kGlissando, 45},
                {P::kAttack, 6},
                {P::kDecay, 500},
                {P::kSustain, 78},
                {P::kRelease, 220},
                {P::kVelSens, 66},
                {P::kFilterType, kLowPass},
                {P::kCutoff, 2200},
                {P::kResonance, 16},
                {P::kFilterEnvAmount, 12},
                {P::kFilterVelocity, 35},
                {P::kFilterDecay, 420},
                {P::kFilterSustain, 35},
                {P::kFilterKeyTrack, 55}});
    // The wheel brings the vibrato.
    p.SetLfo(b, 0, {.rate = 5.4, .retrigger = 1}, {{P::kFine, 0.28}});
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 6);
  }
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 34, 22, 1, 3}},
             {kReverb, {2.6, 2.4, 18, 50, 2, 14, 65}}});
  p.Level(-6.3);
  p.Velocity(Patch::In({0, 1}, {{P::kCutoff, 0.45}}));
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.18}}));
  p.Macro(1, "Glide", Patch::In({0, 1}, {{P::kGlissando, 0.02}}));
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.17}, {Patch::FX(kDelay, kDelayMix), 0.2}});
  p.ModWheel(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.9}, {P::kCutoff, 0.12}}));
  p.Aftertouch(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.9}}));
}

void RicePaper(Patch& p) {
  p.Block(0, {{P::kWaveform, kSquare},
              {P::kVolume, 34},
              {P::kPulseWidth, 42},
              {P::kAttack, 4},
              {P::kDecay, 380},
              {P::kSustain, 62},
              {P::kRelease, 160},
              {P::kVelSens, 73},
              {P::kFilterType, kLowPass},
              {P::kFilterStyle, kStateVariable},
              {P::kCutoff, 2600},
              {P::kResonance, 12},
              {P::kFilterVelocity, 40},
              {P::kFilterKeyTrack, 50}});
  p.SetLfo(0, 0, {.rate = 0.7, .wave = kLfoTriangle}, {{P::kPulseWidth, 0.45}});
  p.SetLfo(0, 1, {.rate = 5.8, .retrigger = 1}, {{P::kFine, 0.25}});
  p.Set(BlockParamIndex(0, P::Lfo(1, P::kLfoGain)), 4);
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kVolume, 17},
              {P::kOctave, 1},
              {P::kFine, 5},
              {P::kAttack, 4},
              {P::kDecay, 300},
              {P::kSustain, 45},
              {P::kRelease, 150},
              {P::kVelSens, 73}});
  p.Effects({{kCrush, {5, 4, 0, 0, 42}},
             {kChorus, {0.5, 30, 10, 2, 25}},
             {kDelay, {Patch::Echo(0.5), Patch::Echo(0.375), 30, 20, 1, 3}}});
  p.Level(-2.6);
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.2}}));
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Paper", {{Patch::FX(kCrush, kCrushMix), 0.4}});
  p.Macro(2, "Echoes", {{Patch::FX(kDelay, kDelayMix), 0.18}, {Patch::FX(kDelay, kDelayFeedback), 0.2}});
  p.ModWheel(Patch::In({0}, {{P::Lfo(1, P::kLfoGain), 0.9}, {P::kCutoff, 0.15}}));
}

// Ramps fold over each other.
void FoldedFlare(Patch& p) {
  p.Block(0, {{P::kWaveform, kExpUp},     {P::kVolume, 40},          {P::kAttack, 3},
              {P::kDecay, 500},           {P::kSustain, 75},         {P::kRelease, 200},
              {P::kVelSens, 66},          {P::kLegato, 1},           {P::kGlissando, 30},
              {P::kFilterType, kLowPass}, {P::kFilterStyle, kDiode}, {P::kCutoff, 1700},
              {P::kResonance, 22},        {P::kFilterEnvAmount, 10}, {P::kFilterDecay, 350},
              {P::kFilterSustain, 30},    {P::kFilterKeyTrack, 50},  {P::kFXOn, 1},
              {P::kFXType, kFoldback},    {P::kFXDrive, 9},          {P::kFXMix, 70}});
  p.Block(1, {{P::kWaveform, kExpDown},
              {P::kVolume, 42},
              {P::kTune, 7},
              {P::kAttack, 3},
              {P::kDecay, 700},
              {P::kSustain, 50},
              {P::kRelease, 200},
              {P::kVelSens, 92},
              {P::kLegato, 1},
              {P::kGlissando, 30},
              {P::kBlend, 22},
              {P::kSendTo, 1}});
  p.SetLfo(0, 0, {.rate = 5.6, .retrigger = 1}, {{P::kFine, 0.28}});
  p.Set(BlockParamIndex(0, P::Lfo(0, P::kLfoGain)), 5);
  p.Effects({{kDist, {16, 0, 0, 50, 85, 35}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 35, 20, 1, 2}},
             {kReverb, {2.2, 2, 16, 50, 2, 10, 65}}});
  p.Level(-5.7);
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.45}}));
  p.Macro(0, "Fold", Patch::In({0}, {{P::kFXDrive, 0.22}}));
  p.Macro(1, "Bright", Patch::In({0}, {{P::kCutoff, 0.18}}));
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.16}, {Patch::FX(kDelay, kDelayMix), 0.18}});
  p.ModWheel(Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.9}, {P::kCutoff, 0.2}}));
}

// Seven saws and seven more an octave up: chords as wide as the room.
void StadiumSaw(Patch& p) {
  for (const int b : {0, 1}) {
    p.Block(b, {{P::kWaveform, kSawUp},
                {P::kVolume, b ? 15.0 : 27.0},
                {P::kOctave, double(b)},
                {P::kUnison, 7},
                {P::kDetune, b ? 34.0 : 28.0},
                {P::kWidth, 100},
                {P::kAttack, 2},
                {P::kDecay, 700},
                {P::kSustain, 82},
                {P::kRelease, 260},
                {P::kVelSens, 60},
                {P::kFilterType, kLowPass},
                {P::kCutoff, 9000},
                {P::kResonance, 6},
                {P::kFilterVelocity, 30},
                {P::kFilterKeyTrack, 30}});
  }
  p.Block(2, {{P::kWaveform, kSquare},
              {P::kVolume, 9},
              {P::kOctave, -1},
              {P::kAttack, 2},
              {P::kSustain, 90},
              {P::kRelease, 200},
              {P::kVelSens, 60},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 900}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 28, 16, 1, 3}},
             {kReverb, {2.8, 3, 18, 40, 0, 16, 72}},
             Patch::Limit(-6)});
  p.Level(-3.7);
  p.Macro(0, "Lights", Patch::In({0, 1}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Crowd", Patch::In({0, 1}, {{P::kDetune, 0.08}}));
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.16}, {Patch::FX(kDelay, kDelayMix), 0.14}});
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, -0.5}}));
}

}  // namespace

PresetFolder Leads() {
  return {"Leads",
          {{"Folded Flare", FoldedFlare},
           {"Rice Paper", RicePaper},
           {"Silver Thread", SilverThread},
           {"Stadium Saw", StadiumSaw}}};
}
