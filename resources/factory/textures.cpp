/*
 * Fills patches with five slow textures and effects, from drifting noise to a riser and its
 * landing. Movement comes from LFOs more than from the player: free ones wander at their own rate,
 * while synced ones count in beats, so the riser and the fall keep to the tempo. Blocks, LFOs and
 * effects are set up before the macros and the wheel, which refer back to them by block number,
 * LFO slot or effect type. Textures() lists the functions by name and runs none of them.
 */
#include "instrument/numbers/block_params.h"
#include "patch.h"

using P = BlockParam;

namespace {

// A weak station among the static: a square that jumps about, resonant noise that follows the key,
// and a plain sine below that holds the note so that a chord can still be recognised.
void RadioWeather(Patch& p) {
  p.Block(0, {{P::kWaveform, kSquare},
              {P::kVolume, 2},
              {P::kOctave, 1},
              {P::kAttack, 700},
              {P::kDecay, 1000},
              {P::kSustain, 80},
              {P::kRelease, 1500},
              {P::kVelSens, 66},
              {P::kFilterType, kBandPass},
              {P::kCutoff, 900},
              {P::kResonance, 55},
              {P::kFilterKeyTrack, 60}});
  // One random LFO moves cutoff, place and pitch, so all three change in the same instant and each
  // jump sounds like another station. Separate LFOs would blur it into three unrelated movements.
  p.SetLfo(0, 0, {.rate = 2.7, .wave = kLfoRandom},
           {{P::kCutoff, 0.3}, {P::kPan, 0.6}, {P::kOctave, 1.0 / 12}});
  // The steep, resonant band-pass tracks the key in full, which gives the noise a pitch to go with
  // the notes played.
  p.Block(1, {{P::kWaveform, kNoise},
              {P::kVolume, 10},
              {P::kAttack, 900},
              {P::kDecay, 1000},
              {P::kSustain, 80},
              {P::kRelease, 1700},
              {P::kVelSens, 66},
              {P::kFilterType, kBandPass},
              {P::kFilterStyle, kSteep},
              {P::kCutoff, 1100},
              {P::kResonance, 60},
              {P::kFilterKeyTrack, 100}});
  p.SetLfo(1, 0, {.rate = 0.21, .wave = kLfoNoise}, {{P::kCutoff, 0.5}});
  p.Block(2, {{P::kWaveform, kSine},
              {P::kVolume, 18},
              {P::kAttack, 800},
              {P::kDecay, 1000},
              {P::kSustain, 80},
              {P::kRelease, 1600},
              {P::kVelSens, 52}});
  // The sine only drifts, by little and slowly. It carries the pitch, so a deeper movement here
  // would leave the chord without a footing.
  p.SetLfo(2, 0, {.rate = 0.31, .wave = kLfoNoise}, {{P::kFine, 0.15}, {P::kVolume, 0.06}});
  p.Effects({{kCrush, {7, 5, 20, 0, 50}, {0, 1}},
             {kFlanger, {0.07, 60, 45, 30}},
             {kDelay, {Patch::Echo(1.5), Patch::Echo(1), 50, 24, 1, 4}},
             Patch::Hall(6, 32, 55, 1.2)});
  p.Level(4.5);
  p.EvenKeys();
  p.Macro(0, "Storm", Patch::In({1}, {{P::kVolume, 0.05}, {P::kCutoff, 0.15}}));
  p.Macro(1, "Search", Patch::In({0, 1}, {{P::Lfo(0, P::kLfoRate), 0.25}}));
  p.Macro(2, "Space", Patch::Space(0.18, 0.2));
  // The depth is small to match a block that starts at volume 2. The depth of a usual volume macro
  // would bury the rest of the patch.
  p.Macro(3, "Signal", Patch::In({0}, {{P::kVolume, 0.028}}));
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.4}, {P::kResonance, 0.3}}));
  p.LastMacros();
}

