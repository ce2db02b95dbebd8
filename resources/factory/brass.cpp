/*
 * Builds seven blown or reeded sounds, accordion included, and returns them as one folder. The
 * tone comes from a looped recording, a plain wave or a drawn one, often with breath noise beside
 * it, and a short pitch bend or a vibrato makes it behave like a player. LFO slots need care:
 * Settle and SetLfo are told which slot to use, and the macros and the wheel name the slot again
 * when they raise its gain. Where a patch has both a settling pitch and a vibrato, they must sit
 * in different slots of a block.
 */
#include "instrument/numbers/param_ids.h"
#include "patch.h"
#include "players.h"

using P = BlockParam;

namespace {

// A short breath of a whole section; hard keys crack a little.
void BrassStab(Patch& p) {
  // The recording gives the grain of a section, and the three saws of block 1 give it an edge.
  // Both are shaped by a filter envelope that rises more slowly than the volume: 26 against 14
  // here, 20 against 10 there. That lag is the swell at the front of a brass note.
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
  // Slot 1, because Settle above has taken slot 0 for the lips. The gain is 0 until the Shake
  // macro raises it, and Shake names slot 1 as well.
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
  // kCustom takes its shape from the Draw call for the same block, so the two belong together.
  p.Block(0, {{P::kWaveform, kCustom},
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
  // kFilterVelocity is 0 in the block, so the hardness of a key reaches the cutoff by this one way
  // and isn't counted twice.
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.35}}));
  // One cycle, from 0 to 1 across. It starts and ends at a height of 0, so it joins itself without
  // a jump, which would buzz. The hump above, 0.95, and the one below, -0.9, differ in shape, and
  // that lets even partials in.
  p.Draw(0, 4, {{0, 0}, {0.22, 0.95, 0.3, 1}, {0.38, 0.55}, {0.5, 0}, {0.74, -0.9, 0.25, 1}, {1, 0}});
  p.SetLfo(0, 0, {.rate = 5.2, .retrigger = 1}, {{P::kFine, 0.24}, {P::kVolume, 0.02}});
  // Comes after SetLfo, which takes a gain too, so that 15 is what remains: a faint vibrato at
  // rest, which the wheel and aftertouch deepen.
  p.Set(BlockParamIndex(0, P::Lfo(0, P::kLfoGain)), 15);
  p.Sample(1, "Breath Loop.wav");
  // With key tracking off the breath has the same pitch on each key, as air does. The random start
  // keeps repeated notes from hissing alike. It falls quickly to a sustain of 35, a puff first and
  // then a stream.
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

// A cylinder of black wood: every other partial is missing. Keys that overlap slide, the further the wheel is
// up.
void EbonyLane(Patch& p) {
  // The glide of 12 is hardly heard at rest, and legato has to stay on for overlapping keys to
  // slide. The wheel lengthens the glide, which is why the vibrato is left to aftertouch and its
  // macro.
  p.Block(0, {{P::kWaveform, kSquare},
              {P::kVolume, 10.5},
              {P::kLegato, 1},
              {P::kGlissando, 12},
              {P::kAttack, 28},
              {P::kDecay, 500},
              {P::kSustain, 88},
              {P::kRelease, 110},
              {P::kVelSens, 50}});
  p.Touch({0}, {.cutoff = 620, .reach = 0.8, .keyTrack = 40});
  p.Sample(1, "Breath Loop.wav");
  p.Block(1, {{P::kVolume, 6.5},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 1},
              {P::kLegato, 1},
              {P::kAttack, 6},
              {P::kDecay, 90},
              {P::kSustain, 18},
              {P::kRelease, 90},
              {P::kVelSens, 80},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 67}});
  Vibrato(p, {0}, {.rate = 4.9, .depth = 0.25, .swell = 0.65, .gain = 12, .after = 700});
  // Slot 0 belongs to the vibrato, whose gain the macro and aftertouch raise, so this unsteadiness
  // of the breath goes to slot 1. Its depths are small, 0.015 of volume and 0.05 of cutoff, as it
  // runs all the time.
  p.SetLfo(0, 1, {.rate = 4.1, .wave = kLfoNoise, .retrigger = 2}, {{P::kVolume, 0.015}, {P::kCutoff, 0.05}});
  p.Effects({Body(), Patch::Room(24), Patch::Hall(2.2, 14)});
  p.Level(-0.4);
  p.Macro(0, "Reed", Patch::In({0}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Vibrato", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.6}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Breath", Patch::In({1}, {{P::kVolume, 0.12}}));
  p.ModWheel(Patch::In({0}, {{P::kGlissando, 0.4}, {P::kCutoff, 0.08}}));
  p.Aftertouch(Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.6}, {P::kCutoff, 0.15}}));
  p.LastMacros(0.2);
}

