#include "patch.h"

using P = BlockParam;

namespace {

// A film: a ball in a room whose walls ring. Each key runs it at a speed of its own; "VIDEO" shows it.
void GlassRoom(Patch& p) {
  p.Sample(0, "Glass Room.wav");
  p.Block(0, {{P::kVolume, 58},
              {P::kSampleLoop, 1},
              {P::kAttack, 1},
              {P::kDecay, 1000},
              {P::kSustain, 100},
              {P::kRelease, 700},
              {P::kVelSens, 72},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 8000},
              {P::kFilterVelocity, 40}});
  p.Effects(
      {{kDelay, {Patch::Echo(0.75), Patch::Echo(1), 35, 16, 1, 3}}, {kReverb, {4, 3.6, 26, 35, 0, 18, 72}}});
  p.Level(-1.3);
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Speed", Patch::In({0}, {{P::kOctave, 1.0 / 12}}));
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.22}, {Patch::FX(kDelay, kDelayMix), 0.16}});
  p.ModWheel(Patch::In({0}, {{P::kCutoff, -0.4}}));
}

// A drawn city at night, read from left to right: roofs are chords, stars are bells. "EDIT" shows the
// picture.
void NightSkyline(Patch& p) {
  p.Sample(0, "Night Skyline.wav");
  p.Block(0, {{P::kVolume, 46},
              {P::kSampleLoop, 1},
              {P::kAttack, 120},
              {P::kDecay, 1000},
              {P::kSustain, 92},
              {P::kRelease, 1500},
              {P::kVelSens, 60},
              {P::kFilterType, kLowPass},
              {P::kFilterStyle, kStateVariable},
              {P::kCutoff, 9000}});
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kVolume, 10},
              {P::kOctave, -1},
              {P::kAttack, 700},
              {P::kSustain, 90},
              {P::kRelease, 1500},
              {P::kVelSens, 52}});
  p.SetLfo(0, 0, {.rate = 0.1, .wave = kLfoTriangle}, {{P::kPan, 0.35}});
  p.Effects({{kChorus, {0.2, 45, 16, 2, 30}},
             {kDelay, {Patch::Echo(1.5), Patch::Echo(1), 45, 20, 1, 3}},
             {kReverb, {6, 4.6, 32, 40, 0, 25, 74}}});
  p.Level(5.7);
  p.Macro(0, "Hour", Patch::In({0}, {{P::kCutoff, 0.22}}));
  p.Macro(1, "Ground", Patch::In({1}, {{P::kVolume, 0.06}}));
  p.Macro(2, "Fog", {{Patch::FX(kReverb, kReverbMix), 0.24}, {Patch::FX(kDelay, kDelayMix), 0.14}});
  p.ModWheel(Patch::In({0}, {{P::kCutoff, -0.45}, {P::kResonance, 0.3}}));
}

}  // namespace

PresetFolder Films() {
  return {"Films & Pictures", {{"Glass Room", GlassRoom}, {"Night Skyline", NightSkyline}}};
}
