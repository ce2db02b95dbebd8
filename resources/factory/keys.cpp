/*
 * Builds ten keyboard presets, some from sines and other plain waves, some from samples, some from
 * the ready-made registers of PlayRegisters. Each function sets up its blocks first, then effects
 * and level, and last the macros, wheel and pressure that move those same blocks by number. A
 * block can feed another: kSendTo is a bit mask, where bit n stands for block n. Where a table
 * describes the blocks, the loop runs over its exact number of rows, so a new row needs a new
 * bound and a free block number behind it.
 */
#include "instrument/numbers/param_ids.h"
#include "patch.h"
#include "players.h"
#include "registers.h"

using P = BlockParam;

namespace {

// Two pairs of sines: the body, and the tine that rings when a key is struck hard.
void VelvetTines(Patch& p) {
  p.Block(0, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 36},
              {P::kAttack, 1},
              {P::kDecay, 2600},
              {P::kSustain, 12},
              {P::kRelease, 320},
              {P::kVelSens, 88}});
  // This sine does not stand beside block 0 but bends it: kSendTo 1 is bit 0, so block 0 receives
  // it. Its volume therefore sets how bright the body gets more than how loud, and with a velocity
  // sensitivity of 92 a soft key leaves the body almost a pure sine.
  p.Block(1, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 21},
              {P::kAttack, 0.5},
              {P::kDecay, 1500},
              {P::kSustain, 5},
              {P::kRelease, 300},
              {P::kVelSens, 92},
              {P::kDFM, 1},
              {P::kSendTo, 1}});
  p.Block(2, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 22},
              {P::kAttack, 1},
              {P::kDecay, 1700},
              {P::kSustain, 4},
              {P::kRelease, 300},
              {P::kVelSens, 92},
              {P::kFine, 4}});
  // The tine bends block 2, since 1 << 2 is bit 2. Three octaves, ten semitones and -31 cents make
  // 45.69 semitones, a frequency about 14 times that of the key. It falls to 0 within a decay of
  // 420, so only the first moment rings and block 2 sings on alone.
  p.Block(3, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 75},
              {P::kOctave, 3},
              {P::kTune, 10},
              {P::kFine, -31},
              {P::kAttack, 0.5},
              {P::kDecay, 420},
              {P::kSustain, 0},
              {P::kRelease, 120},
              {P::kVelSens, 92},
              {P::kDFM, 1},
              {P::kSendTo, 1 << 2}});
  // The old cabinet moves the sound from side to side, and a little back and forth.
  p.SetLfo(0, 0, {.rate = 4.6, .gain = 20}, {{P::kPan, 0.5}, {P::kVolume, 0.14}});
  // Only the two receiving sines sway, both at 4.6. The Tremolo macro and the wheel name the same
  // two blocks, so a change of rate belongs in both lines.
  p.SetLfo(2, 0, {.rate = 4.6, .gain = 20}, {{P::kPan, 0.6}, {P::kVolume, 0.08}});
  p.Effects({{kChorus, {0.55, 30, 9, 2, 22}}, Patch::Room(16), Patch::Hall(1.9, 11, 60), Patch::Limit(-5)});
  p.Level(-2.3);
  // Tine and Bark turn up blocks that bend others, so they add overtones where a volume would
  // otherwise add loudness.
  p.Macro(0, "Tine", Patch::In({3}, {{P::kVolume, 0.35}}));
  p.Macro(1, "Tremolo", Patch::In({0, 2}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.16));
  p.Macro(3, "Bark", Patch::In({1}, {{P::kVolume, 0.1}}));
  p.ModWheel(Patch::In({0, 2}, {{P::Lfo(0, P::kLfoGain), 0.8}}));
  p.LastMacros(0.16);
}

