/*
 * Builds six bowed and plucked string presets, one function to a preset, by filling the Patch it
 * is handed. Each function first sets up its sounding blocks, then the effects and the level, and
 * then ties macros and the mod wheel to what is already there. Block numbers and LFO slots are the
 * thread between these steps: a macro finds its target by number alone, so a block that moves must
 * be followed in every call that names it. The functions share no state beyond the patch passed
 * in, and Strings() hands them out by name without running them.
 */
#include "instrument/numbers/param_ids.h"
#include "patch.h"
#include "players.h"
#include "registers.h"

using P = BlockParam;

namespace {

// Two sections on both sides of the stage, and the basses below.
void EveningStrings(Patch& p) {
  // b serves as block number and as switch. Block 0 takes the value after each colon: volume 36,
  // fine -3, pan -38, attack 150. Block 1 takes the one before it: 30, 4, 38, 210. Both sides play
  // the same recording, so the unequal tuning, the random start and the later entry on one side
  // keep them from sounding like one section copied.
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
    // Two rates, 5.1 and 5.5, so that the vibrato of one side does not stay in step with the
    // other.
    p.SetLfo(b, 0, {.rate = b ? 5.5 : 5.1, .retrigger = 1}, {{P::kFine, 0.11}, {P::kVolume, 0.01}});
    // The settings above name no gain for this LFO, so it is written on its own here. The wheel
    // later adds to this same parameter, and 30 is what remains with the wheel at rest.
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 30);
  }
  // The basses are left out of the Touch call below and out of the macros on blocks 0 and 1, so
  // they carry their own low-pass and stay as dark as they are when the bow opens up.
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
  // The cutoff of the two sections is given here and not in their Block lists. Bow and the wheel
  // move it from this starting point.
  p.Touch({0, 1}, {.cutoff = 1300, .reach = 0.5, .keyTrack = 40});
  // A second LFO for an uneven tremolo. Its gain is 0, so it does nothing until the Tremble macro
  // raises that gain. The slot must stay 1, which is where the macro looks for it.
  for (const int b : {0, 1})
    p.SetLfo(b, 1, {.rate = b ? 9.1 : 10.3, .wave = kLfoNoise, .retrigger = 2, .gain = 0},
             {{P::kVolume, 0.35}});
  p.Effects({Patch::Room(12), Patch::Hall(3.2, 22, 40)});
  p.Level(-3.9);
  p.Macro(0, "Bow", Patch::In({0, 1}, {{P::kCutoff, 0.15}}));
  p.Macro(1, "Tremble", Patch::In({0, 1}, {{P::Lfo(1, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  // Two changes that work together: a deeper filter envelope, whose quick shape of 30, 400 and 10
  // was laid down with the blocks, and a shorter attack, so that the envelope's peak is not hidden
  // under a slow swell.
  p.Macro(3, "Accent", Patch::In({0, 1}, {{P::kFilterEnvAmount, 0.25}, {P::kAttack, -0.08}}));
  p.ModWheel(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.7}, {P::kCutoff, 0.25}}));
  p.LastMacros(0.35, 0.13);
}

// A saw that a bow draws over wood which stands still. The wheel leans into the string.
void RosinCello(Patch& p) {
  // Legato and glissando belong together: a note that overlaps the last one slides over from it
  // instead of starting afresh.
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kVolume, 60},
              {P::kLegato, 1},
              {P::kGlissando, 45},
              {P::kAttack, 75},
              {P::kDecay, 700},
              {P::kSustain, 85},
              {P::kRelease, 190},
              {P::kVelSens, 50}});
  p.Touch({0}, {.cutoff = 1300, .reach = 0.65});
  StandStill(p, 1, "Body Cello.wav", {0});
  // A fast attack, and a decay to a sustain of 22: the scrape is strongest as the bow catches, and
  // a little of it stays under the held note. The band-pass keeps it around 2300, apart from the
  // body of the tone.
  p.Block(2, {{P::kWaveform, kNoise},  // the rosin
              {P::kVolume, 5},
              {P::kAttack, 8},
              {P::kDecay, 130},
              {P::kSustain, 22},
              {P::kRelease, 120},
              {P::kVelSens, 70},
              {P::kFilterType, kBandPass},
              {P::kFilterStyle, kStateVariable},
              {P::kCutoff, 2300},
              {P::kResonance, 10}});
  // The Vibrato macro and the wheel reach for the gain of LFO 0 on this block, so the vibrato has
  // to live in that slot. The bow's unevenness goes into slot 1 for the same reason.
  Vibrato(p, {0}, {.rate = 5, .depth = 0.34, .swell = 0.4, .gain = 30, .after = 600});
  p.SetLfo(0, 1, {.rate = 3.1, .wave = kLfoNoise, .retrigger = 2}, {{P::kVolume, 0.1}, {P::kFine, 0.04}});
  p.Effects({Patch::Room(24), Patch::Hall(2.6, 16), Patch::Limit(-5)});
  p.Level(-7.3);
  p.Macro(0, "Bow", Patch::In({0}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Vibrato", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.55}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  // Volume alone would mostly lift the scrape at the start of a note. Raising the sustain as well
  // lets it be heard for as long as the bow draws.
  p.Macro(3, "Rosin", Patch::In({2}, {{P::kVolume, 0.3}, {P::kSustain, 0.3}}));
  p.ModWheel(Patch::In({0}, {{P::kCutoff, 0.25}, {P::Lfo(0, P::kLfoGain), 0.6}}));
  p.LastMacros(0.2);
}

// The wheel leads the bow to the bridge, where the string whistles.
void WindowViolin(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kVolume, 55},
              {P::kLegato, 1},
              {P::kGlissando, 35},
              {P::kAttack, 55},
              {P::kDecay, 600},
              {P::kSustain, 88},
              {P::kRelease, 170},
              {P::kVelSens, 50}});
  p.Touch({0}, {.cutoff = 2000, .reach = 0.6});
  StandStill(p, 1, "Body Violin.wav", {0});
  // The same scrape as the cello's, but shorter and with its band at 4200 instead of 2300, to suit
  // the smaller instrument.
  p.Block(2, {{P::kWaveform, kNoise},
              {P::kVolume, 4},
              {P::kAttack, 6},
              {P::kDecay, 110},
              {P::kSustain, 25},
              {P::kRelease, 100},
              {P::kVelSens, 70},
              {P::kFilterType, kBandPass},
              {P::kFilterStyle, kStateVariable},
              {P::kCutoff, 4200},
              {P::kResonance, 10}});
  // Near the bridge a string has little of its lowest partials.
  p.Block(3, {{P::kWaveform, kSawUp},
              {P::kVolume, 0},
              {P::kLegato, 1},
              {P::kGlissando, 35},
              {P::kAttack, 60},
              {P::kSustain, 90},
              {P::kRelease, 140},
              {P::kVelSens, 40},
              {P::kFilterType, kHighPass},
              {P::kFilterStyle, kSteep},
              {P::kCutoff, 2600},
              {P::kFilterKeyTrack, 60}});
  // Block 3 is the same string heard near the bridge, so it gets the same vibrato as block 0, just
  // as it has the same glissando of 35. If only one of them had it, the two would part in pitch
  // while the wheel blends them.
  Vibrato(p, {0, 3}, {.rate = 5.9, .depth = 0.36, .swell = 0.55, .gain = 32, .after = 420});
  p.SetLfo(0, 1, {.rate = 3.7, .wave = kLfoNoise, .retrigger = 2}, {{P::kVolume, 0.1}, {P::kFine, 0.04}});
  p.Effects({Patch::Room(24), Patch::Hall(2.4, 16), Patch::Limit(-5)});
  p.Level(-5.5);
  p.Macro(0, "Bow", Patch::In({0}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Vibrato", Patch::In({0, 3}, {{P::Lfo(0, P::kLfoGain), 0.45}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Bridge", Patch::In({3}, {{P::kVolume, 0.14}}));
  // The wheel is a crossfade in two calls, since one In list gives the same depths to all the
  // blocks it names. Block 3 rises by 0.2 from a volume of 0 while block 0 gives up 0.18, so the
  // string changes colour more than loudness.
  p.ModWheel(Patch::In({3}, {{P::kVolume, 0.2}}));
  p.ModWheel(Patch::In({0}, {{P::kVolume, -0.18}}));
  // The wheel is taken by the bridge, so deeper vibrato is left to the pressure of the finger, on
  // both blocks at once.
  p.Aftertouch(Patch::In({0, 3}, {{P::Lfo(0, P::kLfoGain), 0.7}}));
  p.LastMacros(0.25, 0.3);
}

