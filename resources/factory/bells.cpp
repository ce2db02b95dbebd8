/*
 * Builds seven struck sounds, from partials, from sines that modulate each other, and from
 * recordings, and returns them as one folder. A builder fills the blocks of its Patch, partly
 * itself and partly through helpers such as Click and PlayRegisters, and then points velocity,
 * macros and the wheel at those blocks. The tie between them is the bare block number, so moving a
 * block means changing each list that names it. Several patches hold a block at volume 0 or an LFO
 * at gain 0, which stays unheard until a macro or the wheel comes up.
 */
#include "instrument/numbers/param_ids.h"
#include "patch.h"
#include "players.h"
#include "registers.h"

using P = BlockParam;

namespace {

// A tree of three: one sine bends the next, and both bend the one that is heard. The third shakes its
// loudness so fast that it becomes metal.
void BellTree(Patch& p) {
  // The root of the tree and the tone that is heard. Its decay of 3800 is the longest, and the
  // modulators fade sooner the higher they sit: 1900 for block 1, 420 for block 2. So the strike
  // is full of metal and the tail is nearly a plain sine.
  p.Block(0, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 42},
              {P::kAttack, 0.5},
              {P::kDecay, 3800},
              {P::kSustain, 0},
              {P::kRelease, 1600},
              {P::kVelSens, 88}});
  // 12 + 10 semitones are 22, and 2^(22/12) is about 3.56. A ratio that is no whole number gives
  // partials out of line with the harmonics, which is what makes it a bell.
  p.Block(1, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 34},
              {P::kOctave, 1},
              {P::kTune, 10},
              {P::kAttack, 0.5},
              {P::kDecay, 1900},
              {P::kSustain, 0},
              {P::kRelease, 900},
              {P::kVelSens, 92},
              {P::kDFM, 1},
              {P::kSendTo, 1}});
  // kSendTo holds one bit for each target block. 1 << 1 is block 1, so this sine bends the bender;
  // a plain 1, as in blocks 1 and 3, is block 0.
  p.Block(2, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 55},
              {P::kOctave, 3},
              {P::kTune, 3},
              {P::kAttack, 0.5},
              {P::kDecay, 420},
              {P::kSustain, 0},
              {P::kRelease, 300},
              {P::kVelSens, 92},
              {P::kAFM, 1},
              {P::kSendTo, 1 << 1}});
  p.Block(3, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 26},
              {P::kOctave, 1},
              {P::kTune, 5},
              {P::kAttack, 0.5},
              {P::kDecay, 2600},
              {P::kSustain, 0},
              {P::kRelease, 900},
              {P::kVelSens, 88},
              {P::kAM, 1},
              {P::kSendTo, 1}});
  p.Sample(4, "Metal Bar.wav");  // the clapper
  p.Block(4, {{P::kVolume, 26},
              {P::kOctave, 1},
              {P::kTune, 5},
              {P::kAttack, 0.5},
              {P::kDecay, 900},
              {P::kSustain, 0},
              {P::kRelease, 500},
              {P::kVelSens, 92}});
  // Bells that swing come near and go away.
  for (const int b : {0, 4})
    p.SetLfo(b, 0, {.rate = 1.1, .gain = 0}, {{P::kVolume, b ? 0.16 : 0.3}, {P::kPan, 0.6}, {P::kFine, 0.1}});
  p.Effects({{kChorus, {0.35, 30, 11, 2, 22}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(1), 30, 12, 1, 3}},
             Patch::Room(14),
             Patch::Hall(4.5, 22, 25),
             Patch::Limit(-6)});
  p.Level(-2.3);
  // The volume of a block that modulates is the depth of its effect, so this adds partials and not
  // a louder tone. The wheel does the same with block 3.
  p.Macro(0, "Metal", Patch::In({1}, {{P::kVolume, 0.14}}));
  // The LFOs of blocks 0 and 4 wait at a gain of 0. Both are raised together, since bell and
  // clapper have to swing as one.
  p.Macro(1, "Swing", Patch::In({0, 4}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.15));
  p.Macro(3, "Clapper", Patch::In({4}, {{P::kVolume, 0.3}}));
  p.Macro(3, "Clapper", Patch::In({2}, {{P::kVolume, 0.3}}));
  p.ModWheel(Patch::In({3}, {{P::kVolume, 0.9}}));
  p.LastMacros(0.16);
}

