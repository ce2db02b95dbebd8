/*
 * Builds nine bass sounds and hands them out as one folder. Each builder writes to the Patch it is
 * given and to nothing else: first the blocks that make the tone, then what moves them, the
 * effects and the level, and towards the end the macros and the mod wheel, which shift values laid
 * down before. So a macro makes sense only next to the block, LFO or effect it points at. Basses()
 * pairs names with builders and runs none of them. Macro slots 0 to 3 are named in each patch, and
 * slot 2 is Space throughout.
 */
#include "instrument/numbers/param_ids.h"
#include "patch.h"

using P = BlockParam;

namespace {

// Splits the bass in two: block 0 is a sine that carries the weight, block 1 a filtered saw that
// carries the character. The velocity target, the LFO, the wheel and the macros built with
// Patch::In all point at block 1, so the ground note stays put while the saw opens, swells or
// snaps. Aim one of them at block 0 and the low end starts to move with it.
void DeepAnchor(Patch& p) {
  p.Block(0, {{P::kWaveform, kSine},
              {P::kLegato, 1},
              {P::kRetrigger, 1},
              {P::kVolume, 32},
              {P::kAttack, 2},
              {P::kDecay, 400},
              {P::kSustain, 80},
              {P::kRelease, 120},
              {P::kVelSens, 52},
              {P::kFXOn, 1},
              {P::kFXDrive, 15},
              {P::kFXMix, 65}});
  // The filter's decay of 230 is shorter than the volume's 380, so the bright front of the note is
  // over before the saw has sunk to its sustain.
  p.Block(1, {{P::kWaveform, kSawDown},
              {P::kLegato, 1},
              {P::kRetrigger, 1},
              {P::kVolume, 48},
              {P::kAttack, 1},
              {P::kDecay, 380},
              {P::kSustain, 45},
              {P::kRelease, 110},
              {P::kVelSens, 73},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 900},
              {P::kResonance, 18},
              {P::kFilterEnvAmount, 32},
              {P::kFilterVelocity, 40},
              {P::kFilterDecay, 230},
              {P::kFilterSustain, 15},
              {P::kFilterKeyTrack, 40}});
  p.Velocity(Patch::In({1}, {{P::kCutoff, 0.25}}));
  // The route to the cutoff is laid here, but a gain of 0 keeps it still until the Swell macro
  // raises that gain. Depth and gain work together: at half gain, 0.4 moves the cutoff by 0.2.
  // Designated initialisers have to stand in the order of the struct's members, and a member left
  // out takes its default.
  p.SetLfo(1, 0, {.rate = 0.75, .synced = true, .retrigger = 1, .gain = 0}, {{P::kCutoff, 0.4}});
  p.Effects({{kEq, {0.3, 0.5, 4, 9, 100}}, Patch::Room(0), Patch::Limit(-7)});
  p.Level(-6.4);
  p.EvenKeys();
  // What opens the filter gives a little volume back, so that brighter doesn't also mean much
  // louder. Snap and the wheel do the same: 0.15 of cutoff costs 0.03 here, 0.5 on the wheel costs
  // 0.05.
  p.Macro(0, "Bright", Patch::In({1}, {{P::kCutoff, 0.15}, {P::kVolume, -0.03}}));
  p.Macro(1, "Swell", Patch::In({1}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.5));
  p.Macro(3, "Snap",
          Patch::In({1}, {{P::kFilterEnvAmount, 0.25}, {P::kResonance, 0.1}, {P::kVolume, -0.02}}));
  p.ModWheel(Patch::In({1}, {{P::kCutoff, 0.5}, {P::kVolume, -0.05}}));
  p.LastMacros(0.16);
}

