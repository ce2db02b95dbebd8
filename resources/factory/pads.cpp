/*
 * Describes seven slow, sustained sounds. Each function fills in the Patch it is given: first the
 * blocks that sound or bend each other, with their LFOs, then the effects and the level, and last
 * what the macros, the wheel and other controls move. Those controls refer to blocks and effects
 * by number, so a block that changes its place must be followed there too. Pads at the end pairs
 * each function with the name it is listed under.
 */
#include "instrument/numbers/param_ids.h"
#include "patch.h"

using P = BlockParam;

namespace {

// Two saws of opposite slope, the second an octave higher, softer and slower: it needs 1600 to
// rise against 750, so the sound opens upward after the note has begun. A triangle an octave below
// gives it ground.
void SlowHorizon(Patch& p) {
  // Where a value reads b ? one : other, the first belongs to block 1 and the second to block 0.
  // Plain values are shared by both.
  for (const int b : {0, 1}) {
    p.Block(b, {{P::kWaveform, b ? kSawDown : kSawUp},
                {P::kVolume, b ? 14.0 : 19.0},
                {P::kOctave, b ? 1.0 : 0.0},
                {P::kUnison, 6},
                {P::kDetune, b ? 30.0 : 24.0},
                {P::kWidth, 100},
                {P::kAttack, b ? 1600.0 : 750.0},
                {P::kDecay, 1500},
                {P::kSustain, 85},
                {P::kRelease, 1900},
                {P::kVelSens, 59},
                {P::kFilterType, kLowPass},
                {P::kCutoff, b ? 3600.0 : 2500.0},
                {P::kResonance, 12},
                {P::kFilterKeyTrack, 30},
                {P::kFilterVelocity, 25}});
  }
  p.Block(2, {{P::kWaveform, kTriangle},
              {P::kVolume, 8},
              {P::kOctave, -1},
              {P::kAttack, 600},
              {P::kDecay, 1000},
              {P::kSustain, 85},
              {P::kRelease, 1700},
              {P::kVelSens, 44}});
  // The rates differ, 0.11 and 0.17, and the second LFO starts at 120, so the two cutoffs do not
  // move in step.
  p.SetLfo(0, 0, {.rate = 0.11, .wave = kLfoTriangle, .gain = 70}, {{P::kCutoff, 0.24}});
  p.SetLfo(1, 0, {.rate = 0.17, .startPhase = 120, .gain = 70}, {{P::kCutoff, 0.28}, {P::kPan, 0.3}});
  p.Effects({{kChorus, {0.3, 45, 15, 2, 35}}, Patch::Hall(5.5, 30, 55, 1.1)});
  // Each patch has its own level, from -5.2 to 4.2 in this set. A change to volumes, unison or
  // effects alters the loudness, and this value has to follow.
  p.Level(0.4);
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.24}}));
  p.Macro(1, "Clouds", Patch::In({0, 1}, {{P::Lfo(0, P::kLfoRate), 0.45}, {P::Lfo(0, P::kLfoGain), 0.4}}));
  p.Macro(2, "Space", Patch::Space(0.24));
  // Only the upper saw is raised, which brightens the sound by its octave and not by the filter.
  p.Macro(3, "Dawn", Patch::In({1}, {{P::kVolume, 0.09}}));
  // The wheel, the pressure below and the Bright macro all open the same two cutoffs, by 0.4, 0.3
  // and 0.24. A new starting cutoff therefore shifts where all three arrive.
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.4}}));
  p.Aftertouch(Patch::In({0, 1}, {{P::kCutoff, 0.3}}));
  p.LastMacros(0.35, 0.26);
}