// A whole section plucks. The wheel lets it take up its bows.
void FingertipStrings(Patch& p) {
  // The plucked sound takes up blocks 0 to 2, as the later calls on {0, 1, 2} show. One list of
  // settings serves all three, so that the registers differ in their samples and not in their
  // envelopes.
  PlayRegisters(p, 0, kFinger,
                {{P::kVolume, 62},
                 {P::kUnison, 3},
                 {P::kDetune, 10},
                 {P::kWidth, 80},
                 {P::kSampleStartRandom, 0.004},
                 {P::kAttack, 3},
                 {P::kDecay, 1300},
                 {P::kSustain, 55},
                 {P::kRelease, 420},
                 {P::kVelSens, 97}});
  p.Touch({0, 1, 2}, {.cutoff = 900});
  p.Sample(3, "Strings Loop.wav");
  // The bows wait in block 3 at volume 0. The Bows macro adds up to 0.1 and the wheel up to 0.36,
  // and the two may be used together. The attack of 140 lets the bow come in behind the pluck,
  // which has an attack of 3.
  p.Block(3, {{P::kVolume, 0},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 1},
              {P::kUnison, 2},
              {P::kDetune, 8},
              {P::kWidth, 70},
              {P::kAttack, 140},
              {P::kSustain, 90},
              {P::kRelease, 450},
              {P::kVelSens, 60}});
  p.Touch({3}, {.cutoff = 1500, .reach = 0.5});
  p.Effects({Body(), Patch::Room(32), Patch::Hall(2.8, 18), Patch::Limit(-7)});
  p.Level(10);
  p.Macro(0, "Nail", Patch::In({0, 1, 2}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Bows", Patch::In({3}, {{P::kVolume, 0.1}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Snap", Thinner());
  p.ModWheel(Patch::In({3}, {{P::kVolume, 0.36}}));
  p.LastMacros(0.35, 0.2);
  // These two follow LastMacros, while slots 0 to 3 come before it. Keep that order, so that slots
  // 4 and 5 end up with what is written here. Attack softens the pluck in two ways: a slightly
  // slower start and a much lower cutoff.
  p.Macro(4, "Attack", Patch::In({0, 1, 2}, {{P::kAttack, 0.01}, {P::kCutoff, -0.19}}));
  p.Macro(5, "Length", Patch::In({0, 1, 2}, {{P::kDecay, 0.24}}));
}