// The last train has left, and somebody plays a tenor on the platform, an octave below the keys. The wheel
// growls: the player sings into the
// horn.
void LastTrain(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kOctave, -1},
              {P::kVolume, 60},
              {P::kLegato, 1},
              {P::kGlissando, 40},
              {P::kAttack, 24},
              {P::kDecay, 500},
              {P::kSustain, 85},
              {P::kRelease, 120},
              {P::kVelSens, 50}});
  p.Touch({0}, {.cutoff = 1300, .reach = 0.7});
  // StandStill fills block 1 for the sake of block 0, so the breath and the growl that follow
  // begin at block 2.
  StandStill(p, 1, "Body Reed.wav", {0});
  p.Sample(2, "Breath Loop.wav");
  p.Block(2, {{P::kVolume, 45},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 1},
              {P::kLegato, 1},
              {P::kAttack, 5},
              {P::kDecay, 120},
              {P::kSustain, 30},
              {P::kRelease, 110},
              {P::kVelSens, 70},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 68}});
  // The growl. Three octaves down and 5 semitones up is 31 semitones below the key and 19 below
  // the horn, which itself plays an octave down: a third of the horn's frequency. For key 69 the
  // horn sounds at 220 Hz and this shakes it at 73.4 Hz, so what it adds still fits the note.
  // kSendTo 1 aims it at block 0, and with a kAMGain of 0 it does nothing until Growl or the wheel
  // raises it.
  p.Block(3, {{P::kWaveform, kTriangle},
              {P::kVolume, 50},
              {P::kOctave, -3},
              {P::kTune, 5},
              {P::kLegato, 1},
              {P::kAttack, 30},
              {P::kSustain, 100},
              {P::kRelease, 400},
              {P::kAM, 1},
              {P::kAMGain, 0},
              {P::kSendTo, 1}});
  // Slot 1 of the horn, so that the vibrato can have slot 0. The amount is negative: the note
  // begins flat and comes up.
  p.Settle(0, 1, 0.09, {{P::kFine, -0.7}});
  Vibrato(p, {0}, {.rate = 4.8, .depth = 0.4, .swell = 0.2, .gain = 30, .after = 550});
  p.Effects({Body(-3, 3, 3), Patch::Room(22), Patch::Hall(2.8, 18), Patch::Limit(-5)});
  p.Level(-10.7);
  p.Macro(0, "Reed", Patch::In({0}, {{P::kCutoff, 0.24}}));
  p.Macro(1, "Vibrato", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.45}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Growl", Patch::In({3}, {{P::kAMGain, 0.3}}));
  p.ModWheel(Patch::In({3}, {{P::kAMGain, 0.8}}));
  p.Aftertouch(Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.6}, {P::kCutoff, 0.15}}));
  p.LastMacros(0.2);
}

// One trumpet over the roofs. The wheel is the hat before its bell.
void RooftopTrumpet(Patch& p) {
  // The filter envelope opens in 45, after the volume's attack of 18, so the note speaks first and
  // brightens then. It has no cutoff here, as Touch gives it one.
  p.Block(0, {{P::kWaveform, kCustom},
              {P::kVolume, 90},
              {P::kLegato, 1},
              {P::kGlissando, 18},
              {P::kAttack, 18},
              {P::kDecay, 400},
              {P::kSustain, 88},
              {P::kRelease, 130},
              {P::kVelSens, 50},
              {P::kFilterEnvAmount, 12},
              {P::kFilterAttack, 45},
              {P::kFilterDecay, 200},
              {P::kFilterSustain, 70}});
  // The lips let a short puff of air through, and are closed for the rest.
  p.Draw(0, 4, {{0, -0.1}, {0.01, 1}, {0.09, 1}, {0.1, -0.1}, {1, -0.1}});
  p.Touch({0}, {.cutoff = 1000, .reach = 0.7});
  StandStill(p, 1, "Body Brass.wav", {0});
  p.Settle(0, 1, 0.07, {{P::kFine, -0.9}});
  Vibrato(p, {0}, {.rate = 5.5, .depth = 0.3, .swell = 0.5, .gain = 20, .after = 650});
  p.Effects({{kFXFilter, {9000, 12, 0, 2, 100}}, Patch::Room(22), Patch::Hall(2.6, 17), Patch::Limit(-5)});
  p.Level(-4.8);
  p.Macro(0, "Brass", Patch::In({0}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Vibrato", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.45}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Lips", Patch::In({0}, {{P::kFilterEnvAmount, 0.14}}));
  // The hat closes by lowering the effect's cutoff from its 9000 while a second parameter goes up.
  // That one is named by the bare index 1, so it depends on the order of the filter's parameters.
  // Aftertouch keeps the vibrato, as the wheel is taken.
  p.ModWheel({{Patch::FX(kFXFilter, kFilterCutoff), -0.41}, {Patch::FX(kFXFilter, 1), 0.35}});
  p.Aftertouch(Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.7}}));
  p.LastMacros(0.3, 0.3);
}