// Plays a resonant saw over a square one octave lower. Both blocks have legato on and the same
// glissando of 70, and the Glide macro adds the same amount to both, so the two slide as one
// voice. Change the glide of one alone and they part on every slide. Squelch, Snap, velocity and
// the wheel stay with block 0 and leave the lower octave dark.
void ElasticLine(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawDown},
              {P::kRetrigger, 1},
              {P::kVolume, 44},
              {P::kLegato, 1},
              {P::kGlissando, 70},
              {P::kAttack, 2},
              {P::kDecay, 450},
              {P::kSustain, 65},
              {P::kRelease, 90},
              {P::kVelSens, 66},
              {P::kFilterType, kLowPass},
              {P::kFilterStyle, kDiode},
              {P::kCutoff, 700},
              {P::kResonance, 52},
              {P::kFilterEnvAmount, 36},
              {P::kFilterVelocity, 35},
              {P::kFilterDecay, 260},
              {P::kFilterSustain, 12},
              {P::kFilterKeyTrack, 40}});
  p.Block(1, {{P::kWaveform, kSquare},
              {P::kRetrigger, 1},
              {P::kVolume, 22},
              {P::kOctave, -1},
              {P::kLegato, 1},
              {P::kGlissando, 70},
              {P::kAttack, 2},
              {P::kDecay, 400},
              {P::kSustain, 70},
              {P::kRelease, 90},
              {P::kVelSens, 52},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 320}});
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.2}}));
  // The third list of an effect names the blocks it works for. The delay names block 0, so the
  // echoes repeat the saw and don't pile up the low square.
  p.Effects({{kDist, {30, 0, 1, 100, 76, 75}},
             {kEq, {0.3, 0, 0, 10, 100}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 25, 10, 1, 1}, {0}},
             Patch::Room(0),
             Patch::Limit(-10)});
  p.Level(-2.2);
  p.EvenKeys();
  p.Macro(0, "Squelch", Patch::In({0}, {{P::kCutoff, 0.2}, {P::kResonance, 0.16}}));
  p.Macro(1, "Glide", Patch::In({0, 1}, {{P::kGlissando, 0.115}}));
  p.Macro(2, "Space", Patch::Space(0.4, 0.18));
  p.Macro(3, "Snap", Patch::In({0}, {{P::kFilterEnvAmount, 0.2}}));
  p.ModWheel(Patch::In({0}, {{P::kCutoff, 0.28}}));
  p.LastMacros();
}

// Two sines: the second one bends the first, the harder the more.
void IronTongue(Patch& p) {
  // The sine that is heard. Blocks 1 and 2 don't play beside it but into it: kSendTo is a bit mask
  // of target blocks, and 1 is the bit of block 0. Their kVolume is therefore the depth of the
  // bend, and macros that raise it change the colour of block 0 instead of adding a tone.
  p.Block(0, {{P::kWaveform, kSine},
              {P::kLegato, 1},
              {P::kRetrigger, 1},
              {P::kVolume, 50},
              {P::kAttack, 2},
              {P::kDecay, 600},
              {P::kSustain, 60},
              {P::kRelease, 120},
              {P::kVelSens, 59},
              {P::kFXOn, 1},
              {P::kFXDrive, 12},
              {P::kFXMix, 45}});
  p.Block(1, {{P::kWaveform, kSine},
              {P::kLegato, 1},
              {P::kRetrigger, 1},
              {P::kVolume, 65},
              {P::kAttack, 0.5},
              {P::kDecay, 300},
              {P::kSustain, 55},
              {P::kRelease, 120},
              {P::kVelSens, 92},
              {P::kDFM, 1},
              {P::kSendTo, 1}});
  // An octave and 7 semitones make 19 semitones, and 2^(19/12) is 2.997, so this sine runs at
  // almost exactly three times the played pitch and what it adds stays in tune. With a sustain of
  // 0 and a decay of 90 it marks the start of the note and is gone, which is why the Click macro
  // lengthens the decay along with the volume.
  p.Block(2, {{P::kWaveform, kSine},
              {P::kLegato, 1},
              {P::kRetrigger, 1},
              {P::kVolume, 75},
              {P::kOctave, 1},
              {P::kTune, 7},
              {P::kAttack, 0.5},
              {P::kDecay, 90},
              {P::kSustain, 0},
              {P::kRelease, 60},
              {P::kVelSens, 92},
              {P::kDFM, 1},
              {P::kSendTo, 1}});
  p.Block(3, {{P::kWaveform, kSine},  // what lies under it stays, however it is bent
              {P::kLegato, 1},
              {P::kRetrigger, 1},
              {P::kVolume, 26},
              {P::kAttack, 2},
              {P::kDecay, 600},
              {P::kSustain, 70},
              {P::kRelease, 120},
              {P::kVelSens, 52}});
  // It moves the volume of a modulator, so what pulses is the bend, not the loudness. Synced, a
  // rate of 0.5 is half a beat. Growl brings it in from a gain of 0.
  p.SetLfo(1, 0, {.rate = 0.5, .wave = kLfoTriangle, .synced = true, .retrigger = 1, .gain = 0},
           {{P::kVolume, 0.6}});
  p.Effects({{kComp, {-18, 3.5, 6, 80, 55}},
             {kEq, {0.3, 0, 0, 6, 100}},
             {kChorus, {0.3, 20, 8, 2, 12}},
             Patch::Room(0)});
  p.Level(-3.1);
  p.EvenKeys();
  p.Macro(0, "Edge", Patch::In({1}, {{P::kVolume, 0.07}}));
  p.Macro(1, "Growl", Patch::In({1}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.5));
  p.Macro(3, "Click", Patch::In({2}, {{P::kVolume, 0.9}, {P::kDecay, 0.08}}));
  p.ModWheel(Patch::In({1}, {{P::kVolume, 0.14}}));
  p.LastMacros();
}

