#include "patch.h"

using P = BlockParam;

namespace {

velmora_seq::Note Hit(double beat, int key, int velocity) {
  return MakeNote(beat, 0.2, key, velocity);
}

// Where each drum lies on the keys, from the lowest to the highest that play it.
struct Zone {
  int low, high;
};
constexpr Zone kZones[] = {{0, 37}, {38, 38}, {39, 41}, {42, 45}, {46, 46}, {47, 51}, {52, 59}, {60, 127}};

void StudioEight(Patch& p) {
  const struct {
    const char* file;
    double volume, pan, send;
  } drums[] = {{"Kick.wav", 78, 0, 0},         {"Snare.wav", 46, 0, 1},     {"Clap.wav", 44, -8, 1},
               {"Hat Closed.wav", 22, 22, 0},  {"Hat Open.wav", 20, 22, 0}, {"Tom.wav", 52, -25, 1},
               {"Wood Block.wav", 26, -35, 1}, {"Shaker.wav", 24, 40, 0}};
  std::vector<int> roomy;
  for (int b = 0; b < 8; ++b) {
    p.Sample(b, drums[b].file);
    p.Block(b, {{P::kVolume, drums[b].volume},
                {P::kPan, drums[b].pan},
                {P::kAttack, 0.1},
                {P::kDecay, 260},
                {P::kSustain, 65},
                {P::kRelease, 900},
                {P::kVelSens, 92},
                {P::kKeyTracking, 0},
                {P::kSampleBaseNote, 69},
                {P::kSplitOn, 1},
                {P::kSplitLow, double(kZones[b].low)},
                {P::kSplitHigh, double(kZones[b].high)}});
    if (drums[b].send > 0) roomy.push_back(b);
  }
  p.Effects({{kReverb, {0.9, 1, 20, 50, 1, 4, 70}, roomy}, Patch::Limit(-6)});
  p.Level(-2.7);
  p.Macro(0, "Tune", Patch::In({0, 1, 5, 6}, {{P::kTune, 0.06}}));
  p.Macro(1, "Room", {{Patch::FX(kReverb, kReverbMix), 0.28}, {Patch::FX(kReverb, kReverbDecay), 0.05}});
  p.Macro(2, "Tight", Patch::In({0, 1, 2, 4, 5}, {{P::kSustain, -0.5}}));
  p.ModWheel({{Patch::FX(kReverb, kReverbMix), 0.3}});

  std::vector<velmora_seq::Note> hats, shaker;
  for (int i = 0; i < 8; ++i) {
    if (i != 7) hats.push_back(Hit(0.5 * i, 42, i % 2 ? 62 : 92));
  }
  for (int i = 0; i < 16; ++i) shaker.push_back(Hit(0.25 * i, 60, i % 4 == 2 ? 84 : 48));
  const std::vector kick = {Hit(0, 36, 120), Hit(1.75, 36, 86), Hit(2.5, 36, 108)};
  const std::vector snare = {Hit(1, 38, 108), Hit(3, 38, 112)};
  p.Song(104,
         {{0, {kick, {Hit(0, 36, 120), Hit(0.75, 36, 80), Hit(2.5, 36, 108), Hit(3.25, 36, 80)}}},
          {1, {snare, snare, snare, {Hit(1, 38, 108), Hit(3, 38, 112), Hit(3.5, 38, 70), Hit(3.75, 38, 92)}}},
          {2, {{}, {Hit(3, 39, 86)}}},
          {3, {hats}},
          {4, {{Hit(3.5, 46, 92)}}},
          {5, {{}, {}, {}, {Hit(2.5, 48, 86), Hit(2.75, 48, 96)}}},
          {6, {{Hit(0.75, 52, 70), Hit(2.25, 52, 84)}}},
          {7, {shaker}}});
}

// No samples: sines whose pitch falls, and noise through filters.
void CircuitKit(Patch& p) {
  const auto zone = [&](int b) {
    p.Block(b, {{P::kKeyTracking, 0},
                {P::kRetrigger, 1},
                {P::kVelSens, 92},
                {P::kSustain, 0},
                {P::kAttack, 0.6},
                {P::kSplitOn, 1},
                {P::kSplitLow, double(kZones[b].low)},
                {P::kSplitHigh, double(kZones[b].high)}});
  };
  for (int b = 0; b < 8; ++b) zone(b);
  const auto fall = [&](int b, double seconds, double octaves) {  // from above
    p.Settle(b, 0, seconds, {{P::kOctave, octaves / 12}});
  };
  // With key tracking off, everything starts from 440 Hz.
  p.Block(0, {{P::kWaveform, kSine},
              {P::kVolume, 52},
              {P::kOctave, -3},
              {P::kDecay, 480},
              {P::kRelease, 480},
              {P::kSnapOctave, 0},
              {P::kPhase, 0},
              {P::kFXOn, 1},
              {P::kFXDrive, 5},
              {P::kFXMix, 60}});
  fall(0, 0.14, 2.6);
  p.Block(1, {{P::kWaveform, kNoise},
              {P::kVolume, 58},
              {P::kDecay, 230},
              {P::kRelease, 230},
              {P::kFilterType, kBandPass},
              {P::kCutoff, 2300},
              {P::kResonance, 12}});
  p.Block(2, {{P::kWaveform, kNoise},
              {P::kVolume, 52},
              {P::kDecay, 300},
              {P::kRelease, 300},
              {P::kFilterType, kBandPass},
              {P::kCutoff, 1250},
              {P::kResonance, 40}});
  p.SetLfo(2, 0, {.rate = 45, .wave = kLfoSawDown, .retrigger = 2}, {{P::kVolume, 0.3}});
  p.Block(3, {{P::kWaveform, kNoise},
              {P::kVolume, 17},
              {P::kDecay, 55},
              {P::kRelease, 55},
              {P::kFilterType, kHighPass},
              {P::kCutoff, 7000},
              {P::kResonance, 20},
              {P::kPan, 20}});
  p.Block(4, {{P::kWaveform, kNoise},
              {P::kVolume, 12},
              {P::kDecay, 420},
              {P::kRelease, 420},
              {P::kFilterType, kHighPass},
              {P::kCutoff, 6500},
              {P::kResonance, 20},
              {P::kPan, 20}});
  p.Block(5, {{P::kWaveform, kTriangle},
              {P::kVolume, 60},
              {P::kOctave, -2},
              {P::kDecay, 380},
              {P::kRelease, 380},
              {P::kSnapOctave, 0},
              {P::kPan, -25}});
  fall(5, 0.18, 1.5);
  p.Block(6, {{P::kWaveform, kSquare},
              {P::kVolume, 20},
              {P::kTune, 7},
              {P::kDecay, 190},
              {P::kRelease, 190},
              {P::kFilterType, kBandPass},
              {P::kCutoff, 1900},
              {P::kResonance, 35},
              {P::kPan, -35}});
  p.Block(7, {{P::kWaveform, kSine},
              {P::kVolume, 26},
              {P::kOctave, 1},
              {P::kDecay, 160},
              {P::kRelease, 160},
              {P::kSnapOctave, 0},
              {P::kPan, 35}});
  fall(7, 0.09, 2);
  const std::vector<int> all = {0, 1, 2, 3, 4, 5, 6, 7};
  p.Effects({{kCrush, {7, 5, 0, 0, 14}, all},
             {kReverb, {1.1, 0.8, 12, 50, 1, 3, 65}, {1, 2, 5, 6, 7}},
             Patch::Limit(-8)});
  p.Level(0);
  p.Macro(0, "Tune", Patch::In({0, 5, 6, 7}, {{P::kTune, 0.06}}));
  p.Macro(1, "Decay", Patch::In({0, 1, 2, 4, 5, 6, 7}, {{P::kDecay, 0.07}, {P::kRelease, 0.07}}));
  p.Macro(2, "Crush", {{Patch::FX(kCrush, kCrushMix), 0.45}, {Patch::FX(kCrush, 0), -0.06}});
  p.ModWheel({{Patch::FX(kReverb, kReverbMix), 0.3}});
}

// A drum kit from the drawer: a pot, a lid, spoons and glasses.
void KitchenDrawer(Patch& p) {
  const struct {
    const char* file;
    double volume, base, decay, pan;  // the higher the base, the lower it sounds
  } things[] = {{"Tom.wav", 95, 76, 420, 0},          {"Hat Open.wav", 60, 86, 200, 0},
                {"Wood Block.wav", 40, 76, 260, -15}, {"Shaker.wav", 34, 66, 110, 25},
                {"Metal Bar.wav", 20, 46, 620, 25},   {"Piano Low.wav", 50, 66, 300, -25},
                {"Metal Bar.wav", 26, 55, 140, -40},  {"Wood Block.wav", 24, 61, 160, 40}};
  for (int b = 0; b < 8; ++b) {
    p.Sample(b, things[b].file);
    p.Block(b, {{P::kVolume, things[b].volume},
                {P::kPan, things[b].pan},
                {P::kAttack, 0.1},
                {P::kDecay, things[b].decay},
                {P::kSustain, 0},
                {P::kRelease, things[b].decay},
                {P::kVelSens, 92},
                {P::kKeyTracking, 0},
                {P::kSampleBaseNote, things[b].base},
                {P::kSplitOn, 1},
                {P::kSplitLow, double(kZones[b].low)},
                {P::kSplitHigh, double(kZones[b].high)}});
  }
  p.Effects({{kReverb, {0.5, 0.5, 14, 35, 2, 2, 60}}, Patch::Limit(-5)});
  p.Level(1.7);
  p.Macro(0, "Size", Patch::In({0, 1, 2, 4, 5, 6, 7}, {{P::kTune, -0.08}}));
  p.Macro(1, "Ring", Patch::In({0, 1, 4, 5, 6}, {{P::kDecay, 0.07}, {P::kRelease, 0.07}}));
  p.Macro(2, "Tiles", {{Patch::FX(kReverb, kReverbMix), 0.25}});
  p.ModWheel({{Patch::FX(kReverb, kReverbMix), 0.3}});
}

}  // namespace

PresetFolder Drums() {
  return {"Drums",
          {{"Circuit Kit", CircuitKit}, {"Kitchen Drawer", KitchenDrawer}, {"Studio Eight", StudioEight}}};
}
