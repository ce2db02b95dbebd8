/*
 * Builds the plucked presets: each function writes one sound into a Patch, and Plucks hands the
 * functions over with their names. They go the same way: settings of the blocks first, then
 * effects and level, then macros and controllers. Where sustain is 0, a held key dies away by
 * itself; only the zither holds on a little. Some movements are built with their gain at 0 and are
 * silent until a macro or the wheel opens them, so those calls belong together.
 */
#include "instrument/links/link.h"
#include "instrument/numbers/param_ids.h"
#include "patch.h"
#include "players.h"
#include "registers.h"

using P = BlockParam;

namespace {

// Two blocks make one stroke. Block 1 lies an octave lower, at a volume of 19 against 40, and its
// decay is 300 against 1000: it gives weight to the beginning and leaves the tail to the three
// detuned saws of block 0.
void LacquerSaw(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kVolume, 40},
              {P::kUnison, 3},
              {P::kRetrigger, 1},
              {P::kPhase, 330},
              {P::kDetune, 20},
              {P::kWidth, 90},
              {P::kAttack, 0.5},
              {P::kDecay, 1000},
              {P::kSustain, 0},
              {P::kRelease, 480},
              {P::kVelSens, 88},
              {P::kFilterType, kLowPass},
              {P::kFilterStyle, kLadder},
              {P::kResonance, 26},
              {P::kFilterEnvAmount, 14},
              {P::kFilterDecay, 420},
              {P::kFilterSustain, 0},
              {P::kFilterRelease, 200},
              {P::kFilterKeyTrack, 45}});
  p.Block(1, {{P::kWaveform, kSquare},
              {P::kVolume, 19},
              {P::kOctave, -1},
              {P::kRetrigger, 1},
              {P::kAttack, 0.5},
              {P::kDecay, 300},
              {P::kSustain, 0},
              {P::kRelease, 240},
              {P::kVelSens, 80},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 500},
              {P::kFilterKeyTrack, 50}});
  // Block 0 gets its cutoff here and not in its list above. Block 1 has its own there, 500, and is
  // left out.
  p.Touch({0}, {.cutoff = 250, .reach = 0.75, .keyTrack = 45});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 40, 20, 1, 3}},
             Patch::Room(14),
             Patch::Hall(2.8, 16, 50),
             Patch::Limit(-7)});
  p.Level(4.6);
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Swarm", Patch::In({0}, {{P::kDetune, 0.12}}));
  p.Macro(2, "Space", Patch::Space(0.18, 0.12));
  p.Macro(3, "Zap", Patch::In({0}, {{P::kFilterEnvAmount, 0.2}, {P::kResonance, 0.2}}));
  p.ModWheel(Patch::In({0}, {{P::kCutoff, 0.45}}));
  p.LastMacros(0.25);
  p.Macro(4, "Attack", Patch::In({0}, {{P::kFilterAttack, 0.02}}));  // else a chord begins with a click
}

// Fifths and thirds as they swing by themselves, not as a piano is tuned: chords in C stand still.
void StillTemple(Patch& p) {
  // What each key of the octave is moved by, counted from C. A pure fifth, 3:2, is 7.01955
  // semitones wide, so G (index 7) goes up by 0.01955; a pure third, 5:4, is 3.86314, so E (index
  // 4) goes down by 0.13686.
  constexpr double kPure[] = {0,        0.11731, 0.0391,  0.15641,  -0.13686, -0.01955,
                              -0.09776, 0.01955, 0.13686, -0.15641, 0.17596,  -0.11731};  // in semitones
  for (const int b : {0, 1}) {
    p.Sample(b, b ? "Metal Bar.wav" : "String.wav");
    // The block's number is also its octave: the string stays at 0, and the bar rings one above it
    // at about half the volume.
    p.Block(b, {{P::kVolume, b ? 26.0 : 48.0},
                {P::kOctave, double(b)},
                {P::kAttack, 0.5},
                {P::kDecay, 2600},
                {P::kSustain, 0},
                {P::kRelease, 900},
                {P::kVelSens, 80}});
    p.Touch({b});
    // The twelve tunings are parameters in a row, so the note is added to the first one. Both
    // blocks need the same table, or the bar would beat against the string.
    for (int note = 0; note < 12; ++note) p.Set(BlockParamIndex(b, P::kNoteTuning + note), kPure[note]);
    // The wheel opens and closes a hand over them while they ring.
    p.SetLfo(b, 0, {.rate = 4.4, .retrigger = 1, .gain = 0}, {{P::kVolume, b ? 0.3 : 0.5}});
  }
  p.Effects({{kDelay, {Patch::Echo(1), Patch::Echo(1.5), 34, 12, 1, 3}},
             Patch::Room(16),
             Patch::Hall(4.2, 21, 40),
             Patch::Limit(-6)});
  p.Level(3.5);
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.18}}));
  p.Macro(1, "Hands", Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.45}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.14));
  p.Macro(3, "Bronze", Patch::In({1}, {{P::kVolume, 0.3}}));
  // The LFOs above rest at a gain of 0, so the volume stands still until the wheel or "Hands"
  // raises it.
  p.ModWheel(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.9}}));
  p.LastMacros(0.35, 0.25);
}