// Sets four detuned saws over one steady triangle an octave down. The beating, the slow filter and
// the macros belong to block 0; block 1 has no unison and a cutoff of 260, so the bottom neither
// beats nor wanders.
void TideReese(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kLegato, 1},
              {P::kRetrigger, 1},
              {P::kPhase, 240},
              {P::kVolume, 34},
              {P::kUnison, 4},
              {P::kDetune, 42},
              {P::kWidth, 65},
              {P::kAttack, 5},
              {P::kDecay, 500},
              {P::kSustain, 90},
              {P::kRelease, 180},
              {P::kVelSens, 59},
              {P::kFilterType, kLowPass},
              {P::kFilterStyle, kLadder},
              {P::kCutoff, 2800},
              {P::kResonance, 24},
              {P::kFilterKeyTrack, 40},
              {P::kFilterVelocity, 25}});
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kVolume, 19},
              {P::kOctave, -1},
              {P::kRetrigger, 1},
              {P::kLegato, 1},
              {P::kAttack, 3},
              {P::kDecay, 500},
              {P::kSustain, 90},
              {P::kRelease, 150},
              {P::kVelSens, 52},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 260}});
  p.SetLfo(0, 0, {.rate = 4, .wave = kLfoTriangle, .synced = true}, {{P::kCutoff, 0.22}});
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.25}}));
  // Phaser, distortion and equaliser each name block 0 alone, which keeps the low triangle out of
  // them.
  p.Effects({{kPhaser, {0.2, 60, 30, 35}, {0}},
             {kDist, {24, 0, 0, 95, 90, 45}, {0}},
             {kEq, {0.3, 0, 0, 9, 100}, {0}},
             Patch::Room(0)});
  p.Level(-4.6);
  p.EvenKeys();
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.25}}));
  p.Macro(1, "Drift", Patch::In({0}, {{P::kDetune, 0.15}}));
  // One knob in two calls: Patch::In can reach block parameters, and an effect's parameter needs
  // Patch::FX. Slot and name have to be the same in both. FX finds the effect by its kind, so the
  // phaser must stay in the list above. Undertow is built the same way with the distortion.
  p.Macro(1, "Drift", {{Patch::FX(kPhaser, kPhaserMix), 0.35}});
  p.Macro(2, "Space", Patch::Space(0.4));
  p.Macro(3, "Undertow", Patch::In({0}, {{P::kResonance, 0.3}}));
  p.Macro(3, "Undertow", {{Patch::FX(kDist, kDistDrive), 0.08}});
  p.ModWheel(Patch::In({0}, {{P::kCutoff, 0.45}, {P::kResonance, 0.2}}));
  p.LastMacros(0.2, 0.2);
}

