/*
 * Builds seven lead presets from at most three blocks each, with filters, glides and vibrato set
 * directly on the blocks. In some patches the blocks are layers side by side; in others block 1 is
 * sent into block 0 and shapes it, so that block 0 carries the filter and the vibrato. The vibrato
 * rests at a low gain, and the wheel or pressure raises the gain of its LFO, so these controls
 * must name the very slot that SetLfo filled. Leads() lists the functions in the order of their
 * names and runs none of them.
 */
#include "instrument/numbers/param_ids.h"
#include "patch.h"

using P = BlockParam;

namespace {

// A saw and a quieter square play the same line through equal filters. They share one parameter
// list, so envelope and glide stay alike and the two are heard as one voice.
void SilverThread(Patch& p) {
  for (const int b : {0, 1}) {
    // In the choices by b, block 0 is the saw, three voices wide at volume 36, and block 1 a
    // single square at 17. The pulse width is there for the square.
    p.Block(b, {{P::kWaveform, b ? kSquare : kSawUp},
                {P::kVolume, b ? 17.0 : 36.0},
                {P::kUnison, b ? 1.0 : 3.0},
                {P::kDetune, 12},
                {P::kWidth, 55},
                {P::kPulseWidth, 38},
                {P::kLegato, 1},
                {P::kRetrigger, 1},
                {P::kPhase, b ? 0.0 : 300.0},
                {P::kGlissando, 45},
                {P::kAttack, 6},
                {P::kDecay, 500},
                {P::kSustain, 78},
                {P::kRelease, 220},
                {P::kVelSens, 66},
                {P::kFilterType, kLowPass},
                {P::kCutoff, 2200},
                {P::kResonance, 16},
                {P::kFilterEnvAmount, 12},
                {P::kFilterVelocity, 35},
                {P::kFilterDecay, 420},
                {P::kFilterSustain, 35},
                {P::kFilterKeyTrack, 55}});
    // The wheel brings the vibrato.
    p.SetLfo(b, 0, {.rate = 5.4, .retrigger = 1}, {{P::kFine, 0.28}});
    // A gain of 6 leaves a trace of vibrato in every note. Wheel and pressure each add up to 0.9
    // to it on both blocks; if only one block got them, the layers would drift apart in pitch.
    p.Set(BlockParamIndex(b, P::Lfo(0, P::kLfoGain)), 6);
  }
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 34, 20, 1, 3}},
             Patch::Room(16),
             Patch::Hall(2.6, 13, 50)});
  p.Level(-5);
  p.Velocity(Patch::In({0, 1}, {{P::kCutoff, 0.45}}));
  p.Macro(0, "Bright", Patch::In({0, 1}, {{P::kCutoff, 0.18}}));
  // The glide grows on both blocks together. With different times, saw and square would reach the
  // next note one after the other.
  p.Macro(1, "Glide", Patch::In({0, 1}, {{P::kGlissando, 0.13}}));
  p.Macro(2, "Space", Patch::Space(0.17, 0.2));
  p.Macro(3, "Edge", Patch::In({0, 1}, {{P::kResonance, 0.25}, {P::kFilterEnvAmount, 0.12}}));
  p.ModWheel(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.9}, {P::kCutoff, 0.12}}));
  p.Aftertouch(Patch::In({0, 1}, {{P::Lfo(0, P::kLfoGain), 0.9}}));
  p.LastMacros();
}