// The mod wheel is the hand on the strings: hold a chord and stroke it. At rest a small wind plays.
void HandHarp(Patch& p) {
  p.Sample(0, "String.wav");
  p.Block(0, {{P::kVolume, 50},
              {P::kAttack, 0.5},
              {P::kDecay, 2600},
              {P::kSustain, 0},
              {P::kRelease, 1500},
              {P::kVelSens, 70},
              {P::kFilterAttack, 0.5},
              {P::kFilterDecay, 200},
              {P::kFilterSustain, 0}});
  p.Touch({0}, {.reach = 0.9});
  // The wheel's place on its way is the string that it touches.
  p.SetArp(0, {.beats = 0.5,
               .type = 9,
               .pitches = {-12, -12, -12, -12, 0, 0, 0, 0, 12, 12, 12, 12, 24, 24, 24, 24},
               .gates = {1},
               .velocities = {0.85, 0.7, 0.75, 0.7}});
  // Two sources move the arp's step: the wheel with 0.7, and LFO 0, further down, with 0.3, which
  // make 1 together. The sixteen pitches are four groups of four, an octave apart, from -12 to 24.
  p.StepWith(0, LinkSource::Performance(LinkSource::kModWheel), 0.7);
  p.SetLfo(0, 0, {.rate = 4, .wave = kLfoTriangle, .synced = true, .startPhase = 270}, {});
  p.StepWith(0, LinkSource::Lfo(0, 0), 0.3);
  p.SetLfo(0, 1, {.rate = 0.17, .wave = kLfoTriangle}, {{P::kPan, 0.4}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 28, 10, 1, 3}},
             Patch::Room(16),
             Patch::Hall(3.6, 20, 38)});
  p.Level(1.5);
  p.Macro(0, "Nails", Patch::In({0}, {{P::kCutoff, 0.16}}));
  // LFO 0 has no targets of its own and only moves the arp's step, so a higher rate makes the wind
  // run over the strings faster.
  p.Macro(1, "Wind", Patch::In({0}, {{P::Lfo(0, P::kLfoRate), 0.06}, {P::kVolume, -0.1}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.14));
  p.Macro(3, "Pluck", Patch::In({0}, {{P::kFilterEnvAmount, 0.25}, {P::kResonance, 0.2}}));
  p.Aftertouch(Patch::In({0}, {{P::kCutoff, 0.2}}));
  p.LastMacros(0.35, 0.16);
}

