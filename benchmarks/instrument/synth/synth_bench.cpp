// How fast the blocks play: multiples of real time on one core, at 48 kHz in buffers of 128 frames, with the
// oversampling of a new instrument and without effects.

#include <cmath>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <fstream>
#include <functional>

#include "framework/plugin/midi_msg.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/modulation.h"
#include "instrument/synth/parts_bench.h"
#include "instrument/synth/synth_engine.h"
#include "instrument/synth/waves/wave_tables.h"
#include "support/dsp/denormals.h"
#include "support/dsp/sync_steps.h"

namespace {

using P = BlockParam;

constexpr double kRate = 48000;
constexpr int kFrames = 128, kPolyphony = 2213;
constexpr int kStretch = 9600;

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

// The best of many short stretches, by the processor's time: others use this machine too.
double TimesRealTime(const std::function<void(SynthEngine&)>& setUp, double tempo) {
  NoDenormals quick;
  SynthEngine engine;
  engine.Reset(kRate);
  for (int b = 1; b < SynthEngine::kBlocks; ++b) engine.Block(b).SetParam(P::kOscOn, 0);
  setUp(engine);
  SongClock transport{.tempo = tempo};
  double best = 0;
  for (int run = 0; run < 60; ++run) {
    const std::clock_t start = std::clock();
    for (int i = 0; i < kStretch / kFrames; ++i) {
      engine.Process(transport, kFrames);
      transport.beat += kFrames / kRate * transport.BeatsPerSecond();
    }
    const double took = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
    best = std::max(best, kStretch / kRate / took);
  }
  return best;
}

const char* gOnly = "";  // cases whose names hold this text

void Print(const char* name, double least, double aim, const std::function<void(SynthEngine&)>& setUp,
           double tempo = 120) {
  if (!std::strstr(name, gOnly)) return;
  std::printf("%-44s %6.0f  (at least %.0f, aim %.0f)\n", name, TimesRealTime(setUp, tempo), least, aim);
}

}  // namespace

// Megabytes that this process really uses.
double Memory() {
  std::ifstream status("/proc/self/statm");
  long all = 0, resident = 0;
  status >> all >> resident;
  return static_cast<double>(resident) * 4096 / 1e6;
}

int main(int argc, char** argv) {
  if (argc > 1) gOnly = argv[1];
  const double before = Memory();
  GetAWTables();
  const double tables = Memory() - before;
  {
    SynthEngine engine;
    std::printf("Memory at rest: %.0f MB, %.0f of them tables (less than 80)\n", Memory() - before, tables);
  }
  std::printf("Times real time on one core\n");
  const auto voices = [](int count, int unison) {
    return [=](SynthEngine& engine) {
      SetUpSound(engine.Block(0));
      engine.Block(0).SetParam(P::kUnison, unison);
      engine.Block(0).SetParam(P::kWidth, 100);
      engine.Block(0).SetParam(P::kDetune, 30);
      Play(engine.Block(0), count);
    };
  };
  Print("1 voice", 150, 300, voices(1, 1));
  Print("8 voices", 100, 200, voices(8, 1));
  Print("32 voices", 30, 75, voices(32, 1));
  Print("8 voices, unison 8 with width and detune", 60, 120, voices(8, 8));
  // All have an LFO on pitch and cutoff; in the last case every second block modulates its neighbour.
  const auto fullInstrument = [](bool routes) {
    return [=](SynthEngine& engine) {
      for (int b = 0; b < SynthEngine::kBlocks; ++b) {
        VelmoraDSP<double>& block = engine.Block(b);
        SetUpSound(block);
        const ModLink links[] = {{ModSource::kLfo, P::kFine, 0.1f},
                                 {ModSource::kLfo, P::kCutoff, 0.2f},
                                 {ModSource::kVelocity, P::kCutoff, 0.2f}};
        block.SwapModulation(std::make_unique<Modulation>(links));
        if (routes && b % 2 == 0) {
          block.SetParam(P::kSendTo, 2 << b);
          block.SetParam(P::kDFM, 1);
        }
        Play(block, 8);
      }
    };
  };
  Print("full instrument: 8 blocks x 8 voices", 10, 25, fullInstrument(false));
  Print("full instrument with routes", 10, 25, fullInstrument(true));
  // Each with six keys: all of them start on every step.
  const auto arpeggiators = [](double beats) {
    return [=](SynthEngine& engine) {
      for (int b = 0; b < SynthEngine::kBlocks; ++b) {
        VelmoraDSP<double>& block = engine.Block(b);
        SetUpSound(block);
        block.SetParam(P::kArpOn, 1);
        block.SetParam(P::kArpType, 7);  // Poly
        for (double place = 0; place <= 1; place += 0.01) {
          if (SyncStepAt(place).beats == beats) block.SetParam(P::kArpRate, 0.1 * std::pow(1000, place));
        }
        Play(block, 6);
      }
    };
  };
  Print("8 Poly arpeggiators, 1/16 at 120", 10, 25, arpeggiators(1.0 / 16));
  Print("8 Poly arpeggiators, 1/1024 at 360", 1, 2, arpeggiators(1.0 / 1024), 360);
  MeasureParts();
}
