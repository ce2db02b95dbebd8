#include "patch.h"

using P = BlockParam;

namespace {

// Two sections on both sides of the stage, and the basses below.
void EveningStrings(Patch& p) {
  for (const int b : {0, 1}) {
    p.Sample(b, "Strings Loop.wav");
    p.Block(b, {{P::kVolume, b ? 30.0 : 36.0},
                {P::kSampleLoop, 1},
                {P::kSampleStartRandom, 1},
                {P::kFine, b ? 4.0 : -3.0},
                {P::kPan, b ? 38.0 : -38.0},
                {P::kUnison, 2},
                {P::kDetune, 8},
                {P::kWidth, 70},
                {P::kAttack, b ? 210.0 : 150.0},
                {P::kDecay, 900},
                {P::kSustain, 88},
                {P::kRelease, 620},
                {P::kVelSens, 50},
                {P::kFilterAttack, 30},
                {P::kFilterDecay, 400},
                {P::kFilterSustain, 10}});
    p.SetLfo(b, 0, {.rate = b ? 5.5 : 5.1, .retrigger = 1}, {{P::kFine, 0.11}, {P::kVolume, 0.01}});
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 30);
  }
  p.Block(2, {{P::kWaveform, kSawDown},
              {P::kVolume, 9},
              {P::kOctave, -1},
              {P::kUnison, 3},
              {P::kDetune, 10},
              {P::kWidth, 50},
              {P::kAttack, 180},
              {P::kSustain, 85},
              {P::kRelease, 520},
              {P::kVelSens, 60},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 900}});
  p.Touch({0, 1}, {.cutoff = 1300, .reach = 0.5, .keyTrack = 40});
  for (const int b : {0, 1})
    p.SetLfo(b, 1, {.rate = b ? 9.1 : 10.3, .wave = kLfoNoise, .retrigger = 2, .gain = 0},
             {{P::kVolume, 0.35}});
  p.Effects({Patch::Room(12), Patch::Hall(3.2, 22, 40)});
  p.Level(-3.9);
  p.Macro(0, "Bow", Patch::In({0, 1}, {{P::kCutoff, 0.15}}));
  p.Macro(1, "Tremble", Patch::In({0, 1}, {{P::Lfo(1, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Accent", Patch::In({0, 1}, {{P::kFilterEnvAmount, 0.25}, {P::kAttack, -0.08}}));
  p.ModWheel(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.7}, {P::kCutoff, 0.25}}));
  p.LastMacros(0.35, 0.13);
}

}  // namespace

PresetFolder Strings() {
  return {"Strings", {{"Evening Strings", EveningStrings}}};
}