// Roughens a recorded bar with fewer bits and a lower rate, mixed in at 34, and puts a short
// triangle under it for a clear pitch. The triangle is not crushed, so the note stays readable
// when the Dust macro goes up. Dust takes back 0.05 of volume for what it adds.
void DustKalimba(Patch& p) {
  p.Sample(0, "Metal Bar.wav");
  p.Block(0, {{P::kVolume, 44},
              {P::kAttack, 0.5},
              {P::kDecay, 900},
              {P::kSustain, 10},
              {P::kRelease, 420},
              {P::kVelSens, 92},
              {P::kBitDepth, 5},
              {P::kRateRedux, 6},
              {P::kCrushMix, 34},
              {P::kFXOn, 1}});
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kRetrigger, 1},
              {P::kVolume, 12},
              {P::kAttack, 1},
              {P::kDecay, 420},
              {P::kSustain, 0},
              {P::kRelease, 300},
              {P::kVelSens, 88}});
  p.Touch({0, 1}, {.cutoff = 800, .reach = 0.9});
  Click(p, 2, 30, 3600);  // the nail
  // The noise moves pitch and loudness a little from the start, as the gain is 20 and not 0; Worn
  // Tape adds to it and feeds the delay more.
  p.SetLfo(0, 0, {.rate = 0.6, .wave = kLfoNoise, .gain = 20}, {{P::kFine, 0.25}, {P::kVolume, 0.1}});
  p.Effects({Body(0, 0, 6),
             {kDelay, {Patch::Echo(0.5), Patch::Echo(0.75), 42, 20, 1, 2}},
             Patch::Room(18),
             Patch::Hall(1.8, 10, 65),
             Patch::Limit(-7)});
  p.Level(3.3);
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Worn Tape", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.4}}));
  p.Macro(1, "Worn Tape", {{Patch::FX(kDelay, kDelayFeedback), 0.2}});
  p.Macro(2, "Space", Patch::Space(0.17, 0.12));
  p.Macro(3, "Dust", Patch::In({0}, {{P::kCrushMix, 0.35}, {P::kRateRedux, 0.06}, {P::kVolume, -0.05}}));
  p.ModWheel(
      Patch::In({0, 1}, {{P::kCutoff, 0.45}, {P::kResonance, 0.3}, {P::kDecay, 0.16}, {P::kRelease, 0.12}}));
  p.LastMacros(0.16);
}

// Makes a bar from a sine with two short helpers. Block 1 bends it for the blow of the mallet, and
// block 2 rings beside it as a quiet high partial. Touch names blocks 0 and 2 but not 1, which is
// heard only through the bar.
void IceMarimba(Patch& p) {
  p.Block(0, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 52},
              {P::kAttack, 0.5},
              {P::kDecay, 620},
              {P::kSustain, 0},
              {P::kRelease, 420},
              {P::kVelSens, 88}});
  // Two octaves up is four times the pitch, a whole number, so the blow is bright but in tune. It
  // is over after 95 while the bar decays for 620; the rest of the note is almost pure.
  p.Block(1, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 34},
              {P::kOctave, 2},
              {P::kAttack, 0.3},
              {P::kDecay, 95},
              {P::kSustain, 0},
              {P::kRelease, 90},
              {P::kVelSens, 92},
              {P::kDFM, 1},
              {P::kSendTo, 1}});
  p.Block(2, {{P::kWaveform, kSine},
              {P::kVolume, 9},
              {P::kOctave, 3},
              {P::kTune, 4},
              {P::kAttack, 0.5},
              {P::kDecay, 420},
              {P::kSustain, 0},
              {P::kRelease, 350},
              {P::kVelSens, 92}});
  p.Touch({0, 2}, {.cutoff = 1100});
  p.SetLfo(0, 0, {.rate = 6.4, .gain = 0}, {{P::kVolume, 0.4}, {P::kPan, 0.5}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 38, 20, 1, 3}},
             Patch::Room(16),
             Patch::Hall(3.2, 20, 42),
             Patch::Limit(-7)});
  p.Level(-2.2);
  // The high partial comes up while the bar goes down a little, so that the balance shifts more
  // than the loudness.
  p.Macro(0, "Frost", Patch::In({2}, {{P::kVolume, 0.11}}));
  p.Macro(0, "Frost", Patch::In({0}, {{P::kVolume, -0.03}}));
  p.Macro(1, "Ripples", Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.4}}));
  p.Macro(2, "Space", Patch::Space(0.14, 0.08));
  p.Macro(3, "Mallet", Patch::In({1}, {{P::kVolume, 0.17}}));
  // The bars ring on, longer and longer.
  p.ModWheel(Patch::In({0, 1}, {{P::kDecay, 0.12}, {P::kRelease, 0.16}}));
  p.LastMacros();
}

