// Bodies and mouths that stand still while the keys wander. A block plays one at a fixed pitch and lends its
// loudness to another one, frequency by frequency ("Blend": "Spectral", "Multiply").

#include <algorithm>
#include <array>
#include <cmath>

#include "sample_tools.h"
#include "support/random.h"

namespace {

constexpr int kCycle = 470;  // frames: as long as a spectral blend looks
constexpr int kCycles = 64;
constexpr double kStep = kFactorySampleRate / kCycle;  // Hz between two partials

// A blend looks four times in each cycle, at three partials together. What it sees has to stay as loud, or
// each note that is blended gets wrong tones beside it. So no partial is much softer than its neighbours,
// which run a quarter of a cycle off their middle; the lowest one has its neighbour in a constant.
std::vector<double> Cycle(const std::function<double(double hz)>& body) {
  constexpr int kPartials = 190;  // up to 17.8 kHz
  constexpr double kFall = 0.88;
  std::array<double, kPartials + 1> levels;
  for (int k = 1; k <= kPartials; ++k) levels[k] = body(k * kStep);
  for (int k = 2; k <= kPartials; ++k) levels[k] = std::max(levels[k], kFall * levels[k - 1]);
  for (int k = kPartials - 1; k > 0; --k) levels[k] = std::max(levels[k], kFall * levels[k + 1]);
  std::vector<double> cycle(kCycle, std::numbers::sqrt2 / 2 * levels[1]);
  for (int k = 1; k <= kPartials; ++k) {
    const double turn = k * k * (0.25 + 0.5 / kPartials);  // bends, so that they never meet in one peak
    for (int i = 0; i < kCycle; ++i)
      cycle[i] += levels[k] * std::cos(kTurn * (static_cast<double>(k * i % kCycle) / kCycle + turn));
  }
  return cycle;
}

Samples Loud(Samples samples) {
  float loudest = 0;
  for (const float x : samples) loudest = std::max(loudest, std::fabs(x));
  for (float& x : samples) x *= 0.95f / loudest;
  return samples;
}

Samples Still(const std::function<double(double hz)>& body) {
  const std::vector<double> cycle = Cycle(body);
  Samples samples;
  for (int i = 0; i < kCycle * kCycles; ++i) samples.push_back(static_cast<float>(cycle[i % kCycle]));
  return Loud(std::move(samples));
}

struct Vowel {
  double hz[4], level[4];
};
constexpr Vowel kOo{{310, 760, 2250, 3200}, {1, 0.6, 0.05, 0.03}};
constexpr Vowel kOh{{430, 820, 2400, 3300}, {1, 0.6, 0.09, 0.06}};
constexpr Vowel kAh{{700, 1130, 2600, 3400}, {1, 0.9, 0.4, 0.3}};
constexpr Vowel kEh{{530, 1800, 2550, 3500}, {1, 0.9, 0.65, 0.35}};
constexpr Vowel kEe{{280, 2200, 2950, 3700}, {1, 0.9, 0.8, 0.5}};

double Mouth(const Vowel& vowel, double hz) {
  double level = 0.035 * std::exp(-hz / 4000);
  for (int i = 0; i < 4; ++i) level += vowel.level[i] * Resonance(hz, vowel.hz[i], 55 + 0.045 * vowel.hz[i]);
  return level;
}

// From "oo" over "ah" to "ee". A short part of it is one vowel; its first four tenths stay on "oo".
Samples Vowels() {
  constexpr std::array kWay = {kOo, kOh, kAh, kEh, kEe};
  constexpr int kSteps = 200;
  Samples samples;
  for (int step = 0; step < kSteps; ++step) {
    const double place = std::clamp((step - 80) / (kSteps - 85.0), 0.0, 1.0) * (kWay.size() - 1);
    const auto from = std::min(static_cast<size_t>(place), kWay.size() - 2);
    const double way = place - static_cast<double>(from);
    Vowel now;
    for (int i = 0; i < 4; ++i) {
      now.hz[i] = kWay[from].hz[i] * std::pow(kWay[from + 1].hz[i] / kWay[from].hz[i], way);
      now.level[i] = kWay[from].level[i] + way * (kWay[from + 1].level[i] - kWay[from].level[i]);
    }
    for (const double x : Cycle([&](double hz) { return Mouth(now, hz); }))
      samples.push_back(static_cast<float>(x));
  }
  return Loud(std::move(samples));
}

// Wood answers each frequency in its own way.
class Wood {
 public:
  explicit Wood(uint64_t seed) {
    Random random(seed);
    for (double& part : mParts) part = random.Bipolar();
  }
  double operator()(double hz) const {  // 0.5 to 2
    const double place = std::min(hz / 170, mParts.size() - 2.0);
    const auto at = static_cast<size_t>(place);
    return std::exp2(mParts[at] + (place - static_cast<double>(at)) * (mParts[at + 1] - mParts[at]));
  }

 private:
  std::array<double, 110> mParts;
};

}  // namespace

std::vector<FactorySample> MakeStillSamples() {
  const Wood violin(61), cello(62);
  return {
      {"Body Violin.wav", Still([&](double hz) {
         return violin(hz) * std::exp(-hz / 12000) *
                (0.16 + 0.9 * Resonance(hz, 285, 45) + Resonance(hz, 480, 80) +
                 0.35 * Resonance(hz, 1050, 200) + 1.5 * Resonance(hz, 2700, 800)) /
                (1 + std::pow(170 / hz, 4));
       })},
      {"Body Cello.wav", Still([&](double hz) {
         return cello(hz) * std::exp(-hz / 6000) *
                (0.2 + 0.9 * Resonance(hz, 110, 40) + Resonance(hz, 210, 50) + 0.6 * Resonance(hz, 390, 90) +
                 0.45 * Resonance(hz, 800, 200) + 0.85 * Resonance(hz, 2000, 700));
       })},
      {"Body Reed.wav", Still([&](double hz) {
         return std::exp(-hz / 8000) * (0.09 + Resonance(hz, 470, 130) + 0.5 * Resonance(hz, 1080, 170) +
                                        0.12 * Resonance(hz, 1900, 300) + 0.42 * Resonance(hz, 3300, 600));
       })},
      {"Body Brass.wav", Still([&](double hz) {
         return std::exp(-hz / 7500) *
                (0.2 + 0.8 * Resonance(hz, 1150, 480) + 0.45 * Resonance(hz, 2300, 900)) /
                (1 + std::pow(240 / hz, 2));
       })},
      {"Mouth Ah.wav", Still([](double hz) { return Mouth(kAh, hz); })},
      {"Mouth Oh.wav", Still([](double hz) { return Mouth(kOh, hz); })},
      {"Mouth Oo.wav", Still([](double hz) { return Mouth(kOo, hz); })},
      {"Mouth Oo Ah Ee.wav", Vowels()},
  };
}
