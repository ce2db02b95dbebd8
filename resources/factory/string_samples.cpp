// Everything that is plucked: strings as sums of their partials, with the wood or the magnet that hears them.

#include <cmath>

#include "registers.h"
#include "sample_tools.h"
#include "support/random.h"

namespace {

struct Pluck {
  double place;       // of the finger, on a string of length 1
  double fall;        // how much softer each partial is than the last one: its number to this power
  double soft;        // Hz; above, the finger or the quill is too blunt
  double stiff;       // makes high partials lie a little wide
  double rest, loss;  // how fast the lowest partial dies, and how much faster for each kHz above
  double magnet = 0;  // its place under the string; 0: wood hears it
  double (*body)(double hz) = nullptr;
  double click = 0, clickHz = 3000;  // of the nail, the quill or the key
  double knock = 0, knockHz = 180;   // of the wood
};

// Each partial is there twice: the string's push on the bridge dies soon, and what swings along it goes on, a
// little higher.
Samples String(const Pluck& pluck, int key, double seconds) {
  const double hz = 440 * std::pow(2, (key - 69) / 12.0);
  Random random(static_cast<uint64_t>(1000 + key));
  std::vector<Tone> tones;
  for (int k = 1; k <= 90; ++k) {
    const double partial = k * hz * std::sqrt((1 + pluck.stiff * k * k) / (1 + pluck.stiff));
    if (partial > 15000) break;
    double level = std::sin(std::numbers::pi * k * pluck.place) / std::pow(k, pluck.fall) *
                   std::exp(-partial / pluck.soft);
    if (pluck.magnet > 0) level *= std::sin(std::numbers::pi * k * pluck.magnet);
    if (pluck.body) level *= pluck.body(partial);
    const double speed = pluck.rest + pluck.loss * std::pow(partial / 1000, 1.25);
    const double turn = 0.25 + 0.06 * random.Bipolar();
    tones.push_back({partial, 0.62 * level, 1.9 * speed * random.Uniform(0.85, 1.2), turn});
    tones.push_back(
        {partial * std::pow(2, 0.7 / 1200), 0.38 * level, 0.7 * speed * random.Uniform(0.85, 1.2), turn});
  }
  Samples samples = Ring(seconds, tones);
  float loudest = 0;
  for (size_t i = 0; i < 4000; ++i) loudest = std::max(loudest, std::fabs(samples[i]));
  const Samples wood =
      Ring(0.25, {{pluck.knockHz, 0.6, 34}, {1.63 * pluck.knockHz, 0.5, 42}, {2.9 * pluck.knockHz, 0.3, 60}});
  Band nail(pluck.clickHz, 0.8);
  for (size_t i = 0; i < wood.size(); ++i) {
    const double t = static_cast<double>(i) / kFactorySampleRate;
    const double noise = pluck.click * nail(random.Bipolar()) * std::exp(-260 * t) + pluck.knock * wood[i];
    samples[i] += static_cast<float>(loudest * noise);
  }
  return Finished(std::move(samples));
}

double GuitarBox(double hz) {  // its air, its top, and the light above them
  return 0.42 + 0.9 * Resonance(hz, 103, 22) + Resonance(hz, 205, 38) + 0.55 * Resonance(hz, 395, 90) +
         0.35 * Resonance(hz, 900, 260) + 0.5 * Resonance(hz, 2700, 1300);
}
double ZitherBoard(double hz) {
  return 0.5 + 0.6 * Resonance(hz, 170, 60) + 0.7 * Resonance(hz, 420, 130) + 0.6 * Resonance(hz, 1300, 500) +
         0.6 * Resonance(hz, 4200, 1800);
}
double HarpsichordCase(double hz) {
  return 0.45 + 0.5 * Resonance(hz, 240, 90) + 0.6 * Resonance(hz, 800, 300) +
         0.8 * Resonance(hz, 3200, 2000);
}
double FiddleBox(double hz) {
  return 0.3 + Resonance(hz, 280, 55) + 0.9 * Resonance(hz, 470, 90) + 0.5 * Resonance(hz, 1100, 300) +
         0.4 * Resonance(hz, 2500, 900);
}
double UprightBox(double hz) {
  return 0.35 + 0.9 * Resonance(hz, 62, 18) + Resonance(hz, 115, 30) + 0.6 * Resonance(hz, 230, 70) +
         0.3 * Resonance(hz, 700, 250);
}

}  // namespace

