#include "patch.h"

using P = BlockParam;

namespace {

// A short breath of a whole section; hard keys crack a little.
void BrassStab(Patch& p) {
  p.Sample(0, "Brass Loop.wav");
  p.Block(0, {{P::kVolume, 40},         {P::kSampleLoop, 1},     {P::kSampleStartRandom, 0.9},
              {P::kUnison, 2},          {P::kDetune, 7},         {P::kWidth, 70},
              {P::kAttack, 14},         {P::kDecay, 420},        {P::kSustain, 62},
              {P::kRelease, 130},       {P::kVelSens, 72},       {P::kFilterType, kLowPass},
              {P::kCutoff, 1100},       {P::kResonance, 6},      {P::kFilterEnvAmount, 26},
              {P::kFilterVelocity, 70}, {P::kFilterAttack, 26},  {P::kFilterDecay, 260},
              {P::kFilterSustain, 42},  {P::kFilterKeyTrack, 45}});
  p.Block(1, {{P::kWaveform, kSawUp},
              {P::kVolume, 17},
              {P::kUnison, 3},
              {P::kDetune, 11},
              {P::kWidth, 80},
              {P::kAttack, 10},
              {P::kDecay, 360},
              {P::kSustain, 55},
              {P::kRelease, 120},
              {P::kVelSens, 84},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 1500},
              {P::kFilterEnvAmount, 24},
              {P::kFilterVelocity, 60},
              {P::kFilterAttack, 20},
              {P::kFilterDecay, 210},
              {P::kFilterSustain, 38},
              {P::kFilterKeyTrack, 45}});
  // The lips find the note from below.
  for (const int b : {0, 1}) p.Settle(b, 0, 0.11, {{P::kFine, -0.5}});
  for (const int b : {0, 1}) p.SetLfo(b, 1, {.rate = 6.3, .gain = 0}, {{P::kFine, 0.8}, {P::kVolume, 0.12}});
  p.Effects({Patch::Room(), Patch::Hall(1.6, 11, 45), Patch::Limit(-6)});
  p.Level(4.1);
  p.Macro(0, "Blow", Patch::In({0, 1}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Shake", Patch::In({0, 1}, {{P::Lfo(1, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.24));
  p.Macro(3, "Crack", Patch::In({0, 1}, {{P::kFilterEnvAmount, 0.2}, {P::kResonance, 0.15}}));
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.3}}));
  p.LastMacros(0.35, 0.16);
}

// One soft voice, drawn with a pencil, and the breath that carries it.
void PencilFlute(Patch& p) {
  p.Block(0, {{P::kWaveform, kDrawn},
              {P::kVolume, 40},
              {P::kLegato, 1},
              {P::kGlissando, 38},
              {P::kAttack, 32},
              {P::kDecay, 600},
              {P::kSustain, 80},
              {P::kRelease, 160},
              {P::kVelSens, 70},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 1600},
              {P::kFilterVelocity, 0},
              {P::kFilterKeyTrack, 60}});
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.35}}));
  p.Draw(0, 4, {{0, 0}, {0.22, 0.95, 0.3, 1}, {0.38, 0.55}, {0.5, 0}, {0.74, -0.9, 0.25, 1}, {1, 0}});
  p.SetLfo(0, 0, {.rate = 5.2, .retrigger = 1}, {{P::kFine, 0.24}, {P::kVolume, 0.02}});
  p.Set(BlockParamIndex(0, P::Lfo(0, P::kLfoGain)), 15);
  p.Sample(1, "Breath Loop.wav");
  p.Block(1, {{P::kVolume, 48},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 1},
              {P::kLegato, 1},
              {P::kAttack, 10},
              {P::kDecay, 160},
              {P::kSustain, 35},
              {P::kRelease, 120},
              {P::kVelSens, 85},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 66}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(1), 26, 9, 1, 3}},
             Patch::Room(16),
             Patch::Hall(2.4, 15, 42)});
  p.Level(-6.4);
  p.Macro(0, "Lead", Patch::In({0}, {{P::kCutoff, 0.3}}));
  p.Macro(1, "Glide", Patch::In({0}, {{P::kGlissando, 0.13}}));
  p.Macro(2, "Space", Patch::Space(0.18, 0.14));
  p.Macro(3, "Breath", Patch::In({1}, {{P::kVolume, 0.2}, {P::kSustain, 0.2}}));
  p.ModWheel(Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.8}}));
  p.ModWheel(Patch::In({1}, {{P::kVolume, 0.3}}));
  p.Aftertouch(Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.5}, {P::kCutoff, 0.25}}));
  p.LastMacros();
}

}  // namespace

PresetFolder Brass() {
  return {"Brass & Reeds", {{"Brass Stab", BrassStab}, {"Pencil Flute", PencilFlute}}};
}