// A thin pulse wave carries the tune, and a soft triangle an octave higher lies over it. The pulse
// has two LFOs, one for its width and one for vibrato, while the triangle holds still, so the
// vibrato rubs against a steady tone.
void RicePaper(Patch& p) {
  p.Block(0, {{P::kWaveform, kSquare},
              {P::kVolume, 34},
              {P::kPulseWidth, 42},
              {P::kAttack, 4},
              {P::kDecay, 380},
              {P::kSustain, 62},
              {P::kRelease, 160},
              {P::kVelSens, 73},
              {P::kFilterType, kLowPass},
              {P::kFilterStyle, kStateVariable},
              {P::kCutoff, 1500},
              {P::kResonance, 12},
              {P::kFilterVelocity, 40},
              {P::kFilterKeyTrack, 50}});
  p.SetLfo(0, 0, {.rate = 0.7, .wave = kLfoTriangle}, {{P::kPulseWidth, 0.45}});
  // The vibrato sits in slot 1 here, because slot 0 already moves the pulse width. The wheel must
  // therefore name Lfo(1); with Lfo(0) it would raise the wrong movement.
  p.SetLfo(0, 1, {.rate = 5.8, .retrigger = 1}, {{P::kFine, 0.25}});
  p.Set(BlockParamIndex(0, P::Lfo(1, P::kLfoGain)), 4);
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kVolume, 17},
              {P::kOctave, 1},
              {P::kFine, 5},
              {P::kAttack, 4},
              {P::kDecay, 300},
              {P::kSustain, 45},
              {P::kRelease, 150},
              {P::kVelSens, 73}});
  // The crusher comes first, so chorus, echoes and rooms soften the crumpled sound and stay smooth
  // themselves.
  p.Effects({{kCrush, {5, 4, 0, 0, 42}},
             {kChorus, {0.5, 30, 10, 2, 25}},
             {kDelay, {Patch::Echo(0.5), Patch::Echo(0.375), 30, 20, 1, 3}},
             Patch::Room(14),
             Patch::Hall(1.6, 6, 55),
             Patch::Limit(-7)});
  p.Level(0);
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.35}}));
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.2}}));
  // Flutter takes one value from each LFO: it hurries the pulse width through its rate and deepens
  // the vibrato through its gain.
  p.Macro(1, "Flutter", Patch::In({0}, {{P::Lfo(0, P::kLfoRate), 0.25}, {P::Lfo(1, P::kLfoGain), 0.4}}));
  p.Macro(2, "Space", Patch::Space(0.18, 0.18));
  p.Macro(3, "Crumple", {{Patch::FX(kCrush, kCrushMix), 0.5}, {Patch::FX(kCrush, 1), 0.06}});
  p.ModWheel(Patch::In({0}, {{P::Lfo(1, P::kLfoGain), 0.9}, {P::kCutoff, 0.15}}));
  p.LastMacros();
}

// Ramps fold over each other.
void FoldedFlare(Patch& p) {
  // The fold sits inside the block and has its own drive, which the Fold macro turns up. The
  // distortion further down is an effect on the whole patch.
  p.Block(0, {{P::kWaveform, kExpRampUp}, {P::kVolume, 40},          {P::kAttack, 3},
              {P::kDecay, 500},           {P::kSustain, 75},         {P::kRelease, 200},
              {P::kVelSens, 66},          {P::kLegato, 1},           {P::kGlissando, 30},
              {P::kFilterType, kLowPass}, {P::kFilterStyle, kDiode}, {P::kCutoff, 1700},
              {P::kResonance, 22},        {P::kFilterEnvAmount, 10}, {P::kFilterDecay, 350},
              {P::kFilterSustain, 30},    {P::kFilterKeyTrack, 50},  {P::kFXOn, 1},
              {P::kFXType, kFoldback},    {P::kFXDrive, 9},          {P::kFXMix, 70}});
  // This ramp is sent into block 0, as bit 0 of kSendTo says, a fifth above it. It glides with the
  // same time of 30, so the fifth holds while the notes slide. Its volume falls to a sustain of
  // 50, and the colour it gives to block 0 thins out as the note goes on.
  p.Block(1, {{P::kWaveform, kExpRampDown},
              {P::kVolume, 42},
              {P::kTune, 7},
              {P::kAttack, 3},
              {P::kDecay, 700},
              {P::kSustain, 50},
              {P::kRelease, 200},
              {P::kVelSens, 92},
              {P::kLegato, 1},
              {P::kGlissando, 30},
              {P::kBlend, 22},
              {P::kSendTo, 1}});
  p.SetLfo(0, 0, {.rate = 5.6, .retrigger = 1}, {{P::kFine, 0.28}});
  p.Set(BlockParamIndex(0, P::Lfo(0, P::kLfoGain)), 5);
  // A second LFO waits on the cutoff with a gain of 0, and the Flicker macro wakes it. The vibrato
  // keeps slot 0, so the wheel can deepen it without stirring the flicker.
  p.SetLfo(0, 1, {.rate = 0.5, .wave = kLfoTriangle, .synced = true, .retrigger = 1, .gain = 0},
           {{P::kCutoff, 0.7}});
  p.Effects({{kDist, {16, 0, 0, 50, 85, 35}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 35, 18, 1, 2}},
             Patch::Room(16),
             Patch::Hall(2.2, 11, 50)});
  p.Level(-4.6);
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.45}}));
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.18}}));
  p.Macro(1, "Flicker", Patch::In({0}, {{P::Lfo(1, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.16, 0.18));
  p.Macro(3, "Fold", Patch::In({0}, {{P::kFXDrive, 0.22}}));
  p.ModWheel(Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.9}, {P::kCutoff, 0.2}}));
  p.LastMacros();
}

