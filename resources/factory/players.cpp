/*
 * Builds parts that several presets share from Patch's own calls: a late vibrato, a body that
 * shapes other blocks, and a short noise. They write straight into the given blocks, so settings
 * made afterwards win.
 */
#include "players.h"
#include "instrument/numbers/param_ids.h"

using P = BlockParam;

void Vibrato(Patch& patch, std::initializer_list<int> blocks, const Shake& shake) {
  for (const int b : blocks) {
    // The swell is a share of the volume as it is now, so that must be set before: 0.1 at volume
    // 60 reaches 0.06.
    const double volume = patch.velmora.GetParam(BlockParamIndex(b, P::kVolume))->Value() / 100;
    patch.SetLfo(b, 0, {.rate = shake.rate, .retrigger = 2, .gain = shake.gain},
                 {{P::kFine, shake.depth}, {P::kVolume, shake.swell * volume}});
    patch.Block(b, {{P::Lfo(0, P::kLfoEnvAmount), 100},
                    {P::Lfo(0, P::kLfoAttack), shake.after},
                    {P::Lfo(0, P::kLfoSustain), 100}});
  }
}

void StandStill(Patch& patch, int block, const char* body, std::initializer_list<int> fed) {
  int targets = 0;
  // One bit for each fed block: 1 and 3 give 2 + 8 = 10.
  for (const int b : fed) targets |= 1 << b;
  patch.Sample(block, body);
  // The loop, full sustain and long release keep the body sounding under the fading notes that it
  // shapes.
  patch.Block(block, {{P::kVolume, 200},
                      {P::kSampleLoop, 1},
                      {P::kKeyTracking, 0},
                      {P::kSampleBaseNote, 69},
                      {P::kAttack, 0.5},
                      {P::kSustain, 100},
                      {P::kRelease, 5000},
                      {P::kSendTo, double(targets)}});
  patch.BlendSpectrum(block, kMultiply);
}

void Click(Patch& patch, int block, double volume, double hz, double milliseconds) {
  // Release equals decay, so letting go early hardly changes how the noise dies.
  patch.Block(block, {{P::kWaveform, kNoise},
                      {P::kVolume, volume},
                      {P::kAttack, 0.5},
                      {P::kDecay, milliseconds},
                      {P::kSustain, 0},
                      {P::kRelease, milliseconds},
                      {P::kVelSens, 97},
                      {P::kFilterType, kBandPass},
                      {P::kFilterStyle, kStateVariable},
                      {P::kCutoff, hz},
                      {P::kResonance, 20}});
}