// Horns from the far end of a valley. The wheel brings them near.
void ValleyHorns(Patch& p) {
  // Two players from one recording. b serves as the number of the block and as the choice between
  // left and right.
  for (const int b : {0, 1}) {
    p.Sample(b, "Brass Loop.wav");
    // The two are 8 cents apart, which at 440 Hz makes them beat about twice a second. Their
    // attacks differ, 95 and 130, and each starts at a random place in the loop, so they sound
    // like two horns and not like one that is louder.
    p.Block(b, {{P::kVolume, 52},
                {P::kOctave, 0},
                {P::kSampleLoop, 1},
                {P::kSampleStartRandom, 1},
                {P::kFine, b ? 4.0 : -4.0},
                {P::kPan, b ? 35.0 : -35.0},
                {P::kAttack, b ? 130.0 : 95.0},
                {P::kDecay, 700},
                {P::kSustain, 88},
                {P::kRelease, 420},
                {P::kVelSens, 52},
                {P::kFilterEnvAmount, 7},
                {P::kFilterAttack, 200},
                {P::kFilterDecay, 600},
                {P::kFilterSustain, 60}});
    p.Settle(b, 1, 0.13, {{P::kFine, -0.35}});
  }
  // The cutoff of 330 is the distance: a horn far off has lost its upper partials. The wheel gives
  // them back to blocks 0 and 1, while the sine in block 2 stays as it is and holds the note.
  p.Touch({0, 1}, {.cutoff = 330, .reach = 0.56, .keyTrack = 40});
  p.Block(2, {{P::kWaveform, kSine},
              {P::kVolume, 24},
              {P::kAttack, 110},
              {P::kSustain, 88},
              {P::kRelease, 380},
              {P::kVelSens, 55}});
  Vibrato(p, {0, 1}, {.rate = 4.4, .depth = 0.2, .swell = 0.65, .gain = 10, .after = 800});
  p.Effects({Patch::Room(18), Patch::Hall(3.6, 26), Patch::Limit(-7)});
  p.Level(-3.8);
  p.Macro(0, "Metal", Patch::In({0, 1}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Vibrato", Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.6}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Blow", Patch::In({0, 1}, {{P::kFilterEnvAmount, 0.1}}));
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.45}}));
  p.LastMacros(0.35, 0.25);
}

// Three reeds for each key, the outer ones a little off. The wheel shakes the bellows in sixteenths.
void QuayAccordion(Patch& p) {
  // How far each reed is off, in cents. At 440 Hz, 9 cents up beat about 2.3 times a second
  // against the middle reed, and 7 down about 1.8 times. Being unequal, the two never settle into
  // one regular throb.
  const double cents[] = {0, 9, -7};
  for (int b = 0; b < 3; ++b) {
    p.Block(b, {{P::kWaveform, b ? kSquare : kSawUp},
                {P::kPulseWidth, 24},
                {P::kVolume, b ? 4.5 : 6.7},
                {P::kFine, cents[b]},
                {P::kPan, b == 0   ? 0.0
                          : b == 1 ? 40.0
                                   : -40.0},
                {P::kAttack, 22},
                {P::kDecay, 500},
                {P::kSustain, 90},
                {P::kRelease, 85},
                {P::kVelSens, 40}});
    // Synced, 0.25 is a quarter of a beat, a sixteenth. All three reeds get the same wave and
    // depth, since one bellows drives them.
    p.SetLfo(b, 0, {.rate = 0.25, .wave = kLfoSquare, .synced = true}, {{P::kVolume, 0.06}});
    // Set after SetLfo, so that the bellows are quiet until the wheel raises this gain.
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 0);
  }
  p.Touch({0, 1, 2}, {.cutoff = 1500, .reach = 0.5, .keyTrack = 35});
  // This reed filters itself and is left out of Touch, the LFO and the wheel, so the lowest voice
  // holds on while the others are shaken.
  p.Block(3, {{P::kWaveform, kSquare},  // an octave below
              {P::kPulseWidth, 30},
              {P::kVolume, 2.7},
              {P::kOctave, -1},
              {P::kAttack, 30},
              {P::kSustain, 90},
              {P::kRelease, 80},
              {P::kVelSens, 40},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 1800}});
  p.Effects({{kEq, {0.4, -2, 4, 0, 100}}, Patch::Room(24), Patch::Hall(1.8, 10), Patch::Limit(-5)});
  p.Level(-0.1);
  p.Macro(0, "Reeds", Patch::In({0, 1, 2}, {{P::kCutoff, 0.15}}));
  p.Macro(1, "Musette", Patch::In({1}, {{P::kFine, 0.1}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Bassoon", Patch::In({3}, {{P::kVolume, 0.02}}));
  p.ModWheel(Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 0.8}}));
  p.Aftertouch(Patch::In({0, 1, 2}, {{P::kCutoff, 0.2}, {P::kVolume, 0.012}}));
  p.LastMacros(0.2);
}

}  // namespace

// The builders can't be seen from outside, so a sound exists for the rest of the program only if
// it is listed here. The list follows the names, not the order of the functions.
PresetFolder Brass() {
  return {"Brass & Reeds",
          {{"Brass Stab", BrassStab},
           {"Ebony Lane", EbonyLane},
           {"Last Train", LastTrain},
           {"Pencil Flute", PencilFlute},
           {"Quay Accordion", QuayAccordion},
           {"Rooftop Trumpet", RooftopTrumpet},
           {"Valley Horns", ValleyHorns}}};
}