// Two sounds that meet only where both have the same partials.
void BowedBridge(Patch& p) {
  p.Sample(0, "Metal Bar.wav");
  // The loop covers 0.30 of the sample, from 0.12 to 0.42, and runs back and forth, so it turns
  // round at each end instead of jumping from one point to another. What lies before 0.12 is
  // played once and passes under the slow attack of 900.
  p.Block(0, {{P::kVolume, 60},
              {P::kSampleLoop, 2},
              {P::kSampleLoopStart, 0.12},
              {P::kSampleLoopEnd, 0.42},
              {P::kSamplePingPong, 1},
              {P::kOctave, 0},
              {P::kAttack, 900},
              {P::kDecay, 1000},
              {P::kSustain, 85},
              {P::kRelease, 2000},
              {P::kVelSens, 66},
              {P::kUnison, 2},
              {P::kDetune, 10},
              {P::kWidth, 60}});
  p.Block(1, {{P::kWaveform, kSawUp},
              {P::kVolume, 45},
              {P::kAttack, 400},
              {P::kDecay, 900},
              {P::kSustain, 90},
              {P::kRelease, 1500},
              {P::kVelSens, 52},
              {P::kSendTo, 1}});
  p.BlendSpectrum(1, kAdd);
  // Five octaves down divides the pitch by 32: key 69, at 440 Hz, becomes 13.75 Hz. That is too
  // low to be heard as a tone and serves to modulate amplitude instead. The waves follow the key,
  // and an octave higher they come twice as fast.
  p.Block(2, {{P::kWaveform, kSine},
              {P::kVolume, 36},
              {P::kOctave, -5},
              {P::kAttack, 300},
              {P::kSustain, 100},
              {P::kRelease, 1500},
              {P::kAM, 1},
              {P::kSendTo, 1},
              {P::kVelSens, 37}});
  p.Effects(
      {{kFXFilter, {6000, 10, 0, 2, 100}}, {kChorus, {0.2, 50, 18, 2, 30}}, Patch::Hall(7, 36, 50, 1.2)});
  p.Level(0.3);
  // Bright, Rust and the wheel turn the filter in the effects, not one in a block, so they act on
  // the whole chord at once. They name it by its type, so kFXFilter has to stay in the effects
  // list.
  p.Macro(0, "Bright", {{Patch::FX(kFXFilter, kFilterCutoff), 0.27}});
  p.Macro(1, "Waves", Patch::In({2}, {{P::kVolume, 0.3}}));
  p.Macro(2, "Space", Patch::Space(0.21));
  p.Macro(3, "Rust", {{Patch::FX(kFXFilter, kFilterResonance), 0.43}});
  p.ModWheel({{Patch::FX(kFXFilter, kFilterCutoff), 0.4}});
  p.LastMacros(0.35, 0.13);
}