// Short bows, each player's at its own time. The wheel presses them on.
void ShiverStrings(Patch& p) {
  for (const int b : {0, 1}) {
    p.Sample(b, "Strings Loop.wav");
    p.Block(b, {{P::kVolume, 40},
                {P::kSampleLoop, 1},
                {P::kSampleStartRandom, 1},
                {P::kFine, b ? 5.0 : -4.0},
                {P::kPan, b ? 45.0 : -45.0},
                {P::kUnison, 2},
                {P::kDetune, 9},
                {P::kWidth, 60},
                {P::kAttack, 60},
                {P::kDecay, 900},
                {P::kSustain, 88},
                {P::kRelease, 380},
                {P::kVelSens, 60}});
    // The strokes of the bow. The rates 11.7 and 13.1 differ by 1.4 and the phases start apart at
    // 150 and 0, so the two sides begin out of step and keep shifting against each other. With
    // equal rates they would pulse like one player.
    p.SetLfo(b, 0,
             {.rate = b ? 13.1 : 11.7, .wave = kLfoTriangle, .retrigger = 2, .startPhase = b ? 0.0 : 150.0},
             {{P::kVolume, 0.34}, {P::kCutoff, 0.1}});
    // Noise on top of the regular stroke makes some strokes louder and a little off pitch. It has
    // slot 1, since Hurry and the wheel steer the rate and gain of slot 0.
    p.SetLfo(b, 1, {.rate = b ? 9.7 : 8.3, .wave = kLfoNoise, .retrigger = 2},
             {{P::kVolume, 0.2}, {P::kFine, 0.05}});
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 70);
  }
  p.Touch({0, 1}, {.cutoff = 1300, .reach = 0.55});
  p.Effects({Patch::Room(22), Patch::Hall(3, 20), Patch::Limit(-3)});
  p.Level(-7.4);
  p.Macro(0, "Bow", Patch::In({0, 1}, {{P::kCutoff, 0.16}}));
  // The same depth goes to both blocks, so the strokes get faster and deeper on both sides while
  // the difference between their rates is kept.
  p.Macro(1, "Hurry", Patch::In({0, 1}, {{P::Lfo(0, P::kLfoRate), 0.06}, {P::Lfo(0, P::kLfoGain), 0.3}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Bridge", Patch::In({0, 1}, {{P::kResonance, 0.3}}));
  p.ModWheel(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoRate), 0.08}, {P::kCutoff, 0.3}, {P::kVolume, 0.1}}));
  p.LastMacros(0.35, 0.13);
}

