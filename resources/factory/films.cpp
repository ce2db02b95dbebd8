#include "instrument/numbers/block_params.h"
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
              {P::kCutoff, 1500},
              {P::kFilterKeyTrack, 50}});
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.5}}));
  p.Effects(
      {{kDelay, {Patch::Echo(0.75), Patch::Echo(1), 35, 16, 1, 3}}, Patch::Room(14), Patch::Hall(4, 24, 35)});
  p.Level(-0.1);
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Speed", Patch::In({0}, {{P::kOctave, 1.0 / 12}}));
  p.Macro(2, "Space", Patch::Space(0.22, 0.16));
  p.Macro(3, "Shards", Patch::In({0}, {{P::kCrushMix, 0.35}, {P::kRateRedux, 0.12}}));
  p.ModWheel(Patch::In({0}, {{P::kCutoff, -0.4}}));
  p.LastMacros(0.35, 0.13);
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
              {P::kCutoff, 1600}});
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kVolume, 10},
              {P::kOctave, -1},
              {P::kAttack, 700},
              {P::kSustain, 90},
              {P::kRelease, 1500},
              {P::kVelSens, 52}});
  p.SetLfo(0, 0, {.rate = 3, .wave = kLfoNoise, .gain = 15},
           {{P::kPan, 1}, {P::kVolume, 0.9}, {P::kCutoff, 0.6}});
  // Higher up, and silent at first: the stars alone.
  p.Sample(2, "Night Skyline.wav");
  p.Block(2, {{P::kVolume, 4},
              {P::kOctave, 1},
              {P::kSampleLoop, 1},
              {P::kAttack, 120},
              {P::kSustain, 92},
              {P::kRelease, 1500},
              {P::kVelSens, 60},
              {P::kFilterType, kHighPass},
              {P::kCutoff, 1800}});
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.2}}));
  p.Effects({{kChorus, {0.2, 45, 16, 2, 30}},
             {kDelay, {Patch::Echo(1.5), Patch::Echo(1), 45, 20, 1, 3}},
             Patch::Hall(6, 32, 40, 1.2)});
  p.Level(4.9);
  p.Macro(0, "Hour", Patch::In({0}, {{P::kCutoff, 0.25}}));
  p.Macro(1, "Wind", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.24, 0.14));
  p.Macro(3, "Stars", Patch::In({2}, {{P::kVolume, 0.4}}));
  // Fog comes up from the river.
  p.ModWheel(Patch::In({0}, {{P::kCutoff, -0.45}, {P::kResonance, 0.3}}));
  p.LastMacros(0.35, 0.08);
}

// A short piece of a picture or film, there and back again. The wheel walks with it from one end to the
// other.
void WalkThrough(Patch& p, const char* file, double start, double part, double volume) {
  p.Sample(0, file);
  p.Block(0, {{P::kVolume, volume},
              {P::kSampleLoop, 2},
              {P::kSampleLoopStart, start},
              {P::kSampleLoopEnd, start + part},
              {P::kSamplePingPong, 1},
              {P::kAttack, 90},
              {P::kDecay, 1000},
              {P::kSustain, 95},
              {P::kRelease, 1100},
              {P::kVelSens, 55}});
  p.ModWheel(Patch::In({0}, {{P::kSampleLoopShift, 0.98 - part - start}}));
}

// Five ridges, and each is a voice. The wheel walks along the valley; "EDIT" shows the picture.
void LongHills(Patch& p) {
  WalkThrough(p, "Long Hills.wav", 0.01, 0.06, 60);
  p.Touch({0}, {.cutoff = 1300, .reach = 0.5, .keyTrack = 40});
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kVolume, 12},
              {P::kOctave, -1},
              {P::kAttack, 300},
              {P::kSustain, 90},
              {P::kRelease, 1200},
              {P::kVelSens, 50}});
  p.SetLfo(0, 0, {.rate = 1.2, .wave = kLfoNoise, .gain = 15},
           {{P::kPan, 0.7}, {P::kVolume, 0.4}, {P::kCutoff, 0.25}});
  p.Effects({{kChorus, {0.25, 45, 15, 2, 30}}, Patch::Hall(5, 30, 45, 1.1)});
  p.Level(-7.6);
  p.Macro(0, "Hour", Patch::In({0}, {{P::kCutoff, 0.32}}));
  p.Macro(1, "Wind", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.24));
  p.Macro(3, "Frost", Patch::In({0}, {{P::kResonance, 0.35}, {P::kCrushMix, 0.2}, {P::kRateRedux, 0.08}}));
  p.LastMacros(0.35, 0.17);
}

// A lighthouse from one night to the next. The wheel turns the sun; "VIDEO" shows it.
void TurningCoast(Patch& p) {
  WalkThrough(p, "Turning Coast.wav", 0.14, 0.16, 50);
  p.Touch({0}, {.cutoff = 1500, .reach = 0.5, .keyTrack = 40});
  p.Sample(1, "Breath Loop.wav");  // the sea
  p.Block(1, {{P::kVolume, 4},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 1},
              {P::kAttack, 900},
              {P::kSustain, 90},
              {P::kRelease, 1800},
              {P::kVelSens, 50},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 76}});
  p.SetLfo(1, 0, {.rate = 0.16}, {{P::kVolume, 0.03}, {P::kPan, 0.4}});
  p.Effects({{kChorus, {0.2, 45, 16, 2, 28}}, Patch::Hall(4.6, 28, 45, 1.1), Patch::Limit(-8)});
  p.Level(-3.5);
  p.Macro(0, "Light", Patch::In({0}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Waves", Patch::In({1}, {{P::kVolume, 0.12}, {P::Lfo(0, P::kLfoRate), 0.15}}));
  p.Macro(2, "Space", Patch::Space(0.24));
  p.Macro(3, "Foghorn", Patch::In({0}, {{P::kFXDrive, 0.1}, {P::kResonance, 0.4}}));
  p.LastMacros(0.35, 0.08);
}

// Beads on six strings, read as a bar of sixteen steps. Each key runs through them at a speed of its own: a
// fifth makes three against two.
void BeadLoom(Patch& p) {
  p.Sample(0, "Bead Loom.wav");
  p.Block(0, {{P::kVolume, 60},
              {P::kSampleLoop, 1},
              {P::kAttack, 3},
              {P::kDecay, 1000},
              {P::kSustain, 100},
              {P::kRelease, 120},
              {P::kVelSens, 60}});
  p.Touch({0}, {.cutoff = 900, .reach = 0.65, .keyTrack = 40});
  p.SetLfo(0, 0, {.rate = 0.75, .wave = kLfoRandom, .synced = true, .gain = 20},
           {{P::kPan, 0.8}, {P::kCutoff, 0.2}, {P::kVolume, 0.25}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 35, 14, 1, 3}},
             Patch::Room(18),
             Patch::Hall(1.8, 9, 50),
             Patch::Limit(-5)});
  p.Level(-5.2);
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.18}}));
  p.Macro(1, "Tangle", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.22, 0.18));
  p.Macro(3, "Glass Beads", Patch::In({0}, {{P::kResonance, 0.45}}));
  // Fewer and fewer beads are left on the strings.
  p.ModWheel(Patch::In({0}, {{P::kSampleLoopEnd, -0.75}}));
  p.LastMacros(0.35, 0.17);
}

}  // namespace

PresetFolder Films() {
  return {"Films & Pictures",
          {{"Bead Loom", BeadLoom},
           {"Glass Room", GlassRoom},
           {"Long Hills", LongHills},
           {"Night Skyline", NightSkyline},
           {"Turning Coast", TurningCoast}}};
}