std::vector<FactorySample> MakeStringSamples() {
  const Pluck steel{.place = 0.17,
                    .fall = 0.6,
                    .soft = 11000,
                    .stiff = 0.00005,
                    .rest = 0.55,
                    .loss = 0.95,
                    .body = GuitarBox,
                    .click = 0.5,
                    .clickHz = 3600,
                    .knock = 0.2};
  const Pluck nylon{.place = 0.21,
                    .fall = 0.85,
                    .soft = 5600,
                    .stiff = 0.00002,
                    .rest = 1.0,
                    .loss = 3.2,
                    .body = GuitarBox,
                    .click = 0.2,
                    .clickHz = 2400,
                    .knock = 0.22};
  // A rubber tip throws the string against its anvil, and magnets hear it at one place.
  const Pluck wire{.place = 0.09,
                   .fall = 0.25,
                   .soft = 4200,
                   .stiff = 0.00008,
                   .rest = 0.8,
                   .loss = 1.7,
                   .magnet = 0.21,
                   .click = 0.3,
                   .clickHz = 2200};
  const Pluck quill{.place = 0.13,
                    .fall = 0.5,
                    .soft = 12000,
                    .stiff = 0.00002,
                    .rest = 0.8,
                    .loss = 0.9,
                    .body = HarpsichordCase,
                    .click = 0.5,
                    .clickHz = 4800,
                    .knock = 0.15,
                    .knockHz = 300};
  const Pluck zither{.place = 0.08,
                     .fall = 0.7,
                     .soft = 9000,
                     .stiff = 0.00003,
                     .rest = 0.42,
                     .loss = 0.85,
                     .body = ZitherBoard,
                     .click = 0.4,
                     .clickHz = 4200,
                     .knock = 0.12,
                     .knockHz = 320};
  const Pluck finger{.place = 0.26,
                     .fall = 0.8,
                     .soft = 3600,
                     .stiff = 0.00002,
                     .rest = 2.7,
                     .loss = 5,
                     .body = FiddleBox,
                     .click = 0.16,
                     .clickHz = 2400,
                     .knock = 0.17,
                     .knockHz = 270};
  const Pluck upright{.place = 0.24,
                      .fall = 0.75,
                      .soft = 1300,
                      .stiff = 0.00006,
                      .rest = 1.1,
                      .loss = 4.5,
                      .body = UprightBox,
                      .click = 0.25,
                      .clickHz = 900,
                      .knock = 0.25,
                      .knockHz = 110};
  const Pluck pick{.place = 0.1,
                   .fall = 0.55,
                   .soft = 3600,
                   .stiff = 0.00007,
                   .rest = 0.7,
                   .loss = 1.8,
                   .magnet = 0.16,
                   .click = 0.5,
                   .clickHz = 2600};
  std::vector<FactorySample> all = {{"Upright Bass.wav", String(upright, 33, 2.4)},
                                    {"Picked Bass.wav", String(pick, 33, 2.6)}};
  const auto add = [&](const Pluck& pluck, std::span<const SampleRegister> registers) {
    for (const SampleRegister& r : registers) all.push_back({r.file, String(pluck, r.key, r.seconds)});
  };
  add(steel, kSteel);
  add(nylon, kNylon);
  add(wire, kWire);
  add(quill, kQuill);
  add(zither, kZither);
  add(finger, kFinger);
  return all;
}