// Glass that breathes: the second sine bends the first, and an LFO moves how far.
void NorthernGlass(Patch& p) {
  p.Block(0, {{P::kWaveform, kSine},
              {P::kVolume, 26},
              {P::kUnison, 2},
              {P::kDetune, 14},
              {P::kWidth, 55},
              {P::kAttack, 650},
              {P::kDecay, 1200},
              {P::kSustain, 85},
              {P::kRelease, 1800},
              {P::kVelSens, 59}});
  // Bends block 0: kSendTo is a set of bits, and 1 is the bit for block 0. The volume here is how
  // far it bends, so the envelope and the high velocity setting of 88 shape the tone and not just
  // the loudness. The fine tune of 1 keeps the octave slightly off, so the colour drifts.
  p.Block(1, {{P::kWaveform, kSine},
              {P::kVolume, 38},
              {P::kOctave, 1},
              {P::kFine, 1},
              {P::kAttack, 1100},
              {P::kDecay, 1400},
              {P::kSustain, 70},
              {P::kRelease, 1600},
              {P::kVelSens, 88},
              {P::kDFM, 1},
              {P::kSendTo, 1}});
  p.Block(2, {{P::kWaveform, kTriangle},
              {P::kVolume, 15},
              {P::kOctave, 2},
              {P::kAttack, 1500},
              {P::kDecay, 1500},
              {P::kSustain, 60},
              {P::kRelease, 1900},
              {P::kVelSens, 73}});
  p.SetLfo(1, 0, {.rate = 0.19, .gain = 25}, {{P::kVolume, 0.24}});
  // Moves the high triangle mostly from side to side, 0.6 on the pan, and hardly in volume, 0.05.
  p.SetLfo(2, 0, {.rate = 3.1, .wave = kLfoTriangle, .retrigger = 2}, {{P::kVolume, 0.05}, {P::kPan, 0.6}});
  p.Effects({{kPhaser, {0.1, 50, 20, 25}},
             {kDelay, {Patch::Echo(1.5), Patch::Echo(1), 40, 16, 1, 3}},
             {kReverb, {6, 1.3, 32, 40, 2, 0.1, 85}}});
  p.Level(-2.8);
  p.Macro(0, "Ice", Patch::In({1}, {{P::kVolume, 0.09}}));
  p.Macro(1, "Cracks", Patch::In({1}, {{P::Lfo(0, P::kLfoRate), 0.3}, {P::Lfo(0, P::kLfoGain), 0.4}}));
  p.Macro(2, "Space", Patch::Space(0.22, 0.14));
  p.Macro(3, "Sparks", Patch::In({2}, {{P::kVolume, 0.085}}));
  // The same parameter that the LFO and the Ice macro move, with 0.2 against 0.09 for Ice: turning
  // the wheel makes the glass harder, not simply louder.
  p.ModWheel(Patch::In({1}, {{P::kVolume, 0.2}}));
  p.LastMacros(0.33);
}

// A pulse wave behind a steep low-pass, moved by two LFOs: a free one on the pulse width and a
// synced one on the cutoff. The plain triangle beside it is tuned 4 lower, so the two beat slowly
// against each other.
void TidalWool(Patch& p) {
  p.Block(0, {{P::kWaveform, kSquare},
              {P::kVolume, 18},
              {P::kPulseWidth, 40},
              {P::kUnison, 3},
              {P::kDetune, 18},
              {P::kWidth, 85},
              {P::kAttack, 480},
              {P::kDecay, 900},
              {P::kSustain, 85},
              {P::kRelease, 1400},
              {P::kVelSens, 59},
              {P::kFilterType, kLowPass},
              {P::kFilterStyle, kSteep},
              {P::kCutoff, 1700},
              {P::kFilterVelocity, 25},
              {P::kFilterKeyTrack, 40}});
  p.SetLfo(0, 0, {.rate = 0.4, .wave = kLfoTriangle}, {{P::kPulseWidth, 0.5}});
  // With synced on, the 8 is not on the same scale as free rates such as 0.4 above.
  p.SetLfo(0, 1, {.rate = 8, .synced = true}, {{P::kCutoff, 0.4}});
  // Sets the starting gain of the synced LFO. The Tide macro moves this very parameter, so 55 is
  // where its way begins.
  p.Set(BlockParamIndex(0, P::Lfo(1, P::kLfoGain)), 55);
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kVolume, 13},
              {P::kAttack, 380},
              {P::kDecay, 900},
              {P::kSustain, 85},
              {P::kRelease, 1300},
              {P::kVelSens, 52},
              {P::kFine, -4}});
  p.SetLfo(1, 0, {.rate = 0.25}, {{P::kPan, 0.4}});
  // Harder playing opens the filter further, on top of the filter velocity of 25 in the block
  // itself.
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.2}}));
  p.Effects({{kFlanger, {0.08, 40, 25, 22}}, Patch::Hall(3.8, 24, 60, 1)});
  p.Level(-0.7);
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.25}}));
  p.Macro(1, "Tide", Patch::In({0}, {{P::Lfo(1, P::kLfoGain), 0.5}, {P::Lfo(1, P::kLfoRate), 0.1}}));
  p.Macro(2, "Space", Patch::Space(0.24));
  // Effects belong to no block, so their parameters are named directly, without Patch::In.
  p.Macro(3, "Foam", {{Patch::FX(kFlanger, kFlangerMix), 0.5}, {Patch::FX(kFlanger, 2), 0.3}});
  p.ModWheel(Patch::In({0}, {{P::kCutoff, 0.45}}));
  p.LastMacros(0.16);
}

