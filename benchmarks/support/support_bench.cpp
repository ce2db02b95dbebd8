#include <cstdio>

#include "support/dsp/denormals.h"
#include "support/dsp/fft.h"
#include "support/dsp/filter.h"
#include "support/random.h"
#include "support/steady_clock.h"

namespace {

// Microseconds that one call takes.
template <class F>
double Measure(F&& call) {
  for (int i = 0; i < 100; ++i) call();
  const double start = SteadySeconds();
  int calls = 0;
  while (SteadySeconds() - start < 0.2) {
    for (int i = 0; i < 100; ++i) call();
    calls += 100;
  }
  return (SteadySeconds() - start) * 1e6 / calls;
}

template <class T>
void Transforms(const char* type) {
  for (const int size : {512, 4096, 8192}) {
    Random random(1);
    std::vector<T> signal(size), re(size + 1), im(size + 1);
    for (T& x : signal) x = static_cast<T>(random.Bipolar());
    const Fft<T> complex(size);
    const RealFft<T> real(size);
    std::printf("fft %s %5d: %6.2f us complex, %6.2f us real\n", type, size, Measure([&] {
                  std::copy(signal.begin(), signal.end(), re.begin());
                  std::copy(signal.begin(), signal.end(), im.begin());
                  complex.Forward(re.data(), im.data());
                }),
                Measure([&] { real.Forward(signal.data(), re.data(), im.data()); }));
  }
}

void Filters() {
  constexpr int kFrames = 128, kMost = 64;
  constexpr double kRate = 48000;
  const std::pair<const char*, FilterSetup> setups[] = {
      {"ladder", {FilterType::kLowPass, FilterStyle::kLadder, kRate, 2}},
      {"ladder high-pass", {FilterType::kHighPass, FilterStyle::kLadder, kRate, 2}},
      {"state-variable", {FilterType::kLowPass, FilterStyle::kStateVariable, kRate, 2}},
      {"elliptic", {FilterType::kLowPass, FilterStyle::kElliptic, kRate, 2}},
      {"elliptic band-pass", {FilterType::kBandPass, FilterStyle::kElliptic, kRate, 2}},
  };
  const NoDenormals guard;
  Random random(1);
  std::vector<float> noise(kFrames), cutoff(kFrames, 2000), resonance(kFrames, 0.5f);
  for (float& x : noise) x = static_cast<float>(0.3 * random.Bipolar());
  for (const auto& [name, setup] : setups) {
    std::printf("filter %-18s, times real time:", name);
    for (const int count : {2, 8, 16, 32, kMost}) {
      std::vector<std::vector<float>> signals(count, noise);
      std::vector<FilterState> states(count);
      std::vector<FilterChannel> channels;
      for (int i = 0; i < count; ++i) {
        channels.push_back({signals[i].data(), cutoff.data(), resonance.data(), &states[i]});
      }
      const double time = Measure([&] {
        for (auto& signal : signals) std::copy(noise.begin(), noise.end(), signal.begin());
        ProcessFilters(setup, channels.data(), count, kFrames);
      });
      std::printf(" %5.0f (%d channels)", kFrames / kRate / (time * 1e-6), count);
    }
    std::puts("");
  }
}

}  // namespace

int main() {
  Filters();
  Transforms<float>("float");
  Transforms<double>("double");
}
