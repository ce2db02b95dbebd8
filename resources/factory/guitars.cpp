/*
 * Builds five plucked-string presets, each in a function that fills the Patch it is given, from
 * the strings to the effects and then the player's controls. PlayRegisters lays one parameter list
 * over three string blocks, and every patch but Garage Door puts a Click in the first block behind
 * its strings. All later calls reach these blocks by number, so moving a block means changing each
 * list that names it. Guitars() runs none of these functions, it only pairs them with their names.
 */
#include "instrument/numbers/param_ids.h"
#include "patch.h"
#include "players.h"
#include "registers.h"

using P = BlockParam;

namespace {

// Steel over spruce, and strings that ring on when the fingers have left. The wheel lays the palm on them.
void CanyonSteel(Patch& p) {
  // All three string blocks get the same list, so whatever differs between registers, like the pan
  // below, has to be set block by block.
  PlayRegisters(p, 0, kSteel,
                {{P::kVolume, 62},
                 {P::kUnison, 2},
                 {P::kDetune, 5},
                 {P::kWidth, 85},
                 {P::kAttack, 0.5},
                 {P::kDecay, 7000},
                 {P::kSustain, 45},
                 {P::kRelease, 1100},
                 {P::kVelSens, 62}});
  Click(p, 3, 16, 4200);
  p.Touch({0, 1, 2}, {.cutoff = 950});
  for (const int b : {0, 1, 2}) p.SetLfo(b, 0, {.rate = 5.6}, {{P::kVolume, 0.25}, {P::kFine, 0.05}});
  p.Set(BlockParamIndex(0, P::kPan), -12);
  p.Set(BlockParamIndex(2, P::kPan), 12);
  // SetLfo has already tied the LFO to volume and pitch, but a gain of 0 keeps it still until the
  // Tremble macro raises it. This stays behind SetLfo so that 0 is the last word on the gain.
  for (const int b : {0, 1, 2}) p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 0);
  p.Effects({Body(-4, -2, 4), Patch::Room(24), Patch::Hall(1.8, 10), Patch::Limit(-6)});
  p.Level(-0.7);
  p.Macro(0, "Light", Patch::In({0, 1, 2}, {{P::kCutoff, 0.15}}));
  p.Macro(1, "Tremble", Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Bridge", Thinner());
  // A palm must shorten the whole envelope. With a shorter decay alone, the note would only fall
  // sooner to its sustain of 45 and ring on there, so sustain drops furthest, by 0.9.
  p.ModWheel(Patch::In({0, 1, 2},
                       {{P::kDecay, -0.45}, {P::kSustain, -0.9}, {P::kRelease, -0.3}, {P::kCutoff, -0.22}}));
  p.Aftertouch(Patch::In({0, 1, 2}, {{P::kFine, 0.5}}));
  p.LastMacros(0.35, 0.2);
}

// The fingers of a warm evening. The wheel shakes the string on its fret.
void CourtyardNylon(Patch& p) {
  PlayRegisters(p, 0, kNylon,
                {{P::kVolume, 62},
                 {P::kAttack, 0.8},
                 {P::kDecay, 2600},
                 {P::kSustain, 30},
                 {P::kRelease, 800},
                 {P::kVelSens, 62}});
  Click(p, 3, 12, 2600, 18);
  p.Touch({0, 1, 2}, {.cutoff = 900});
  // Fret and the wheel both raise the gain of LFO 0, starting from the 4 given here. If the
  // vibrato moved to another LFO, both would lose their hold on it.
  Vibrato(p, {0, 1, 2}, {.rate = 5.1, .depth = 0.5, .swell = 0.7, .gain = 4, .after = 250});
  p.Effects({Body(6, -4, 0), Patch::Room(26), Patch::Hall(2.2, 13), Patch::Limit(-6)});
  p.Level(-1.3);
  p.Macro(0, "Nail", Patch::In({0, 1, 2}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Fret", Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Bridge", Thinner());
  p.ModWheel(Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 0.9}}));
  p.LastMacros(0.35, 0.2);
}

// Soft keys stay under the palm, hard ones slip out and ring; echoes fill the gaps.
void PalmShade(Patch& p) {
  // With a sustain of 0, the decay alone decides how long a held key sounds. That is why velocity
  // and the wheel both work on kDecay: a longer decay is the string slipping out from under the
  // palm.
  PlayRegisters(p, 0, kSteel,
                {{P::kVolume, 70},
                 {P::kAttack, 0.5},
                 {P::kDecay, 330},
                 {P::kSustain, 0},
                 {P::kRelease, 90},
                 {P::kVelSens, 50}});
  Click(p, 3, 20, 2400);
  p.Touch({0, 1, 2}, {.cutoff = 420, .reach = 0.72});
  p.Velocity(Patch::In({0, 1, 2}, {{P::kDecay, 0.22}}));
  p.Effects({Body(),
             {kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 38, 20, 1, 3}},
             Patch::Room(18),
             Patch::Hall(1.6, 8),
             Patch::Limit(-7)});
  p.Level(1.3);
  p.Macro(0, "Light", Patch::In({0, 1, 2}, {{P::kCutoff, 0.17}}));
  p.Macro(1, "Echoes", {{Patch::FX(kDelay, kDelayMix), 0.16}, {Patch::FX(kDelay, kDelayFeedback), 0.14}});
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Bridge", Thinner());
  p.ModWheel(Patch::In({0, 1, 2}, {{P::kDecay, 0.45}, {P::kCutoff, 0.12}}));
  p.LastMacros(0.35, 0.2);
}