// Bars tuned to one, four and ten, over tubes with fans in them. The wheel is the fans' motor.
void SlowFans(Patch& p) {
  // One row for each bar. Octave 3 and 4 semitones are 40 semitones, and 2^(40/12) is 10.08, the
  // tenth partial; octave 2 is exactly the fourth. The higher the bar, the shorter it rings and
  // the more it depends on a hard stroke.
  const struct {
    double octave, tune, volume, decay, sens;
  } bars[] = {{0, 0, 46, 5200, 60}, {2, 0, 15, 1500, 88}, {3, 4, 16, 420, 95}};
  for (int b = 0; b < 3; ++b) {
    p.Block(b, {{P::kWaveform, kSine},
                {P::kRetrigger, 1},
                {P::kOctave, bars[b].octave},
                {P::kTune, bars[b].tune},
                {P::kVolume, bars[b].volume},
                {P::kAttack, 1},
                {P::kDecay, bars[b].decay},
                {P::kSustain, 0},
                {P::kRelease, 420},
                {P::kVelSens, bars[b].sens}});
    // The depth follows the volume of the bar, so a quiet bar isn't swung beyond its size: 0.42 *
    // 46 / 50 is 0.386 for the first, and 0.126 for the second with its volume of 15. The middle
    // fan starts a quarter turn away from the others.
    p.SetLfo(b, 0, {.rate = 2.6, .startPhase = b == 1 ? 90.0 : 0.0},
             {{P::kVolume, 0.42 * bars[b].volume / 50}, {P::kPan, 0.25}});
    // SetLfo takes a gain too, so this has to come after it to be the value that counts. At 12 the
    // fans are just felt; Motor and the wheel add to it.
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 12);
  }
  Click(p, 3, 22, 900, 16);
  p.Touch({1, 2}, {.cutoff = 700});
  p.SpreadKeys({0});
  p.Effects({Body(), Patch::Room(22), Patch::Hall(2.8, 16), Patch::Limit(-6)});
  p.Level(-5.7);
  p.Macro(0, "Mallet", Patch::In({1, 2}, {{P::kVolume, 0.07}}));
  p.Macro(1, "Motor", Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 0.3}, {P::Lfo(0, P::kLfoRate), 0.05}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Knock", Thinner());
  p.Macro(3, "Knock", Patch::In({3}, {{P::kVolume, 0.3}}));
  p.ModWheel(Patch::In({0, 1, 2}, {{P::Lfo(0, P::kLfoGain), 0.8}, {P::Lfo(0, P::kLfoRate), 0.12}}));
  p.LastMacros(0.2);
}

