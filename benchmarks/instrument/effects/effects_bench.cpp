// How many times faster than real time the effects run on one core, at 48 kHz in pieces of 128 frames.
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <vector>

#include "instrument/effects/chain/fx_chain.h"
#include "support/dsp/denormals.h"
#include "support/random.h"
#include "support/steady_clock.h"

namespace {

constexpr int kRate = 48000, kPiece = 128, kSecond = kRate / kPiece * kPiece;

// The best of several runs of a second of sound: others use the machine too.
template <class F>
double TimesRealTime(F&& playPiece) {
  double best = 1e9;
  for (int run = 0; run < 8; ++run) {
    const double start = SteadySeconds();
    for (int i = 0; i < kSecond; i += kPiece) playPiece();
    best = std::min(best, SteadySeconds() - start);
  }
  return double(kSecond) / kRate / best;
}

// Everything mixed in, and the rest as a new instrument has it.
FXValues Wet() {
  FXValues values;
  for (int slot = 0; slot < kFXSlots; ++slot)
    for (int i = 0; i < FXValues::ParamCount(slot); ++i)
      if (std::strstr(FXValues::Row(slot, i).name, " Mix")) values.at[slot][i] = 50;
  return values;
}

struct Saws {
  double phases[8] = {};
  void Add(double* left, double* right) {
    for (int v = 0; v < 8; ++v)
      for (int i = 0; i < kPiece; ++i) {
        phases[v] += 110. * (v + 2) / kRate;
        if (phases[v] >= 1) phases[v] -= 1;
        left[i] += 0.1 * phases[v] - 0.05;
        right[i] = left[i];
      }
  }
};

double ResidentMegabytes() {
  long pages = 0, resident = 0;
  if (FILE* file = std::fopen("/proc/self/statm", "r")) {
    if (std::fscanf(file, "%ld %ld", &pages, &resident) != 2) resident = 0;
    std::fclose(file);
  }
  return double(resident) * double(sysconf(_SC_PAGESIZE)) / 1e6;
}

// What a chain takes when it is made, and after it has played for a while.
void Memory(const char* name, const FXStages& stages, const std::vector<double>& noise) {
  const double before = ResidentMegabytes();
  FXChain chain({kRate, 1024, 2}, stages, Wet());
  const double made = ResidentMegabytes();
  FXSends sends;
  for (auto& pedal : sends.gain) pedal[0] = 1;
  FXInput input;
  input.blocks[0] = {noise.data(), noise.data(), true};
  std::vector<double> out(kPiece);
  for (int i = 0; i < 3 * kRate; i += kPiece) chain.Render(sends, input, 0, kPiece, out.data(), out.data());
  std::printf("%s: %.1f MB when made, %.1f MB after 3 s with one block\n", name, made - before,
              ResidentMegabytes() - before);
}

}  // namespace

int main() {
  const NoDenormals guard;
  Random random;
  std::vector<double> noise(kPiece), left(kPiece), right(kPiece), outLeft(kPiece), outRight(kPiece);
  for (double& x : noise) x = random.Bipolar();
  const FXValues wet = Wet();

  Memory("default pedals", kDefaultFXStages, noise);
  FXStages all;
  for (int slot = 0; slot < kFXSlots; ++slot) all.push_back({slot});
  Memory("all 88 pedals", all, noise);

  for (int kind = 0; kind < kFXKinds; ++kind) {
    FXChain chain({kRate, kPiece, 2}, {{kind}}, wet);
    FXBase& unit = *chain.Unit(kind, FXPedal::kShared);
    std::printf("%-9s %6.0f x real time\n", FXRegistry()[kind].caption, TimesRealTime([&] {
                  left = right = noise;
                  unit.Process(left.data(), right.data(), kPiece);
                }));
  }

  constexpr int kChorus = 6, kDelay = 8, kReverb = 9;
  const auto play = [&](int blocks, bool shared, bool saws) {
    FXChain chain({kRate, kPiece, 2}, {{kChorus}, {kDelay}, {kReverb}}, wet);
    FXSends sends;
    FXInput input;
    for (const int slot : {kChorus, kDelay, kReverb}) {
      sends.shared[slot] = shared;
      for (int b = 0; b < blocks; ++b) sends.gain[slot][b] = 1;
    }
    for (int b = 0; b < blocks; ++b) input.blocks[b] = {left.data(), right.data(), true};
    chain.Warm(sends, 0);
    Saws voices;
    left = right = noise;
    return TimesRealTime([&] {
      if (saws) {
        std::fill(left.begin(), left.end(), 0);
        voices.Add(left.data(), right.data());
      }
      chain.Render(sends, input, 0, kPiece, outLeft.data(), outRight.data());
    });
  };
  std::printf("chorus, delay and reverb together:\n");
  std::printf("  %6.0f x  for one sound\n", play(1, true, false));
  std::printf("  %6.0f x  with eight plain saws as voices\n", play(1, true, true));
  std::printf("  %6.0f x  eight blocks that share them\n", play(8, true, false));
  std::printf("  %6.0f x  eight blocks with pedals of their own\n", play(8, false, false));
}