// Seven saws and seven more an octave up: chords as wide as the room.
void StadiumSaw(Patch& p) {
  for (const int b : {0, 1}) {
    // The loop index is also the octave: block 0 plays at pitch and block 1 one octave up, quieter
    // at 15 against 27 and with a wider detune of 34 against 28.
    p.Block(b, {{P::kWaveform, kSawUp},
                {P::kVolume, b ? 15.0 : 27.0},
                {P::kOctave, double(b)},
                {P::kUnison, 7},
                {P::kDetune, b ? 34.0 : 28.0},
                {P::kWidth, 100},
                {P::kAttack, 2},
                {P::kDecay, 700},
                {P::kSustain, 82},
                {P::kRelease, 260},
                {P::kVelSens, 60},
                {P::kFilterType, kLowPass},
                {P::kCutoff, 3500},
                {P::kResonance, 6},
                {P::kFilterVelocity, 30},
                {P::kFilterKeyTrack, 30},
                {P::kFilterAttack, 1},
                {P::kFilterDecay, 300},
                {P::kFilterSustain, 10}});
  }
  // A single square an octave down holds the floor. It has no unison, and velocity, macros and
  // wheel all leave it out, so the bottom stays firm while the saws change.
  p.Block(2, {{P::kWaveform, kSquare},
              {P::kVolume, 9},
              {P::kOctave, -1},
              {P::kAttack, 2},
              {P::kSustain, 90},
              {P::kRelease, 200},
              {P::kVelSens, 60},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 900}});
  p.Velocity(Patch::In({0, 1}, {{P::kCutoff, 0.3}}));
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 28, 16, 1, 3}},
             Patch::Room(12),
             Patch::Hall(2.8, 16, 40),
             Patch::Limit(-6)});
  p.Level(-2);
  p.Macro(0, "Lights", Patch::In({0, 1}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Crowd", Patch::In({0, 1}, {{P::kDetune, 0.08}}));
  p.Macro(2, "Space", Patch::Space(0.16, 0.14));
  p.Macro(3, "Flare", Patch::In({0, 1}, {{P::kResonance, 0.3}, {P::kFilterEnvAmount, 0.15}}));
  // The wheel closes the saws instead of opening them. The low square keeps its own cutoff of 900,
  // so a chord under a raised wheel goes dull and distant but does not vanish.
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, -0.5}}));
  p.LastMacros(0.25);
}