// Five steady tones are stacked like the pipes of an organ, and a sixth block gives the short
// click at the start. The player shifts the balance between low and high pipes and speeds up the
// phaser; the notes themselves hardly fade, with a sustain of 92.
void ChapelDrawbars(Patch& p) {
  // Each row is octave, semitones and volume. Measured against the key, the pipes sound at half,
  // once, about three times, twice and four times its frequency; 19 semitones are an octave and a
  // fifth, hence the three.
  const struct {
    int octave, tune;
    double volume;
  } pipes[] = {{-1, 0, 17}, {0, 0, 24}, {0, 19, 14}, {1, 0, 22}, {2, 0, 22}};
  for (int b = 0; b < 5; ++b) {
    p.Block(b, {{P::kWaveform, b < 2 ? kSine : kTriangle},
                {P::kVolume, pipes[b].volume},
                {P::kOctave, double(pipes[b].octave)},
                {P::kTune, double(pipes[b].tune)},
                {P::kAttack, 6},
                {P::kDecay, 300},
                {P::kSustain, 92},
                {P::kRelease, 70},
                {P::kVelSens, 49}});
  }
  // The click of the contacts.
  p.Block(5, {{P::kWaveform, kTriangle},
              {P::kVolume, 60},
              {P::kOctave, 2},
              {P::kTune, 4},
              {P::kAttack, 0.5},
              {P::kDecay, 35},
              {P::kSustain, 0},
              {P::kRelease, 30},
              {P::kVelSens, 92}});
  // Only the lowest pipe wanders from side to side; the others keep their place.
  p.SetLfo(0, 0, {.rate = 0.8}, {{P::kPan, 0.25}});
  p.Effects({{kPhaser, {0.8, 45, 10, 30}},
             {kChorus, {0.9, 35, 7, 2, 35}},
             Patch::Room(14),
             Patch::Hall(2.6, 15, 50)});
  p.Level(-6.8);
  p.Macro(0, "High Pipes", Patch::In({3, 4}, {{P::kVolume, 0.04}}));
  // The second call belongs to the same macro. One In() gives all its blocks the same amounts, so
  // pipes that rise and pipes that fall need a call each. Block 2 is in neither and holds the
  // middle.
  p.Macro(0, "High Pipes", Patch::In({0, 1}, {{P::kVolume, -0.03}}));
  p.Macro(
      1, "Rotor",
      {{Patch::FX(kPhaser, 0), 0.08}, {Patch::FX(kPhaser, kPhaserMix), 0.25}, {Patch::FX(kChorus, 0), 0.08}});
  p.Macro(2, "Chapel", Patch::Space(0.22));
  // A longer decay as well as more volume turns the click of 35 into a struck tone. More volume
  // alone would leave it a click.
  p.Macro(3, "Percussion", Patch::In({5}, {{P::kVolume, 0.04}, {P::kDecay, 0.25}}));
  p.ModWheel(Patch::In({3, 4}, {{P::kVolume, 0.07}}));
  p.ModWheel({{Patch::FX(kPhaser, 0), 0.3}});
  p.LastMacros(0.16);
}

