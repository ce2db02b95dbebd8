#include "patch.h"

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
  p.SetLfo(0, 0, {.rate = 4.6}, {{P::kPan, 0.5}, {P::kVolume, 0.14}});
  p.SetLfo(2, 0, {.rate = 4.6}, {{P::kPan, 0.6}, {P::kVolume, 0.08}});
  p.Effects({{kChorus, {0.55, 30, 9, 2, 22}}, {kReverb, {1.9, 1.8, 13, 60, 2, 8, 65}}, Patch::Limit(-4)});
  p.Level(-3.3);
  p.Macro(0, "Tine", Patch::In({3}, {{P::kVolume, 0.2}}));
  p.Macro(1, "Warmth", Patch::In({1}, {{P::kVolume, 0.045}}));
  p.Macro(2, "Space", {{Patch::FX(kReverb, kReverbMix), 0.13}, {Patch::FX(kChorus, kChorusMix), 0.2}});
  for (const int block : {0, 2}) p.Set(BlockParamIndex(block, P::Lfo(0, P::kLfoGain)), 20);
  p.ModWheel(Patch::In({0, 2}, {{P::Lfo(0, P::kLfoGain), 0.8}}));
}

void ChapelDrawbars(Patch& p) {
  const struct {
    int octave, tune;
    double volume;
  } pipes[] = {{-1, 0, 17}, {0, 0, 24}, {0, 19, 14}, {1, 0, 22}, {2, 0, 22}};
  for (int b = 0; b < 5; ++b) {
    p.Block(b, {{P::kWaveform, double(b < 2 ? kSine : kTriangle)},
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
  p.SetLfo(0, 0, {.rate = 0.8}, {{P::kPan, 0.25}});
  p.Effects({{kPhaser, {0.8, 45, 10, 30}},
             {kChorus, {0.9, 35, 7, 2, 35}},
             {kReverb, {2.6, 2.6, 16, 50, 0, 15, 65}}});
  p.Level(-7.8);
  p.Macro(0, "High Pipes", Patch::In({3, 4}, {{P::kVolume, 0.03}}));
  p.Macro(1, "Low Pipe", Patch::In({0}, {{P::kVolume, 0.06}}));
  p.Macro(2, "Rotor", {{Patch::FX(kPhaser, 0), 0.06}, {Patch::FX(kChorus, 0), 0.06}});
  p.ModWheel(Patch::In({3, 4}, {{P::kVolume, 0.05}}));
  p.ModWheel({{Patch::FX(kPhaser, 0), 0.3}});
}

void FeltStrings(Patch& p) {
  p.Sample(0, "String.wav");
  p.Block(0, {{P::kVolume, 62},
              {P::kAttack, 3},
              {P::kDecay, 3000},
              {P::kSustain, 40},
              {P::kRelease, 380},
              {P::kVelSens, 92},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 4300},
              {P::kFilterVelocity, 60},
              {P::kFilterKeyTrack, 50}});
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
              {P::kVelSens, 92},
              {P::kKeyTracking, 0},
              {P::kSampleBaseNote, 69}});
  p.Effects({{kEq, {0.3, 1, 0, 6, 100}}, {kReverb, {2.4, 2.2, 20, 60, 1, 10, 70}}, Patch::Limit(-6)});
  p.Level(-3.1);
  p.Macro(0, "Felt", Patch::In({0}, {{P::kCutoff, -0.11}}));
  p.Macro(1, "Hammer", Patch::In({2}, {{P::kVolume, 0.18}}));
  p.Macro(2, "Room", {{Patch::FX(kReverb, kReverbMix), 0.18}});
  p.ModWheel(Patch::In({0}, {{P::kCutoff, 0.4}}));
}

