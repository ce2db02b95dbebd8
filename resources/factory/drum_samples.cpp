// Drums and cymbals beyond the first kit.

#include <cmath>

#include "sample_tools.h"
#include "support/random.h"

namespace {

// A skin rings in ratios of its own. A hand or a stick stretches it at first, so the pitch falls.
struct Skin {
  double hz, speed;           // of the lowest tone, and of its decay
  double bend = 0.25;         // how far above it begins
  double high = 1;            // how much of the upper tones is heard
  double slap = 0.5, at = 2;  // of the noise on top, and its place in kHz
};
Samples Struck(double seconds, const Skin& skin, uint64_t seed) {
  constexpr double kRatios[] = {1, 1.594, 2.136, 2.296, 2.653, 2.918, 3.156, 3.5, 4.06};
  constexpr double kRelease = 38;
  Random random(seed);
  Band stick(1000 * skin.at, 0.8);
  return Make(seconds, [&](double t) {
    const double cycles = skin.hz * (t + skin.bend / kRelease * (1 - std::exp(-kRelease * t)));
    double sum = 0, level = 1;
    for (size_t i = 0; i < std::size(kRatios); ++i) {
      sum += level * std::sin(kTurn * kRatios[i] * cycles) *
             std::exp(-skin.speed * (1 + 0.7 * static_cast<double>(i)) * t);
      level = i ? 0.84 * level : 0.5 * skin.high;
    }
    return sum + skin.slap * stick(random.Bipolar()) * (std::exp(-110 * t) + 0.12 * std::exp(-22 * t));
  });
}

// Four players who never hit quite together, in a place that answers from below.
Samples GreatDrum() {
  Samples all(static_cast<size_t>(1.8 * kFactorySampleRate));
  Random random(83);
  for (int player = 0; player < 4; ++player) {
    const Samples one = Struck(1.7, {52 + 1.1 * player, 2.6, 0.5, 0.9, 1.1, 0.9}, 84 + player);
    const auto late = static_cast<size_t>(0.006 * player * (1 + random.Uniform()) * kFactorySampleRate);
    for (size_t i = 0; i < one.size(); ++i) all[i + late] += one[i];
  }
  Band ground(70, 1.2);
  for (size_t i = 0; i < all.size(); ++i) {
    const double t = static_cast<double>(i) / kFactorySampleRate;
    all[i] = static_cast<float>(std::tanh(0.45 * (all[i] + 5 * ground(random.Bipolar()) * std::exp(-2 * t))));
  }
  return all;
}

// A plate of bronze: many tones that have nothing to do with each other, and a wash that opens after the
// blow.
Samples Bronze(double seconds, double ping, double speed, uint64_t seed) {
  Random random(seed);
  std::vector<Tone> tones;
  for (int i = 0; i < 90; ++i) {
    const double hz = 380 * std::pow(30, random.Uniform());
    tones.push_back(
        {hz, (0.3 + random.Uniform()) * std::exp(-hz / 9000), speed * (0.6 + hz / 5000), random.Uniform()});
  }
  for (const double hz : {2960.0, 4130.0, 5290.0}) tones.push_back({hz, ping, 2.5 * speed});
  Samples samples = Ring(seconds, tones);
  Band low(3400, 0.6), high(8200, 0.6);
  for (size_t i = 0; i < samples.size(); ++i) {
    const double t = static_cast<double>(i) / kFactorySampleRate, noise = random.Bipolar();
    const double wash = (1 - 0.7 * std::exp(-30 * t)) * std::exp(-1.5 * speed * t) + 0.8 * std::exp(-60 * t);
    samples[i] += static_cast<float>((4 - ping) * (low(noise) + 1.3 * high(noise)) * wash);
  }
  return samples;
}

// One light blow, and then the wires go on round the skin.
Samples Brush() {
  Random random(82);
  Band low(2300, 0.6), high(6200, 0.6), skin(240, 2);
  return Make(1.2, [&](double t) {
    const double blow = (1 - std::exp(-500 * t)) * std::exp(-26 * t);
    const double round = 0.34 * (1 - std::exp(-9 * t)) * (0.55 - 0.45 * std::cos(kTurn * t / 0.36));
    const double noise = random.Bipolar();
    return (low(noise) + 1.2 * high(noise)) * (blow + round) + 1.1 * skin(noise) * std::exp(-30 * t);
  });
}

Samples Anvil() {
  std::vector<Tone> tones;
  const double ratios[] = {1, 1.47, 2.09, 2.56, 3.39, 4.08, 4.66, 6.63, 8.1, 10.4};
  for (size_t i = 0; i < std::size(ratios); ++i)
    tones.push_back(
        {612 * ratios[i], 1 / (1 + 0.22 * static_cast<double>(i)), 2.6 + 0.9 * static_cast<double>(i)});
  return Ring(1.2, tones);
}

}  // namespace

std::vector<FactorySample> MakeDrumSamples() {
  return {{"Cymbal.wav", Finished(Bronze(2, 0.4, 1.5, 80))},
          {"Ride.wav", Finished(Bronze(1.35, 3.2, 1.8, 81))},
          {"Brush.wav", Finished(Brush())},
          {"Soft Kick.wav", Finished(Struck(0.6, {58, 7, 0.6, 0.4, 0.5, 0.5}, 90))},
          {"Palm Bass.wav", Finished(Struck(0.9, {74, 5.5, 0.3, 0.5, 0.35, 0.6}, 91))},
          {"Palm Open.wav", Finished(Struck(0.8, {196, 6.5, 0.08, 0.8, 0.5, 1.4}, 92))},
          {"Palm Slap.wav", Finished(Struck(0.4, {262, 17, 0.12, 1.7, 2.6, 2.6}, 93))},
          {"Great Drum.wav", Finished(GreatDrum())},
          {"Anvil.wav", Finished(Anvil())}};
}