// Plates over small wooden boxes, an octave above their keys. The wheel lets it snow: the keys that are held
// twinkle on by themselves.
void SugarHammers(Patch& p) {
  PlayRegisters(p, 0, kPlate,
                {{P::kVolume, 56},
                 {P::kAttack, 0.5},
                 {P::kDecay, 2400},
                 {P::kSustain, 20},
                 {P::kRelease, 520},
                 {P::kVelSens, 62}});
  // PlayRegisters has laid out blocks 0 and 1; these two lines then change a few of their values
  // and so have to follow it. Key 64 is the last of the low plate and 65 the first of the high
  // one: move one limit and the other must go with it, or keys fall silent or sound twice.
  p.Block(0, {{P::kSampleBaseNote, 55}, {P::kSplitHigh, 64}});
  p.Block(1, {{P::kSampleBaseNote, 74}, {P::kSplitLow, 65}});
  p.Touch({0, 1}, {.cutoff = 900});
  p.SpreadKeys({0, 1});
  Click(p, 2, 18, 1300, 14);
  p.Sample(3, "Plate High.wav");
  // The same base note as block 1, so the snow is in tune with the plates. Its volume of 0 is
  // raised by the Snow macro and the wheel.
  p.Block(3, {{P::kSampleBaseNote, 74},
              {P::kVolume, 0},
              {P::kAttack, 0.5},
              {P::kDecay, 1200},
              {P::kSustain, 0},
              {P::kRelease, 900},
              {P::kVelSens, 60}});
  // Steps of a quarter of a beat. The pitches are 0 or 12, the held key or its octave, so the
  // figure fits whatever chord is down.
  p.SetArp(3, {.beats = 0.25,
               .type = 5,
               .pitches = {0, 12, 0, 12, 12, 0, 12},
               .gates = {0.8, 0, 0.6, 0.7, 0.5},
               .velocities = {0.8, 0.5, 0.9, 0.4, 0.6}});
  p.SetLfo(3, 0, {.rate = 0.9, .wave = kLfoRandom}, {{P::kPan, 0.8}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(1), 30, 12, 1, 3}, {3}},
             Body(),
             Patch::Room(22),
             Patch::Hall(3.2, 20, 30),
             Patch::Limit(-6)});
  p.Level(-2.9);
  p.Macro(0, "Sugar", Patch::In({0, 1}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Snow", Patch::In({3}, {{P::kVolume, 0.12}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Knock", Thinner());
  p.Macro(3, "Knock", Patch::In({2}, {{P::kVolume, 0.3}}));
  p.ModWheel(Patch::In({3}, {{P::kVolume, 0.36}}));
  p.LastMacros(0.35, 0.2);
}

// A bell cast by hand has one third, and keeps it for ever. This one is minor until the wheel comes up, and
// major and bright with it, even while it rings.
void BellOfTwoMinds(Patch& p) {
  // One row for each partial. As multiples of the key they are 0.5, 1, 1.2, 1.5, 2, 3 and about
  // 4.12. Row 2 is the third: 3 semitones and 16 cents make 316 cents, a pure minor third of 6 to
  // 5.
  const struct {
    double octave, tune, fine, volume, decay;
  } partials[] = {{-1, 0, 0, 15, 9500}, {0, 0, 0, 24, 5200}, {0, 3, 16, 24, 5600}, {0, 7, 2, 9, 3000},
                  {1, 0, 0, 28, 3600},  {1, 7, 2, 12, 1500}, {2, 1, -50, 9, 850}};
  for (int b = 0; b < 7; ++b) {
    // The release is 0.7 of each decay, 6650 for the hum and 595 for the top, so the partials die
    // in the same order after the key is let go. The one 90.0 makes the whole choice of kVelSens a
    // double.
    p.Block(b, {{P::kWaveform, kSine},
                {P::kRetrigger, 1},
                {P::kOctave, partials[b].octave},
                {P::kTune, partials[b].tune},
                {P::kFine, partials[b].fine},
                {P::kVolume, partials[b].volume},
                {P::kUnison, 2},
                {P::kDetune, 1.5},
                {P::kWidth, 45},
                {P::kAttack, b == 0 ? 60.0 : 0.8},
                {P::kDecay, partials[b].decay},
                {P::kSustain, 0},
                {P::kRelease, 0.7 * partials[b].decay},
                {P::kVelSens, b < 2   ? 55
                              : b < 4 ? 72
                                      : 90.0}});
  }
  p.Sample(7, "Metal Bar.wav");  // the clapper
  p.Block(7, {{P::kVolume, 24},
              {P::kOctave, 2},
              {P::kTune, -4},
              {P::kAttack, 0.5},
              {P::kDecay, 260},
              {P::kSustain, 0},
              {P::kRelease, 200},
              {P::kVelSens, 95}});
  p.Touch({5, 6, 7}, {.cutoff = 900});
  p.Effects({Patch::Hall(5, 24, 35, 1.8), Patch::Limit(-6)});
  p.Level(-7.3);
  // 0.354 is half the wheel's 0.707: the knob alone goes half as far towards major. Both touch the
  // kFine of block 2, the partial that decides between the two.
  p.Macro(0, "Major", Patch::In({2}, {{P::kFine, 0.354}}));
  p.Macro(0, "Major", Patch::In({4, 5, 6}, {{P::kVolume, 0.035}}));
  p.Macro(1, "Beats", Patch::In({0, 1, 2, 4}, {{P::kDetune, 0.012}}));
  // The one effect with space in this patch is the hall, so the knob turns the reverb's mix
  // itself.
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.2}});
  p.Macro(3, "Clapper", Patch::In({5, 6, 7}, {{P::kVolume, 0.065}}));
  p.ModWheel(Patch::In({2}, {{P::kFine, 0.707}}));
  p.ModWheel(Patch::In({4, 5, 6}, {{P::kVolume, 0.1}}));
  p.Aftertouch({});
  p.LastMacros(0.2);
  p.Macro(4, "Attack", Patch::In({5, 6, 7}, {{P::kFilterAttack, 0.02}, {P::kVolume, 0.01}}));
}