// A sampled string carries the note, a quiet triangle gives it body, and a wood block is the
// hammer. Touch works on the string alone, so the filter moves of the Felt macro and the wheel
// name only block 0.
void FeltStrings(Patch& p) {
  p.Sample(0, "String.wav");
  p.Block(0, {{P::kVolume, 62},
              {P::kAttack, 3},
              {P::kDecay, 3000},
              {P::kSustain, 40},
              {P::kRelease, 380},
              {P::kVelSens, 50}});
  // The triangle is far more sensitive to velocity than the string, 92 against 50, so soft keys
  // leave the string nearly by itself. A fine tuning of 3 lets the two beat slowly against each
  // other.
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kRetrigger, 1},
              {P::kVolume, 20},
              {P::kAttack, 3},
              {P::kDecay, 1800},
              {P::kSustain, 10},
              {P::kRelease, 350},
              {P::kVelSens, 92},
              {P::kFine, 3}});
  // The hammer knocks on wood, at the same pitch for all keys.
  p.Sample(2, "Wood Block.wav");
  p.Block(2, {{P::kVolume, 24},
              {P::kOctave, -1},
              {P::kAttack, 0.5},
              {P::kDecay, 120},
              {P::kSustain, 0},
              {P::kRelease, 60},
              {P::kVelSens, 100},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 69}});
  p.Touch({0});
  p.SpreadKeys({0, 1});
  // An old tape: it sways when somebody leans on it.
  for (const int b : {0, 1})
    p.SetLfo(b, 0, {.rate = 0.9, .wave = kLfoNoise, .gain = 0}, {{P::kFine, 0.3}, {P::kVolume, 0.15}});
  p.Effects({{kEq, {0.3, 1, 0, 6, 100}}, Patch::Room(), Patch::Hall(2.4, 16, 60), Patch::Limit(-6)});
  p.Level(-3.1);
  p.Macro(0, "Felt", Patch::In({0}, {{P::kCutoff, -0.12}}));
  p.Macro(1, "Worn Tape", Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Hammer", Patch::In({2}, {{P::kVolume, 0.4}}));
  p.ModWheel(Patch::In({0}, {{P::kCutoff, 0.4}}));
  p.LastMacros(0.35, 0.25);
}

// A wave drawn by hand: a hollow curve with one small tooth.
void AtticToys(Patch& p) {
  p.Block(0, {{P::kWaveform, kCustom},
              {P::kRetrigger, 1},
              {P::kVolume, 40},
              {P::kAttack, 1},
              {P::kDecay, 900},
              {P::kSustain, 6},
              {P::kRelease, 260},
              {P::kVelSens, 88},
              {P::kFilterEnvAmount, 20},
              {P::kFilterDecay, 200},
              {P::kFilterSustain, 0}});
  // The points run from left to right through one cycle. The first and the last both lie at height
  // 0, so the wave meets itself without a jump when it repeats. The tooth is the climb from 0.1 to
  // 0.8 between 0.3 and 0.34; a wider step there would round it off and take away its bite.
  p.Draw(0, 4,
         {{0, 0},
          {0.14, 0.85, 0.3},
          {0.3, 0.1},
          {0.34, 0.8},
          {0.5, 0},
          {0.7, -0.8, -0.3},
          {0.86, -0.55},
          {1, 0}});
  p.Sample(1, "Metal Bar.wav");
  // The metal bar has no sustain and dies away even under a held key, two octaves above the drawn
  // wave.
  p.Block(1, {{P::kVolume, 34},
              {P::kOctave, 2},
              {P::kAttack, 0.5},
              {P::kDecay, 900},
              {P::kSustain, 0},
              {P::kRelease, 300},
              {P::kVelSens, 92}});
  p.Touch({0, 1});
  p.SetLfo(0, 0, {.rate = 5.2, .wave = kLfoTriangle, .gain = 30}, {{P::kFine, 0.18}, {P::kVolume, 0.1}});
  p.Effects({{kChorus, {0.7, 35, 12, 2, 28}},
             {kDelay, {Patch::Echo(0.5), Patch::Echo(0.75), 22, 10, 1, 2}},
             Patch::Room(18),
             Patch::Hall(1.4, 9, 55, 1.2),
             Patch::Limit(-4)});
  p.Level(1.8);
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.15}}));
  p.Macro(1, "Wobble", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.35}}));
  // Wobble also needs the chorus, and an effect is not a block, so it gets its own list through
  // Patch::FX instead of Patch::In.
  p.Macro(1, "Wobble", {{Patch::FX(kChorus, kChorusMix), 0.28}});
  p.Macro(2, "Space", Patch::Space(0.18, 0.15));
  p.Macro(3, "Bell", Patch::In({1}, {{P::kVolume, 0.19}}));
  // As the bell comes up by 0.19, the drawn wave steps back by 0.07, so the macro changes the
  // mixture more than the loudness.
  p.Macro(3, "Bell", Patch::In({0}, {{P::kVolume, -0.07}}));
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.3}}));
  p.LastMacros(0.16);
  p.Macro(4, "Attack", Patch::In({0, 1}, {{P::kFilterAttack, 0.02}, {P::kVolume, 0.02}}));
}

