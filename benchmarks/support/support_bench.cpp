#include <cstdio>

#include "support/dsp/fft.h"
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

}  // namespace

int main() {
  Transforms<float>("float");
  Transforms<double>("double");
}