// A wave drawn by hand: a hollow curve with one small tooth.
void AtticToys(Patch& p) {
  p.Block(0, {{P::kWaveform, kDrawn},
              {P::kRetrigger, 1},
              {P::kVolume, 40},
              {P::kAttack, 1},
              {P::kDecay, 900},
              {P::kSustain, 6},
              {P::kRelease, 260},
              {P::kVelSens, 88},
              {P::kFilterType, kLowPass},
              {P::kCutoff, 1800},
              {P::kFilterVelocity, 35},
              {P::kFilterKeyTrack, 50},
              {P::kFilterEnvAmount, 20},
              {P::kFilterDecay, 200},
              {P::kFilterSustain, 0}});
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
  p.Block(1, {{P::kVolume, 34},
              {P::kOctave, 2},
              {P::kAttack, 0.5},
              {P::kDecay, 900},
              {P::kSustain, 0},
              {P::kRelease, 300},
              {P::kVelSens, 92}});
  p.SetLfo(0, 0, {.rate = 5.2, .wave = kLfoTriangle}, {{P::kFine, 0.05}});
  p.Effects({{kChorus, {0.7, 35, 12, 2, 28}},
             {kDelay, {Patch::Echo(0.5), Patch::Echo(0.75), 22, 10, 1, 2}},
             {kReverb, {1.4, 1.2, 14, 55, 1, 5, 70}},
             Patch::Limit(-4)});
  p.Level(1.3);
  p.Velocity(Patch::In({0}, {{P::kCutoff, 0.3}}));
  p.Macro(0, "Bright", Patch::In({0}, {{P::kCutoff, 0.18}}));
  p.Macro(1, "Bell", Patch::In({1}, {{P::kVolume, 0.16}}));
  p.Macro(2, "Wobble", {{Patch::FX(kChorus, kChorusMix), 0.28}});
  p.ModWheel(Patch::In({0}, {{P::kCutoff, 0.35}}));
}

// Three strings for three registers; each key plays the nearest one.
void WinterGrand(Patch& p) {
  const struct {
    const char* file;
    double base, low, high, volume;
  } registers[] = {{"Piano Low.wav", 36, 0, 47, 52},
                   {"Piano Middle.wav", 60, 48, 71, 52},
                   {"Piano High.wav", 84, 72, 127, 46}};
  for (int b = 0; b < 3; ++b) {
    p.Sample(b, registers[b].file);
    p.Block(b, {{P::kVolume, registers[b].volume},
                {P::kSampleBaseNote, registers[b].base},
                {P::kSplitOn, 1},
                {P::kSplitLow, registers[b].low},
                {P::kSplitHigh, registers[b].high},
                {P::kAttack, 0.5},
                {P::kDecay, 9000},
                {P::kSustain, 60},
                {P::kRelease, 190},
                {P::kVelSens, 84},
                {P::kFilterType, kLowPass},
                {P::kCutoff, 6500},
                {P::kFilterVelocity, 70},
                {P::kFilterKeyTrack, 40}});
    p.SetLfo(b, 0, {.rate = 0.13, .wave = kLfoTriangle, .startPhase = 90.0 * b}, {{P::kPan, 0.12}});
  }
  p.Effects({{kReverb, {2.2, 2.4, 14, 60, 0, 12, 70}}, Patch::Limit(-5)});
  p.Level(-3.6);
  p.Macro(0, "Lid", Patch::In({0, 1, 2}, {{P::kCutoff, 0.16}}));
  p.Macro(1, "Damper", Patch::In({0, 1, 2}, {{P::kRelease, 0.25}}));
  p.Macro(2, "Hall", {{Patch::FX(kReverb, kReverbMix), 0.17}, {Patch::FX(kReverb, kReverbDecay), 0.1}});
  // The wheel puts felt between hammers and strings; who leans into the keys takes it away.
  p.ModWheel(Patch::In({0, 1, 2}, {{P::kCutoff, -0.34}, {P::kAttack, 0.01}}));
  p.Aftertouch(Patch::In({0, 1, 2}, {{P::kCutoff, 0.25}}));
}

}  // namespace

PresetFolder Keys() {
  return {"Keys",
          {{"Attic Toys", AtticToys},
           {"Chapel Drawbars", ChapelDrawbars},
           {"Felt Strings", FeltStrings},
           {"Velvet Tines", VelvetTines},
           {"Winter Grand", WinterGrand}}};
}