// Three strings for three registers; each key plays the nearest one.
void WinterGrand(Patch& p) {
  // The base notes lie 24 keys apart and the borders halfway between them. Key 47 is 11 above the
  // low string and 13 below the middle one, so it stays low; key 48 is 12 from both and goes to
  // the middle. The ranges must go on touching without overlap, or a key would be silent or play
  // two strings.
  const struct {
    const char* file;
    double base, low, high, volume;
  } registers[] = {{"Piano Low.wav", 36, 0, 47, 52},
                   {"Piano Middle.wav", 60, 48, 71, 52},
                   {"Piano High.wav", 84, 72, 127, 46}};
  for (int b = 0; b < 3; ++b) {
    p.Sample(b, registers[b].file);
    // The filter envelope gets its times here but no amount. The Hammers macro is what raises
    // kFilterEnvAmount, and the short decay of 160 keeps its effect to the stroke.
    p.Block(b, {{P::kVolume, registers[b].volume},
                {P::kSampleBaseNote, registers[b].base},
                {P::kSplitOn, 1},
                {P::kSplitLow, registers[b].low},
                {P::kSplitHigh, registers[b].high},
                {P::kAttack, 2},
                {P::kDecay, 9000},
                {P::kSustain, 60},
                {P::kRelease, 190},
                {P::kVelSens, 50},
                {P::kFilterAttack, 0.5},
                {P::kFilterDecay, 160},
                {P::kFilterSustain, 0}});
    p.SetLfo(b, 0, {.rate = 5.1, .gain = 0}, {{P::kVolume, 0.3}, {P::kPan, 0.5}});
  }
  p.Touch({0, 1, 2});
  p.SpreadKeys({0, 1, 2});
  p.Effects({Patch::Room(), Patch::Hall(2.2, 12, 60), Patch::Limit(-5)});
  p.Level(-1.6);
  p.Macro(0, "Lid", Patch::In({0, 1, 2}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Tremolo", Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Hammers", Patch::In({0, 1, 2}, {{P::kFilterEnvAmount, 0.35}}));
  // The wheel puts felt between hammers and strings; who leans into the keys takes it away.
  p.ModWheel(Patch::In({0, 1, 2}, {{P::kCutoff, -0.34}, {P::kAttack, 0.01}}));
  // Pressure pulls the cutoff the opposite way from the wheel, but not as far: 0.25 up against
  // 0.34 down. With both at their end a little of the felt is left.
  p.Aftertouch(Patch::In({0, 1, 2}, {{P::kCutoff, 0.25}}));
  p.LastMacros(0.35, 0.13);
}

// Strings that rubber throws against an anvil, and magnets that hear them. The wheel is the pedal of a wah.
void RubberWire(Patch& p) {
  PlayRegisters(p, 0, kWire,
                {{P::kVolume, 62},
                 {P::kAttack, 0.5},
                 {P::kDecay, 6000},
                 {P::kSustain, 45},
                 {P::kRelease, 45},
                 {P::kVelSens, 55}});
  p.Touch({0, 1, 2}, {.cutoff = 800, .reach = 0.75});
  // The wah filter and the phaser both end their lists with 0 and so are not heard at first. They
  // keep their places in the chain, ready for the wheel and the Phaser macro to mix them in.
  p.Effects({Body(),
             {kFXFilter, {700, 62, 1, 2, 0}},
             {kPhaser, {0.4, 50, 25, 0}},
             Patch::Room(18),
             Patch::Hall(1.4, 6),
             Patch::Limit(-5)});
  p.Level(-1.9);
  p.Macro(0, "Magnets", Patch::In({0, 1, 2}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Phaser", {{Patch::FX(kPhaser, kPhaserMix), 0.3}});
  p.Macro(2, "Space", Patch::Space(0.16));
  p.Macro(3, "Anvil", Thinner());
  // The wheel has to do two things at once: move the cutoff up from 700, and raise value 4, the
  // last of the filter's five, from 0. Without the second the filter would sweep unheard.
  p.ModWheel({{Patch::FX(kFXFilter, kFilterCutoff), 0.3}, {Patch::FX(kFXFilter, 4), 0.55}});
  p.LastMacros(0.35, 0.2);
}

// Steel tongues that bark when they are hit. The wheel brings the tremolo of the old loudspeaker.
void EmberReeds(Patch& p) {
  PlayRegisters(p, 0, kTongue,
                {{P::kVolume, 56},
                 {P::kAttack, 0.8},
                 {P::kDecay, 6000},
                 {P::kSustain, 45},
                 {P::kRelease, 130},
                 {P::kVelSens, 58}});
  p.Touch({0, 1, 2}, {.cutoff = 600, .reach = 0.8});
  for (const int b : {0, 1, 2}) {
    p.SetLfo(b, 0, {.rate = 5.7}, {{P::kVolume, 0.5}});
    // Unlike a gain of 0, the 10 leaves a light tremolo in the resting sound. Macro and wheel
    // build on it.
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 10);
  }
  // The distortion stands first, so it bites the bare reeds, and body, chorus and rooms colour
  // what it has torn. Behind the rooms it would tear their echoes as well.
  p.Effects({{kDist, {10, 0, 1, 55, 95, 45}},
             Body(),
             {kChorus, {0.7, 32, 8, 2, 34}},
             Patch::Room(18),
             Patch::Hall(1.6, 7),
             Patch::Limit(-5)});
  p.Level(-4);
  p.Macro(0, "Bark", Patch::In({0, 1, 2}, {{P::kCutoff, 0.17}}));
  p.Macro(1, "Tremolo", Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 0.35}}));
  p.Macro(2, "Space", Patch::Space(0.17));
  p.Macro(3, "Valve", {{Patch::FX(kDist, kDistDrive), 0.1}, {Patch::FX(kDist, kDistMix), 0.15}});
  p.ModWheel(Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 0.8}}));
  p.LastMacros(0.35, 0.25);
}