// Breath and a low tone take turns like lungs, while an arpeggiator ticks over them as the valves.
void BreathingMachine(Patch& p) {
  p.Sample(0, "Breath Loop.wav");
  p.Block(0, {{P::kVolume, 22},
              {P::kSampleLoop, 1},
              {P::kSampleStartRandom, 1},
              {P::kAttack, 300},
              {P::kDecay, 1000},
              {P::kSustain, 90},
              {P::kRelease, 1400},
              {P::kVelSens, 73},
              {P::kFilterType, kBandPass},
              {P::kFilterStyle, kStateVariable},
              {P::kCutoff, 700},
              {P::kResonance, 70},
              {P::kFilterKeyTrack, 100}});
  p.SetLfo(0, 0, {.rate = 4, .synced = true}, {{P::kCutoff, 0.22}, {P::kVolume, 0.11}});
  p.Block(1, {{P::kWaveform, kTriangle},
              {P::kVolume, 12},
              {P::kOctave, -1},
              {P::kAttack, 900},
              {P::kDecay, 1000},
              {P::kSustain, 85},
              {P::kRelease, 1700},
              {P::kVelSens, 52}});
  // The same rate as the breath's LFO but half a cycle on, so the low tone swells while the breath
  // ebbs. The two rates must be changed together to keep this, as the Pace macro does.
  p.SetLfo(1, 0, {.rate = 4, .synced = true, .startPhase = 180}, {{P::kVolume, 0.09}});
  // With a sustain of 0 and a decay of 120 a step is a short tick that dies by itself, however
  // long its gate.
  p.Block(2, {{P::kWaveform, kExpRampDown},
              {P::kVolume, 60},
              {P::kAttack, 1},
              {P::kDecay, 120},
              {P::kSustain, 0},
              {P::kRelease, 110},
              {P::kVelSens, 80},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 1400},
              {P::kResonance, 40}});
  // Five pitches, four gates and three velocities have no common factor. Where each list goes
  // round at its own length, they meet again only after 60 steps, which is 30 beats at half a beat
  // a step, so the pattern does not seem to repeat.
  p.SetArp(2, {.beats = 0.5,
               .type = 5,
               .swing = 30,
               .pitches = {0, 12, -12, 0, 12},
               .gates = {0.3, 0, 0.3, 0.2},
               .velocities = {0.9, 0.5, 0.7}});
  p.Effects({{kDelay, {Patch::Echo(0.75), Patch::Echo(1), 55, 28, 1, 4}, {2}},
             {kPhaser, {0.12, 60, 40, 35}},
             Patch::Hall(5, 30, 55, 1.1)});
  p.Level(-1.7);
  p.Macro(0, "Lungs", Patch::In({0}, {{P::kCutoff, 0.13}}));
  p.Macro(1, "Pace", Patch::In({0, 1}, {{P::Lfo(0, P::kLfoRate), 0.1}}));
  p.Macro(2, "Space", Patch::Space(0.22, 0.2));
  p.Macro(3, "Valves", Patch::In({2}, {{P::kVolume, 0.22}}));
  p.ModWheel(Patch::In({0}, {{P::kCutoff, 0.28}}));
  p.LastMacros(0.35, 0.25);
}