// Each note of a chord slides to its neighbour in the next one: four singers, not a row of keys. Their wave
// is drawn.
void SlidingChords(Patch& p) {
  // The drawn wave in block 0 leads, and a softer saw lies around it. Both have the same glide
  // settings: with different times the layers would part in pitch while they slide.
  for (const int b : {0, 1}) {
    p.Block(b, {{P::kWaveform, b ? kSawUp : kCustom},
                {P::kVolume, b ? 14.0 : 30.0},
                {P::kSmartGlide, 1},
                {P::kAlwaysGlide, 1},
                {P::kGlissando, 330},
                {P::kUnison, b ? 4.0 : 2.0},
                {P::kDetune, b ? 20.0 : 9.0},
                {P::kWidth, 80},
                {P::kAttack, 60},
                {P::kDecay, 900},
                {P::kSustain, 82},
                {P::kRelease, 700},
                {P::kVelSens, 60},
                {P::kFilterType, kLowPass},
                {P::kCutoff, b ? 9000.0 : 3400.0},
                {P::kFilterVelocity, 40},
                {P::kFilterKeyTrack, 40}});
    p.SetLfo(b, 0, {.rate = 4.7, .retrigger = 2}, {{P::kFine, 0.14}});
    // Keeps the vibrato slight at rest. The wheel raises this same gain by 0.7, so the singers
    // tremble more as it goes up.
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 25);
  }
  // One cycle from 0 to 1. It begins and ends at 0, so it repeats without a jump. The second half
  // is no mirror of the first, 0.9 at 0.12 against -0.75 at 0.62, which gives even harmonics as
  // well as odd ones.
  p.Draw(0, 4,
         {{0, 0},
          {0.12, 0.9, 0.2},
          {0.3, 0.35},
          {0.42, 0.62},
          {0.5, 0},
          {0.62, -0.75},
          {0.8, -0.5},
          {0.88, -0.85},
          {1, 0}});
  p.Effects({{kChorus, {0.35, 40, 13, 2, 28}}, Patch::Hall(3.4, 24, 45, 1.1)});
  p.Level(-5.2);
  p.Macro(0, "Open", Patch::In({0, 1}, {{P::kCutoff, 0.16}}));
  // Moves the glide of both blocks by the same amount, so that they still slide together.
  p.Macro(1, "Lean", Patch::In({0, 1}, {{P::kGlissando, 0.14}}));
  p.Macro(2, "Space", Patch::Space(0.22));
  p.Macro(3, "Edge", Patch::In({0, 1}, {{P::kResonance, 0.3}}));
  p.ModWheel(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.7}, {P::kCutoff, 0.3}}));
  p.LastMacros(0.16);
}