// The wheel is the conductor's hand: from a few players behind their mutes to the whole orchestra.
void RisingCurtain(Patch& p) {
  // Three sections with two switches in the list. Those that test b == 2 set the third apart:
  // volume 0, an octave up, in the middle. The one that tests b alone gives blocks 1 and 2 the
  // same fine tuning of 4, against -3 for block 0.
  for (const int b : {0, 1, 2}) {
    p.Sample(b, "Strings Loop.wav");
    p.Block(b, {{P::kVolume, b == 2 ? 0.0 : 44.0},
                {P::kOctave, b == 2 ? 1.0 : 0.0},
                {P::kSampleLoop, 1},
                {P::kSampleStartRandom, 1},
                {P::kFine, b ? 4.0 : -3.0},
                {P::kPan, b == 2 ? 0.0
                          : b    ? 40.0
                                 : -40.0},
                {P::kUnison, 2},
                {P::kDetune, 9},
                {P::kWidth, 70},
                {P::kAttack, 320},
                {P::kDecay, 900},
                {P::kSustain, 92},
                {P::kRelease, 800},
                {P::kVelSens, 40}});
    // The rate grows with the block: 4.9, 5.2 and 5.5. No two sections share a vibrato.
    p.SetLfo(b, 0, {.rate = 4.9 + 0.3 * b, .retrigger = 2}, {{P::kFine, 0.17}, {P::kVolume, 0.2}});
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 20);
  }
  // A low cutoff of 420 is the mute. The wheel's 0.55 on the same parameter is by far its largest
  // move, and takes the mute off.
  p.Touch({0, 1, 2}, {.cutoff = 420, .reach = 0.72});
  // Volume 0 keeps the basses out until the Basses macro or the wheel adds to it.
  p.Block(3, {{P::kWaveform, kSawDown},  // the basses
              {P::kVolume, 0},
              {P::kOctave, -1},
              {P::kUnison, 3},
              {P::kDetune, 12},
              {P::kWidth, 50},
              {P::kAttack, 260},
              {P::kSustain, 90},
              {P::kRelease, 700},
              {P::kVelSens, 40},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 700}});
  p.Effects({Patch::Room(18), Patch::Hall(3.4, 22)});
  p.Level(-4.8);
  p.Macro(0, "Bow", Patch::In({0, 1, 2}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Vibrato", Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 0.45}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Basses", Patch::In({3}, {{P::kVolume, 0.08}}));
  // Volume needs only 0.09 here because the opening filter already makes the sections louder. The
  // upper octave in block 2 has no volume of its own and gets it from this same line.
  p.ModWheel(Patch::In({0, 1, 2}, {{P::kCutoff, 0.55}, {P::kVolume, 0.09}, {P::Lfo(0, P::kLfoGain), 0.3}}));
  p.ModWheel(Patch::In({3}, {{P::kVolume, 0.12}}));
  p.LastMacros(0.35, 0.15);
}

}  // namespace

// Pairs the name a preset is shown by with the function that fills it. The list is sorted by name,
// not by the order of the functions above, and a new preset has to be entered here to be found.
PresetFolder Strings() {
  return {"Strings",
          {{"Evening Strings", EveningStrings},
           {"Fingertip Strings", FingertipStrings},
           {"Rising Curtain", RisingCurtain},
           {"Rosin Cello", RosinCello},
           {"Shiver Strings", ShiverStrings},
           {"Window Violin", WindowViolin}}};
}
