// How fast the blocks play: multiples of real time on one core, at 48 kHz in buffers of 128 frames, with the
// oversampling of a new instrument and without effects.

#include <chrono>
#include <cstdio>
#include <functional>

#include "framework/plugin/midi_msg.h"
#include "instrument/synth/block_params.h"
#include "instrument/synth/synth_engine.h"
#include "support/dsp/denormals.h"

namespace {

using P = BlockParam;

constexpr double kRate = 48000;
constexpr int kFrames = 128, kPolyphony = 2213;

void SetUpSound(VelmoraDSP<double>& block) {
  block.SetParam(P::kOscOn, 1);
  block.SetParam(P::kWaveform, 2);     // Saw Up
  block.SetParam(P::kFilterType, 1);   // LP
  block.SetParam(P::kFilterStyle, 0);  // LDDR
  block.SetParam(P::kCutoff, 1200);
  block.SetParam(P::kResonance, 30);
  block.SetParam(P::kFilterEnvAmount, 40);
  // Both envelopes move for as long as this takes.
  for (const int decay : {P::kDecay, P::kFilterDecay}) block.SetParam(decay, 9999);
}

void Play(VelmoraDSP<double>& block, int voices) {
  block.SetParam(kPolyphony, voices);
  for (int i = 0; i < voices; ++i) block.ProcessMidiMsg(iplug::IMidiMsg::NoteOn(36 + i * 7 % 60, 100), i);
}

// The best of several runs: others use this machine too.
double TimesRealTime(const std::function<void(SynthEngine&)>& setUp) {
  NoDenormals quick;
  double best = 0;
  for (int run = 0; run < 7; ++run) {
    SynthEngine engine;
    engine.Reset(kRate, kFrames);
    for (int b = 1; b < SynthEngine::kBlocks; ++b) engine.Block(b).SetParam(P::kOscOn, 0);
    setUp(engine);
    Transport transport;
    const auto process = [&](double seconds) {
      for (int i = 0; i < seconds * kRate / kFrames; ++i) {
        engine.Process(transport, kFrames);
        transport.beat += kFrames / kRate * transport.BeatsPerSecond();
      }
    };
    process(0.1);
    const auto start = std::chrono::steady_clock::now();
    process(2);
    const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
    best = std::max(best, 2 / took.count());
  }
  return best;
}

void Print(const char* name, double least, double aim, const std::function<void(SynthEngine&)>& setUp) {
  std::printf("%-44s %6.0f  (at least %.0f, aim %.0f)\n", name, TimesRealTime(setUp), least, aim);
}

}  // namespace

int main() {
  std::printf("Times real time on one core\n");
  const auto voices = [](int count) {
    return [count](SynthEngine& engine) {
      SetUpSound(engine.Block(0));
      Play(engine.Block(0), count);
    };
  };
  Print("1 voice", 150, 300, voices(1));
  Print("8 voices", 100, 200, voices(8));
  Print("32 voices", 30, 75, voices(32));
}