// Valves that have seen many nights: soft keys stay clean, hard ones tear. Hold a note and raise the wheel:
// the strings begin to howl.
void GarageDoor(Patch& p) {
  PlayRegisters(p, 0, kSteel,
                {{P::kVolume, 26},
                 {P::kUnison, 2},
                 {P::kDetune, 4},
                 {P::kWidth, 60},
                 {P::kAttack, 0.5},
                 {P::kDecay, 8000},
                 {P::kSustain, 70},
                 {P::kRelease, 110},
                 {P::kVelSens, 80},
                 {P::kFXOn, 1},
                 {P::kFXDrive, 14},
                 {P::kFXMix, 0}});
  p.Touch({0, 1, 2}, {.cutoff = 900, .reach = 0.75});
  // What the loudspeaker gives back to the string: an octave and a fifth higher, and slow to come.
  p.Block(3, {{P::kWaveform, kSine},
              {P::kVolume, 0},
              {P::kOctave, 1},
              {P::kTune, 7},
              {P::kAttack, 900},
              {P::kSustain, 100},
              {P::kRelease, 120},
              {P::kVelSens, 20}});
  p.SetLfo(3, 0, {.rate = 5.2, .retrigger = 2}, {{P::kFine, 0.2}});
  // The chain needs two filters, so the second one takes a slot shifted by kFirstCopySlot. This
  // copy works before the distortion; the plain kFXFilter comes after it at 8500, and that is the
  // one the Tone macro moves.
  p.Effects({{kFirstCopySlot + kFXFilter, {550, 0, 2, 2, 75}},  // what is low would only make mud
             {kDist, {72, 0, 1, 95, 55, 100}},
             Body(3, 2, 6),
             {kFXFilter, {8500, 8, 0, 0, 100}},
             Patch::Room(16),
             Patch::Hall(1.4, 6)});
  p.Level(-11.4);
  p.Macro(0, "Tone", {{Patch::FX(kFXFilter, kFilterCutoff), 0.25}});
  p.Macro(1, "Howl", Patch::In({3}, {{P::kVolume, 0.015}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Valves", {{Patch::FX(kDist, kDistDrive), 0.07}});
  // The howl waits at volume 0. Its envelope starts with the key and not with the wheel, so on a
  // long held note the slow attack of 900 is already over when the wheel lets it through.
  p.ModWheel(Patch::In({3}, {{P::kVolume, 0.032}}));
  p.LastMacros(0.35, 0.16);
  p.Macro(4, "Attack", Patch::In({0, 1, 2}, {{P::kAttack, 0.16}}));
}

// Each string has a twin. Low ones lie an octave higher, and the wheel leaves them alone.
void TwelveRivers(Patch& p) {
  PlayRegisters(p, 0, kSteel,
                {{P::kVolume, 34},
                 {P::kFine, -4},
                 {P::kPan, -35},
                 {P::kAttack, 0.5},
                 {P::kDecay, 3500},
                 {P::kSustain, 40},
                 {P::kRelease, 260},
                 {P::kVelSens, 60}});
  // The three key ranges meet without gap or overlap: 0 to 51, 52 to 58, 59 to 127. The high
  // sample serves twice. Key 58 goes up an octave to 70, one below the sample's base of 71, while
  // key 59 stays where it is, twelve below.
  const struct {
    const char* file;
    double base, octave, low, high;
  } twins[] = {{"Steel Middle.wav", 58, 1, 0, 51},
               {"Steel High.wav", 71, 1, 52, 58},
               {"Steel High.wav", 71, 0, 59, 127}};
  for (int i = 0; i < 3; ++i) {
    p.Sample(3 + i, twins[i].file);
    // The twins repeat the envelope of the main strings except for a later attack, 9 against 0.5,
    // so they answer just behind them. Fine tuning of 6 against -4 and pans on opposite sides keep
    // the pairs apart.
    p.Block(3 + i, {{P::kSampleBaseNote, twins[i].base},
                    {P::kOctave, twins[i].octave},
                    {P::kSplitOn, 1},
                    {P::kSplitLow, twins[i].low},
                    {P::kSplitHigh, twins[i].high},
                    {P::kVolume, 60},
                    {P::kFine, 6},
                    {P::kPan, 40},
                    {P::kAttack, 9},
                    {P::kDecay, 3500},
                    {P::kSustain, 40},
                    {P::kRelease, 260},
                    {P::kVelSens, 60}});
  }
  Click(p, 6, 14, 5200);
  p.Touch({0, 1, 2, 3, 4, 5}, {.cutoff = 800, .reach = 0.88});
  for (const int b : {3, 4, 5}) p.SetLfo(b, 0, {.rate = 0.23, .wave = kLfoTriangle}, {{P::kFine, 0.05}});
  p.Effects({Body(-9, 0, 6),
             {kChorus, {0.3, 40, 11, 2, 38}},
             Patch::Room(24),
             Patch::Hall(2.6, 16),
             Patch::Limit(-7)});
  p.Level(-1.3);
  p.Macro(0, "Light", Patch::In({0, 1, 2, 3, 4, 5}, {{P::kCutoff, 0.15}}));
  p.Macro(1, "Drift", Patch::In({3, 4, 5}, {{P::kFine, 0.1}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Bridge", Thinner());
  // Only the main strings get quieter, so the twins come forward without a change of their own.
  p.ModWheel(Patch::In({0, 1, 2}, {{P::kVolume, -0.34}}));
  p.LastMacros(0.35, 0.12);
}

}  // namespace

PresetFolder Guitars() {
  return {"Guitars",
          {{"Canyon Steel", CanyonSteel},
           {"Courtyard Nylon", CourtyardNylon},
           {"Garage Door", GarageDoor},
           {"Palm Shade", PalmShade},
           {"Twelve Rivers", TwelveRivers}}};
}
