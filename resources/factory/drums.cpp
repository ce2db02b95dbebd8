/*
 * Builds six drum presets of eight blocks each. Every block answers to its own stretch of keys
 * with key tracking off, so a key picks a drum, not a pitch. Five presets hand Kit a zone table
 * and eight drum rows; Kit sets split, envelope and volume for all blocks, so a preset's own
 * changes to a block must come after it. The sixth makes its sounds from oscillators and noise and
 * sets up its blocks and macros itself. Zones, rows, effect routing, macros and song notes all
 * count on the same block numbers.
 */
#include "instrument/numbers/param_ids.h"
#include "patch.h"

using P = BlockParam;

// Each drum lies on the keys where patterns from elsewhere look for it.

namespace {

// The 0.2 beats do not decide how long a drum is heard: sustain is 0 and release equals decay, so
// it dies away at about the same pace after the key is up.
velmora_seq::Note Hit(double beat, int key, int velocity) {
  return MakeNote(beat, 0.2, key, velocity);
}

// From the lowest to the highest key that plays a drum.
struct Zone {
  int low, high;
};
// The index is the block number. The zones run from 0 to 127 without gap or overlap, so each key
// sounds exactly one block.
constexpr Zone kWithWood[] = {{0, 36}, {37, 37}, {38, 40}, {41, 41}, {42, 45}, {46, 46}, {47, 48}, {49, 127}};
// Key 38 belongs to block 1 here, but to block 2 in the table above. Notes written for one table
// can hit another drum with the other.
constexpr Zone kWithClap[] = {{0, 36}, {37, 38}, {39, 40}, {41, 41}, {42, 45}, {46, 46}, {47, 48}, {49, 127}};
constexpr int kClosedHat = 4, kOpenHat = 5, kCymbal = 7;  // blocks, in every kit

// A row may leave out the base. 69 is the key of 440 Hz and plays the sample as recorded; 73
// sounds four semitones lower, 66 three higher.
struct Drum {
  const char* file;
  double volume, pan, length;  // ms, until it has died
  double base = 69;            // the higher, the lower it sounds
};
// Give all eight rows: a shorter list still compiles and leaves the rest with a null file name,
// while a ninth row does not compile.
void Kit(Patch& p, const Zone (&zones)[8], const Drum (&drums)[8]) {
  for (int b = 0; b < 8; ++b) {
    const Drum& drum = drums[b];
    p.Sample(b, drum.file);
    p.Block(b, {{P::kVolume, drum.volume},
                {P::kPan, drum.pan},
                {P::kAttack, 0.1},
                {P::kDecay, drum.length},
                {P::kSustain, 0},
                {P::kRelease, drum.length},
                {P::kVelSens, 80},
                {P::kKeyTracking, 0},
                {P::kSampleBaseNote, drum.base},
                {P::kSplitOn, 1},
                {P::kSplitLow, double(zones[b].low)},
                {P::kSplitHigh, double(zones[b].high)}});
    // The block number decides, not the sample. In the kitchen kit the same metal bar gets the
    // hat's touch in block 5 and the drum's in block 6.
    const bool isMetal = b == kClosedHat || b == kOpenHat || b == kCymbal;
    p.Touch({b}, isMetal ? Patch::HatHand() : Patch::DrumHand());
    // No two blows are alike, if one wants.
    p.SetLfo(b, 3, {.rate = 20, .wave = kLfoRandom, .retrigger = 2, .gain = 0},
             {{P::kFine, 0.9}, {P::kVolume, drum.volume / 250}, {P::kPan, 0.4}, {P::kCutoff, 0.2}});
  }
}
constexpr std::initializer_list<int> kAll = {0, 1, 2, 3, 4, 5, 6, 7};
// The blocks that Kit does not treat as metal. Keep this in step with isMetal.
constexpr std::initializer_list<int> kSkins = {0, 1, 2, 3, 6};
// Needs Kit first: "Loose Hands" raises the gain of LFO 3, which Kit sets up on every block with a
// gain of 0. Its depth on volume follows the drum's own, 78 / 250 = 0.31 for a loud kick and 24 /
// 250 = 0.1 for a cymbal.
void KitMacros(Patch& p, const char* bite) {
  p.Macro(0, "Tune", Patch::In(kAll, {{P::kTune, 0.1}}));
  p.Macro(1, "Loose Hands", Patch::In(kAll, {{P::Lfo(3, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.3));
  p.Macro(3, bite, Patch::In(kAll, {{P::kResonance, 0.35}, {P::kCutoff, 0.15}}));
}

void StudioEight(Patch& p) {
  Kit(p, kWithClap,
      {{"Kick.wav", 78, 0, 700},
       {"Snare.wav", 46, 0, 500},
       {"Clap.wav", 62, -8, 500},
       {"Tom.wav", 54, -25, 800, 73},
       {"Hat Closed.wav", 44, 22, 200},
       {"Hat Open.wav", 33, 22, 900},
       {"Tom.wav", 50, 25, 700, 66},
       {"Cymbal.wav", 24, -30, 2600}});
  // The reverb lists blocks 1, 2, 3 and 6: snare, clap and the two toms. Kick, hats and cymbal are
  // left out of it.
  p.Effects({Patch::Room(14), {kReverb, {0.9, 1.6, 12, 50, 0, 0.1, 85}, {1, 2, 3, 6}}, Patch::Limit(-6)});
  p.Level(0.2);
  KitMacros(p, "Crack");
  p.ModWheel(Patch::Space(0.5));
  p.LastMacros(0.35, 0.26);

  std::vector<velmora_seq::Note> hats;
  for (int i = 0; i < 16; ++i) {
    // Sixteenths, strongest on the beat: i = 4 gives 96, i = 6 gives 70, i = 7 gives 44. Step 14
    // is beat 3.5, left free for the open hat.
    if (i != 14) hats.push_back(Hit(0.25 * i, 42, i % 2 ? 44 : i % 4 ? 70 : 96));
  }
  const std::vector kick = {Hit(0, 36, 120), Hit(1.75, 36, 86), Hit(2.5, 36, 108)};
  const std::vector snare = {Hit(1, 38, 108), Hit(3, 38, 112)};
  // Each row starts with its block, and its keys must lie in that block's zone: 38 in block 1, 39
  // in block 2, 48 in block 6.
  p.Song(104,
         {{0, {kick, {Hit(0, 36, 120), Hit(0.75, 36, 80), Hit(2.5, 36, 108), Hit(3.25, 36, 80)}}},
          {1, {snare, snare, snare, {Hit(1, 38, 108), Hit(3, 38, 112), Hit(3.5, 38, 70), Hit(3.75, 38, 92)}}},
          {2, {{}, {Hit(3, 39, 86)}}},
          {3, {{}, {}, {}, {Hit(2.75, 41, 100)}}},
          {4, {hats}},
          {5, {{Hit(3.5, 46, 92)}}},
          {6, {{}, {}, {}, {Hit(2.25, 48, 86), Hit(2.5, 48, 96)}}},
          {7, {{Hit(0, 49, 84)}, {}, {}, {}}}});
}

// No samples: sines whose pitch falls, and noise through filters.
void CircuitKit(Patch& p) {
  for (int b = 0; b < 8; ++b) {
    p.Block(b, {{P::kKeyTracking, 0},
                {P::kRetrigger, 1},
                {P::kVelSens, 85},
                {P::kSustain, 0},
                {P::kAttack, 0.6},
                {P::kSplitOn, 1},
                {P::kSplitLow, double(kWithClap[b].low)},
                {P::kSplitHigh, double(kWithClap[b].high)}});
  }
  // One octave is a twelfth of the parameter's range, so 2.6 octaves become 0.217. Blocks that
  // fall turn octave snapping off, as the way down is not in whole octaves.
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
  // Three octaves below 440 Hz is 55 Hz; 2.6 octaves above that, the kick begins near 333 Hz.
  fall(0, 0.14, 2.6);
  // These five blocks, the kick in 0 and the toms in 3 and 6 make up the eight.
  const struct {
    int block;
    double volume, length, cutoff, resonance, pan;
    int type;
  } noises[] = {{1, 100, 230, 2300, 12, 0, kBandPass},
                {2, 80, 300, 1250, 40, 0, kBandPass},
                {kClosedHat, 17, 55, 7000, 20, 20, kHighPass},
                {kOpenHat, 8, 420, 6500, 20, 20, kHighPass},
                {kCymbal, 4.5, 1500, 4200, 45, -30, kHighPass}};
  // The filter rests at 55% of the cutoff in the table, 1265 for block 1, and velocity opens it
  // from there.
  for (const auto& noise : noises) {
    // Softer blows are lower ones, and thinner.
    p.Block(noise.block, {{P::kWaveform, kNoise},
                          {P::kVolume, noise.volume},
                          {P::kDecay, noise.length},
                          {P::kRelease, noise.length},
                          {P::kFilterType, double(noise.type)},
                          {P::kCutoff, 0.55 * noise.cutoff},
                          {P::kResonance, noise.resonance},
                          {P::kPan, noise.pan}});
    p.Velocity(Patch::In({noise.block}, {{P::kCutoff, 0.18}}));
  }
  // A falling saw on the volume breaks the noise into quick bursts, like several hands. LFO 0 is
  // free here because block 2 has no falling pitch.
  p.SetLfo(2, 0, {.rate = 45, .wave = kLfoSawDown, .retrigger = 2}, {{P::kVolume, 0.3}});
  for (const int b : {3, 6}) {
    p.Block(b, {{P::kWaveform, kTriangle},
                {P::kVolume, 60},
                {P::kOctave, b == 3 ? -2.0 : -1.0},
                {P::kTune, b == 3 ? 0.0 : -5.0},
                {P::kDecay, 380},
                {P::kRelease, 380},
                {P::kSnapOctave, 0},
                {P::kPhase, 90},  // from its middle: without a click, however short the attack
                {P::kPan, b == 3 ? -25.0 : 25.0}});
    fall(b, 0.18, 1.5);
  }
  p.Touch({0, 3, 6}, Patch::DrumHand());
  const std::vector<int> all = {0, 1, 2, 3, 4, 5, 6, 7};
  p.Effects({{kCrush, {7, 5, 0, 0, 14}, all},
             Patch::Room(10),
             {kReverb, {1.1, 1.6, 8, 50, 0, 0.1, 85}, {1, 2, 3, 6, 7}},
             Patch::Limit(-8)});
  p.Level(1.7);
  p.Macro(0, "Tune", Patch::In({0, 3, 6}, {{P::kTune, 0.08}}));
  // Noise has no pitch to move, so the same macro shifts the filter on these blocks.
  p.Macro(0, "Tune", Patch::In({1, 2, 4, 5, 7}, {{P::kCutoff, 0.08}}));
  // The pitch falls further, and longer.
  p.Macro(1, "Drop", Patch::In({0, 3, 6}, {{P::Lfo(0, P::kLfoRate), -0.2}}));
  p.Macro(2, "Space", Patch::Space(0.3));
  p.Macro(3, "Crush", {{Patch::FX(kCrush, kCrushMix), 0.45}, {Patch::FX(kCrush, 0), -0.06}});
  p.ModWheel(Patch::Space(0.5));
  p.LastMacros(0.3, 0.25);
  // Both times must move: on a short note the release takes over long before the decay is through.
  p.Macro(5, "Length", Patch::In(kAll, {{P::kDecay, 0.06}, {P::kRelease, 0.08}}));
}

// A drum kit from the drawer: a pot, a lid, spoons and glasses.
void KitchenDrawer(Patch& p) {
  // Metal Bar.wav serves twice, 23 semitones up in block 5 and 14 up in block 6.
  Kit(p, kWithWood,
      {{"Tom.wav", 95, 0, 420, 76},
       {"Wood Block.wav", 40, -15, 260, 76},
       {"Hat Open.wav", 60, 0, 200, 86},
       {"Piano Low.wav", 50, -25, 300, 66},
       {"Shaker.wav", 48, 25, 110, 66},
       {"Metal Bar.wav", 20, 25, 620, 46},
       {"Metal Bar.wav", 50, -40, 140, 55},
       {"Cymbal.wav", 22, 40, 700, 58}});
  // After Kit, which has set the attack to 0.1.
  for (const int b : kSkins) p.Block(b, {{P::kAttack, 0.5}});
  p.Effects({{kReverb, {0.5, 0.5, 14, 35, 2, 0.1, 90}}, Patch::Limit(-5)});
  p.Level(3.7);
  KitMacros(p, "Rattle");
  p.ModWheel({{Patch::FX(kReverb, kReverbMix), 0.35}});
  p.LastMacros(0.35, 0.26);
}

// The wheel lets the brush go round on the skin after each blow.
void LateBrushes(Patch& p) {
  Kit(p, kWithWood,
      {{"Soft Kick.wav", 72, 0, 500},
       {"Wood Block.wav", 30, -10, 120, 66},
       {"Brush.wav", 62, 0, 170},
       {"Tom.wav", 40, -25, 700, 74},
       {"Hat Closed.wav", 34, 22, 90, 73},
       {"Hat Open.wav", 20, 22, 600, 73},
       {"Tom.wav", 36, 22, 600, 67},
       {"Ride.wav", 20, 32, 2000}});
  p.Effects({Patch::Room(18), Patch::Hall(1.2, 8, 55), Patch::Limit(-6)});
  p.Level(5.7);
  KitMacros(p, "Wires");
  // At rest the brush is gone after 170 ms, before the circling part of the sample has come up.
  // Added sustain keeps it sounding while the key is held.
  p.ModWheel(Patch::In({2}, {{P::kDecay, 0.25}, {P::kSustain, 0.9}, {P::kRelease, 0.2}}));
  p.LastMacros(0.35, 0.25);
}

// Drums for hands. The wheel is a palm that presses on the skin: the pitch rises, and the tone dies sooner.
void WarmPalms(Patch& p) {
  Kit(p, kWithWood,
      {{"Palm Bass.wav", 68, 0, 900},
       {"Wood Block.wav", 24, -20, 140, 63},
       {"Palm Slap.wav", 56, 8, 300},
       {"Palm Open.wav", 54, -24, 700, 72},
       {"Shaker.wav", 26, 30, 160},
       {"Shaker.wav", 30, 30, 300, 74},
       {"Palm Open.wav", 50, 20, 600, 64},
       {"Metal Bar.wav", 12, 38, 1400, 43}});
  // With snapping off, the wheel can bend the tune of these same blocks smoothly.
  for (const int b : kSkins) p.Block(b, {{P::kSnapTune, 0}, {P::kAttack, 0.5}});
  p.Effects({Patch::Room(20), Patch::Hall(1.5, 9, 50), Patch::Limit(-6)});
  p.Level(6.3);
  KitMacros(p, "Nails");
  p.ModWheel(Patch::In(kSkins, {{P::kTune, 0.25}, {P::kDecay, -0.12}, {P::kRelease, -0.12}}));
  p.LastMacros(0.35, 0.13);
}

// For the moment before the hero turns round. The wheel rolls what still rings.
void FarThunder(Patch& p) {
  // One great drum makes three: as recorded, 7 semitones up with base 62, and 14 up with base 55.
  Kit(p, kWithWood,
      {{"Great Drum.wav", 88, 0, 2600},
       {"Wood Block.wav", 46, -30, 500, 84},
       {"Snare.wav", 44, 10, 700, 77},
       {"Great Drum.wav", 70, -35, 2000, 62},
       {"Shaker.wav", 46, 30, 300, 78},
       {"Anvil.wav", 26, 35, 1500},
       {"Great Drum.wav", 62, 35, 1500, 55},
       {"Cymbal.wav", 34, -20, 2600, 75}});
  for (const int b : kAll) {
    // Silent until the wheel raises its gain. It takes slot 0 because Kit uses slot 3 for "Loose
    // Hands".
    p.SetLfo(b, 0, {.rate = 11, .wave = kLfoSawDown, .retrigger = 2, .gain = 0},
             {{P::kVolume, 0.8}, {P::kCutoff, 0.2}});
  }
  p.Effects({Patch::Room(16), Patch::Hall(4.2, 26, 45, 2), Patch::Limit(-6)});
  p.Level(0.4);
  KitMacros(p, "Sticks");
  p.ModWheel(Patch::In(kAll, {{P::Lfo(0, P::kLfoGain), 0.9}}));
  p.LastMacros(0.35);
}

}  // namespace

// The functions above cannot be reached from outside, so a new kit needs a row here.
PresetFolder Drums() {
  return {"Drums",
          {{"Circuit Kit", CircuitKit},
           {"Far Thunder", FarThunder},
           {"Kitchen Drawer", KitchenDrawer},
           {"Late Brushes", LateBrushes},
           {"Studio Eight", StudioEight},
           {"Warm Palms", WarmPalms}}};
}