// Four sines stand in a ring, and between them four that bend their neighbours. The wheel lets them: an organ
// turns into metal and back, equally loud.
void RingOfIron(Patch& p) {
  // The heard blocks, 0 to 3: a note, its fifth, its octave and the fifth above that, or about 1,
  // 1.5, 2 and 3 times its pitch. The higher ones are softer.
  const struct { double octave, tune, volume; } heard[] = {{0, 0, 8}, {0, 7, 5.3}, {1, 0, 5.3}, {1, 7, 3.7}};
  for (int b = 0; b < 4; ++b) {
    p.Block(b, {{P::kWaveform, kSine},
                {P::kOctave, heard[b].octave},
                {P::kTune, heard[b].tune},
                {P::kVolume, heard[b].volume},
                {P::kPan, b % 2 ? 30.0 : -30.0},
                {P::kAttack, 340},
                {P::kDecay, 900},
                {P::kSustain, 90},
                {P::kRelease, 1300},
                {P::kVelSens, 50}});
    // Rates run from 0.13 to 0.28, so the four do not swell together. The depth follows the
    // block's own volume, 8 / 300 = 0.027 for the first and 3.7 / 300 = 0.012 for the last, which
    // keeps the sway in proportion.
    p.SetLfo(b, 0, {.rate = 0.13 + 0.05 * b, .wave = kLfoTriangle},
             {{P::kVolume, heard[b].volume / 300}, {P::kFine, 0.03}});
  }
  // The bending blocks, 4 to 7. With tune in semitones and fine in cents, the second is 2 *
  // 2^(9.69 / 12) = 3.5 times the note and the fourth about 5.4. Such ratios are not whole, and
  // make the metal.
  const struct { double octave, tune, fine; } between[] = {{0, 0, 0}, {1, 10, -31}, {0, 0, 3}, {2, 5, 19}};
  // Each one bends the heard block with its own number and the next, and the last wraps round to
  // the first: the bits are 3, 6, 12 and 9. Their DFM gain starts at 0, so at rest only the organ
  // is heard, though their volume is already 60.
  for (int i = 0; i < 4; ++i) {
    p.Block(4 + i, {{P::kWaveform, kSine},
                    {P::kOctave, between[i].octave},
                    {P::kTune, between[i].tune},
                    {P::kFine, between[i].fine},
                    {P::kVolume, 60},
                    {P::kAttack, 500},
                    {P::kSustain, 95},
                    {P::kRelease, 1600},
                    {P::kVelSens, 55},
                    {P::kDFM, 1},
                    {P::kDFMGain, 0},
                    {P::kSendTo, double((1 << i) | (1 << (i + 1) % 4))}});
  }
  p.Effects({{kChorus, {0.25, 45, 15, 2, 30}}, Patch::Hall(5, 28, 45, 1)});
  p.Level(1.6);
  p.Macro(0, "Metal", Patch::In({4, 5, 6, 7}, {{P::kDFMGain, 0.25}}));
  p.Macro(1, "Turn", {{Patch::FX(kChorus, kChorusMix), 0.25}, {Patch::FX(kChorus, 0), 0.05}});
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.22}});
  p.Macro(3, "Sparks", Patch::In({7}, {{P::kDFMGain, 0.2}, {P::kVolume, 0.2}}));
  // One call for each block, as each needs its own amount: block 6, almost in tune with the note,
  // takes 0.8, while block 5 at 3.5 times the note takes only 0.35.
  p.ModWheel(Patch::In({4}, {{P::kDFMGain, 0.5}}));
  p.ModWheel(Patch::In({5}, {{P::kDFMGain, 0.35}}));
  p.ModWheel(Patch::In({6}, {{P::kDFMGain, 0.8}}));
  p.ModWheel(Patch::In({7}, {{P::kDFMGain, 0.4}}));
  p.LastMacros(0.2);
}