// Quills pluck two strings for each key, however hard it is played. The wheel couples the short strings of
// the upper keyboard.
void CandleQuills(Patch& p) {
  PlayRegisters(p, 0, kQuill,
                {{P::kVolume, 46},
                 {P::kPan, -20},
                 {P::kAttack, 0.5},
                 {P::kDecay, 2000},
                 {P::kSustain, 35},
                 {P::kRelease, 75},
                 {P::kVelSens, 12}});
  // The second set of quills takes blocks 3 to 5, one octave up and with volume 0. It plays along
  // unheard with each key until the Four Foot macro or the wheel raises it, so coupling it in the
  // middle of a chord needs no new stroke.
  PlayRegisters(p, 3, kQuill,
                {{P::kVolume, 0},
                 {P::kOctave, 1},
                 {P::kFine, 2},
                 {P::kPan, 25},
                 {P::kAttack, 3},
                 {P::kDecay, 7000},
                 {P::kSustain, 45},
                 {P::kRelease, 65},
                 {P::kVelSens, 12}});
  // This second call to Block adds a filter to what PlayRegisters has already set. It gives the
  // Leather macro a cutoff to lower, from 9000, and no velocity is tied to it, in keeping with
  // quills that pluck the same way however they are struck.
  for (const int b : {0, 1, 2})
    p.Block(b, {{P::kFilterType, kLowPass}, {P::kCutoff, 9000}, {P::kFilterKeyTrack, 20}});
  for (const int b : {0, 1, 2})
    p.SetLfo(b, 0, {.rate = 0.31, .wave = kLfoTriangle}, {{P::kPan, 0.5}, {P::kFine, 0.1}});
  for (const int b : {0, 1, 2}) p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 0);
  p.Effects({Body(), Patch::Room(24), Patch::Hall(2.4, 13), Patch::Limit(-5)});
  p.Level(0.8);
  p.Macro(0, "Leather", Patch::In({0, 1, 2}, {{P::kCutoff, -0.2}}));
  p.Macro(1, "Drift", Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  p.Macro(3, "Four Foot", Patch::In({3, 4, 5}, {{P::kVolume, 0.18}}));
  p.ModWheel(Patch::In({3, 4, 5}, {{P::kVolume, 0.4}}));
  p.LastMacros(0.35, 0.2);
}