// One long note under a whole song: a sine that falls into its pitch, and a little warmth so that small
// speakers tell where it is.
void LongShadow(Patch& p) {
  // With a sustain of 0 the note fades over its long decay even while the key is held. kSnapTune
  // is off because Settle moves kTune below, and a pitch held to whole semitones would come down
  // in steps.
  p.Block(0, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kLegato, 1},
              {P::kGlissando, 90},
              {P::kVolume, 60},
              {P::kAttack, 1},
              {P::kDecay, 3600},
              {P::kSustain, 0},
              {P::kRelease, 260},
              {P::kVelSens, 40},
              {P::kSnapTune, 0},
              {P::kFXOn, 1},
              {P::kFXDrive, 9},
              {P::kFXMix, 55}});
  p.Settle(0, 0, 0.12, {{P::kTune, 0.5}});
  p.Block(1, {{P::kWaveform, kNoise},
              {P::kVolume, 52},
              {P::kAttack, 0.5},
              {P::kDecay, 24},
              {P::kSustain, 0},
              {P::kRelease, 20},
              {P::kVelSens, 92}});
  p.Effects({{kDist, {14, 0, 1, 45, 92, 35}}, {kEq, {0.3, 1, 1, 4, 100}}, Patch::Room(0), Patch::Limit(-7)});
  p.Level(-6.6);
  p.EvenKeys();
  p.Macro(0, "Warmth", Patch::In({0}, {{P::kFXDrive, 0.3}}));
  // Settle was given LFO 0 of this block for the fall, so this knob turns that LFO's rate. The
  // amount is negative: a slower rate makes a longer fall. Move Settle to another LFO and this
  // target has to follow.
  p.Macro(1, "Fall", Patch::In({0}, {{P::Lfo(0, P::kLfoRate), -0.2}}));
  p.Macro(2, "Space", Patch::Space(0.5));
  p.Macro(3, "Knock", Patch::In({1}, {{P::kVolume, 0.02}, {P::kDecay, 0.06}}));
  p.ModWheel(Patch::In({0}, {{P::kFXDrive, 0.5}, {P::kFXMix, 0.4}, {P::kVolume, -0.12}}));
  p.LastMacros(0.1, 0.25);
  p.Macro(5, "Length", Patch::In({1}, {{P::kVolume, -0.01}}));
}

// The wheel turns the speed of the mouth.
void MoltenWobble(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kRetrigger, 1},
              {P::kLegato, 1},
              {P::kVolume, 42},
              {P::kUnison, 3},
              {P::kDetune, 16},
              {P::kWidth, 20},
              {P::kAttack, 2},
              {P::kSustain, 100},
              {P::kRelease, 140},
              {P::kVelSens, 44},
              {P::kFilterType, kLowPass},
              {P::kFilterStyle, kLadder},
              {P::kCutoff, 620},
              {P::kResonance, 42},
              {P::kFXOn, 1},
              {P::kFXDrive, 14},
              {P::kFXMix, 60}});
  p.Block(1, {{P::kWaveform, kSquare},
              {P::kRetrigger, 1},
              {P::kLegato, 1},
              {P::kVolume, 30},
              {P::kPulseWidth, 38},
              {P::kAttack, 2},
              {P::kSustain, 100},
              {P::kRelease, 140},
              {P::kVelSens, 44},
              {P::kFilterType, kBandPass},
              {P::kFilterStyle, kStateVariable},
              {P::kCutoff, 900},
              {P::kResonance, 48}});
  p.Block(2, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kLegato, 1},
              {P::kVolume, 34},
              {P::kAttack, 2},
              {P::kSustain, 100},
              {P::kRelease, 130},
              {P::kVelSens, 30}});
  // Both filters get the same rate, start phase and restart on each key, so saw and square open
  // their mouths together; only the depth differs, 0.34 for block 0 and 0.22 for block 1. Speed
  // and the wheel turn both rates by equal amounts for the same reason. Block 2, the sine, has no
  // LFO and holds the ground.
  for (const int b : {0, 1})
    p.SetLfo(b, 0, {.rate = 0.5, .wave = kLfoTriangle, .synced = true, .retrigger = 1, .startPhase = 270},
             {{P::kCutoff, b ? 0.22 : 0.34}});
  p.Effects({{kDist, {24, 0, 0, 95, 85, 40}, {0, 1}},
             {kComp, {-14, 4, 4, 90, 80}},
             {kEq, {0.3, 0, 0, 12, 100}},
             Patch::Room(0)});
  p.Level(-6.9);
  p.EvenKeys();
  p.Macro(0, "Mouth", Patch::In({0, 1}, {{P::kCutoff, 0.12}}));
  p.Macro(1, "Speed", Patch::In({0, 1}, {{P::Lfo(0, P::kLfoRate), 0.13}}));
  p.Macro(2, "Space", Patch::Space(0.5));
  // More drive makes the distortion louder, so its output is taken down by 0.25 as the drive goes
  // up by 0.2.
  p.Macro(3, "Teeth", {{Patch::FX(kDist, kDistDrive), 0.2}, {Patch::FX(kDist, kDistVolume), -0.25}});
  p.ModWheel(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoRate), 0.19}}));
  p.LastMacros(0.16);
}