// Old transistors that breathe in like a brass band.
void AmberBrass(Patch& p) {
  // A saw and a pulse, tuned 5 down and 6 up so that they beat. The filter envelope needs 260 to
  // open while the volume is there after 70, which makes the swell. The cutoff is left out here,
  // as Touch gives it below.
  for (const int b : {0, 1}) {
    p.Block(b, {{P::kWaveform, b ? kSquare : kSawUp},
                {P::kPulseWidth, 36},
                {P::kVolume, b ? 17.0 : 28.0},
                {P::kFine, b ? 6.0 : -5.0},
                {P::kUnison, 2},
                {P::kDetune, 14},
                {P::kWidth, 75},
                {P::kAttack, 70},
                {P::kDecay, 900},
                {P::kSustain, 88},
                {P::kRelease, 650},
                {P::kVelSens, 45},
                {P::kResonance, 14},
                {P::kFilterEnvAmount, 22},
                {P::kFilterAttack, 260},
                {P::kFilterDecay, 1300},
                {P::kFilterSustain, 45},
                {P::kFilterRelease, 700}});
    p.SetLfo(b, 0, {.rate = 5.1, .retrigger = 2}, {{P::kFine, 0.12}});
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 12);
    p.SetLfo(b, 1, {.rate = 0.21, .wave = kLfoTriangle}, {{P::kPulseWidth, 0.3}, {P::kCutoff, 0.05}});
  }
  p.Touch({0, 1}, {.cutoff = 300, .reach = 0.42, .keyTrack = 45});
  p.Effects({{kChorus, {0.4, 40, 13, 2, 24}}, Patch::Hall(3.6, 22, 55, 1)});
  p.Level(-4.5);
  p.Macro(0, "Warmth", Patch::In({0, 1}, {{P::kCutoff, 0.18}}));
  // Makes the swell slower and a little deeper, through the filter envelope of both blocks.
  p.Macro(1, "Breath", Patch::In({0, 1}, {{P::kFilterAttack, 0.14}, {P::kFilterEnvAmount, 0.05}}));
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.22}});
  p.Macro(3, "Edge", Patch::In({0, 1}, {{P::kResonance, 0.3}}));
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.3}, {P::Lfo(0, P::kLfoGain), 0.3}}));
  p.LastMacros(0.2);
}

// One organ's worth of saws behind three slow mirrors, as bands carried it when they had no strings. The
// wheel draws the violins above it.
void PaperOrchestra(Patch& p) {
  // Block number and octave are the same here, 0 and 1. The high-pass thins out the low end of
  // each saw, from 260 for the lower and 700 for the upper.
  for (const int b : {0, 1}) {
    p.Block(b, {{P::kWaveform, kSawDown},
                {P::kVolume, b ? 22.0 : 26.0},
                {P::kOctave, double(b)},
                {P::kAttack, 90},
                {P::kDecay, 600},
                {P::kSustain, 92},
                {P::kRelease, 900},
                {P::kVelSens, 30},
                {P::kFilterType, kHighPass},
                {P::kFilterStyle, kStateVariable},
                {P::kCutoff, b ? 700.0 : 260.0},
                {P::kFilterKeyTrack, 40}});
  }
  // The second entry is another chorus in a copy slot, set apart from the first by its values: 5.6
  // and 9 against 0.62 and 36. The FX filter at 6500 dulls the top, and the Paper macro moves its
  // cutoff.
  p.Effects({{kChorus, {0.62, 36, 7, 2, 50}},
             {kFirstCopySlot + kChorus, {5.6, 9, 5, 2, 40}},
             {kFlanger, {0.11, 35, 10, 24}},
             {kFXFilter, {6500, 0, 0, 2, 100}},
             Patch::Hall(3.4, 20, 45, 1)});
  p.Level(4.2);
  p.Macro(0, "Paper", {{Patch::FX(kFXFilter, kFilterCutoff), 0.14}});
  // Reaches the flanger and the first chorus only; the copy stays as it is.
  p.Macro(1, "Mirrors", {{Patch::FX(kFlanger, kFlangerMix), 0.25}, {Patch::FX(kChorus, 0), 0.05}});
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.22}});
  p.Macro(3, "Violins", Patch::In({1}, {{P::kVolume, 0.16}}));
  // The upper saw rises by 0.5 while the next line lowers the other by 0.1, so the violins step
  // forward and the whole grows less loud than it otherwise would.
  p.ModWheel(Patch::In({1}, {{P::kVolume, 0.5}}));
  p.ModWheel(Patch::In({0}, {{P::kVolume, -0.1}}));
  p.LastMacros(0.35, 0.2);
}

}  // namespace

// The functions above are local to this file, so a new patch is reached only through an entry
// here. The list goes by name, not by the order of the functions.
PresetFolder Pads() {
  return {"Pads",
          {{"Amber Brass", AmberBrass},
           {"Northern Glass", NorthernGlass},
           {"Paper Orchestra", PaperOrchestra},
           {"Ring of Iron", RingOfIron},
           {"Sliding Chords", SlidingChords},
           {"Slow Horizon", SlowHorizon},
           {"Tidal Wool", TidalWool}}};
}