// Tone wheels that run hot. The wheel lets the horns turn faster and pushes the valves.
void FurnaceOrgan(Patch& p) {
  // Each row is octave, semitones and volume. The bars sound at half, about one and a half, once,
  // twice, about three and eight times the frequency of the key.
  const struct {
    double octave, tune, volume;
  } bars[] = {{-1, 0, 11}, {0, 7, 9}, {0, 0, 12}, {1, 0, 6}, {1, 7, 4}, {3, 0, 3.2}};
  for (int b = 0; b < 6; ++b) {
    p.Block(b, {{P::kWaveform, kSine},
                {P::kOctave, bars[b].octave},
                {P::kTune, bars[b].tune},
                {P::kVolume, bars[b].volume},
                {P::kAttack, 2},
                {P::kSustain, 100},
                {P::kRelease, 28},
                {P::kVelSens, 8}});
    // Each bar starts 40 degrees behind the one before, from 0 to 200, so the bars do not all
    // swing to the same side together. The volume swing is a share of the bar's own volume: 11 /
    // 400 is 0.0275 and 3.2 / 400 is 0.008. A fixed amount would shake the quiet bars far more
    // than the loud ones.
    p.SetLfo(b, 0, {.rate = 0.9, .startPhase = 40.0 * b},
             {{P::kPan, 0.55}, {P::kVolume, bars[b].volume / 400}, {P::kFine, 0.05}});
  }
  // With a sustain of 0 the percussion is gone soon after the stroke, and a held chord is left to
  // the bars, which sustain at 100.
  p.Block(6, {{P::kWaveform, kSine},  // the percussion
              {P::kOctave, 1},
              {P::kTune, 7},
              {P::kVolume, 12},
              {P::kAttack, 0.5},
              {P::kDecay, 240},
              {P::kSustain, 0},
              {P::kRelease, 60},
              {P::kVelSens, 15}});
  Click(p, 7, 3, 3200, 6);
  p.Effects({{kDist, {26, 0, 1, 85, 72, 42}},
             {kChorus, {0.8, 30, 5, 2, 30}},
             Patch::Room(20),
             Patch::Hall(1.8, 9)});
  p.Level(-4.6);
  p.Macro(0, "High Bars", Patch::In({3, 4, 5}, {{P::kVolume, 0.012}}));
  p.Macro(1, "Horns", Patch::In({0, 1, 2, 3, 4, 5}, {{P::Lfo(0, P::kLfoRate), 0.2}}));
  p.Macro(2, "Space", Patch::Space(0.17));
  p.Macro(3, "Valves", {{Patch::FX(kDist, kDistDrive), 0.14}, {Patch::FX(kDist, kDistMix), 0.08}});
  // All six LFOs must speed up by the same amount. If one bar were left out, its offset of 40
  // degrees to its neighbours would drift away.
  p.ModWheel(Patch::In({0, 1, 2, 3, 4, 5}, {{P::Lfo(0, P::kLfoRate), 0.45}}));
  p.ModWheel({{Patch::FX(kDist, kDistDrive), 0.2}, {Patch::FX(kChorus, 0), 0.55}});
  p.LastMacros(0.2, 0.3);
}