// Eight beats up to the drop, whatever the key: hold it, and let go on the one.
void LiftOff(Patch& p) {
  // Both blocks share a release of 350, so that noise and saw break off together when the key is
  // let go.
  p.Block(0, {{P::kWaveform, kNoise},
              {P::kVolume, 22},
              {P::kAttack, 2500},
              {P::kSustain, 100},
              {P::kRelease, 350},
              {P::kVelSens, 40},
              {P::kFilterType, kBandPass},
              {P::kFilterStyle, kStateVariable},
              {P::kCutoff, 600},
              {P::kResonance, 45}});
  p.Block(1, {{P::kWaveform, kSawUp},
              {P::kVolume, 16},
              {P::kUnison, 5},
              {P::kDetune, 24},
              {P::kWidth, 100},
              {P::kAttack, 1800},
              {P::kSustain, 100},
              {P::kRelease, 350},
              {P::kVelSens, 40},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 1000},
              {P::kResonance, 20}});
  // One set of values for both blocks, so that the noise and the saw arrive at the top on the same
  // beat. It restarts with the note and runs once: a key held too long stays up there instead of
  // falling back to the bottom.
  const Patch::Lfo rise{.rate = 8, .wave = kLfoSawUp, .synced = true, .retrigger = 1, .once = true};
  p.SetLfo(0, 0, rise, {{P::kCutoff, 0.4}, {P::kVolume, 0.02}});
  p.SetLfo(1, 0, rise, {{P::kTune, 0.5}, {P::kCutoff, 0.3}});
  // A quarter of a beat to a cycle makes 32 pulses in the eight beats of the rise. It is a
  // separate slot, since the rise in slot 0 must not be repeated. Shake raises its gain from 30.
  p.SetLfo(1, 1, {.rate = 0.25, .wave = kLfoSquare, .synced = true, .gain = 30}, {{P::kVolume, 0.28}});
  p.Effects({{kFlanger, {0.1, 55, 40, 30}},
             {kDelay, {Patch::Echo(0.5), Patch::Echo(0.75), 45, 20, 1, 3}},
             Patch::Hall(4.5, 28, 40, 1.2)});
  p.Level(5.6);
  p.Macro(0, "Air", Patch::In({0}, {{P::kVolume, 0.2}, {P::kCutoff, 0.12}}));
  p.Macro(1, "Shake", Patch::In({1}, {{P::Lfo(1, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.17, 0.13));
  p.Macro(3, "Engine", Patch::In({1}, {{P::kVolume, 0.045}, {P::kCutoff, 0.1}}));
  p.ModWheel(Patch::In({0, 1}, {{P::kCutoff, 0.3}}));
  p.LastMacros(0.35, 0.13);
}

// The other way: it lands, and takes four beats to lie still.
void TouchDown(Patch& p) {
  p.Sample(0, "Kick.wav");
  // Without key tracking the kick sounds the same on whatever key it is played. The sine in block
  // 2 is what follows the keyboard.
  p.Block(0, {{P::kVolume, 58},
              {P::kAttack, 0.5},
              {P::kSustain, 100},
              {P::kRelease, 700},
              {P::kVelSens, 60},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 76}});
  // The filter's envelope falls in 1900 and the volume in 2400, so the dust turns dull before it
  // is gone, as if it settled.
  p.Block(1, {{P::kWaveform, kNoise},
              {P::kVolume, 38},
              {P::kAttack, 1},
              {P::kDecay, 2400},
              {P::kSustain, 0},
              {P::kRelease, 900},
              {P::kVelSens, 60},
              {P::kFilterType, kLowPass},
              {P::kFilterStyle, kStateVariable},
              {P::kCutoff, 500},
              {P::kResonance, 30},
              {P::kFilterEnvAmount, 55},
              {P::kFilterAttack, 1},
              {P::kFilterDecay, 1900},
              {P::kFilterSustain, 0}});
  p.Block(2, {{P::kWaveform, kSine},
              {P::kVolume, 40},
              {P::kOctave, -1},
              {P::kRetrigger, 1},
              {P::kAttack, 2},
              {P::kDecay, 2600},
              {P::kSustain, 0},
              {P::kRelease, 700},
              {P::kVelSens, 50}});
  // The fall is counted in beats but the sine's decay of 2600 in time. At 120 beats a minute four
  // beats last 2000 ms and the fall is heard to its end; at 60 they last 4000 ms, and the tone has
  // faded before it gets there.
  p.SetLfo(2, 0, {.rate = 4, .wave = kLfoSawDown, .synced = true, .retrigger = 1, .once = true},
           {{P::kTune, 0.5}});
  // Chops the noise into crumbs, a quarter of a beat each. With a gain of 0 it stands idle until
  // the Debris macro raises it.
  p.SetLfo(1, 0, {.rate = 0.25, .wave = kLfoTriangle, .synced = true, .retrigger = 1, .gain = 0},
           {{P::kVolume, 0.8}});
  p.Effects({{kDist, {12, 0, 0, 45, 92, 30}}, Patch::Hall(7, 38, 45, 1.2), Patch::Limit(-6)});
  p.Level(-5.2);
  p.Macro(0, "Dust", Patch::In({1}, {{P::kVolume, 0.12}, {P::kCutoff, 0.15}}));
  p.Macro(1, "Debris", Patch::In({1}, {{P::Lfo(0, P::kLfoGain), 0.5}}));
  p.Macro(2, "Space", Patch::Space(0.2));
  // Drive and mix rise together, since more drive is of little use while much of the dry sound
  // still covers it.
  p.Macro(3, "Impact", {{Patch::FX(kDist, kDistDrive), 0.15}, {Patch::FX(kDist, kDistMix), 0.12}});
  p.ModWheel(Patch::In({1}, {{P::kCutoff, 0.45}, {P::kResonance, 0.3}}));
  p.LastMacros(0.35);
}

}  // namespace

// The functions are listed by name for the folder and are not called here. A texture without an
// entry cannot be reached, as the functions are local to this file.
PresetFolder Textures() {
  return {"Textures",
          {{"Bowed Bridge", BowedBridge},
           {"Breathing Machine", BreathingMachine},
           {"Lift Off", LiftOff},
           {"Radio Weather", RadioWeather},
           {"Touch Down", TouchDown}}};
}
