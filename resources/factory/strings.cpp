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
                {P::kVelSens, 66},
                {P::kFilterType, kLowPass},
                {P::kCutoff, 8000},
                {P::kFilterVelocity, 50},
                {P::kFilterKeyTrack, 30}});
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
  p.Effects({{kReverb, {3.2, 3.6, 24, 40, 0, 22, 72}}});
  p.Level(-4.9);
  p.Macro(0, "Bow", Patch::In({0, 1}, {{P::kCutoff, 0.15}}));
  p.Macro(1, "Slow", Patch::In({0, 1, 2}, {{P::kAttack, 0.22}, {P::kRelease, 0.12}}));
  p.Macro(2, "Hall", {{Patch::FX(kReverb, kReverbMix), 0.2}});
  p.ModWheel(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.7}, {P::kCutoff, 0.12}}));
}

}  // namespace

PresetFolder Strings() {
  return {"Strings", {{"Evening Strings", EveningStrings}}};
}