// Long strings on a long box. The left hand presses them behind the bridge: that is the wheel, and the note
// bends and trembles.
void RiverZither(Patch& p) {
  // kZither has two registers, so this fills blocks 0 and 1, which meet between keys 58 and 59.
  // The block numbers in the calls below rest on that count: the click takes block 2 because it is
  // the next one free.
  PlayRegisters(p, 0, kZither,
                {{P::kVolume, 62},
                 {P::kAttack, 0.5},
                 {P::kDecay, 9000},
                 {P::kSustain, 60},
                 {P::kRelease, 1500},
                 {P::kVelSens, 60}});
  p.Touch({0, 1}, {.cutoff = 780});
  p.SpreadKeys({0, 1});
  Click(p, 2, 14, 3400);
  p.Settle(0, 1, 0.12, {{P::kFine, 0.35}});
  p.Settle(1, 1, 0.12, {{P::kFine, 0.35}});
  Vibrato(p, {0, 1}, {.rate = 6.1, .depth = 0.7, .swell = 0.35, .gain = 3, .after = 320});
  p.Effects({Body(), Patch::Room(20), Patch::Hall(3.4, 19, 40), Patch::Limit(-6)});
  p.Level(-0.8);
  p.Macro(0, "Nail", Patch::In({0, 1}, {{P::kCutoff, 0.15}}));
  p.Macro(1, "Tremble", Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.3}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Bridge", Thinner());
  p.ModWheel(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.85}, {P::kFine, 1}}));
  p.LastMacros(0.35, 0.16);
  p.Macro(4, "Attack", Patch::In({0, 1}, {{P::kAttack, 0.12}}));
}

// Sines that bend sines, gone before one can count them. The wheel lets each note fall from above, semitone
// by semitone.
void FallingNumbers(Patch& p) {
  const struct {
    double octave, tune, fine, volume, decay, release, sens;
  } sines[] = {{0, 0, 0, 40, 800, 300, 60}, {1, 7, 2, 46, 150, 150, 92}, {2, 10, -31, 60, 45, 60, 95}};
  for (int b = 0; b < 3; ++b) {
    p.Block(b, {{P::kWaveform, kSine},
                {P::kRetrigger, 1},
                {P::kOctave, sines[b].octave},
                {P::kTune, sines[b].tune},
                {P::kFine, sines[b].fine},
                {P::kVolume, sines[b].volume},
                {P::kAttack, 0.4},
                {P::kDecay, sines[b].decay},
                {P::kSustain, 0},
                {P::kRelease, sines[b].release},
                {P::kVelSens, sines[b].sens}});
    // A second list for the same block, on top of the first. The target is a bit mask: block 1
    // sends to 1 << 0, which is block 0, and block 2 to 1 << 1, which is block 1. So 2 bends 1,
    // and 1 bends 0. They decay in 45 and 150 against 800, and the note ends as a nearly plain
    // sine.
    if (b > 0) p.Block(b, {{P::kDFM, 1}, {P::kSendTo, double(1 << (b - 1))}});
    p.Settle(b, 0, 0.17, {{P::kTune, 0.5}});
    // Comes after Settle, so that this gain is the one that stays: the fall is there but silent
    // until "Fall" or the wheel raises it.
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 0);
  }
  // The crusher is set up but not mixed in; "Numbers" brings it in and takes back a little volume.
  p.Block(0, {{P::kFXOn, 1}, {P::kFXDrive, 14}, {P::kBitDepth, 3.5}, {P::kRateRedux, 9}, {P::kCrushMix, 0}});
  p.Touch({0}, {.cutoff = 800});
  p.Effects({{kDelay, {Patch::Echo(0.375), Patch::Echo(0.5), 34, 18, 1, 3}},
             Patch::Room(14),
             Patch::Hall(1.8, 10),
             Patch::Limit(-8)});
  p.Level(-2.5);
  p.Macro(0, "Glint", Patch::In({1}, {{P::kVolume, 0.2}}));
  p.Macro(1, "Fall", Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 0.4}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Numbers", Patch::In({0}, {{P::kCrushMix, 0.45}, {P::kVolume, -0.03}}));
  // The three blocks have to fall together. The colour of sines that bend each other hangs on the
  // ratios of their pitches, and would change if one stayed behind.
  p.ModWheel(Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 1}}));
  p.LastMacros(0.2);
}

}  // namespace

PresetFolder Plucks() {
  return {"Plucks",
          {{"Falling Numbers", FallingNumbers},
           {"Hand Harp", HandHarp},
           {"Lacquer Saw", LacquerSaw},
           {"River Zither", RiverZither},
           {"Still Temple", StillTemple}}};
}