// A barrel that was hammered into song. It can't hold a note, so the wheel rolls the sticks.
void HarbourPans(Patch& p) {
  PlayRegisters(p, 0, kField,
                {{P::kVolume, 58},
                 {P::kUnison, 2},
                 {P::kDetune, 4},
                 {P::kWidth, 70},
                 {P::kAttack, 0.8},
                 {P::kDecay, 6000},
                 {P::kSustain, 50},
                 {P::kRelease, 380},
                 {P::kVelSens, 62}});
  p.Touch({0, 1}, {.cutoff = 900});
  p.SpreadKeys({0, 1});
  // The roll: the same fields, struck again and again while the key is down.
  for (const int b : {2, 3}) {
    p.Sample(b, b == 2 ? "Field Low.wav" : "Field High.wav");
    // Keys 0 to 66 go to block 2 and 67 to 127 to block 3, with no gap and no overlap. The numbers
    // in the choices are written as doubles because braces refuse to turn an int known only at run
    // time into one.
    p.Block(b, {{P::kSampleBaseNote, b == 2 ? 58.0 : 75.0},
                {P::kSplitOn, 1},
                {P::kSplitLow, b == 2 ? 0.0 : 67.0},
                {P::kSplitHigh, b == 2 ? 66.0 : 127.0},
                {P::kVolume, 0},
                {P::kAttack, 2},
                {P::kDecay, 900},
                {P::kSustain, 30},
                {P::kRelease, 260},
                {P::kVelSens, 60}});
    // A stroke each eighth of a beat: at 120 beats a minute that is 62.5 ms, or 16 strokes a
    // second. The uneven velocities keep it from sounding like a machine.
    p.SetArp(b, {.beats = 0.125, .type = 7, .gates = {0.95}, .velocities = {0.85, 0.62, 0.74, 0.6}});
  }
  p.Effects({Patch::Room(24), Patch::Hall(2.2, 14), Patch::Limit(-5)});
  p.Level(-3.6);
  p.Macro(0, "Rubber", Patch::In({0, 1}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Roll", Patch::In({2, 3}, {{P::kVolume, 0.1}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  p.Macro(3, "Rim", Patch::In({0, 1}, {{P::kResonance, 0.35}}));
  p.ModWheel(Patch::In({2, 3}, {{P::kVolume, 0.42}}));
  p.LastMacros(0.35, 0.2);
}

}  // namespace

// The names stand in byte order, where a capital comes before a small letter: that puts Bell Tree
// before Bell of Two Minds. A builder that isn't listed here can't be reached.
PresetFolder Bells() {
  return {"Bells & Mallets",
          {{"Bell Tree", BellTree},
           {"Bell of Two Minds", BellOfTwoMinds},
           {"Dust Kalimba", DustKalimba},
           {"Harbour Pans", HarbourPans},
           {"Ice Marimba", IceMarimba},
           {"Slow Fans", SlowFans},
           {"Sugar Hammers", SugarHammers}}};
}
