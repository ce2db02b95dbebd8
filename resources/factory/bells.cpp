#include "patch.h"

using P = BlockParam;

namespace {

// A tree of three: one sine bends the next, and both bend the one that is heard. The third shakes its
// loudness so fast that it becomes metal.
void BellTree(Patch& p) {
  p.Block(0, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 42},
              {P::kAttack, 0.5},
              {P::kDecay, 3800},
              {P::kSustain, 0},
              {P::kRelease, 1600},
              {P::kVelSens, 88}});
  p.Block(1, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 34},
              {P::kOctave, 1},
              {P::kTune, 10},
              {P::kAttack, 0.5},
              {P::kDecay, 1900},
              {P::kSustain, 0},
              {P::kRelease, 900},
              {P::kVelSens, 92},
              {P::kDFM, 1},
              {P::kSendTo, 1}});
  p.Block(2, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 55},
              {P::kOctave, 3},
              {P::kTune, 3},
              {P::kAttack, 0.5},
              {P::kDecay, 420},
              {P::kSustain, 0},
              {P::kRelease, 300},
              {P::kVelSens, 92},
              {P::kAFM, 1},
              {P::kSendTo, 1 << 1}});
  p.Block(3, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 26},
              {P::kOctave, 1},
              {P::kTune, 5},
              {P::kAttack, 0.5},
              {P::kDecay, 2600},
              {P::kSustain, 0},
              {P::kRelease, 900},
              {P::kVelSens, 88},
              {P::kAM, 1},
              {P::kSendTo, 1}});
  p.Sample(4, "Metal Bar.wav");  // the clapper
  p.Block(4, {{P::kVolume, 26},
              {P::kOctave, 1},
              {P::kTune, 5},
              {P::kAttack, 0.5},
              {P::kDecay, 900},
              {P::kSustain, 0},
              {P::kRelease, 500},
              {P::kVelSens, 92}});
  // Bells that swing come near and go away.
  for (const int b : {0, 4})
    p.SetLfo(b, 0, {.rate = 1.1, .gain = 0}, {{P::kVolume, b ? 0.16 : 0.3}, {P::kPan, 0.6}, {P::kFine, 0.1}});
  p.Effects({{kChorus, {0.35, 30, 11, 2, 22}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(1), 30, 12, 1, 3}},
             Patch::Room(14),
             Patch::Hall(4.5, 22, 25),
             Patch::Limit(-6)});
  p.Level(-2.3);
  p.Macro(0, "Metal", Patch::In({1}, {{P::kVolume, 0.14}}));
  p.Macro(1, "Swing", Patch::In({0, 4}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.15));
  p.Macro(3, "Clapper", Patch::In({4}, {{P::kVolume, 0.3}}));
  p.Macro(3, "Clapper", Patch::In({2}, {{P::kVolume, 0.3}}));
  p.ModWheel(Patch::In({3}, {{P::kVolume, 0.9}}));
  p.LastMacros(0.16);
}

void DustKalimba(Patch& p) {
  p.Sample(0, "Metal Bar.wav");
  p.Block(0, {{P::kVolume, 44},
              {P::kAttack, 0.5},
              {P::kDecay, 900},
              {P::kSustain, 10},
              {P::kRelease, 420},
              {P::kVelSens, 92},
              {P::kBitDepth, 5},
              {P::kRateRedux, 6},
              {P::kCrushMix, 34},
              {P::kFXOn, 1}});
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kRetrigger, 1},
              {P::kVolume, 32},
              {P::kAttack, 1},
              {P::kDecay, 420},
              {P::kSustain, 0},
              {P::kRelease, 300},
              {P::kVelSens, 88}});
  p.Touch({0, 1});
  p.SetLfo(0, 0, {.rate = 0.6, .wave = kLfoNoise, .gain = 20}, {{P::kFine, 0.25}, {P::kVolume, 0.1}});
  p.Effects({{kDelay, {Patch::Echo(0.5), Patch::Echo(0.75), 42, 20, 1, 2}},
             Patch::Room(18),
             Patch::Hall(1.8, 10, 65),
             Patch::Limit(-4)});
  p.Level(2.4);
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Worn Tape", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.4}}));
  p.Macro(1, "Worn Tape", {{Patch::FX(kDelay, kDelayFeedback), 0.2}});
  p.Macro(2, "Space", Patch::Space(0.17, 0.12));
  p.Macro(3, "Dust", Patch::In({0}, {{P::kCrushMix, 0.35}, {P::kRateRedux, 0.12}}));
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.42}}));
  p.LastMacros(0.16);
}

void IceMarimba(Patch& p) {
  p.Block(0, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 52},
              {P::kAttack, 0.5},
              {P::kDecay, 620},
              {P::kSustain, 0},
              {P::kRelease, 420},
              {P::kVelSens, 88}});
  p.Block(1, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 34},
              {P::kOctave, 2},
              {P::kAttack, 0.3},
              {P::kDecay, 95},
              {P::kSustain, 0},
              {P::kRelease, 90},
              {P::kVelSens, 92},
              {P::kDFM, 1},
              {P::kSendTo, 1}});
  p.Block(2, {{P::kWaveform, kSine},
              {P::kVolume, 9},
              {P::kOctave, 3},
              {P::kTune, 4},
              {P::kAttack, 0.5},
              {P::kDecay, 420},
              {P::kSustain, 0},
              {P::kRelease, 350},
              {P::kVelSens, 92}});
  p.Touch({0, 2}, {.cutoff = 1100});
  p.SetLfo(0, 0, {.rate = 6.4, .gain = 0}, {{P::kVolume, 0.4}, {P::kPan, 0.5}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 38, 20, 1, 3}},
             Patch::Room(16),
             Patch::Hall(3.2, 20, 42),
             Patch::Limit(-7)});
  p.Level(-2.2);
  p.Macro(0, "Frost", Patch::In({2}, {{P::kVolume, 0.2}}));
  p.Macro(1, "Ripples", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.14, 0.08));
  p.Macro(3, "Mallet", Patch::In({1}, {{P::kVolume, 0.17}}));
  // The bars ring on, longer and longer.
  p.ModWheel(Patch::In({0, 1}, {{P::kDecay, 0.12}, {P::kRelease, 0.16}}));
  p.LastMacros();
}

}  // namespace

PresetFolder Bells() {
  return {"Bells & Mallets",
          {{"Bell Tree", BellTree}, {"Dust Kalimba", DustKalimba}, {"Ice Marimba", IceMarimba}}};
}
