#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "instrument/core/song_bench.h"
#include "instrument/core/velmora.h"
#include "support/steady_clock.h"

namespace {

double ResidentMegabytes() {
  long total = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> total >> resident;
  return static_cast<double>(resident) * static_cast<double>(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

template <class F>
double Milliseconds(F&& call) {
  const double start = SteadySeconds();
  call();
  return (SteadySeconds() - start) * 1e3;
}

}  // namespace

int main() {
  std::string folder = std::filesystem::temp_directory_path() / "velmora-bench-XXXXXX";
  setenv("VELMORA_DATA_ROOT", mkdtemp(folder.data()), 1);
  constexpr int kFrames = 512, kBuffers = 20000;
  constexpr double kRate = 48000;

  std::unique_ptr<Velmora> velmora;
  const double before = ResidentMegabytes();
  std::printf("construct, first start: %8.2f ms\n", Milliseconds([&] { velmora = MakePlug({}); }));
  velmora.reset();
  std::printf("construct, next start:  %8.2f ms\n", Milliseconds([&] { velmora = MakePlug({}); }));
  velmora->SetSampleRate(kRate);
  velmora->SetBlockSize(kFrames);
  velmora->OnReset();
  std::printf("memory:                 %8.1f MB\n", ResidentMegabytes() - before);

  std::vector<double> left(kFrames), right(kFrames);
  double* inputs[2] = {};
  double* outputs[2] = {left.data(), right.data()};
  const double silence = Milliseconds([&] {
    for (int i = 0; i < kBuffers; ++i) velmora->ProcessBlock(inputs, outputs, kFrames);
  });
  std::printf("empty buffer of %d:    %8.0f times real time\n", kFrames,
              kBuffers * kFrames / kRate * 1e3 / silence);

  std::printf("set every parameter:    %8.3f ms\n", Milliseconds([&] {
                for (int i = 0; i < velmora->ParamCount(); ++i) {
                  velmora->GetParam(i)->SetNormalized(0.5);
                  velmora->OnParamChange(i);
                }
              }));
  velmora.reset();
  BenchmarkSongs();
  std::filesystem::remove_all(folder);
}