// Lips, air and not much else. It looks for its note from below, and slides to the next one.
void StreetWhistler(Patch& p) {
  p.Block(0, {{P::kWaveform, kSine},
              {P::kRetrigger, 1},
              {P::kVolume, 44},
              {P::kOctave, 1},
              {P::kLegato, 1},
              {P::kAlwaysGlide, 1},
              {P::kGlissando, 75},
              {P::kAttack, 45},
              {P::kDecay, 500},
              {P::kSustain, 90},
              {P::kRelease, 130},
              {P::kVelSens, 55}});
  // The breath is noise in a narrow band. Full key tracking carries the band along with the note;
  // without it the same hiss would lie under every key.
  p.Block(1, {{P::kWaveform, kNoise},
              {P::kVolume, 7},
              {P::kOctave, 1},
              {P::kLegato, 1},
              {P::kAttack, 12},
              {P::kDecay, 200},
              {P::kSustain, 45},
              {P::kRelease, 110},
              {P::kVelSens, 80},
              {P::kFilterType, kBandPass},
              {P::kFilterStyle, kStateVariable},
              {P::kCutoff, 523},
              {P::kResonance, 80},
              {P::kFilterKeyTrack, 100}});
  // With two fingers in the mouth it gets shrill.
  p.Block(2, {{P::kWaveform, kSawUp},
              {P::kRetrigger, 1},
              {P::kVolume, 1},
              {P::kOctave, 1},
              {P::kLegato, 1},
              {P::kAlwaysGlide, 1},
              {P::kGlissando, 75},
              {P::kAttack, 30},
              {P::kDecay, 400},
              {P::kSustain, 80},
              {P::kRelease, 110},
              {P::kVelSens, 60}});
  p.SetLfo(0, 0, {.rate = 5.6, .retrigger = 1, .gain = 12}, {{P::kFine, 0.8}, {P::kVolume, 0.12}});
  // The search for the note uses LFO 1, as slot 0 holds the vibrato. The amount of -1 on the fine
  // tuning puts the start below the note.
  p.Settle(0, 1, 0.13, {{P::kFine, -1}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(1), 24, 10, 1, 3}},
             Patch::Room(24),
             Patch::Hall(2.4, 14, 40)});
  p.Level(-6.6);
  p.Macro(0, "Air", Patch::In({1}, {{P::kVolume, 0.05}}));
  p.Macro(1, "Slide", Patch::In({0, 2}, {{P::kGlissando, 0.13}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.14));
  p.Macro(3, "Two Fingers", Patch::In({2}, {{P::kVolume, 0.05}}));
  // The wheel works in two calls because the blocks need different things: deeper vibrato for the
  // sine, more volume for the saw.
  p.ModWheel(Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.85}}));
  p.ModWheel(Patch::In({2}, {{P::kVolume, 0.04}}));
  p.LastMacros(0.16);
}

// Each note opens a mouth, the harder the wider: soft ones say "oo", loud ones "wow". The wheel is the jaw.
void WowSpeaker(Patch& p) {
  // This saw is the voice, and the sampled mouth in block 1 only shapes it. Glide and vibrato
  // therefore belong here, where the pitch is.
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kRetrigger, 1},
              {P::kVolume, 50},
              {P::kUnison, 2},
              {P::kDetune, 8},
              {P::kWidth, 40},
              {P::kLegato, 1},
              {P::kGlissando, 40},
              {P::kAttack, 24},  // the mouth needs a moment to close
              {P::kDecay, 600},
              {P::kSustain, 85},
              {P::kRelease, 160},
              {P::kVelSens, 50}});
  p.SetLfo(0, 0, {.rate = 5.3, .retrigger = 1, .gain = 10}, {{P::kFine, 0.6}});
  p.Sample(1, "Mouth Oo Ah Ee.wav");
  // A short loop, from 0.455 to 0.475 of the sample, holds the mouth in one position. Moving that
  // loop with kSampleLoopShift changes the vowel. Key tracking is off, or high keys would run
  // through the mouth faster and change it. The release of 1000 outlasts the 160 of the voice: if
  // the mouth faded first, it would pull the end of each note down with it.
  p.Block(1, {{P::kVolume, 200},
              {P::kSampleLoop, 2},
              {P::kSampleLoopStart, 0.455},
              {P::kSampleLoopEnd, 0.475},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 69},
              {P::kAttack, 1},
              {P::kSustain, 100},
              {P::kRelease, 1000},
              {P::kSendTo, 1}});
  // Multiplying lets the voice through only where the mouth has sound too, so the sample lends its
  // vowel without being heard as a second tone.
  p.BlendSpectrum(1, kMultiply);
  // The mouth opens no faster than the sample plays, and follows the loop back at once.
  p.SetLfo(1, 0, {.rate = 0.9, .retrigger = 2, .startPhase = 270, .once = true, .gain = 60},
           {{P::kSampleLoopShift, 0.24}});
  p.Velocity(Patch::In({1}, {{P::kSampleLoopShift, 0.18}}));
  p.Effects({{kDist, {14, 0, 1, 60, 90, 25}},
             {kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 30, 14, 1, 3}},
             Patch::Room(16),
             Patch::Hall(2, 10, 50)});
  p.Level(2.6);
  p.Macro(0, "Vowel", Patch::In({1}, {{P::kSampleLoopShift, 0.12}}));
  p.Macro(1, "Chewing", Patch::In({1}, {{P::Lfo(0, P::kLfoRate), 0.2}, {P::Lfo(0, P::kLfoGain), 0.3}}));
  p.Macro(2, "Space", Patch::Space(0.2, 0.16));
  p.Macro(3, "Teeth", {{Patch::FX(kDist, kDistDrive), 0.16}, {Patch::FX(kDist, kDistMix), 0.13}});
  // The wheel adds to the same shift that the LFO, the velocity and the Vowel macro move. Anyone
  // changing one of the four should try a loud note with the wheel up, where they all come
  // together.
  p.ModWheel(Patch::In({1}, {{P::kSampleLoopShift, 0.33}}));
  // The wheel is taken by the jaw, so the vibrato of the voice is left to pressure.
  p.Aftertouch(Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.8}}));
  p.LastMacros(0.35, 0.08);
}