// What a bass player would take along: round, dry and always there.
void PlainFinger(Patch& p) {
  // None of the three blocks sets a glissando, though kAlwaysGlide is on in each. The Slide macro
  // adds the glide time, to all three at once, so that body, edge and string noise arrive at the
  // new note together.
  p.Block(0, {{P::kWaveform, kTriangle},
              {P::kRetrigger, 1},
              {P::kPhase, 90},  // from its middle: so it doesn't click, however short the attack
              {P::kAlwaysGlide, 1},
              {P::kVolume, 46},
              {P::kAttack, 1.5},
              {P::kDecay, 1400},
              {P::kSustain, 35},
              {P::kRelease, 90},
              {P::kVelSens, 62}});
  p.Block(1, {{P::kWaveform, kSawDown},
              {P::kRetrigger, 1},
              {P::kAlwaysGlide, 1},
              {P::kVolume, 30},
              {P::kAttack, 1},
              {P::kDecay, 900},
              {P::kSustain, 25},
              {P::kRelease, 80},
              {P::kVelSens, 80},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 280},
              {P::kResonance, 8},
              {P::kFilterEnvAmount, 26},
              {P::kFilterVelocity, 45},
              {P::kFilterDecay, 210},
              {P::kFilterSustain, 12},
              {P::kFilterKeyTrack, 55}});
  // Sample comes before Block for the same index, here and in the patches below, so the values in
  // Block have the last word.
  p.Sample(2, "String.wav");
  p.Block(2, {{P::kVolume, 90},
              {P::kOctave, 2},
              {P::kAlwaysGlide, 1},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 1100},
              {P::kAttack, 0.5},
              {P::kDecay, 130},
              {P::kSustain, 0},
              {P::kRelease, 60},
              {P::kVelSens, 92}});
  p.Velocity(Patch::In({1, 2}, {{P::kCutoff, 0.35}}));
  p.Effects({{kEq, {0.3, 0, 0, 12, 100}}, Patch::Room(0), Patch::Limit(-8)});
  p.Level(0.1);
  p.EvenKeys();
  p.Macro(0, "Tone", Patch::In({1}, {{P::kCutoff, 0.15}}));
  // Without frets, if one wants.
  p.Macro(1, "Slide", Patch::In({0, 1, 2}, {{P::kGlissando, 0.1}}));
  p.Macro(2, "Space", Patch::Space(0.5));
  p.Macro(3, "Finger", Patch::In({2}, {{P::kVolume, 0.35}, {P::kDecay, 0.12}}));
  p.ModWheel(Patch::In({1}, {{P::kCutoff, 0.35}}));
  p.LastMacros(0.35, 0.2);
}

