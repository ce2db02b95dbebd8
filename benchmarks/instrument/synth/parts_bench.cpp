// What the parts of a voice cost by themselves, in nanoseconds per frame, and arpeggiators as a share of real
// time.

#include "instrument/synth/parts_bench.h"

#include <chrono>
#include <cstdio>

#include "instrument/synth/arpeggiator/arpeggiator.h"
#include "instrument/synth/lfo.h"
#include "instrument/synth/voice/blend.h"
#include "instrument/synth/voice/vocoder.h"
#include "instrument/synth/waves/wave_generator.h"
#include "support/dsp/denormals.h"
#include "support/random.h"

namespace {

constexpr double kRate = 48000;
constexpr int kFrames = kPieceFrames;

// Seconds for one call; the best of many, as others use this machine too.
template <class F>
double Measure(F call) {
  // The start value is also the ceiling of the result, so whatever is measured here has to take
  // less than a second per call.
  double best = 1;
  for (int i = 0; i < 50; ++i) {
    const auto start = std::chrono::steady_clock::now();
    // Fifty calls share one pair of clock readings, so the clock's own cost hardly counts. What
    // the call captures lives on from call to call, as it would in playing.
    for (int j = 0; j < 50; ++j) call();
    const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
    best = std::min(best, took.count() / 50);
  }
  return best;
}
template <class F>
void Print(const char* name, F call) {
  // Dividing by kFrames is right only if the call works through exactly kFrames frames, so each
  // call passed in has to do that.
  std::printf("%-44s %6.2f ns\n", name, Measure(call) * 1e9 / kFrames);
}

Row Noise(uint64_t seed) {
  Random random(seed);
  Row row;
  for (float& x : row.v) x = static_cast<float>(0.5 * random.Bipolar());
  return row;
}

void Oscillators() {
  Row step, width, left, right;
  // 220 Hz as a share of the rate: 220 / 48000 is about 0.0046 per frame.
  std::fill_n(step.v, kFrames + 8, static_cast<float>(220 / kRate));
  std::fill_n(width.v, kFrames + 8, 0.3f);
  WavePart parts[8];
  const std::pair<const char*, Wave> waves[] = {
      {"Sine", Wave::kSine}, {"Saw Up", Wave::kSawUp}, {"Square", Wave::kSquare}};
  for (const auto& [name, wave] : waves) {
    // Each wave gets a new request, or the pulse width set for the third case would carry over
    // into the next wave's first two.
    WaveRequest request;
    request.wave = wave;
    request.step = step;
    Print(name, [&] { GenerateWave(request, parts, 1, left, nullptr, kFrames); });
    // Here a right channel is filled too, so the figure covers stereo as well as the seven further
    // parts.
    Print("  8 in unison", [&] { GenerateWave(request, parts, 8, left, right, kFrames); });
    request.pulseWidth = width;
    Print("  with another pulse width", [&] { GenerateWave(request, parts, 1, left, nullptr, kFrames); });
  }
}

void Others() {
  Row row;
  const Row a = Noise(1), b = Noise(2);
  SynthLFO lfo(kRate);
  Print("LFO with its envelope", [&] {
    // The envelope takes the signal that Process has just returned, so the two are timed together
    // and in this order.
    const ModValue signal = lfo.Process({}, {}, {}, row, kFrames);
    lfo.ApplyEnvelope({}, {}, signal, row, kFrames);
  });
  Print("blend", [&] {
    // The blend works on the row in place. Without this copy each call would blend the result of
    // the last one; the copy is part of the time.
    row = a;
    BlendRows(row, b, {6.5f}, kFrames);
  });
  SpectralBlend spectral(kRate);
  Print("spectral blend", [&] {
    row = a;
    spectral.Process(row, nullptr, b, nullptr, {BlendMode::kSpectral}, SpectralBlend::kAdd, kFrames);
  });
  for (const int count : {8, 110}) {
    VocoderBands bands;
    bands.Set(count, kRate);
    VocoderModulator modulator;
    VocoderCarrier carrier;
    // The modulator and the carrier share these levels. The modulator is timed first, so that the
    // carrier runs on levels from real input.
    const auto levels = std::make_unique<VocoderLevels>();
    std::printf("vocoder with %d bands\n", count);
    Print("  modulator", [&] { modulator.Process(bands, {}, b, nullptr, kFrames, *levels); });
    Print("  each voice", [&] {
      row = a;
      carrier.Process(bands, 1, *levels, 0, row, nullptr, kFrames);
    });
  }
}

// Takes the notes and drops them, so that only the arpeggiators' own work is timed and no voices.
struct Nobody : ArpOutput {
  void NoteOn(int, int, int, const iplug::NoteStart&, bool) override {}
  void NoteOff(int, int) override {}
  void Transpose(int, double) override {}
  double NextFlipFlop() override { return 1; }
};

void Arpeggiators(const char* name, double rate, double tempo) {
  std::vector<Arpeggiator> arps(8);
  Nobody nobody;
  for (Arpeggiator& arp : arps) {
    arp.settings.on = true;
    arp.settings.type = ArpSettings::kPoly;
    arp.settings.rate = rate;
    for (int key = 0; key < 6; ++key) arp.Add(iplug::IMidiMsg::NoteOn(60 + key, 100));
  }
  SongClock transport{0, tempo, true};
  const double took = Measure([&] {
    for (Arpeggiator& arp : arps) arp.Process(transport, kRate, kFrames, nullptr, nobody);
    // The clock has to move on by one piece after all eight have run. If it stood still, they
    // would see the same place in the song each time and no further steps would come due.
    transport.beat += kFrames / kRate * transport.BeatsPerSecond();
  });
  std::printf("%-44s %6.0f times real time\n", name, kFrames / kRate / took);
}

}  // namespace

void MeasureParts() {
  const NoDenormals quick;
  std::printf("\nEach part by itself, per frame\n");
  Oscillators();
  Others();
  Arpeggiators("8 arpeggiators, 6 keys, \"1/16\" at 120 BPM", 8, 120);
  Arpeggiators("8 arpeggiators, 6 keys, \"1/1024\" at 360 BPM", 100, 360);
}