// Two waves are laid over each other like drawings on glass. The wheel goes through the ways to do that.
void EightMasks(Patch& p) {
  p.Block(0, {{P::kWaveform, kSawUp},
              {P::kRetrigger, 1},
              {P::kVolume, 46},
              {P::kLegato, 1},
              {P::kGlissando, 35},
              {P::kAttack, 4},
              {P::kDecay, 600},
              {P::kSustain, 80},
              {P::kRelease, 200},
              {P::kVelSens, 55},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 1500},
              {P::kResonance, 15},
              {P::kFilterKeyTrack, 50}});
  // The square is laid over block 0 through bit 0 of kSendTo. Twelve semitones put it an octave
  // higher, and the fine tuning of 3 makes the two waves slide slowly past each other, so even a
  // held note keeps changing. Its volume sets how strongly it marks the saw, and the Ink macro
  // raises exactly that.
  p.Block(1, {{P::kWaveform, kSquare},
              {P::kRetrigger, 1},
              {P::kPulseWidth, 30},
              {P::kVolume, 70},
              {P::kTune, 12},
              {P::kFine, 3},
              {P::kLegato, 1},
              {P::kGlissando, 35},
              {P::kAttack, 4},
              {P::kDecay, 900},
              {P::kSustain, 75},
              {P::kRelease, 200},
              {P::kVelSens, 40},
              {P::kBlend, 1},
              {P::kSendTo, 1}});
  p.SetLfo(0, 0, {.rate = 5.5, .retrigger = 1, .gain = 8}, {{P::kFine, 0.5}});
  // Width and volume of the square can pulse in time, but the gain starts at 0. Only the Flicker
  // macro opens it.
  p.SetLfo(1, 0, {.rate = 0.5, .wave = kLfoTriangle, .synced = true, .retrigger = 1, .gain = 0},
           {{P::kPulseWidth, 0.8}, {P::kVolume, 0.4}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(0.5), 34, 18, 1, 3}},
             Patch::Room(16),
             Patch::Hall(2.4, 12, 50)});
  p.Level(0.3);
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.35}}));
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.2}}));
  p.Macro(1, "Flicker", Patch::In({1}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.18, 0.18));
  p.Macro(3, "Ink", Patch::In({1}, {{P::kVolume, 0.13}}));
  // The blend starts at 1 and the wheel moves it up from there. The quotient is about 0.313, so
  // the whole travel of the wheel covers less than a third of the parameter's range and stops
  // short of the ways that lie beyond.
  p.ModWheel(Patch::In({1}, {{P::kBlend, 7.2 / 23}}));
  p.Aftertouch(Patch::In({0}, {{P::Lfo(0, P::kLfoGain), 0.8}}));
  p.LastMacros(0.35, 0.16);
}

}  // namespace

// Each name is paired with the function that builds its patch. The entries follow the alphabet and
// not the order of the functions above, so a new lead needs its line here as well.
PresetFolder Leads() {
  return {"Leads",
          {{"Eight Masks", EightMasks},
           {"Folded Flare", FoldedFlare},
           {"Rice Paper", RicePaper},
           {"Silver Thread", SilverThread},
           {"Stadium Saw", StadiumSaw},
           {"Street Whistler", StreetWhistler},
           {"Wow Speaker", WowSpeaker}}};
}