// A tall one of wood, and the finger that lets go of its string.
void TallOak(Patch& p) {
  p.Sample(0, "Upright Bass.wav");
  // Note 33 is the key at which the recording plays as it is. Key 45, twelve higher, plays it at
  // twice the speed, an octave up. A wrong number here puts the whole keyboard out of tune.
  p.Block(0, {{P::kSampleBaseNote, 33},
              {P::kVolume, 60},
              {P::kLegato, 0},
              {P::kAttack, 0.5},
              {P::kDecay, 2600},
              {P::kSustain, 10},
              {P::kRelease, 110},
              {P::kVelSens, 60},
              {P::kFilterAttack, 0.5},
              {P::kFilterDecay, 160},
              {P::kFilterSustain, 0}});
  // Block 0 sets no cutoff of its own; it comes from here, and the filter envelope, the Finger
  // macro and the wheel work from it.
  p.Touch({0}, {.cutoff = 420, .reach = 0.7});
  // The string slides under the finger, as far as the wheel says.
  p.Settle(0, 0, 0.16, {{P::kTune, 0.3}});
  // Settle runs the slide on LFO 0. Its gain is taken to 0 afterwards, so the note starts straight
  // until the Slide macro or the wheel raises it. Before Settle this line could be overwritten.
  p.Set(BlockParamIndex(0, P::Lfo(0, P::kLfoGain)), 0);
  p.Set(BlockParamIndex(0, P::kSnapTune), 0);
  p.Sample(1, "Wood Block.wav");
  p.Block(1, {{P::kVolume, 10},
              {P::kAttack, 0.5},
              {P::kDecay, 90},
              {P::kSustain, 0},
              {P::kRelease, 60},
              {P::kVelSens, 95},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 84}});
  p.Effects({{kEq, {0.3, 1, 0, 3, 100}}, Patch::Room(14), Patch::Limit(-10)});
  p.Level(3);
  p.Macro(0, "Finger", Patch::In({0}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Slide", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.4}}));
  p.Macro(2, "Space", Patch::Space(0.5));
  p.Macro(3, "Slap", Patch::In({1}, {{P::kVolume, 0.4}}));
  p.Macro(3, "Slap", Patch::In({0}, {{P::kFilterEnvAmount, 0.2}}));
  p.ModWheel(Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.7}, {P::kCutoff, 0.15}}));
  p.LastMacros(0.35, 0.26);
}

// Flat wound strings and a pick, near the bridge.
void NightDriver(Patch& p) {
  p.Sample(0, "Picked Bass.wav");
  p.Block(0, {{P::kSampleBaseNote, 33},
              {P::kVolume, 52},
              {P::kAttack, 2},
              {P::kDecay, 3200},
              {P::kSustain, 25},
              {P::kRelease, 80},
              {P::kVelSens, 55},
              {P::kFilterAttack, 0.5},
              {P::kFilterDecay, 220},
              {P::kFilterSustain, 0}});
  p.Touch({0}, {.cutoff = 700, .reach = 0.7});
  // A slow sway of tone and loudness, laid ready at a gain of 0 for the Sway macro to bring in.
  p.SetLfo(0, 0, {.rate = 1.3, .gain = 0}, {{P::kCutoff, 0.2}, {P::kVolume, 0.15}});
  p.Effects(
      {{kComp, {-16, 3, 12, 120, 70}}, {kDist, {16, 0, 1, 55, 92, 30}}, Patch::Room(0), Patch::Limit(-7)});
  p.Level(2.2);
  p.Macro(0, "Tone", Patch::In({0}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Sway", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.5));
  p.Macro(3, "Pick", Patch::In({0}, {{P::kFilterEnvAmount, 0.25}, {P::kResonance, 0.2}}));
  // The ball of the hand mutes the strings.
  p.ModWheel(Patch::In({0}, {{P::kDecay, -0.3}, {P::kSustain, -0.5}, {P::kCutoff, -0.12}}));
  p.LastMacros(0.35, 0.13);
}

}  // namespace

// Gives out the folder. The builders have internal linkage, so this list is the one way to reach
// them: a new builder has to be entered here. Entries stand in the order of their names, not in
// the order of the functions above.
PresetFolder Basses() {
  return {"Basses",
          {{"Deep Anchor", DeepAnchor},
           {"Elastic Line", ElasticLine},
           {"Iron Tongue", IronTongue},
           {"Long Shadow", LongShadow},
           {"Molten Wobble", MoltenWobble},
           {"Night Driver", NightDriver},
           {"Plain Finger", PlainFinger},
           {"Tall Oak", TallOak},
           {"Tide Reese", TideReese}}};
}