// Sines that bend sines, as clear as a window in winter. While a chord is held, the wheel makes its glass
// sing.
void PrismPiano(Patch& p) {
  // The last column names the block that a sine bends, and -1 means it bends none. So block 1
  // bends 0, block 3 bends 2 and block 5 bends 4: three pairs, each with its modulator right
  // behind.
  const struct {
    double octave, tune, volume, decay, sustain, sens;
    int bends;
  } sines[] = {{0, 0, 40, 4200, 10, 62, -1}, {0, 0, 19, 1900, 4, 92, 0},  {0, 0, 30, 3000, 5, 70, -1},
               {2, 4, 24, 500, 0, 94, 2},    {1, 0, 14, 1600, 0, 90, -1}, {3, 10, 30, 130, 0, 95, 4}};
  for (int b = 0; b < 6; ++b) {
    p.Block(b, {{P::kWaveform, kSine},
                {P::kRetrigger, 1},
                {P::kOctave, sines[b].octave},
                {P::kTune, sines[b].tune},
                {P::kFine, b == 2 ? 5.0 : 0.0},
                {P::kVolume, sines[b].volume},
                {P::kAttack, 0.8},
                {P::kDecay, sines[b].decay},
                {P::kSustain, sines[b].sustain},
                {P::kRelease, 340},
                {P::kVelSens, sines[b].sens}});
    // The number becomes a bit: a 4 in the table turns into 1 << 4, which is 16. The test keeps -1
    // away from the shift, where a negative count is undefined. This call to Block only adds to
    // the values set just above.
    if (sines[b].bends >= 0) p.Block(b, {{P::kDFM, 1}, {P::kSendTo, double(1 << sines[b].bends)}});
  }
  // The glass starts at volume 0 and swells over an attack of 700 from the moment the key goes
  // down. On a chord held long enough, the wheel finds it already at full strength.
  p.Block(6, {{P::kWaveform, kSine},  // the glass
              {P::kOctave, 2},
              {P::kVolume, 0},
              {P::kUnison, 3},
              {P::kDetune, 9},
              {P::kWidth, 100},
              {P::kAttack, 700},
              {P::kSustain, 90},
              {P::kRelease, 1100},
              {P::kVelSens, 40}});
  p.SetLfo(6, 0, {.rate = 4.1, .retrigger = 2}, {{P::kVolume, 0.04}});
  p.Effects({{kChorus, {0.45, 45, 14, 2, 38}}, Patch::Room(18), Patch::Hall(2.6, 16), Patch::Limit(-5)});
  p.Level(-4.4);
  p.Macro(0, "Clear", Patch::In({1, 3}, {{P::kVolume, 0.09}}));
  p.Macro(1, "Glass", Patch::In({6}, {{P::kVolume, 0.06}}));
  p.Macro(2, "Space", Patch::Space(0.18));
  // Tine raises both halves of the last pair, the sine that is bent and the one that bends it, so
  // the tine gets louder and brighter together. Clear touches only the benders 1 and 3 and adds
  // brightness.
  p.Macro(3, "Tine", Patch::In({4, 5}, {{P::kVolume, 0.11}, {P::kDecay, 0.08}}));
  p.ModWheel(Patch::In({6}, {{P::kVolume, 0.2}}));
  p.LastMacros(0.2);
}

}  // namespace

PresetFolder Keys() {
  return {"Keys",
          {{"Attic Toys", AtticToys},
           {"Candle Quills", CandleQuills},
           {"Chapel Drawbars", ChapelDrawbars},
           {"Ember Reeds", EmberReeds},
           {"Felt Strings", FeltStrings},
           {"Furnace Organ", FurnaceOrgan},
           {"Prism Piano", PrismPiano},
           {"Rubber Wire", RubberWire},
           {"Velvet Tines", VelvetTines},
           {"Winter Grand", WinterGrand}}};
}
